// The description that every plugin brings in its plugin.json: who it is and what it asks for. What it
// contributes is read beside it. One pass names every problem, in the language of the interface.

import { isRecord, ownValue } from "../../../basics/common/objects";
import { getMainLanguage, getPluginTexts, tMain } from "../../../i18n/main/i18n-main";
import { isValidPluginId } from "../../common/plugin-id";
import type { PermissionInfo, PermissionLevel, PluginManifest } from "../../common/records";
import { shownName, shownText } from "../../common/shown-text";
import { readCommands, readDesigns, readLanguages, readPanels } from "./contributions";
import { localizeManifest } from "./manifest-texts";
import { validateSettingsSchema } from "./settings-schema";

export const MANIFEST_FILENAME = "plugin.json";
/**
 * The size is compared before the text is parsed, when a folder is read and when a plugin is
 * installed. Messages divide it by 1024, so the user sees 64.
 */
export const MANIFEST_MAX_BYTES = 64 * 1024;
export const PLUGIN_API_VERSION = 1;
export const MAX_NETWORK_HOSTS = 5;
/**
 * These limits count what is written, before duplicates are dropped: 21 times the same permission
 * is refused, although one would remain.
 */
const MAX_PERMISSIONS = 20;
const MAX_CAPABILITIES = 20;
const MAX_DEPENDENCIES = 20;
const MAX_WARNINGS = 20;
/**
 * Lives as long as the process and is shared by every validation, so each distinct text reaches
 * the console once.
 */
const warned = new Set<string>();

/** "high" changes notes or what the user is asked, or connects outside; "medium" sees notes. */
const LEVELS = {
  "notes.read": "medium",
  "notes.create": "medium",
  "notes.update": "high",
  "files.save": "low",
  network: "high",
  storage: "low",
  "ui.command": "low",
  "ui.panel": "low",
  "ui.settings": "low",
  "language.provide": "high",
  "design.provide": "low",
} as const satisfies Record<string, PermissionLevel>;

/** Labels are translated when they are read. */
export const PERMISSIONS: Readonly<Record<string, Omit<PermissionInfo, "id">>> = Object.freeze(
  Object.fromEntries(
    Object.entries(LEVELS).map(([id, level]) => [
      id,
      Object.freeze({
        level,
        // A getter, so each read asks for the text again and follows a change of language. Copying
        // the object with a spread would fix the label in the language of that moment.
        get label() {
          return tMain(`err.perm.${id as keyof typeof LEVELS}`);
        },
      }),
    ]),
  ),
);

/** Claims on features that change how the application treats the plugin, and the right they need. */
export const CAPABILITIES = Object.freeze({ "checklist.quick-edit": "notes.update" });

/**
 * Used for the warnings alone. An unknown field never makes a manifest invalid, and a new field
 * that readManifest learns to read must be added here too, or each plugin that uses it is warned
 * about.
 */
const KNOWN_FIELDS = [
  "id",
  "name",
  "version",
  "apiVersion",
  "description",
  "author",
  "permissions",
  "contributes",
  "network",
  "background",
  "minAppVersion",
  "maxAppVersion",
  "license",
  "repository",
  "dependencies",
  "capabilities",
  "locales",
];

/**
 * Anchored at both ends: "1.2" and "1.2.3-beta" are refused.
 */
const VERSION = /^\d+\.\d+\.\d+$/;
/**
 * An exact version or a lower bound, such as "1.2.3" or ">=1.2.3". Other range signs, such as
 * "^1.2.3", don't match.
 */
const DEPENDENCY_VERSION = /^(>=)?\d+\.\d+\.\d+$/;
/** They would fake lines or layout where the text is shown, above all in the question for consent. */
const CONTROL = /[\p{Cc}\u2028\u2029]/u;
/**
 * The double negation means every control character except line feed and carriage return, so a
 * description may have several lines, but a tab is refused.
 */
const CONTROL_BUT_LINES = /[^\P{Cc}\n\r]|[\u2028\u2029]/u;

/**
 * `ok` is true exactly when `manifest` is set and `errors` is empty. `warnings` is absent when the
 * value was no object at all.
 */
export interface ManifestValidationResult {
  ok: boolean;
  manifest: PluginManifest | null;
  errors: string[];
  warnings?: string[];
}

