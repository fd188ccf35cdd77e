// The menu of the title bar with everything that plugins offer there.
import { escapeHtml } from "../../basics/common/escape-html";
import { focusAgain } from "../../frame/page/focus-keeper";
import { runCommand } from "../../frame/page/menus/commands";
import { chooseFromMenu } from "../../frame/page/menus/menu-button";
import { renderSimpleContextMenuItems } from "../../frame/page/menus/menu-items";
import { openSettingsWindow } from "../../frame/page/settings-opener";
import { t } from "../../i18n/page/i18n";
import type { PluginCommand, PluginPanel } from "../common/records";
import { pluginBuiltinIds, pluginCommands, pluginPanels } from "./plugin-lists";

/**
 * Builds the menu from the current lists of panels and commands, waits for a choice and carries it
 * out. Each entry holds its command's identifier as its choice, such as `panel:board:wall`, which
 * goes to `runCommand` unchanged; this one word stands apart because it has no colon.
 */
const SETTINGS = "settings";

/** `focusBefore` had the focus until the button was pressed, and has it again for what is chosen. */
export async function openPluginsMenu(
  button: HTMLElement,
  focusBefore: HTMLElement | null,
): Promise<void> {
  const chosen = await chooseFromMenu(button, {
    className: "context-menu plugins-menu",
    label: t("app.plug.menuLabel"),
    html: menuHtml(),
  });
  // Without a choice the focus is not touched here.
  if (!chosen?.choice) return;
  // Has to come before the command, which may open a panel that later returns the focus to where
  // it found it.
  focusAgain(focusBefore);
  if (chosen.choice === SETTINGS) await openSettingsWindow("plugins");
  else await runCommand(chosen.choice);
}

function menuHtml(): string {
  const isBuiltin = ({ pluginId }: PluginCommand | PluginPanel) => pluginBuiltinIds.has(pluginId);
  const isOwn = (entry: PluginCommand | PluginPanel) => !isBuiltin(entry);
  const builtin = entriesHtml(isBuiltin);
  const own = entriesHtml(isOwn);
  // Empty sections drop out before joining, so a rule stands only between two that exist. With
  // neither kind of entry, the hint and the entry for managing remain.
  const sections = [
    builtin,
    own && `<div class="context-menu-label">${escapeHtml(t("plugins.own"))}</div>${own}`,
    !builtin && !own && `<div class="context-menu-empty">${escapeHtml(t("plugins.none"))}</div>`,
    entryHtml(SETTINGS, t("plugins.manage")),
  ];
  return sections.filter(Boolean).join("<hr>");
}

function entriesHtml(isWanted: (entry: PluginCommand | PluginPanel) => boolean): string {
  const panels = pluginPanels.filter(isWanted);
  // Commands must name the menu among their places; panels are listed without that test.
  const commands = pluginCommands.filter((one) => one.where.includes("menu") && isWanted(one));
  return [
    ...panels.map(({ pluginId, id, title }) => entryHtml(`panel:${pluginId}:${id}`, title)),
    ...commands.map(({ pluginId, id, title }) => entryHtml(`plugin:${pluginId}:${id}`, title)),
  ].join("");
}

function entryHtml(choice: string, title: string): string {
  // The label is handed on as markup, so the title is escaped first.
  const label = `<span class="plugin-menu-label">${escapeHtml(title)}</span>`;
  return renderSimpleContextMenuItems([{ label, data: { choice } }]);
}
