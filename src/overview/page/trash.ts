// The trash in the classic look, which also serves the third design and downloaded ones.
import { element } from "../../frame/page/element";
import { countLabel, t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { D4_ICONS } from "../common/dashboard-icons";
import { emptyState } from "./empty-state";
import { elementsOf } from "./markup";
import { trashFilterHtml, trashOriginWithDate, trashRowSelectHtml } from "./row-texts";
import { drawTrash } from "./trash-page";
import { trashSelectionToolbarHtml } from "./trash-toolbar";

export const renderTrash = (): Promise<void> =>
  drawTrash({
    page: "overview-page",
    list: "trash-list",
    buildHead: (count) => plainTrashHead(count, "icon-btn danger"),
    buildRow,
  });

/** Head and controls of the designs that need no drawing around them. */
export function plainTrashHead(count: number, emptyButtonClass: string): HTMLElement[] {
  const header = element(
    "header",
    { class: "trash-header" },
    element(
      "div",
      {},
      element("h1", { class: "home-heading" }, t("trash.title")),
      element("p", { class: "home-sub" }, trashCountLabel(count)),
    ),
  );
  if (count === 0) return [header, emptyState(D4_ICONS.trash, "trash.emptyState")];
  const name = t("trash.emptyTrashTooltip");
  const emptyButton = element("button", {
    type: "button",
    class: emptyButtonClass,
    id: "btnEmptyTrash",
    title: name,
    "aria-label": name,
  });
  emptyButton.append(
    element("img", { class: "lib-icon", src: "assets/icon-library/actions/trash.svg", alt: "" }),
  );
  header.append(emptyButton);
  return [header, ...elementsOf(trashSelectionToolbarHtml() + trashFilterHtml(count))];
}

export const trashCountLabel = (count: number): string =>
  countLabel(count, t("trash.entrySingular"), t("trash.entryPlural"));

/** In the designs without drawings of their own. */
export const trashIcon = ({ type }: TrashListItem): string => (type === "folder" ? "📁" : "📄");

export function restoreButton(
  { trashRelPath, title }: TrashListItem,
  className: string,
  label: string,
): HTMLElement {
  return element(
    "button",
    {
      type: "button",
      class: className,
      "data-restore": trashRelPath,
      "aria-label": `${t("trash.restoreBtn")}: ${title}`,
    },
    label,
  );
}

function buildRow(entry: TrashListItem): HTMLElement {
  const row = element("div", { class: "note-card trash-card" });
  row.innerHTML = `${trashRowSelectHtml(entry, "trash-select")}<span class="trash-card-icon" aria-hidden="true">${trashIcon(entry)}</span>`;
  row.append(
    element(
      "div",
      { class: "trash-card-text" },
      element("div", { class: "trash-card-title" }, entry.title),
      element("div", { class: "trash-card-origin" }, trashOriginWithDate(entry)),
    ),
    restoreButton(entry, "btn", `↩ ${t("trash.restoreBtn")}`),
  );
  return row;
}
