// What designs and languages from packs need of the plugin system, since every pack is a plugin.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { sendEvent } from "../../../bridge/main/window-bridge";
import type { PluginSystem } from "../connect-plugins";
import { isDefaultPlugin, isNewerVersion, resolveDefaultDir } from "./default-plugins";
import { validateManifest } from "./manifest";
import { flattenManifestTexts } from "./manifest-texts";
import { installPluginArchive } from "./plugin-install";

/**
 * Passes on functions of the plugin system, with the folder and the means of installing already
 * bound.
 */
export function packAccess({ shell, pluginsDir, manager, network }: PluginSystem) {
  return {
    listLanguagePlugins: manager.listLanguagePlugins,
    listDesignPlugins: manager.listDesignPlugins,
    getPlugin: manager.getPlugin,
    setEnabled: manager.setEnabled,
    // True for a plugin with an invalid manifest too, since only the path is looked at.
    hasFolder: (id: string) => existsSync(join(pluginsDir, id)),
    isDefaultPlugin: (id: string) => isDefaultPlugin(id),
    isNewerVersion,
    validateManifest,
    defaultPluginsDir: resolveDefaultDir(),
    flattenManifestTexts,
    // An installed pack is replaced without a question, but its connections are cancelled first;
    // if that raises, the old files stay.
    installPack: (bytes: Uint8Array) =>
      installPluginArchive(bytes, pluginsDir, {
        confirmOverwrite: () => true,
        beforeReplace: network.cancelAll,
      }),
    // The window is looked up at each call, not kept from the start.
    notifyChanged: (id: string) => sendEvent(shell.mainWindow, "plugins:changed", { id }),
  };
}
