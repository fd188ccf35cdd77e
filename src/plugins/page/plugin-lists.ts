// What the enabled plugins offer, as the back end listed it last.
import type { Command } from "../../frame/page/commands";
import type { PluginCommand, PluginPanel } from "../../frame/page/features";
import { t } from "../../i18n/page/i18n";
import type { PluginParts } from "./plugin-parts";

export let pluginCommands: readonly PluginCommand[] = [];
export let pluginPanels: readonly PluginPanel[] = [];
/** The plugins that come with the application. */
export let pluginBuiltinIds: ReadonlySet<string> = new Set();
/** Title of the note that was open when the shown panel was opened. */
export let panelNoteTitle = "";

export function setPluginLists(
  commands: readonly PluginCommand[],
  panels: readonly PluginPanel[],
  builtinIds: Iterable<string>,
): void {
  pluginCommands = commands;
  pluginPanels = panels;
  pluginBuiltinIds = new Set(builtinIds);
}

/** For the list of all commands of the window. */
export function commandsOfPlugins({
  runPluginCommand,
  openPluginPanel,
}: Pick<PluginParts, "runPluginCommand" | "openPluginPanel">): Command[] {
  const commands = pluginCommands.map((command) => ({
    ...namesOf(command),
    id: `plugin:${command.pluginId}:${command.id}`,
    title: () => command.title,
    places: command.where,
    run: () => runPluginCommand(command.pluginId, command.id),
  }));
  const panels = pluginPanels.map((panel) => ({
    ...namesOf(panel),
    id: `panel:${panel.pluginId}:${panel.id}`,
    title: () => t("app.palette.openPanel", { title: panel.title }),
    run: () => openPluginPanel(panel.pluginId, panel.id),
  }));
  return [...commands, ...panels];
}

const namesOf = ({ pluginName, description = "" }: PluginCommand | PluginPanel) => ({
  pluginName,
  description: () => description,
});

export function setPanelNoteTitle(title: string): void {
  panelNoteTitle = title;
}

export function pluginDisplayName(pluginId: string): string {
  const isOfPlugin = (entry: PluginCommand | PluginPanel) => entry.pluginId === pluginId;
  const entry = pluginPanels.find(isOfPlugin) ?? pluginCommands.find(isOfPlugin);
  return entry?.pluginName || pluginId;
}
