// Keeps the user's decisions about plugins and answers what each plugin is, may do and contributes.
// Consent is asked for by the back end, so no page can fake it.
import { lstatSync, rmSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { isRecord, ownValue, withOwnValue } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import { isValidPluginId } from "../../common/plugin-id";
import type {
  DesignContribution,
  LanguageContribution,
  PermissionInfo,
  PluginCommand,
  PluginGrantState,
  PluginListEntry,
  PluginManifest,
  PluginPanel,
  PluginRecord,
  PluginSettingField,
  PluginSettingsView,
  SettingResult,
  SettingValues,
  SwitchResult,
  UninstallResult,
} from "../../common/records";
import type { PluginGateInfo } from "../calls/plugin-services";
import { defaultCapabilitiesFor, isDefaultPlugin } from "./default-plugins";
import { describePermission, isAppVersionCompatible } from "./manifest";
import {
  effectiveNetworkHosts,
  effectivePermissions,
  evaluatePluginStatus,
  readPluginFolder,
  requiredGrants,
  scanPlugins,
} from "./plugin-folders";
import { coerceValue, resolveValues } from "./settings-schema";

/** Two settings that belong to the application and stand among those of the plugin. */
export const KEEP_RUNNING_KEY = "keepRunning";
/**
 * Both keys are repeated in RESERVED_KEYS of settings-schema.ts. If one is changed only here, a
 * plugin could declare a field under the same key.
 */
export const QUICK_EDIT_KEY = "quickTaskEdits";
export const QUICK_EDIT_CAPABILITY = "checklist.quick-edit";

/**
 * Holds what the manifest asks for at the time of the question, with the permissions already
 * described for display.
 */
export interface EnableConsentRequest {
  id: string;
  name: string;
  permissions: PermissionInfo[];
  networkHosts: string[];
}

export interface LanguagePluginEntry {
  pluginId: string;
  dir: string;
  languages: LanguageContribution[];
}

export interface DesignPluginEntry {
  pluginId: string;
  name: string;
  version: string;
  dir: string;
  designs: DesignContribution[];
}

/**
 * Reading and writing are synchronous, so a read followed by a write cannot be interrupted by
 * other work of this process. Without the two optional settings functions, settings read as empty
 * and writing them does nothing.
 */
interface ManagerServices {
  getPluginsDir(): string;
  /** The stored decisions by plugin. */
  readState(): unknown;
  writeState(grants: Record<string, PluginGrantState>): void;
  /** Only the answer true is consent. */
  confirmEnable(request: EnableConsentRequest): unknown;
  readSettings?(): unknown;
  writeSettings?(settings: Record<string, unknown>): void;
  appVersion?: string | null;
}

export type PluginManager = ReturnType<typeof createPluginManager>;

/**
 * Folder, grants and settings are read anew for each answer, so changed files or decisions show at
 * once. The only thing remembered between calls is the end of the queue.
 */
export function createPluginManager(services: ManagerServices) {
  const { getPluginsDir, confirmEnable, appVersion } = services;
  let last: Promise<unknown> = Promise.resolve();

  /** Two quick clicks must not overwrite each other's decision. */
  function inTurn<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    // Work starts once the turn before it has settled. The caller gets a rejection through turn,
    // while last swallows it, so one failure does not block those that follow. Work must not await
    // another inTurn call: that one would wait for the very turn it is part of.
    const turn = last.then(work);
    last = turn.catch(() => undefined);
    return turn;
  }

  // Since writeGrant starts from this cleaned copy, the next write also drops malformed entries of
  // other plugins from the store.
  const readGrants = () => normalizeState(services.readState());
  const readSettings = (): Record<string, unknown> => {
    const settings = services.readSettings?.();
    return isRecord(settings) ? settings : {};
  };
  // Writes the whole map back with one entry changed. Callers pass undefined to drop the entry of
  // a plugin.
  const writeOwnSettings = (id: string, own: Record<string, unknown> | undefined) =>
    services.writeSettings?.(withOwnValue(readSettings(), id, own));
  const writeGrant = (id: string, grant: PluginGrantState | undefined) =>
    services.writeState(withOwnValue(readGrants(), id, grant) as Record<string, PluginGrantState>);

  // The source of all contributions: a plugin that is disabled, invalid or waiting for approval
  // adds nothing. Grants are read once and looked up by folder name.
  function listEnabled(): { folder: string; manifest: PluginManifest }[] {
    const grants = readGrants();
    return scanPlugins(getPluginsDir()).flatMap((record) => {
      const grant = grantOf(grants, record.folder);
      const isEnabled = evaluatePluginStatus(record, grant, { appVersion }) === "enabled";
      return isEnabled && record.manifest
        ? [{ folder: record.folder, manifest: record.manifest }]
        : [];
    });
  }

  // The id is checked before it becomes part of a path, and null is the answer for a malformed one
  // only. Permissions and hosts are the effective ones, so they are empty while the status is
  // "needs-approval", whatever the manifest lists.
  function getPlugin(id: unknown): PluginGateInfo | null {
    if (!isValidPluginId(id)) return null;
    const plugin = readPluginFolder(getPluginsDir(), id);
    const grant = grantOf(readGrants(), id);
    return {
      plugin,
      status: evaluatePluginStatus(plugin, grant, { appVersion }),
      permissions: effectivePermissions(plugin, grant, { appVersion }),
      networkHosts: effectiveNetworkHosts(plugin, grant, { appVersion }),
    };
  }

  const getManifest = (id: unknown): PluginManifest | null =>
    isValidPluginId(id) ? readPluginFolder(getPluginsDir(), id).manifest : null;

  // Works for disabled plugins too. Values are built from the schema, so a stored key without a
  // field in it does not appear: with { size: 3, keepRunning: true } stored and withHost false,
  // keepRunning is left out.
  function viewSettings(id: unknown, withHost: boolean): PluginSettingsView | null {
    const manifest = getManifest(id);
    if (!manifest) return null;
    const schema = [...manifest.settings, ...(withHost ? hostFields(manifest) : [])];
    return { schema, values: resolveValues(schema, ownValue(readSettings(), manifest.id)) };
  }

  function listPlugin(record: PluginRecord, grants: GrantStates): PluginListEntry {
    const { folder, manifest, errors, warnings = [] } = record;
    const status = evaluatePluginStatus(record, grantOf(grants, folder), { appVersion });
    const isBuiltin = isDefaultPlugin(folder);
    // Without a manifest the folder name is the only name there is, so it serves as both id and
    // name.
    if (!manifest) return { ...BROKEN, id: folder, name: folder, errors, warnings, isBuiltin };
    // Takes out what the list entry must not carry in its raw form. The rest, such as commands and
    // panels, passes through unchanged.
    const { network, languages, designs, settings: _, apiVersion: __, ...facts } = manifest;
    const own = ownValue(readSettings(), folder);
    // The facts are spread first, so that the described permissions replace the plain ids. Hosts
    // are those the manifest asks for, not those granted as in getPlugin. A stored keepRunning
    // counts only while the manifest still has background set.
    return {
      ...facts,
      permissions: manifest.permissions.map(describePermission),
      hasLanguages: languages.length > 0,
      hasDesigns: designs.length > 0,
      networkHosts: network.hosts,
      keepRunning: manifest.background && ownValue(own, KEEP_RUNNING_KEY) === true,
      status,
      errors: [],
      warnings,
      isBuiltin,
    };
  }

  return {
    getPlugin,

    list(): { pluginsDir: string; plugins: PluginListEntry[] } {
      const pluginsDir = getPluginsDir();
      const grants = readGrants();
      return {
        pluginsDir,
        plugins: scanPlugins(pluginsDir).map((record) => listPlugin(record, grants)),
      };
    },

    listCommands: (): PluginCommand[] =>
      listEnabled().flatMap(({ manifest: { id: pluginId, name: pluginName, commands } }) =>
        commands.map((command) => ({ pluginId, pluginName, ...command })),
      ),

    listPanels: (): PluginPanel[] =>
      listEnabled().flatMap(({ manifest: { id: pluginId, name: pluginName, panels } }) =>
        panels.map((panel) => ({ pluginId, pluginName, ...panel })),
      ),

    listLanguagePlugins: (): LanguagePluginEntry[] =>
      listEnabled()
        .filter(({ manifest }) => manifest.languages.length > 0)
        .map(({ folder, manifest: { id: pluginId, languages } }) => ({
          pluginId,
          dir: join(getPluginsDir(), folder),
          languages,
        })),

    listDesignPlugins: (): DesignPluginEntry[] =>
      listEnabled()
        .filter(({ manifest }) => manifest.designs.length > 0)
        .map(({ folder, manifest: { id: pluginId, name, version, designs } }) => ({
          pluginId,
          name,
          version,
          dir: join(getPluginsDir(), folder),
          designs,
        })),

    // The turn lasts as long as the question is open, so later switches and settings wait for the
    // user's answer.
    setEnabled: (id: unknown, enabled: unknown): Promise<SwitchResult> =>
      inTurn(async () => {
        if (!isValidPluginId(id) || typeof enabled !== "boolean") {
          return { ok: false, error: "invalid-request" };
        }
        // This one reading of the manifest feeds both the question and the grant, which keeps the
        // two in agreement.
        const { manifest, errors } = readPluginFolder(getPluginsDir(), id);
        if (!manifest) return { ok: false, error: "invalid-plugin", errors };
        // Switching off skips the version check and the question, so a plugin that no longer suits
        // the application can still be turned off.
        if (enabled) {
          if (!isAppVersionCompatible(manifest, appVersion)) {
            return { ok: false, error: "incompatible" };
          }
          const { name, permissions, network } = manifest;
          // The hosts are copied, so whoever receives the request cannot change the list from
          // which the grant is made afterwards.
          const consent = await confirmEnable({
            id,
            name,
            permissions: permissions.map(describePermission),
            networkHosts: [...network.hosts],
          });
          if (consent !== true) return { ok: false, cancelled: true };
          // During the await the folder may have been removed, for instance by uninstall, which
          // does not queue. A grant written now would outlive its plugin.
          if (!getManifest(id)) return { ok: false, error: "not-found" };
        }
        // What the user has seen counts, not what the folder may hold by now.
        writeGrant(id, { enabled, granted: enabled ? requiredGrants(manifest) : [] });
        // The status comes from the files as they are now, so ok can go with "needs-approval". If
        // the user agreed to "notes.read" and the files asked for "network" meanwhile, the grant
        // no longer suffices.
        return { ok: true, status: getPlugin(id)?.status ?? "invalid" };
      }),

    /** Before other files take the place of these: new code never inherits what the old one got. */
    revoke: (id: string): Promise<void> =>
      inTurn(() => {
        // Only an existing decision is overwritten, so a plugin the user never decided on gets no
        // entry. A revoke called during an open question runs after it and undoes that consent.
        if (grantOf(readGrants(), id)) writeGrant(id, { enabled: false, granted: [] });
      }),

    /** All that the plugin itself may see of its settings. */
    getSettings: (id: unknown) => viewSettings(id, false),
    // For the application's own views, as it includes the switches the plugin must not see.
    getSettingsWithHost: (id: unknown) => viewSettings(id, true),
    getSettingValues: (id: unknown): SettingValues => viewSettings(id, false)?.values ?? {},

    setSetting: (id: string, key: unknown, value: unknown): Promise<SettingResult> =>
      inTurn(() => {
        // The application's fields are needed here, both to set them and to keep them when another
        // setting is saved.
        const view = viewSettings(id, true);
        if (!view) return { ok: false, error: "invalid-plugin" };
        // Searching the schema instead of indexing an object means that inherited names such as
        // "constructor" find nothing.
        const field = view.schema.find((candidate) => candidate.key === key);
        if (!field) return { ok: false, error: "unknown-setting" };
        const coerced = coerceValue(field, value);
        if (!coerced.ok) return { ok: false, error: "invalid-value", message: coerced.error };
        const stored = ownValue(readSettings(), id);
        // Rebuilds the entry from values that still fit. With { mode: "b", keepRunning: true }
        // stored and "b" no longer offered, setting size to 3 stores { size: 3, keepRunning: true
        // }. Fields never set are refused as undefined and stay absent, so they go on following
        // the default in the manifest.
        const kept = view.schema.flatMap((other) => {
          const own = coerceValue(other, ownValue(stored, other.key));
          return own.ok ? [[other.key, own.value] as const] : [];
        });
        const own = { ...Object.fromEntries(kept), [field.key]: coerced.value };
        writeOwnSettings(id, own);
        // The answer leaves out the application's fields, even when one of them has just been set.
        return { ok: true, values: resolveValues(view.schema.filter(isDeclared), own) };
      }),

    resetSettings: (id: string): Promise<SettingResult> =>
      inTurn(() => {
        const view = viewSettings(id, false);
        if (!view) return { ok: false, error: "invalid-plugin" };
        // The whole entry goes, and with it the application's own switches, not only the fields in
        // the view.
        writeOwnSettings(id, undefined);
        return { ok: true, values: resolveValues(view.schema, {}) };
      }),

    /** The application's switches were set for files that others now replace. */
    clearHostSettings: (id: unknown): Promise<{ ok: boolean }> =>
      inTurn(() => {
        if (!isValidPluginId(id)) return { ok: false };
        // Reads the raw entry without a manifest, so this works even while the plugin's files are
        // absent or broken.
        const stored = ownValue(readSettings(), id);
        if (!isRecord(stored)) return { ok: true };
        // The rest is kept without checking it against any schema; resolveValues sorts out later
        // what no longer fits. { size: 3, keepRunning: true } becomes { size: 3 }, and an entry
        // with nothing left is dropped.
        const { [KEEP_RUNNING_KEY]: _, [QUICK_EDIT_KEY]: __, ...own } = stored;
        writeOwnSettings(id, Object.keys(own).length > 0 ? own : undefined);
        return { ok: true };
      }),

    isQuickEditEnabled(id: unknown): boolean {
      const info = getPlugin(id);
      const manifest = info?.plugin.manifest;
      // Ends the permission together with the plugin: a stored true has no effect while the plugin
      // is disabled or needs approval.
      if (info?.status !== "enabled" || !manifest) return false;
      const own = ownValue(readSettings(), manifest.id);
      return (
        hasCapability(manifest, QUICK_EDIT_CAPABILITY) && ownValue(own, QUICK_EDIT_KEY) === true
      );
    },

    /** What the plugin is doing must have been ended before. */
    uninstall(id: unknown): UninstallResult {
      // This method does not queue and answers synchronously, so it can run while setEnabled waits
      // for the user.
      const invalid = {
        ok: false,
        error: "invalid-id",
        message: tMain("err.plugin.invalidId"),
      } as const;
      if (!isValidPluginId(id)) return invalid;
      if (isDefaultPlugin(id)) {
        const message = tMain("err.plugin.builtinProtected");
        return { ok: false, error: "builtin-protected", message };
      }
      const pluginsDir = resolve(getPluginsDir());
      const folder = resolve(pluginsDir, id);
      // The folder must be a direct child of the plugins folder before anything is deleted. With
      // /p as that folder, "../x" would resolve to /x, whose parent is not /p.
      if (dirname(folder) !== pluginsDir) return invalid;
      // lstat does not follow links, so a linked plugin counts as not found and its target is left
      // alone. A missing entry gives undefined instead of throwing.
      if (!lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()) {
        return { ok: false, error: "not-found", message: tMain("err.pl.pluginMissing") };
      }
      // Decisions go before files: if the deletion fails, whatever remains has no grant and is not
      // enabled.
      writeGrant(id, undefined);
      writeOwnSettings(id, undefined);
      rmSync(folder, { recursive: true, force: true });
      return { ok: true, id };
    },
  };
}

