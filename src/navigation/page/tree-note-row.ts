// Builds the row of one note in the sidebar's tree.

import { renderIconHtml } from "../../frame/page/icons";
import { markActiveRow } from "../../frame/page/routes/active-nav";
import { shownNoteRelPath } from "../../frame/page/routes/route";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { wireSelectionCheckbox } from "./selection-checkbox";
import {
  buildSelectionCheckboxHtml,
  isNoteSelected,
  isSelectionMode,
  showTicked,
} from "./selection-state";
import { copyNoteRow, part } from "./tree-markup";

/**
 * A note that carries this very icon is treated like one without an icon.
 */
const DEFAULT_ICON = "📄";

export function renderNoteItem(note: NoteNode): HTMLElement {
  const { relPath } = note;
  const title = noteTitle(note);
  const row = copyNoteRow();
  row.dataset.relpath = relPath;
  // Must be set before `addCheckbox`, which takes the note's title from this label.
  row.setAttribute("aria-label", title);
  part(row, ".row-handle").title = t("app.drag.reorder");
  if (isSelectionMode()) addCheckbox(row);
  const link = part(row, ".nav-link");
  link.dataset.relpath = relPath;
  // Rows are also built long after navigation, for instance while scrolling, so each new one has
  // to find out for itself whether its note is shown.
  if (relPath === shownNoteRelPath()) markActiveRow(row, true);
  const icon = part(link, ".nl-icon");
  const hasIcon = Boolean(note.icon) && note.icon !== DEFAULT_ICON;
  icon.classList.toggle("nl-icon-default", !hasIcon);
  // An icon is inserted as markup, while the title below is set as text and shows any angle
  // brackets literally.
  if (hasIcon) icon.innerHTML = renderIconHtml(note.icon);
  part(link, ".nl-title").textContent = title;
  return row;
}

/** When selection mode begins or ends. The rows stay, and with them the focus. */
export function updateTreeCheckboxes(): void {
  // Reaches only the rows that exist now; those built later get their checkbox from
  // `renderNoteItem`. Rows that already have the right state are left alone, so calling it twice
  // does no harm.
  for (const row of els.navTree.querySelectorAll<HTMLElement>(".nav-item-row")) {
    const checkbox = row.querySelector(":scope > .row-select");
    if (isSelectionMode()) {
      if (!checkbox) addCheckbox(row);
    } else if (checkbox) {
      checkbox.remove();
      // The class and the attribute tell of a tick, so they must go together with the checkbox.
      row.classList.remove("is-selected");
      row.removeAttribute("aria-checked");
    }
  }
}

function addCheckbox(row: HTMLElement): void {
  const relPath = row.dataset.relpath ?? "";
  showTicked(row, isNoteSelected(relPath));
  const html = buildSelectionCheckboxHtml(relPath, row.getAttribute("aria-label") ?? "");
  // Inserted as the first child of the row itself, which is where `updateTreeCheckboxes` looks for
  // it.
  row.insertAdjacentHTML("afterbegin", html);
  const checkbox = part(row, ".row-select-checkbox") as HTMLInputElement;
  // Tab stops at one row only. `makeTabStop` raises this to 0 when the checkbox belongs to that
  // row.
  checkbox.tabIndex = -1;
  wireSelectionCheckbox(checkbox);
}

/** Stands for everything that the row of a note shows, but for its checkbox. */
export const noteRowLook = (note: NoteNode): string => [noteTitle(note), note.icon].join("\u0001");
