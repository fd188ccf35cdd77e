// What the enabled plugins offer, as the back end listed it last. No plugin runs for that.
import { vrelkaAPI } from "../../bridge/page/api";
import type { PluginCommand, PluginListEntry, PluginPanel } from "../common/records";

export let pluginCommands: readonly PluginCommand[] = [];
export let pluginPanels: readonly PluginPanel[] = [];
/** The plugins that come with the application. */
export let pluginBuiltinIds: ReadonlySet<string> = new Set();
let names: ReadonlyMap<string, string> = new Map();

/** Answers all plugins, also those that are switched off. */
export async function loadPluginLists(): Promise<PluginListEntry[]> {
  const { pluginsApi } = vrelkaAPI;
  const [commands, panels, { plugins }] = await Promise.all([
    pluginsApi.commands(),
    pluginsApi.panels(),
    pluginsApi.list(),
  ]);
  pluginCommands = commands;
  pluginPanels = panels;
  pluginBuiltinIds = new Set(plugins.filter(({ isBuiltin }) => isBuiltin).map(({ id }) => id));
  names = new Map(plugins.map(({ id, name }) => [id, name]));
  return plugins;
}

export function findPanel(pluginId: string, panelId: string): PluginPanel | undefined {
  return pluginPanels.find((panel) => panel.pluginId === pluginId && panel.id === panelId);
}

export const pluginDisplayName = (pluginId: string): string => names.get(pluginId) || pluginId;
