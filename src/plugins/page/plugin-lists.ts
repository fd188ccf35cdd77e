// What the enabled plugins offer, as the back end listed it last.
import type { PluginCommand, PluginPanel } from "../../frame/page/features";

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

export function setPanelNoteTitle(title: string): void {
  panelNoteTitle = title;
}

export function pluginDisplayName(pluginId: string): string {
  const isOfPlugin = (entry: PluginCommand | PluginPanel) => entry.pluginId === pluginId;
  const entry = pluginPanels.find(isOfPlugin) ?? pluginCommands.find(isOfPlugin);
  return entry?.pluginName || pluginId;
}
