// Knowledge care in the classic look, which also serves the third design and downloaded ones.
import { element } from "../../frame/page/element";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { t } from "../../i18n/page/i18n";
import { type CareRow, drawCareSections } from "./knowledge-care-sections";
import { openNote } from "./note-entry";

export const renderKnowledgeCare = (): Promise<void> =>
  drawCareSections({
    page: "knowledge-care-page overview-page",
    section: "dashboard-section",
    list: "dashboard-list",
    idEnd: "",
    buildHeader: (text) =>
      element(
        "header",
        { class: "dashboard-section-header" },
        element("h2", { class: "dashboard-section-title" }, text),
      ),
    buildRow: (row) =>
      buildCareRow(row, "dashboard-row", {
        icon: "dr-icon",
        title: "dr-title",
        excerpt: "dr-excerpt",
        meta: "dr-tag",
        end: element("span", { class: "dr-date" }, t("knowledgeCareView.openLabel")),
      }),
  });

interface RowClasses {
  icon: string;
  title: string;
  excerpt: string;
  meta: string;
  end?: HTMLElement;
}

export function buildCareRow(
  { icon, title, excerpt, meta, ariaLabel, relPath }: CareRow,
  className: string,
  classes: RowClasses,
): HTMLElement {
  const sign = element("span", { class: classes.icon, "aria-hidden": "true" });
  sign.innerHTML = icon;
  const row = element(
    "div",
    { class: className, "data-relpath": relPath },
    sign,
    element("span", { class: classes.title }, title),
    element("span", { class: classes.excerpt }, excerpt),
    element("span", { class: classes.meta }, meta),
    ...(classes.end ? [classes.end] : []),
  );
  row.addEventListener("click", () => openNote({ relPath }));
  makeKeyboardActivatable(row, { label: ariaLabel });
  return row;
}
