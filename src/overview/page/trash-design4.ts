// The trash in the fourth design.
import { element } from "../../frame/page/element";
import { formatDateTime } from "../../frame/page/format";
import { t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { D4_ICONS } from "../common/dashboard-icons";
import { design4EmptyPanel, design4Hero, design4Icon, withDesign4Icon } from "./hero-design4";
import { elementsOf, messageHtml } from "./markup";
import { trashFilterHtml, trashOriginLabel, trashRowSelectHtml } from "./row-texts";
import { restoreButton, trashCountLabel } from "./trash";
import { drawTrash } from "./trash-page";
import { trashSelectionToolbarHtml } from "./trash-toolbar";

/**
 * Supplies drawTrash with the fourth design's classes and two builders. The head depends on the
 * number of entries: an empty trash gets a hero and a panel, a filled one a hero with a button for
 * emptying, then the toolbar and the filter. Each entry becomes a card with a checkbox, an icon,
 * its title and origin, and a button to restore it.
 */
export const renderTrashDesign4 = (): Promise<void> =>
  drawTrash({
    page: "d4-dashboard-view d4-trash-view",
    list: "d4-trash-list",
    buildHead,
    buildRow,
  });

function buildHead(count: number): HTMLElement[] {
  const title = t("trash.title");
  // What both heads share; each adds its own `meta`, and only the filled one adds actions.
  const hero = { title, badge: title, isDanger: true };
  // Returns early, so an empty trash offers no button for emptying, no toolbar and no filter.
  if (count === 0) {
    return [
      design4Hero({ ...hero, meta: t("trash.emptyState") }),
      design4EmptyPanel("trash", "trash.emptyState", "app.tip.trash"),
    ];
  }
  const emptyButton = element(
    "button",
    {
      type: "button",
      class: "d4-btn-hero-danger",
      id: "btnEmptyTrash",
      title: t("trash.emptyTrashTooltip"),
    },
    t("trash.emptyBtn"),
  );
  const actions = element(
    "div",
    { class: "d4-dash-hero-actions" },
    withDesign4Icon(emptyButton, "trash"),
  );
  // Only classes and the button's content are given here. The content is markup, so the label
  // passes through messageHtml while the icon goes in as it is.
  const toolbar = trashSelectionToolbarHtml({
    bar: "d4-trash-bulk-bar",
    selectAll: "d4-trash-selectall",
    count: "d4-trash-select-count",
    button: "d4-trash-delete-btn",
    buttonContent: `${D4_ICONS.trash}${messageHtml("trash.deletePermanentlyBtn")}`,
  });
  return [
    design4Hero({ ...hero, meta: trashCountLabel(count), actions }),
    ...elementsOf(toolbar + trashFilterHtml(count)),
  ];
}

function buildRow(entry: TrashListItem): HTMLElement {
  const card = element("div", { class: "d4-trash-card" });
  // Has to come before the append below: setting innerHTML later would remove the icon, the texts
  // and the restore button.
  card.innerHTML = trashRowSelectHtml(entry, "d4-trash-select-box");
  // Whatever is not a folder is labelled as a note, and below it gets the document icon.
  const type = entry.type === "folder" ? t("app.dash.typeFolder") : t("app.dash.typeNote");
  const restore = withDesign4Icon(
    restoreButton(entry, "d4-trash-restore-btn", t("trash.restoreBtn")),
    "restore",
  );
  restore.title = t("trash.restoreBtn");
  card.append(
    design4Icon(entry.type === "folder" ? "folder" : "document", "d4-trash-icon-wrap"),
    element(
      "div",
      { class: "d4-trash-card-main" },
      element("div", { class: "d4-trash-card-title" }, entry.title),
      element(
        "div",
        { class: "d4-trash-card-sub" },
        element("span", { class: "d4-dash-cat-pill" }, type),
        originLabel(entry),
      ),
    ),
    element("div", { class: "d4-trash-card-actions" }, restore),
  );
  return card;
}

/** The sentence of the other designs, with the former folders in an element of their own. */
function originLabel({ originalRelPath, deletedAt }: TrashListItem): HTMLElement {
  // Called without a value, so the placeholder stays in the text and marks where to cut: "From
  // {origin} once" would give "From " and " once". If a translation had no placeholder, `after`
  // would be empty and the path would follow the whole sentence.
  const [before = "", after = ""] = t("trash.originallyIn").split("{origin}");
  const path = element(
    "span",
    { class: "d4-trash-origin-path" },
    trashOriginLabel(originalRelPath),
  );
  // Without a time of deletion this is empty, and the label ends with the sentence.
  const date = deletedAt ? ` · ${t("trash.deletedOn", { date: formatDateTime(deletedAt) })}` : "";
  return element("span", { class: "d4-trash-origin-label" }, before, path, after + date);
}
