// What the tree, the notes column and the selection give to the rest of the page.
import type { NavigationFeatures } from "../../frame/page/features";
import { initAddNewMenu, wireCategoryButtons } from "./add-menu";
import { loadIncomingWithSidebarCount, updateKnowledgeCareSidebarCount } from "./fixed-link-counts";
import { showMoveUndoToast } from "./move-undo";
import { renderD4NotesColumn } from "./notes-column";
import { wireBatchButtons } from "./selection-batch";
import { updateSelectionUi, wireSelectionCheckbox } from "./selection-checkbox";
import { wireSelectionMode } from "./selection-mode";
import { buildSelectionCheckboxHtml, isNoteSelected, isSelectionMode } from "./selection-state";
import {
  applyD4NotesColumnWidth,
  applySidebarWidth,
  initD4NotesResize,
  initSidebarResize,
} from "./sidebar-widths";
import { renderNavTree } from "./tree";
import { enterTreeAtOpenNote } from "./tree-focus";
import { buildNoteRow } from "./tree-rows";

/**
 * Gathers what this folder's modules offer to the rest of the page into one object, and wires
 * their controls. The satisfies clause checks the names and signatures against NavigationFeatures
 * but keeps the exact type of each function.
 */
export const sidebarFeatures = {
  renderNavTree,
  buildNoteRow,
  enterTreeAtOpenNote,
  renderD4NotesColumn,
  applySidebarWidth,
  applyD4NotesColumnWidth,
  loadIncomingWithSidebarCount,
  updateKnowledgeCareSidebarCount,
  isSelectionMode,
  isNoteSelected,
  updateSelectionUi,
  buildSelectionCheckboxHtml,
  wireSelectionCheckbox,
  showMoveUndoToast,
} satisfies Partial<NavigationFeatures>;

/** Called once, when the page loads. */
export function wireSidebarControls(): void {
  initSidebarResize();
  initD4NotesResize();
  // Its listener flips the mode on each click, so wiring it twice would switch the mode on and
  // straight off again. That is why the wiring must not be repeated when the page is merely drawn
  // again.
  wireSelectionMode();
  wireBatchButtons();
  initAddNewMenu();
  wireCategoryButtons();
}