type GrantStates = Record<string, PluginGrantState>;

/**
 * Spread into the entry of every broken plugin. The copy is shallow, so these arrays and the
 * dependencies object are shared and must not be changed in place. The omitted fields are those
 * listPlugin has to supply.
 */
const BROKEN: Omit<PluginListEntry, "id" | "name" | "errors" | "warnings" | "isBuiltin"> = {
  version: "",
  description: "",
  author: "",
  minAppVersion: null,
  maxAppVersion: null,
  license: "",
  repository: "",
  dependencies: {},
  capabilities: [],
  hasLanguages: false,
  hasDesigns: false,
  permissions: [],
  commands: [],
  panels: [],
  networkHosts: [],
  background: false,
  status: "invalid",
};

/** A clean copy of whatever is stored. */
function normalizeState(stored: unknown): GrantStates {
  if (!isRecord(stored)) return {};
  return Object.fromEntries(
    Object.entries(stored)
      .filter(([id, grant]) => isValidPluginId(id) && typeof grant === "object" && grant !== null)
      .map(([id, grant]) => {
        // Stored data may have any shape. { enabled: 1, granted: ["network", 5] } becomes {
        // enabled: false, granted: ["network"] }: only a real true enables, and only texts count
        // as grants.
        const granted = ownValue(grant, "granted");
        const texts = Array.isArray(granted) ? granted : [];
        return [
          id,
          {
            enabled: ownValue(grant, "enabled") === true,
            granted: texts.filter((text): text is string => typeof text === "string"),
          },
        ];
      }),
  );
}

