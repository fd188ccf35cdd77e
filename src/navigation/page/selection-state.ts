// The notes that are ticked in selection mode, and their checkboxes. One selection serves every list
// of the page; it is never stored.
import { escapeHtml } from "../../basics/common/escape-html";
import { t } from "../../i18n/page/i18n";

const ROWS =
  ".dashboard-row, .d2-dash-row, .d2-archive-row, .nav-item-row, .d4-note-card, .d4-dash-note-card, .d4-archive-card";

export let selectionModeActive = false;

/** In the order in which they were ticked. */
const selectedRelPaths = new Set<string>();

export const isSelectionMode = (): boolean => selectionModeActive;
export const isNoteSelected = (relPath: string): boolean => selectedRelPaths.has(relPath);
export const getSelectedRelPaths = (): string[] => [...selectedRelPaths];

export function setSelectionMode(active: boolean): void {
  selectionModeActive = active;
  if (!active) selectedRelPaths.clear();
}

export function setNoteSelected(relPath: string, selected: boolean): void {
  if (selected) selectedRelPaths.add(relPath);
  else selectedRelPaths.delete(relPath);
}

/** Lists keep their rows when they are drawn again, so every shown row is told. */
export function clearSelectedNotes(): void {
  for (const relPath of selectedRelPaths) syncSelectionCheckboxesFor(relPath, false);
  selectedRelPaths.clear();
}

/** Stands beside the link of its row, never inside it. */
export function buildSelectionCheckboxHtml(relPath: string, title: string): string {
  if (!selectionModeActive) return "";
  const tooltip = escapeHtml(t("app.selection.select"));
  const label = escapeHtml(t("app.selection.selectAria", { title }));
  const checked = selectedRelPaths.has(relPath) ? " checked" : "";
  return `<label class="row-select" title="${tooltip}"><input type="checkbox" class="row-select-checkbox" data-relpath="${escapeHtml(relPath)}" aria-label="${label}"${checked}></label>`;
}

/** In the tree the keys go from row to row: it is the row that tells whether it is ticked. */
export function showTicked(row: Element, ticked: boolean): void {
  row.classList.toggle("is-selected", ticked);
  if (row.matches('[role="treeitem"]')) row.setAttribute("aria-checked", String(ticked));
}

/** The sidebar and the view beside it may show the same note. */
export function syncSelectionCheckboxesFor(relPath: string, ticked: boolean): void {
  const checkboxes = document.querySelectorAll<HTMLInputElement>(
    `.row-select-checkbox[data-relpath="${CSS.escape(relPath)}"]`,
  );
  for (const checkbox of checkboxes) {
    checkbox.checked = ticked;
    const row = checkbox.closest(ROWS);
    if (row) showTicked(row, ticked);
  }
}
