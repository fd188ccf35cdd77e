// The trash in the second design: a page of lines.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { trashOriginWithDate, trashRowSelectHtml } from "./row-texts";
import { plainTrashHead, restoreButton, trashIcon } from "./trash";
import { drawTrash } from "./trash-page";

/**
 * Supplies drawTrash with the second design's classes, a head made from the number of entries, and
 * a builder for one row. A row begins as markup for its checkbox and icon, and its texts and
 * restore button follow as elements.
 */
export const renderTrashDesign2 = (): Promise<void> =>
  drawTrash({
    page: "trash-view-d2",
    list: "d2-trash-list",
    buildHead: (count) => plainTrashHead(count, "d2-trash-empty-btn"),
    buildRow: buildTrashRowDesign2,
  });

export function buildTrashRowDesign2(entry: TrashListItem): HTMLElement {
  const row = element("div", { class: "d2-trash-row" });
  // Has to come before the append: setting innerHTML later would throw away the elements added
  // there, and the restore button with them.
  row.innerHTML = `${trashRowSelectHtml(entry, "d2-trash-select")}<span class="d2-trash-icon" aria-hidden="true">${trashIcon(entry)}</span>`;
  // The title goes in as an element's content and not through the markup above.
  row.append(
    element("span", { class: "d2-trash-title" }, entry.title),
    element("span", { class: "d2-trash-meta" }, trashOriginWithDate(entry)),
    restoreButton(entry, "d2-trash-restore", t("trash.restoreBtn")),
  );
  return row;
}