/**
 * The cast holds only for grants that went through normalizeState, so pass the result of
 * readGrants and not the raw store.
 */
function grantOf(grants: GrantStates, id: string): PluginGrantState | undefined {
  return ownValue(grants, id) as PluginGrantState | undefined;
}

/** Capabilities change how the application treats a plugin, so only its own plugins have any. */
function hasCapability(manifest: PluginManifest, capability: string): boolean {
  // For a default plugin, the capabilities in its manifest and those from the built-in list both
  // count.
  const { id, capabilities } = manifest;
  return (
    isDefaultPlugin(id) && [...capabilities, ...defaultCapabilitiesFor(id)].includes(capability)
  );
}

/**
 * An absent field cannot be set either: setSetting then answers "unknown-setting". The host mark
 * is what isDeclared later filters by.
 */
function hostFields(manifest: PluginManifest): PluginSettingField[] {
  const field = (key: typeof KEEP_RUNNING_KEY | typeof QUICK_EDIT_KEY, name: HostFieldName) => ({
    key,
    label: tMain(`err.${name}.label`),
    description: tMain(`err.${name}.description`),
    type: "toggle" as const,
    default: false,
    host: true as const,
  });
  return [
    ...(manifest.background ? [field(KEEP_RUNNING_KEY, "keepRunning")] : []),
    ...(hasCapability(manifest, QUICK_EDIT_CAPABILITY) ? [field(QUICK_EDIT_KEY, "quickEdit")] : []),
  ];
}

/**
 * Picks the translated texts and is not the stored key: "quickEdit" here belongs to the key
 * "quickTaskEdits".
 */
type HostFieldName = "keepRunning" | "quickEdit";

/**
 * normalizeField builds its fields without copying a host mark, so a plugin cannot pass its own
 * field off as the application's.
 */
const isDeclared = (field: PluginSettingField) => !field.host;
