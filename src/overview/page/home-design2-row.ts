// One note on the start page of the second design.
import { noteCategoryLabel } from "../../frame/page/categories";
import { element } from "../../frame/page/element";
import { renderIconHtml } from "../../frame/page/icons";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { dashboardNoteTitle } from "../common/dashboard-view-model";
import { addSelectionCheckbox, openNote } from "./note-entry";

/** The note's own icon, else a sheet of paper, or a star for a pinned one. */
export function noteIcon(
  className: string,
  { icon }: NoteNode,
  other: "notes" | "pinned",
): HTMLElement {
  const slot = element("span", { class: className, "aria-hidden": "true" });
  // Only the star is named here; undefined leaves the choice of a substitute to renderIconHtml.
  slot.innerHTML = renderIconHtml(icon, other === "pinned" ? "★" : undefined);
  return slot;
}

/**
 * Builds the row from finished texts: the caller decides how the date reads and which row is
 * marked. The excerpt gets its element even when it is empty, so a text that arrives later has a
 * place to go.
 */
export function buildDashboardRowDesign2(
  note: NoteNode,
  excerpt: string,
  dateLabel: string,
  highlighted: boolean,
): HTMLElement {
  const title = dashboardNoteTitle(note);
  const row = element("div", { class: "d2-dash-row", "data-relpath": note.relPath });
  // The second argument sets the class or removes it, where a bare toggle would flip it.
  row.classList.toggle("highlighted", highlighted);
  addSelectionCheckbox(row, { relPath: note.relPath, title }, "d2-selectable");
  row.append(
    noteIcon("d2-dash-icon", note, "notes"),
    element("span", { class: "d2-dash-title" }, title),
    element("span", { class: "d2-dash-excerpt" }, excerpt),
    element("span", { class: "d2-dash-meta" }, noteCategoryLabel(note)),
    element("span", { class: "d2-dash-date" }, dateLabel),
  );
  row.addEventListener("click", () => openNote(note));
  // A div takes no keyboard focus by itself. The label makes the row announce itself by its title
  // instead of reading out all its columns.
  makeKeyboardActivatable(row, { label: t("app.openAria", { title }) });
  return row;
}
