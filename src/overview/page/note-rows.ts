// Rows that stand for a note in the lists of the classic and of the second design, and what they have in
// common with the cards of the fourth.

import { escapeHtml } from "../../basics/common/escape-html";
import { noteCategoryLabel } from "../../frame/page/categories";
import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { renderIconHtml } from "../../frame/page/icons";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { noteTagLabel } from "./dashboard-texts";

const PAGE_EMOJI = "📄";

/** `fallbackIcon` is markup for notes without an icon of their own. */
export function buildDashboardRow(
  note: NoteNode,
  excerpt: string,
  dateLabel: string,
  isRecent: boolean,
  fallbackIcon = renderIconHtml(undefined, PAGE_EMOJI),
): HTMLElement {
  const { relPath } = note;
  const title = noteTitle(note);
  const row = document.createElement("div");
  row.className = isRecent ? "dashboard-row recent-row" : "dashboard-row";
  row.dataset.relpath = relPath;
  row.innerHTML = [
    `<span class="dr-icon">${note.icon ? renderIconHtml(note.icon, PAGE_EMOJI) : fallbackIcon}</span>`,
    `<span class="dr-title">${escapeHtml(title)}</span>`,
    `<span class="dr-excerpt">${escapeHtml(excerpt)}</span>`,
    `<span class="dr-tag">${escapeHtml(noteTagLabel(note))}</span>`,
    `<span class="dr-date">${escapeHtml(dateLabel)}</span>`,
  ].join("");
  addSelectionCheckbox(row, { relPath, title }, "selectable-row");
  leadToNote(row, { relPath, title });
  return row;
}

export function buildDashboardRowDesign2(
  note: NoteNode,
  excerpt: string,
  dateLabel: string,
  highlighted: boolean,
): HTMLElement {
  const title = noteTitle(note);
  const row = element("div", { class: "d2-dash-row", "data-relpath": note.relPath });
  row.classList.toggle("highlighted", highlighted);
  addSelectionCheckbox(row, { relPath: note.relPath, title }, "d2-selectable");
  row.append(
    noteIcon("d2-dash-icon", note, "notes"),
    element("span", { class: "d2-dash-title" }, title),
    element("span", { class: "d2-dash-excerpt" }, excerpt),
    element("span", { class: "d2-dash-meta" }, noteCategoryLabel(note)),
    element("span", { class: "d2-dash-date" }, dateLabel),
  );
  leadToNote(row, { relPath: note.relPath, title });
  return row;
}

/** The whole row opens the note, and ticks it where it has a checkbox. */
export function leadToNote(row: HTMLElement, note: { relPath: string; title: string }): void {
  row.addEventListener("click", () => {
    const checkbox = row.querySelector<HTMLInputElement>(".row-select-checkbox");
    if (checkbox) checkbox.click();
    else openNote(note);
  });
  makeKeyboardActivatable(row, { label: note.title });
}

export const openNote = ({ relPath }: { relPath: string }): void =>
  void navigateTo(noteRoute(relPath));

/** Selection mode puts the note's checkbox at the beginning of the row; otherwise there is none. */
export function addSelectionCheckbox(
  row: HTMLElement,
  { relPath, title }: { relPath: string; title: string },
  selectableClass: string,
): void {
  const { navigation } = features;
  row.insertAdjacentHTML("afterbegin", navigation.buildSelectionCheckboxHtml(relPath, title));
  const checkbox = row.querySelector<HTMLInputElement>(".row-select-checkbox");
  if (!checkbox) return;
  row.classList.add(selectableClass);
  row.classList.toggle("is-selected", navigation.isNoteSelected(relPath));
  navigation.wireSelectionCheckbox(checkbox);
}

/** The note's own icon, else a sheet of paper, or a star for a pinned one. */
export function noteIcon(
  className: string,
  { icon }: NoteNode,
  other: "notes" | "pinned",
): HTMLElement {
  const slot = element("span", { class: className, "aria-hidden": "true" });
  slot.innerHTML = renderIconHtml(icon, other === "pinned" ? "★" : undefined);
  return slot;
}
