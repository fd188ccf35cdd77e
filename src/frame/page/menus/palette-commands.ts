// What the command palette offers: the commands of the window and its plugins, and the notes.

import { t } from "../../../i18n/page/i18n";
import { isArchived, noteTitle } from "../../../wiki/common/notes";
import type { NoteNode } from "../../../wiki/common/records";
import { noteCategoryLabel } from "../categories";
import { flattenNotes } from "../filesystem";
import { isPageLocked } from "../page-lock";
import { noteRoute } from "../routes/route";
import { navigateTo } from "../routes/router";
import { state } from "../state";
import { isCommandPaletteOpen, openCommandPalette, type PaletteEntry } from "./command-palette";
import { commandsFor, isFocusModeShortcutBlocked, runCommand } from "./commands";
import { keyNames } from "./key-names";

export function openPalette(): void {
  // Also does nothing while a palette is open, so a repeated call can't stack a second one.
  if (isPageLocked() || isCommandPaletteOpen() || isFocusModeShortcutBlocked()) {
    return;
  }
  // The commands are collected now, while the notes go in as a function that the palette calls
  // itself.
  void openCommandPalette(commandEntries(), noteEntries);
}

export function commandEntries(): PaletteEntry[] {
  // Titles and descriptions are functions and are called here, so every opening gets texts in the
  // current language.
  return commandsFor("palette").map(({ id, title, description, pluginName, keys }) => ({
    id,
    title: title?.() ?? "",
    source: pluginName ?? "App",
    description: description?.() ?? "",
    shortcut: keys ? keyNames(keys) : "",
    isFromPlugin: pluginName !== undefined,
    run: () => runCommand(id),
  }));
}

function noteEntries(): PaletteEntry[] {
  const source = t("palette.noteSource");
  // The tree is read at each call. Archived notes are left out before any entry is made.
  return flattenNotes(state.tree)
    .filter(({ frontmatter }) => !isArchived(frontmatter))
    .map((note) => new NoteEntry(note, source));
}

/** There are thousands, so each works out its texts when they are read. */
class NoteEntry implements PaletteEntry {
  constructor(
    private readonly note: NoteNode,
    readonly source: string,
  ) {}

  /**
   * The path identifies the note, and the prefix marks the id as that of a note.
   */
  get id(): string {
    return `note:${this.note.relPath}`;
  }

  /**
   * This getter and its neighbours live on the prototype, so spreading an entry into a new object
   * would lose its id, title and description.
   */
  get title(): string {
    return noteTitle(this.note);
  }

  get description(): string {
    return noteCategoryLabel(this.note);
  }

  run(): unknown {
    return navigateTo(noteRoute(this.note.relPath));
  }
}
