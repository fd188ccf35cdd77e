// The commands of the main window itself, in the order of the sheet of shortcuts.
import { vrelkaAPI } from "../../../bridge/page/api";
import {
  clearSearchInEditor,
  editorHasFocus,
  saveNow,
  wrapSelection,
} from "../../../editor/page/open-text";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { NoteNode } from "../../../wiki/common/records";
import { features } from "../features";
import { flattenNotes } from "../filesystem";
import { isTextEntryFocused, storeTypedField } from "../focus";
import { collapseAllCategories, revealActiveNoteInSidebar } from "../routes/active-nav";
import { activeUiDesign } from "../routes/render";
import { noteRelPathOf, noteRoute, shownDraftId } from "../routes/route";
import { awaitedHash, navigateTo } from "../routes/router";
import { openSettingsWindow } from "../settings-opener";
import { els, state } from "../state";
import { cycleViewMode, isFocusMode, showsOpenNote, toggleFocusMode } from "../view-mode";
import { closeCommandPalette, isCommandPaletteOpen } from "./command-palette";
import type { Command, SheetRow, SheetSection } from "./commands";
import { isFocusModeShortcutBlocked, isPageCovered } from "./commands";
import { openPalette } from "./palette-commands";

export const WINDOW_COMMANDS: readonly Command[] = [
  {
    id: "search",
    ...named("Search"),
    keys: "Mod+[Shift]+[Alt]+K",
    sheet: row("general", "search"),
    // Also with its list open: the focus may be elsewhere. The editor deletes a line by Ctrl+Shift+K.
    takesKeys: (event) => !isPageCovered() && !event.defaultPrevented,
    run: focusSearch,
  },
  {
    id: "shortcuts",
    ...named("Shortcuts"),
    keys: "[Shift]+[Alt]+?",
    sheet: row("general", "help"),
    takesKeys: () => isFree() && !isTextEntryFocused(),
    run: () => features.system.showShortcutsCheatsheet(),
  },
  {
    id: "palette",
    keys: "Mod+Shift+P",
    sheet: row("general", "palette"),
    // Works in the editor too, and closes the palette although it is a dialog.
    takesKeys: () => true,
    run: () => (isCommandPaletteOpen() ? closeCommandPalette() : openPalette()),
  },
  {
    id: "end",
    keys: "[Mod]+[Shift]+[Alt]+Escape",
    sheet: row("general", "esc"),
    // One press ends one thing, however long it lasts; what lies above the page has had its turn.
    takesKeys: (event) => isFree() && !event.defaultPrevented && !event.repeat,
    run: endOneThing,
  },
  {
    id: "quick-access",
    keys: "Mod+1|2|3|4",
    sheet: row("general", "quickAccess", { isShown: () => activeUiDesign() === "design2" }),
    takesKeys: () => !isQuickAccessShortcutBlocked(),
    run: (event) => openQuickAccessSlot(Number(event?.key)),
  },

  { id: "save", keys: "Mod+[Shift]+[Alt]+S", sheet: row("editor", "save"), run: save },
  {
    id: "view",
    ...named("View"),
    keys: "Mod+E",
    sheet: row("editor", "view"),
    available: showsOpenNote,
    run: cycleViewMode,
  },
  {
    id: "bold",
    keys: "Mod+B",
    sheet: row("editor", "bold"),
    takesKeys: isWriting,
    run: () => wrapSelection("**", "**", t("editor.boldPlaceholder")),
  },
  {
    id: "italic",
    keys: "Mod+I",
    sheet: row("editor", "italic"),
    takesKeys: isWriting,
    run: () => wrapSelection("*", "*", t("editor.italicPlaceholder")),
  },
  {
    id: "new-note",
    ...named("NewNote"),
    keys: "Mod+N",
    sheet: row("editor", "newNote"),
    run: () => els.btnAddNote.click(),
  },
  {
    id: "neighbour",
    keys: "[Mod]+[Shift]+Alt+ArrowLeft|ArrowRight",
    sheet: row("editor", "nav"),
    available: () => noteRelPathOf(awaitedHash()) !== null,
    run: (event) => jumpToAdjacentNote(event?.key === "ArrowLeft" ? -1 : 1),
  },
  { id: "find", keys: "Mod+F", sheet: row("editor", "find") },
  { id: "find-next", keys: "F3", sheet: row("editor", "findNext") },
  { id: "find-previous", keys: "Shift+F3", sheet: row("editor", "findPrev") },
  {
    id: "replace",
    keys: "Enter",
    sheet: row("editor", "replaceOne", { where: "shortcuts.inReplaceField" }),
  },
  { id: "select-next", keys: "Mod+D", sheet: row("editor", "selectNext") },
  { id: "select-equal", keys: "Mod+Shift+L", sheet: row("editor", "selectAll") },
  {
    id: "focus-mode",
    keys: "Mod+Shift+[Alt]+F",
    sheet: row("editor", "focusMode"),
    available: showsOpenNote,
    run: switchFocusMode,
  },
  {
    id: "undo-change",
    keys: "Mod+Alt+Z",
    sheet: row("editor", "undoToast"),
    takesKeys: () => true,
    run: undoByToast,
  },

  { id: "search-results", keys: "ArrowUp|ArrowDown", sheet: row("inSearch", "searchNav") },
  { id: "search-result", keys: "Enter", sheet: row("inSearch", "searchOpen") },

  {
    id: "theme",
    ...named("Theme"),
    keys: "Mod+Shift+[Alt]+L",
    // In the editor the keys select all equal texts.
    takesKeys: ({ target, defaultPrevented }) =>
      !defaultPrevented && !(target as Element).closest(".cm-editor"),
    run: () => els.titlebarThemeBtn.click(),
  },
  { id: "settings", ...named("Settings"), run: () => openSettingsWindow() },
  { id: "plugins", ...named("Plugins"), run: () => openSettingsWindow("plugins") },
  { id: "plugin-lock", ...named("PluginLock"), run: () => vrelkaAPI.pluginsApi.emergencyStop() },
  { id: "backup", ...named("Backup"), run: () => openSettingsWindow("backup") },
  { id: "sync", ...named("Sync"), run: () => els.titlebarSyncStatus.click() },
  {
    id: "reveal-note",
    ...named("Reveal"),
    available: showsOpenNote,
    run: revealActiveNoteInSidebar,
  },
  { id: "collapse-all", ...named("Collapse"), run: collapseAllCategories },
  { id: "home", ...named("Home"), run: () => navigateTo("#home") },
  { id: "incoming", ...named("Incoming"), run: () => navigateTo("#incoming") },
  { id: "tags", ...named("Tags"), run: () => navigateTo("#tags") },
  { id: "knowledge-care", ...named("Knowledge"), run: () => navigateTo("#knowledge-care") },
  { id: "trash", ...named("Trash"), run: () => navigateTo("#trash") },
];

