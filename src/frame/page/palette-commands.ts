// The commands and notes that the main window's command palette offers.
import { vrelkaAPI } from "../../bridge/page/api";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import { collapseAllCategories, revealActiveNoteInSidebar } from "./active-nav";
import { noteCategoryLabel } from "./categories";
import { buildPaletteEntries, type PaletteBuiltin, type PaletteEntry } from "./command-palette";
import { isCommandPaletteOpen, openCommandPalette } from "./command-palette-ui";
import { showMessageDialog } from "./dialog";
import { features } from "./features";
import { flattenNotes } from "./filesystem";
import { cycleViewMode, showsOpenNote } from "./focus-mode";
import { localizeKeyCombo } from "./key-names";
import { noteRoute } from "./route";
import { navigateTo } from "./router";
import { openSettingsWindow } from "./settings-opener";
import { isFocusModeShortcutBlocked } from "./shortcut-guards";
import { showShortcutsCheatsheet } from "./shortcut-sheet";
import { els, state } from "./state";

export function openPalette(): void {
  if (features.lock.isAppLockActive() || isCommandPaletteOpen() || isFocusModeShortcutBlocked()) {
    return;
  }
  void openCommandPalette({
    getEntries: () =>
      buildPaletteEntries({
        pluginCommands: features.plugins.commandsForPlace("palette"),
        pluginPanels: features.plugins.panels(),
        builtins: paletteBuiltins(),
      }),
    onRun: (entry) => void runEntry(entry),
  });
}

type StemOf<Key> = Key extends `palette.cmd${infer Stem}Title` ? Stem : never;
type Command = [
  id: string,
  /** Names the two texts of the command. */
  texts: StemOf<MessageKey>,
  run: () => unknown,
  more?: Pick<PaletteBuiltin, "shortcut" | "available">,
];

const goTo = (route: string) => () => void navigateTo(route);

const COMMANDS: Command[] = [
  ["settings", "Settings", () => openSettingsWindow()],
  ["plugin-lock", "PluginLock", () => vrelkaAPI.pluginsApi.emergencyStop()],
  ["plugins", "Plugins", () => openSettingsWindow("plugins")],
  ["shortcuts", "Shortcuts", () => showShortcutsCheatsheet(), { shortcut: "?" }],
  ["theme", "Theme", () => els.titlebarThemeBtn.click()],
  ["new-note", "NewNote", () => els.btnAddNote.click()],
  ["search", "Search", () => els.navSearch.focus(), { shortcut: "Strg + K" }],
  ["sync", "Sync", () => els.titlebarSyncStatus.click()],
  ["knowledge-care", "Knowledge", goTo("#knowledge-care")],
  ["trash", "Trash", goTo("#trash")],
  ["view", "View", cycleViewMode, { shortcut: "Strg + E", available: showsOpenNote }],
  ["reveal-note", "Reveal", revealActiveNoteInSidebar, { available: showsOpenNote }],
  ["collapse-all", "Collapse", collapseAllCategories],
  ["home", "Home", goTo("#home")],
  ["incoming", "Incoming", goTo("#incoming")],
  ["tags", "Tags", goTo("#tags")],
  ["backup", "Backup", () => openSettingsWindow("backup")],
];

export function paletteBuiltins(): PaletteBuiltin[] {
  const commands = COMMANDS.map(([id, texts, run, more]) => ({
    id,
    title: t(`palette.cmd${texts}Title`),
    description: t(`palette.cmd${texts}Desc`),
    run,
    ...more,
    shortcut: localizeKeyCombo(more?.shortcut ?? ""),
  }));
  return [...commands, ...paletteNoteEntries()];
}

export function paletteNoteEntries(): PaletteBuiltin[] {
  const source = t("palette.noteSource");
  return flattenNotes(state.tree)
    .filter(({ frontmatter }) => !isArchived(frontmatter))
    .map((note) => ({
      id: `note:${note.relPath}`,
      title: String(note.frontmatter.title || note.name.replace(/\.md$/, "")),
      source,
      description: noteCategoryLabel(note),
      searchOnly: true,
      run: () => void navigateTo(noteRoute(note.relPath)),
    }));
}

async function runEntry(entry: PaletteEntry): Promise<void> {
  try {
    if (entry.kind === "builtin") await entry.run();
    else if (entry.kind === "plugin") await features.plugins.runPluginChoice(entry.id);
    else await features.plugins.openPluginPanel(entry.panel.pluginId, entry.panel.id);
  } catch (error) {
    console.error("Befehl konnte nicht ausgeführt werden:", error);
    await showMessageDialog({
      title: t("app.plug.cmdFailedTitle"),
      message: t("app.plug.cmdFailed"),
    });
  }
}
