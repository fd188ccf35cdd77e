// When the shortcuts of the window must leave the keys to what is open above it.
import { isContextMenuOpen } from "./context-menu";
import { features } from "./features";
import { activeUiDesign } from "./render";
import { state } from "./state";
import { isTextEntryFocused } from "./text-entry";

export function isFocusModeShortcutBlocked(): boolean {
  if (features.search.isSearchDropdownOpen() || isContextMenuOpen()) return true;
  // The lock screen keeps its role while it is hidden.
  const dialogs = document.querySelectorAll('[role="dialog"][aria-modal="true"]');
  return [...dialogs].some((dialog) => dialog.getClientRects().length > 0);
}

/** Its digits are never taken from a text field. */
export function isQuickAccessShortcutBlocked(): boolean {
  return (
    activeUiDesign() !== "design2" ||
    !state.project.path ||
    isFocusModeShortcutBlocked() ||
    features.search.isFilterPanelOpen() ||
    isTextEntryFocused()
  );
}