/**
 * Puts the translated texts into a copy, reads that copy while collecting errors, and hands out
 * the manifest only if there were none. When texts from a language pack were used and something is
 * wrong, a second pass without them decides whether the plugin itself is at fault.
 */
export function validateManifest(
  raw: unknown,
  folder?: string,
  { usePackTexts = true } = {},
): ManifestValidationResult {
  // Taken from the raw value, because the pack's texts are looked up by id and are needed before
  // the copy can be made.
  const givenId = ownValue(raw, "id");
  const packTexts =
    usePackTexts && isValidPluginId(givenId) ? getPluginTexts(givenId, "manifest") : null;
  const copy = localizeManifest(raw, getMainLanguage(), packTexts);
  if (!isRecord(copy)) {
    return { ok: false, manifest: null, errors: [tMain("err.pl.mfNotObject2")] };
  }
  const errors: string[] = [];
  // Comes back complete even when something was wrong, with empty values in place of the bad ones.
  // It must not leave this function unless `errors` is empty.
  const manifest = readManifest(copy, folder, errors);
  const { id } = manifest;
  const warnings = Object.keys(copy)
    .filter((field) => !KNOWN_FIELDS.includes(field))
    .slice(0, MAX_WARNINGS)
    .map((field) => `Unknown manifest field "${field}" in plugin "${id || folder || "?"}"`);
  for (const warning of warnings) warnOnce(warning);
  if (errors.length === 0) return { ok: true, manifest, errors, warnings };

  if (packTexts && Object.keys(packTexts).length > 0) {
    // With `usePackTexts` off, `packTexts` is null in the inner call, so this repeats once at
    // most. A bad translation therefore can't disable a plugin whose own texts are fine.
    const own = validateManifest(raw, folder, { usePackTexts: false });
    if (own.ok) {
      console.warn(
        `[Vrelka Wiki] Plugin "${id}": Die Texte des Sprachpakets sind ungültig (${errors[0]}) und werden nicht benutzt.`,
      );
      return own;
    }
  }
  return { ok: false, manifest: null, errors, warnings };
}

/** Descriptions are read at every request of their plugin. */
function warnOnce(warning: string): void {
  if (warned.has(warning)) return;
  warned.add(warning);
  console.warn(`[Vrelka Wiki] ${warning}`);
}

/**
 * Also takes ids that aren't in the table, such as the `network@host` grants: they are shown as
 * they stand and count as "high". Looking at own keys alone keeps a name like "constructor" from
 * finding something inherited.
 */
export function describePermission(id: string): PermissionInfo {
  const known = Object.hasOwn(PERMISSIONS, id) ? PERMISSIONS[id] : undefined;
  return { id, label: known?.label ?? id, level: known?.level ?? "high" };
}

/** An unreadable version of the application blocks no plugin. */
export function isAppVersionCompatible(
  manifest: Pick<PluginManifest, "minAppVersion" | "maxAppVersion"> | null | undefined,
  appVersion: string | null = ownVersion(),
): boolean {
  if (!manifest) return false;
  const { minAppVersion, maxAppVersion } = manifest;
  // An empty string has no X.Y.Z, so compareSemver gives null, which is neither -1 nor 1, and both
  // checks let it pass. Both bounds are inclusive: 1.2.0 satisfies a minimum of 1.2.0. Passing
  // undefined uses the application's own version, passing null means unknown.
  const version = appVersion ?? "";
  if (minAppVersion && compareSemver(version, minAppVersion) === -1) return false;
  return !(maxAppVersion && compareSemver(version, maxAppVersion) === 1);
}

