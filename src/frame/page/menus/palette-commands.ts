// What the command palette offers: the commands of the window and its plugins, and the notes.
import { t } from "../../../i18n/page/i18n";
import { isArchived } from "../../../wiki/common/notes";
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
  if (isPageLocked() || isCommandPaletteOpen() || isFocusModeShortcutBlocked()) {
    return;
  }
  void openCommandPalette(commandEntries(), noteEntries);
}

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
  return flattenNotes(state.tree)
    .filter(({ frontmatter }) => !isArchived(frontmatter))
    .map((note) => ({
      id: `note:${note.relPath}`,
      title: String(note.frontmatter.title || note.name.replace(/\.md$/, "")),
      source,
      // Worked out with the other texts, in turns.
      get description() {
        return noteCategoryLabel(note);
      },
      run: () => navigateTo(noteRoute(note.relPath)),
    }));
}
