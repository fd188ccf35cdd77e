// What the command palette offers: the commands of the window and its plugins, and the notes.

import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import { noteCategoryLabel } from "./categories";
import { type PaletteEntry, sortEntries } from "./command-palette";
import { isCommandPaletteOpen, openCommandPalette } from "./command-palette-ui";
import { commandsFor, runCommand } from "./commands";
import { flattenNotes } from "./filesystem";
import { keyNames } from "./key-names";
import { isPageLocked } from "./page-lock";
import { noteRoute } from "./route";
import { navigateTo } from "./router";
import { isFocusModeShortcutBlocked } from "./shortcut-guards";
import { state } from "./state";

export function openPalette(): void {
  // Listeners on the whole document still receive keys while the page is inert, so the lock is
  // asked here too. An open palette isn't opened a second time.
  if (isPageLocked() || isCommandPaletteOpen() || isFocusModeShortcutBlocked()) {
    return;
  }
  void openCommandPalette(sortEntries([...commandEntries(), ...noteEntries()]));
}

/**
 * Titles and descriptions are functions that are called anew for each opening, so they aren't
 * fixed when a command is registered. A command without a `pluginName` counts as the application's
 * own.
 */
export function commandEntries(): PaletteEntry[] {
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
  // An empty title falls back to the file name, so `Plan.md` without a title is listed as "Plan".
  // `String` is there because front matter can hold a title such as 2024 as a number. The `note:`
  // prefix sets these ids apart from those of the commands.
  return flattenNotes(state.tree)
    .filter(({ frontmatter }) => !isArchived(frontmatter))
    .map((note) => ({
      id: `note:${note.relPath}`,
      title: String(note.frontmatter.title || note.name.replace(/\.md$/, "")),
      source,
      description: noteCategoryLabel(note),
      searchOnly: true,
      run: () => navigateTo(noteRoute(note.relPath)),
    }));
}
