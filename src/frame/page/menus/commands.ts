// Everything that the user can order by name or by keys, in one list: the palette, the sheet of
// shortcuts, menus and the key listener all read it. Plugins add theirs while the window is open.
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { CommandPlace } from "../../../plugins/common/records";
import { showMessageDialog } from "../dialogs/dialog";
import { features } from "../features";
import { isPageLocked } from "../page-lock";
import { isContextMenuOpen } from "./context-menu";

export interface Command {
  /** Those of plugins are "plugin:<plugin id>:<command id>" and "panel:<plugin id>:<panel id>". */
  id: string;
  /** Without a title a command has only its keys. */
  title?: () => string;
  description?: () => string;
  /** The plugin that the command comes from. */
  pluginName?: string;
  /** The lists that name it: the palette when none are given. */
  places?: readonly CommandPlace[];
  /** "Mod" is Ctrl or Cmd, a modifier in brackets may be held or not, "1|2" means either key. */
  keys?: string;
  sheet?: SheetRow;
  /** While it answers false the command is neither listed nor run by its keys. */
  available?: () => boolean;
  /** In place of the rule that keys are left to what is open above the page. */
  takesKeys?: (event: KeyboardEvent) => boolean;
  /** Leaves the key to the page by answering false. Keys without it belong to the editor or a list. */
  run?: (event?: KeyboardEvent) => unknown;
}

export type SheetSection = "general" | "editor" | "inSearch";

/** Shows the keys in the sheet of shortcuts. */
export interface SheetRow {
  section: SheetSection;
  text: () => string;
  /** Where the keys work, when the section doesn't say it. */
  where?: MessageKey;
  isShown?: () => boolean;
}

const sources: (() => readonly Command[])[] = [];

/** `list` is asked anew whenever commands are shown or a key is pressed. */
export function offerCommands(list: () => readonly Command[]): void {
  sources.push(list);
}

export function allCommands(): Command[] {
  return sources.flatMap((list) => list());
}

/** The commands that a list names now. */
export function commandsFor(place: CommandPlace): Command[] {
  return allCommands().filter(
    ({ title, places = ["palette"], available }) =>
      title && places.includes(place) && (available?.() ?? true),
  );
}

export async function runCommand(id: string): Promise<void> {
  const command = allCommands().find((one) => one.id === id);
  if (!command) {
    // Its plugin was switched off while the command stood on the screen.
    const isPanel = id.startsWith("panel:");
    await showMessageDialog({
      title: t(isPanel ? "app.plug.panelGoneTitle" : "app.plug.cmdGoneTitle"),
      message: t(isPanel ? "app.plug.panelGone" : "app.plug.cmdGone"),
    });
    return;
  }
  try {
    await command.run?.();
  } catch (error) {
    console.error("Befehl konnte nicht ausgeführt werden:", error);
    await showMessageDialog({
      title: t("app.plug.cmdFailedTitle"),
      message: t("app.plug.cmdFailed"),
    });
  }
}

/** Called once, after the toasts have attached their keys: theirs come before these. */
export function wireCommandKeys(): void {
  document.addEventListener("keydown", (event) => {
    // The listener sits outside everything that the lock covers.
    if (isPageLocked()) return;
    const command = allCommands().find(
      ({ keys, run }) => keys !== undefined && run && isPressed(event, keys),
    );
    if (!command || !(command.available?.() ?? true)) return;
    const isTaken = command.takesKeys?.(event) ?? !isFocusModeShortcutBlocked();
    if (isTaken && command.run?.(event) !== false) event.preventDefault();
  });
}

function isPressed(event: KeyboardEvent, keys: string): boolean {
  const parts = keys.toLowerCase().split("+");
  const held = { mod: event.ctrlKey || event.metaKey, shift: event.shiftKey, alt: event.altKey };
  const modifiersFit = Object.entries(held).every(
    ([name, isHeld]) => parts.includes(`[${name}]`) || parts.includes(name) === isHeld,
  );
  return modifiersFit && (parts.at(-1)?.split("|").includes(event.key.toLowerCase()) ?? false);
}

/** When the keys belong to what is open above the window. */
export const isFocusModeShortcutBlocked = (): boolean =>
  features.search.isSearchDropdownOpen() || isPageCovered();

/** By a menu or a dialog. */
export function isPageCovered(): boolean {
  if (isContextMenuOpen()) return true;
  // The lock screen keeps its role while it is hidden.
  const dialogs = document.querySelectorAll('[role="dialog"][aria-modal="true"]');
  return [...dialogs].some((dialog) => dialog.getClientRects().length > 0);
}
