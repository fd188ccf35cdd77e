// What the title bar, the palette and the menus offer of the plugins. All of it is there before the plugins'
// own code, which is loaded after the start page.

import { features } from "../../frame/page/features";
import { focusedElement } from "../../frame/page/focus";
import { type Command, offerCommands } from "../../frame/page/menus/commands";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { PluginCommand, PluginListEntry, PluginPanel } from "../common/records";
import { loadPluginLists, pluginCommands, pluginPanels } from "./plugin-lists";
import { openPluginsMenu } from "./plugins-menu";

/** Called once, when the page loads. */
export function wirePluginOffers(): void {
  offerCommands(commandsOfPlugins);
  const { titlebarPluginsBtn: button } = els;
  let focusBefore: HTMLElement | null = null;
  button.addEventListener("pointerdown", () => {
    focusBefore = focusedElement();
  });
  button.addEventListener("click", (event) => {
    event.stopPropagation();
    void openPluginsMenu(button, focusBefore);
    focusBefore = null;
  });
}

/** Asks the back end again. Answers all plugins, also those that are switched off. */
export async function renewPluginOffers(): Promise<PluginListEntry[]> {
  const plugins = await loadPluginLists();
  els.titlebarPluginsBtn.hidden = !plugins.some(({ status }) => status === "enabled");
  return plugins;
}

function commandsOfPlugins(): Command[] {
  const commands = pluginCommands.map((command) => ({
    ...namesOf(command),
    id: `plugin:${command.pluginId}:${command.id}`,
    title: () => command.title,
    places: command.where,
    run: () => features.plugins.runPluginCommand(command),
  }));
  const panels = pluginPanels.map((panel) => ({
    ...namesOf(panel),
    id: `panel:${panel.pluginId}:${panel.id}`,
    title: () => t("app.palette.openPanel", { title: panel.title }),
    run: () => features.plugins.openPluginPanel(panel),
  }));
  return [...commands, ...panels];
}

const namesOf = ({ pluginName, description }: PluginCommand | PluginPanel) => ({
  pluginName,
  description: () => description,
});
