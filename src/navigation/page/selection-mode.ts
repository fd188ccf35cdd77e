// Selection mode: ticking notes in every list of the page, and the bar that acts on them.
import { afterNextFrame } from "../../basics/common/steps";
import { watchSize } from "../../editor/page/component/resize";
import { focusElement, focusedElement } from "../../frame/page/focus";
import { renderCurrentRouteAfterDataChange } from "../../frame/page/refresh";
import { activeUiDesign } from "../../frame/page/routes/render";
import { d4ActiveFolderRelPath, showSidebar } from "../../frame/page/sidebar";
import { els } from "../../frame/page/state";
import { renderD4NotesColumn } from "./notes-column";
import { updateSelectionUi } from "./selection-checkbox";
import { clearSelectedNotes, isSelectionMode, setSelectionMode } from "./selection-state";
import { updateTabStop } from "./tree-focus";
import { updateTreeCheckboxes } from "./tree-note-row";

export function enterSelectionMode(): void {
  switchSelectionMode(true);
}

/** Empties the selection. */
export function exitSelectionMode(): void {
  switchSelectionMode(false);
}

/** The bar stands above the notes of the column, where one is shown. */
function placeSelectionBar(): void {
  const bar = els.selectionBar;
  const column = els.d4NotesColumn;
  if (column.clientWidth > 0) {
    if (!column.contains(bar)) els.d4NotesList.before(bar);
  } else if (bar.parentElement !== els.sidebar) {
    const place = els.sidebar.querySelector(":scope > .sidebar-scroll");
    els.sidebar.insertBefore(bar, place);
  }
}

/** Called once, when the page loads. */
export function wireSelectionMode(): void {
  watchSize(els.d4NotesColumn, placeSelectionBar);
  els.btnSelectionMode.setAttribute("aria-pressed", "false");
  els.btnSelectionMode.addEventListener("click", () => switchSelectionMode(!isSelectionMode()));
  els.btnExitSelectionMode.addEventListener("click", exitSelectionMode);
  els.btnClearSelection.addEventListener("click", () => {
    clearSelectedNotes();
    showSelection();
  });
}

function switchSelectionMode(active: boolean): void {
  setSelectionMode(active);
  els.btnSelectionMode.classList.toggle("active", active);
  els.btnSelectionMode.setAttribute("aria-pressed", String(active));
  if (active) placeSelectionBar();
  const focused = focusedElement();
  els.selectionBar.hidden = !active;
  if (active && els.sidebar.contains(els.selectionBar)) showSidebar();
  if (!active && els.selectionBar.contains(focused)) focusElement(els.btnSelectionMode);
  showSelection();
  // A dialog that has just closed gives the focus back first, to the editor for example.
  requestAnimationFrame(() => {
    if (!active && !focusedElement()) focusElement(els.btnSelectionMode);
  });
}

/** Draws every list again that has checkboxes, or had them. */
function showSelection(): void {
  updateSelectionUi();
  updateTreeCheckboxes();
  updateTabStop();
  if (activeUiDesign() === "design4") {
    renderD4NotesColumn(d4ActiveFolderRelPath);
  }
  // Not in the same frame as the tree.
  afterNextFrame(() => void renderCurrentRouteAfterDataChange());
}