type StemOf<
  Key,
  Start extends string,
  End extends string,
> = Key extends `${Start}${infer Stem}${End}` ? Stem : never;

/** The two texts that the palette shows. */
function named(texts: StemOf<MessageKey, "palette.cmd", "Title">) {
  return {
    title: () => t(`palette.cmd${texts}Title`),
    description: () => t(`palette.cmd${texts}Desc`),
  };
}

function row(
  section: SheetSection,
  text: StemOf<MessageKey, "shortcuts.item_", "">,
  more: Partial<SheetRow> = {},
): SheetRow {
  return { section, text: () => t(`shortcuts.item_${text}`), ...more };
}

function isFree(): boolean {
  return !isFocusModeShortcutBlocked();
}

function isWriting(): boolean {
  return showsOpenNote() && editorHasFocus();
}

/** Answers false when there is nothing to undo. */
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
  if (shownDraftId() === null) void saveNow();
  else void features.inbox.saveIncomingNoteDraft();
}

function switchFocusMode(): void {
  const isInToolbar = document.activeElement?.closest(".note-toolbar") !== null;
  toggleFocusMode({ focusWorkArea: isInToolbar });
}

/** Answers false when nothing is open that it could end. */
function endOneThing(): boolean {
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

/** Its digits are never taken from a text field. */
function isQuickAccessShortcutBlocked(): boolean {
  return (
    activeUiDesign() !== "design2" ||
    !state.project.path ||
    isFocusModeShortcutBlocked() ||
    features.search.isFilterPanelOpen() ||
    isTextEntryFocused()
  );
}

/** In the order of the tree, from the last note to the first and back. */
function jumpToAdjacentNote(direction: 1 | -1): void {
  const notes = flattenNotes(state.tree);
  // Quick presses count from the note that comes, not from the one that is being left.
  const from = noteRelPathOf(awaitedHash());
  const position = notes.findIndex(({ relPath }) => relPath === from);
  if (position >= 0) openNote(notes.at((position + direction) % notes.length));
}

/** Slots count from 1. What was unpinned or removed since has no slot any more. */
function openQuickAccessSlot(slot: number): void {
  openNote(features.overview.quickAccessNotes()[slot - 1]);
}

function openNote(note: NoteNode | undefined): void {
  if (note) void navigateTo(noteRoute(note.relPath));
}
