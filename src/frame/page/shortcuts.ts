// The keyboard shortcuts of the main window. The editor, fields, menus and dialogs have keys of their
// own, and get them first.
import {
  clearSearchInEditor,
  editorHasFocus,
  saveNow,
  wrapSelection,
} from "../../editor/page/editor";
import { t } from "../../i18n/page/i18n";
import { closeCommandPalette, isCommandPaletteOpen } from "./command-palette-ui";
import { shownDraftId } from "./current-route";
import { features } from "./features";
import { cycleViewMode, isFocusMode, showsOpenNote, toggleFocusMode } from "./focus-mode";
import { jumpToAdjacentNote, openQuickAccessSlot } from "./note-jumps";
import { openPalette } from "./palette-commands";
import { currentOnSaved, currentOnSaveError } from "./save-hooks";
import { isFocusModeShortcutBlocked, isQuickAccessShortcutBlocked } from "./shortcut-guards";
import { showShortcutsCheatsheet } from "./shortcut-sheet";
import { els } from "./state";
import { isTextEntryFocused, storeTypedField } from "./text-entry";

/** Acts and answers true, or leaves the key to the page. */
type Action = (event: KeyboardEvent) => boolean;

const isFree = () => !isFocusModeShortcutBlocked();

/** "Mod" is Ctrl or Cmd. A modifier in brackets may be held or not. The first match counts. */
const SHORTCUTS: [keys: string, action: Action][] = [
  ...[1, 2, 3, 4].map((slot): [string, Action] => [
    `Mod+${slot}`,
    when(
      () => !isQuickAccessShortcutBlocked(),
      () => openQuickAccessSlot(slot),
    ),
  ]),
  ["Mod+Shift+P", togglePalette],
  ["Mod+Alt+Z", undoByToast],
  // The editor deletes a line by Ctrl+Shift+K.
  ["Mod+[Shift]+[Alt]+K", when((event) => isFree() && !event.defaultPrevented, focusSearch)],
  ["Mod+E", when(() => isFree() && showsOpenNote(), cycleViewMode)],
  ["Mod+B", when(isWriting, () => wrapSelection("**", "**", t("editor.boldPlaceholder")))],
  ["Mod+I", when(isWriting, () => wrapSelection("*", "*", t("editor.italicPlaceholder")))],
  ["Mod+N", when(isFree, () => els.btnAddNote.click())],
  ["Mod+[Shift]+[Alt]+S", when(isFree, save)],
  ["[Mod]+[Shift]+Alt+ArrowLeft", when(canJump, () => jumpToAdjacentNote(-1))],
  ["[Mod]+[Shift]+Alt+ArrowRight", when(canJump, () => jumpToAdjacentNote(1))],
  ["[Shift]+[Alt]+?", when(() => !isTextEntryFocused() && isFree(), showShortcutsCheatsheet)],
  ["Mod+Shift+[Alt]+F", when(canJump, switchFocusMode)],
  ["Mod+Shift+[Alt]+L", when(isOutsideEditor, () => els.titlebarThemeBtn.click())],
  ["[Mod]+[Shift]+[Alt]+Escape", endOneThing],
];

/** Called once, after the toasts have attached their keys: theirs come before these. */
export function wireShortcuts(): void {
  document.addEventListener("keydown", (event) => {
    // The listener sits outside everything that the lock covers.
    if (features.lock.isAppLockActive()) return;
    const shortcut = SHORTCUTS.find(([keys]) => isPressed(event, keys));
    if (shortcut?.[1](event)) event.preventDefault();
  });
}

function isPressed(event: KeyboardEvent, keys: string): boolean {
  const parts = keys.split("+");
  const held = { Mod: event.ctrlKey || event.metaKey, Shift: event.shiftKey, Alt: event.altKey };
  const modifiersFit = Object.entries(held).every(
    ([name, isHeld]) => parts.includes(`[${name}]`) || parts.includes(name) === isHeld,
  );
  return modifiersFit && event.key.toLowerCase() === parts.at(-1)?.toLowerCase();
}

function when(condition: (event: KeyboardEvent) => boolean, run: () => void): Action {
  return (event) => {
    if (!condition(event)) return false;
    run();
    return true;
  };
}

function isWriting(): boolean {
  return showsOpenNote() && editorHasFocus();
}

function canJump(): boolean {
  return isFree() && showsOpenNote();
}

/** There the keys select all equal texts. */
function isOutsideEditor({ target, defaultPrevented }: KeyboardEvent): boolean {
  return !defaultPrevented && !(target as Element).closest(".cm-editor");
}

/** Works in the editor too, and closes the palette although it is a dialog. */
function togglePalette(): boolean {
  if (isCommandPaletteOpen()) closeCommandPalette();
  else openPalette();
  return true;
}

function undoByToast(): boolean {
  const undo = '.update-toast[data-undo-toast] [data-action="primary"]';
  const button = document.querySelector<HTMLElement>(undo);
  button?.click();
  return button !== null;
}

function focusSearch(): void {
  els.navSearch.focus();
  els.navSearch.select();
}

function save(): void {
  storeTypedField(els.contentScroll);
  if (shownDraftId() === null) void saveNow(currentOnSaved, currentOnSaveError);
  else void features.inbox.saveIncomingNoteDraft();
}

function switchFocusMode(): void {
  const isInToolbar = document.activeElement?.closest(".note-toolbar") !== null;
  toggleFocusMode({ focusWorkArea: isInToolbar });
}

/** One press ends one thing, however long it lasts; what lies above the page has had its turn. */
function endOneThing(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.repeat || !isFree()) return false;
  if (features.search.isFilterPanelOpen()) {
    // The button shows only while the search holds the focus.
    els.searchFilterBtn.focus();
    features.search.closeFilterPanel();
    return true;
  }
  if (clearSearchInEditor()) return true;
  if (!isFocusMode()) return false;
  toggleFocusMode();
  return true;
}
