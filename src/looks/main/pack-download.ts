// Downloads a pack from its catalogue, installs it as the plugin that it is, and switches it on.
import type {
  PluginInstallResult,
  PluginManifest,
  PluginStatus,
  SwitchResult,
} from "../../plugins/common/records";
import type { PackRefusal } from "../common/packs";
import { isPurePack } from "./catalogue";
import { type DesignPlugin, refuse } from "./design-service";
import type { LanguagePlugin } from "./language-service";

/** Packs are plugins; this is all that their side needs of the plugin system. */
export interface PackPlugins {
  listLanguagePlugins(): LanguagePlugin[];
  listDesignPlugins(): DesignPlugin[];
  getPlugin(
    id: string,
  ): { plugin: { manifest: PluginManifest | null }; status: PluginStatus } | null;
  hasFolder(id: string): boolean;
  setEnabled(id: string, enabled: boolean): Promise<SwitchResult>;
  isDefaultPlugin(id: string): boolean;
  isNewerVersion(candidate: string, installed: string): boolean;
  validateManifest(
    raw: unknown,
    folder: string,
  ): { manifest: PluginManifest | null; errors: string[] };
  /** Replaces an older pack without a question and leaves it as it was, on or off. */
  installPack(bytes: Uint8Array): Promise<PluginInstallResult>;
  notifyChanged(id: string): void;
  defaultPluginsDir: string;
  flattenManifestTexts(manifest: unknown): Record<string, string>;
}

export type PackDownloads = ReturnType<typeof createPackDownloads>;

/**
 * The plugin system comes as a function and is asked for at each use, so it need not exist yet
 * when this is created.
 */
export function createPackDownloads(getPlugins: () => PackPlugins) {
  const running = new Map<string, Promise<unknown>>();

  /** A double click downloads once and asks once. */
  function once<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    // A second caller with the same key gets the first one's promise, and its own work is never
    // started. The cast relies on a key standing for one kind of result.
    const known = running.get(key) as Promise<Result> | undefined;
    if (known) return known;
    // The entry goes away on success and on failure alike, so a later click can try again.
    // finally() runs its callback asynchronously, hence after the set() below, even when the work
    // is already done.
    const started = work().finally(() => running.delete(key));
    running.set(key, started);
    return started;
  }

  const installedState = (pluginId: string) => {
    const info = getPlugins().getPlugin(pluginId);
    return {
      installedVersion: info?.plugin.manifest?.version ?? null,
      enabled: info?.status === "enabled",
    };
  };

  type Entry = { pluginId: string; version: string; label: string };

  async function downloadPack<PackEntry extends Entry>(
    entry: PackEntry,
    kind: Parameters<typeof isPurePack>[0],
    catalogue: {
      download(
        entry: PackEntry,
        install: PackPlugins["installPack"],
      ): Promise<PluginInstallResult | { ok: false; error: string; detail: string }>;
    },
  ): Promise<{ ok: true; label: string; enabled: boolean } | PackRefusal> {
    const plugins = getPlugins();
    const { pluginId, version, label } = entry;
    // Neither the application's own plugins nor anybody else's are overwritten by a pack.
    if (plugins.isDefaultPlugin(pluginId)) return refuse("conflict");
    const installed = plugins.getPlugin(pluginId)?.plugin.manifest;
    // The installed version takes the place of the candidate: with 2.0.0 installed and 1.0.0 on
    // offer the pack is refused. An equal version passes and is installed again.
    if (installed && plugins.isNewerVersion(installed.version, version)) return refuse("downgrade");
    // A folder whose manifest can't be had is a conflict too, since nothing shows that it holds a
    // pack of this kind. Without a folder the check is passed.
    if (plugins.hasFolder(pluginId) && !(installed && isPurePack(kind, installed))) {
      return refuse("conflict");
    }
    const result = await catalogue.download(entry, plugins.installPack);
    if (!result.ok) {
      // Failures come in two shapes: the installer may give a "message", the catalogue a "detail".
      // Whichever is there is handed on as the message, and an empty one is left out.
      const message = "message" in result ? result.message : "detail" in result && result.detail;
      return {
        ...refuse("error" in result ? result.error : "failed"),
        ...(message && { message }),
      };
    }
    plugins.notifyChanged(pluginId);
    // Asked again after the installation, because replacing an older pack keeps its state: one
    // that was on needs no switching, a new one or one that was off does.
    let enabled = plugins.getPlugin(pluginId)?.status === "enabled";
    if (!enabled) {
      const answer = await plugins.setEnabled(pluginId, true);
      // A failed switch doesn't undo the installation. The answer is still ok, with enabled set to
      // false, so callers have to look at both.
      enabled = answer.ok && answer.status === "enabled";
      // The second notice is for the change of state; the first went out when the pack was
      // installed but perhaps still off.
      plugins.notifyChanged(pluginId);
    }
    return { ok: true, label, enabled };
  }

  return { once, installedState, downloadPack };
}