/** Looks at the leading X.Y.Z alone; null when one of the two has none. */
export function compareSemver(first: string, second: string): 1 | 0 | -1 | null {
  // The parts are compared as numbers, not as text: for "1.10.0" and "1.9.3" the second part gives
  // 10 - 9 = 1, so the first is newer. The pattern has no end anchor, which makes "2.0.0-beta"
  // equal to "2.0.0".
  const [left, right] = [first, second].map((text) => /^(\d+)\.(\d+)\.(\d+)/.exec(text)?.slice(1));
  if (!left || !right) return null;
  for (const [index, digits] of left.entries()) {
    const difference = Number(digits) - Number(right[index]);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}

/**
 * Takes a host with its port and nothing else; a scheme, a path or a missing port gives null.
 * `key` is the uniform spelling that is stored and granted: " Server:0443 " becomes "server:443".
 */
export function parseNetworkHost(
  value: unknown,
): { host: string; port: number; key: string } | null {
  if (typeof value !== "string") return null;
  const text = value.trim().toLowerCase();
  const parts = /^(\[[0-9a-f:]{2,45}\]|[a-z0-9](?:[a-z0-9.-]{0,251}[a-z0-9])?):(\d{1,5})$/.exec(
    text,
  );
  const [, host = "", digits] = parts ?? [];
  const port = Number(digits);
  // Without a match `host` is empty, and that is refused first. The last pattern refuses empty
  // labels and labels that begin or end with a hyphen, which the pattern above lets through.
  if (!host || port < 1 || port > 65535 || /\.\.|\.-|-\./.test(host)) return null;
  return { host, port, key: `${host}:${port}` };
}

declare const APPLICATION_VERSION: string | undefined;

function ownVersion(): string | null {
  // `typeof` gives "undefined" for a name that doesn't exist at run time, where reading it
  // directly would raise.
  return typeof APPLICATION_VERSION === "string" ? APPLICATION_VERSION : null;
}

type RawRecord = Record<string, unknown>;

/**
 * Adds to the caller's `errors` and goes on with a neutral value after each problem, which is how
 * one pass can name them all.
 */
function readManifest(raw: RawRecord, folder: string | undefined, errors: string[]) {
  const id = isValidPluginId(raw.id) ? raw.id : "";
  if (!id) errors.push(tMain("err.pl.mfBadId"));
  else if (folder !== undefined && folder !== id) {
    errors.push(tMain("err.pl.mfIdFolder", { id, folder }));
  }
  const name = shownName(raw.name);
  if (!name || name.length > 80 || CONTROL.test(name)) errors.push(tMain("err.pl.mfBadName"));
  const version = typeof raw.version === "string" && VERSION.test(raw.version) ? raw.version : "";
  if (!version) errors.push(tMain("err.pl.mfBadVersion"));
  // Compared strictly: the string "1" is refused.
  if (raw.apiVersion !== PLUGIN_API_VERSION) {
    errors.push(tMain("err.pl.mfBadApi", { api: PLUGIN_API_VERSION }));
  }
  // An absent field is fine and becomes "", but null or another type is an error. `needed` doesn't
  // make the field mandatory; it refuses one that is there but blank. The length is that of the
  // raw text.
  const text = (field: string, max: number, refused: RegExp, needed: boolean, message: string) => {
    const value = raw[field];
    if (value === undefined) return "";
    if (
      typeof value === "string" &&
      value.length <= max &&
      !refused.test(value) &&
      (!needed || value.trim() !== "")
    ) {
      return shownText(value);
    }
    errors.push(message);
    return "";
  };
  const description = text(
    "description",
    400,
    CONTROL_BUT_LINES,
    false,
    tMain("err.pl.mfBadDescription"),
  );
  const author = text("author", 80, CONTROL, false, tMain("err.pl.mfBadAuthor"));

  // Has to come before the contributions, the settings and the hosts, which all receive this list.
  const permissions = readPermissions(raw.permissions, errors);
  const { contributes } = raw;
  if (contributes !== undefined && !isRecord(contributes)) {
    errors.push(tMain("err.pl.mfContributes"));
  }
  const section = { contributes, permissions, errors };
  const commands = readCommands(section);
  const settings = validateSettingsSchema(contributes, permissions, errors);
  const panels = readPanels(section);
  const hosts = readHosts(raw.network, permissions, errors);
  const languages = readLanguages(section);
  const designs = readDesigns(section);

  const onlyShows = panels.length > 0 || languages.length > 0 || designs.length > 0;
  // The default when the manifest says nothing: one panel and no command gives false, a command
  // gives true, and so does a plugin that contributes nothing. When true, the folder is expected
  // to hold an index.html.
  let background = commands.length > 0 || !onlyShows;
  if (typeof raw.background === "boolean") background = raw.background;
  else if (raw.background !== undefined) errors.push(tMain("err.pl.mfBadBackground"));

  const appVersion = (value: unknown, message: string) => {
    if (value === undefined) return null;
    if (typeof value === "string" && VERSION.test(value)) return value;
    errors.push(message);
    return null;
  };
  const minAppVersion = appVersion(raw.minAppVersion, tMain("err.pl.mfBadMinAppVersion"));
  const maxAppVersion = appVersion(raw.maxAppVersion, tMain("err.pl.mfBadMaxAppVersion"));
  // Compared only when both are valid, so a bad version isn't reported twice. Equal bounds are
  // allowed.
  if (minAppVersion && maxAppVersion && compareSemver(minAppVersion, maxAppVersion) === 1) {
    errors.push(tMain("err.pl.mfBadAppVersionRange"));
  }
  const license = text("license", 80, CONTROL, true, tMain("err.pl.mfBadLicense"));
  const repository = text("repository", 240, CONTROL, true, tMain("err.pl.mfBadRepository"));
  const dependencies = readDependencies(raw.dependencies, errors);
  const capabilities = readCapabilities(raw.capabilities, errors);

  const manifest: PluginManifest = {
    id,
    name,
    version,
    apiVersion: PLUGIN_API_VERSION,
    description,
    author,
    minAppVersion,
    maxAppVersion,
    license,
    repository,
    dependencies,
    capabilities,
    permissions,
    commands,
    settings,
    panels,
    network: { hosts },
    languages,
    designs,
    background,
  };
  return manifest;
}

function readPermissions(value: unknown, errors: string[]): string[] {
  if (value === undefined) return [];
  if (!Array.isArray(value) || value.length > MAX_PERMISSIONS) {
    errors.push(tMain("err.pl.mfBadPermissions", { max: MAX_PERMISSIONS }));
    return [];
  }
  const permissions = new Set<string>();
  for (const entry of value) {
    // A bad entry is reported by itself and the good ones stay, so that later checks don't report
    // missing rights that were in fact asked for.
    if (typeof entry === "string" && Object.hasOwn(PERMISSIONS, entry)) permissions.add(entry);
    else errors.push(tMain("err.pl.mfUnknownPermission", { permission: quote(entry) }));
  }
  return [...permissions];
}

function readDependencies(value: unknown, errors: string[]): Record<string, string> {
  if (value === undefined) return {};
  const entries = isRecord(value) ? Object.entries(value) : [];
  const isFine = (entry: [string, unknown]): entry is [string, string] =>
    isValidPluginId(entry[0]) && typeof entry[1] === "string" && DEPENDENCY_VERSION.test(entry[1]);
  if (isRecord(value) && entries.length <= MAX_DEPENDENCIES && entries.every(isFine)) {
    // All or nothing: one bad entry gives one message and an empty result. The filter drops
    // nothing here, since every entry has already passed.
    return Object.fromEntries(entries.filter(isFine));
  }
  errors.push(tMain("err.pl.mfBadDependencies"));
  return {};
}

function readCapabilities(value: unknown, errors: string[]): string[] {
  if (value === undefined) return [];
  const isKnown = (entry: unknown) =>
    typeof entry === "string" && Object.hasOwn(CAPABILITIES, entry);
  if (Array.isArray(value) && value.length <= MAX_CAPABILITIES && value.every(isKnown)) {
    return [...new Set<string>(value)];
  }
  errors.push(tMain("err.pl.mfBadCapabilities"));
  return [];
}

function readHosts(network: unknown, permissions: string[], errors: string[]): string[] {
  if (network === undefined) return [];
  if (!isRecord(network)) {
    errors.push(tMain("err.pl.mfNetworkObject"));
    return [];
  }
  if (!Array.isArray(network.hosts) || network.hosts.length > MAX_NETWORK_HOSTS) {
    errors.push(tMain("err.pl.mfNetworkHosts", { max: MAX_NETWORK_HOSTS }));
    return [];
  }
  const hosts = new Set<string>();
  for (const entry of network.hosts) {
    const host = parseNetworkHost(entry);
    // The set holds the uniform spelling, so hosts that differ only in case or in leading zeros of
    // the port count once.
    if (host) hosts.add(host.key);
    else errors.push(tMain("err.pl.mfBadHost", { entry: quote(entry) }));
  }
  // Hosts without the "network" right are an error, while the right without hosts is accepted
  // here.
  if (hosts.size > 0 && !permissions.includes("network")) {
    errors.push(tMain("err.pl.mfHostsPermission"));
  }
  return [...hosts];
}

/**
 * The JSON form escapes line breaks and other control characters, so a bad entry can't break up
 * the message that quotes it.
 */
function quote(entry: unknown): string {
  try {
    return JSON.stringify(entry);
  } catch {
    // Thousands of lists, one in the other.
    return "[…]";
  }
}
