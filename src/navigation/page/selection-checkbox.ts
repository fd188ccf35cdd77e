// What ticking a note changes on the page: its checkboxes in every list, and the selection bar.
import { announceStatus } from "../../frame/page/announce";
import { flattenNotes } from "../../frame/page/filesystem";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import {
  getSelectedRelPaths,
  setNoteSelected,
  syncSelectionCheckboxesFor,
} from "./selection-state";

/** Also after a change of language: the count is a text. */
export function updateSelectionUi(): void {
  const count = getSelectedRelPaths().length;
  const badge = document.getElementById("selectionCountBadge");
  if (badge) badge.textContent = String(count);
  els.selectionCount.textContent =
    count === 0 ? t("selection.countZero") : t("selection.count", { count });
  for (const button of [els.btnBatchMove, els.btnBatchArchive, els.btnBatchDelete]) {
    button.disabled = count === 0;
  }
}

/** Nothing can be done with a note that is gone or lies elsewhere by now. */
export function forgetMissingNotes(): void {
  const selected = getSelectedRelPaths();
  if (selected.length === 0) return;
  const known = new Set(flattenNotes(state.tree).map(({ relPath }) => relPath));
  for (const relPath of selected) if (!known.has(relPath)) setNoteSelected(relPath, false);
  updateSelectionUi();
}

/** For a checkbox that a list has just drawn. */
export function wireSelectionCheckbox(checkbox: HTMLInputElement): void {
  // The label around it passes its own clicks on: neither may reach the row and open the note.
  const row = checkbox.closest(".row-select") ?? checkbox;
  row.addEventListener("click", (event) => event.stopPropagation());
  checkbox.addEventListener("change", () => {
    selectNote(checkbox.dataset.relpath ?? "", checkbox.checked);
  });
}

export function selectNote(relPath: string, selected: boolean): void {
  setNoteSelected(relPath, selected);
  syncSelectionCheckboxesFor(relPath, selected);
  updateSelectionUi();
  announceStatus(els.selectionCount.textContent);
}
