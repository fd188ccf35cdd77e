// The description that every plugin brings in its plugin.json: who it is, what it asks for and what it
// contributes. One pass names every problem, in the language of the interface.

import { isRecord, ownValue } from "../../../basics/common/objects";
import { getMainLanguage, getPluginTexts, tMain } from "../../../i18n/main/i18n-main";
import { isValidPluginId, PLUGIN_ID_PATTERN } from "../../common/plugin-id";
import type {
  CommandContribution,
  CommandPlace,
  DesignContribution,
  DesignLayout,
  LanguageContribution,
  PanelContribution,
  PermissionInfo,
  PermissionLevel,
  PluginManifest,
} from "../../common/records";
import { shownName, shownText } from "../../common/shown-text";
import { localizeManifest } from "./manifest-texts";
import { validateSettingsSchema } from "./settings-schema";

export const MANIFEST_FILENAME = "plugin.json";
export const MANIFEST_MAX_BYTES = 64 * 1024;
export const PLUGIN_API_VERSION = 1;
export const MAX_COMMANDS = 10;
export const MAX_PANELS = 5;
export const MAX_NETWORK_HOSTS = 5;
const MAX_PERMISSIONS = 20;
const MAX_CAPABILITIES = 20;
const MAX_DEPENDENCIES = 20;
const MAX_LANGUAGES = 5;
const MAX_DESIGNS = 5;
const MAX_DESIGN_PREVIEWS = 12;
const MAX_WARNINGS = 20;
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
        get label() {
          return tMain(`err.perm.${id as keyof typeof LEVELS}`);
        },
      }),
    ]),
  ),
);

/** Claims on features that change how the application treats the plugin, and the right they need. */
export const CAPABILITIES = Object.freeze({ "checklist.quick-edit": "notes.update" });
export const COMMAND_PLACES: readonly CommandPlace[] = Object.freeze([
  "export",
  "menu",
  "palette",
  "editor-toolbar",
]);
export const DESIGN_LAYOUTS: readonly DesignLayout[] = Object.freeze([
  "sidebar-left",
  "sidebar-right",
  "sidebar-top",
  "sidebar-hidden",
]);
/** Both are built into the application. */
export const RESERVED_LANGUAGE_CODES: readonly string[] = Object.freeze(["de", "en"]);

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

const VERSION = /^\d+\.\d+\.\d+$/;
const DEPENDENCY_VERSION = /^(>=)?\d+\.\d+\.\d+$/;
const DESIGN_ID = /^[a-z][a-z0-9-]{1,31}$/;
const LANGUAGE_CODE = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8})?$/;
const LOCALE = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8}){0,2}$/;
const FILE = /^[A-Za-z0-9][A-Za-z0-9._/-]{0,98}\.([a-z]+)$/;
const IMAGE_ENDINGS = ["png", "jpg", "jpeg", "webp"];
const IMAGE_LIST = ".png, .jpg, .webp";
/** They would fake lines or layout where the text is shown, above all in the question for consent. */
const CONTROL = /[\p{Cc}\u2028\u2029]/u;
const CONTROL_BUT_LINES = /[^\P{Cc}\n\r]|[\u2028\u2029]/u;

export interface ManifestValidationResult {
  ok: boolean;
  manifest: PluginManifest | null;
  errors: string[];
  warnings?: string[];
}

export function validateManifest(
  raw: unknown,
  folder?: string,
  { usePackTexts = true } = {},
): ManifestValidationResult {
  const givenId = ownValue(raw, "id");
  const packTexts =
    usePackTexts && isValidPluginId(givenId) ? getPluginTexts(givenId, "manifest") : null;
  const copy = localizeManifest(raw, getMainLanguage(), packTexts);
  if (!isRecord(copy)) {
    return { ok: false, manifest: null, errors: [tMain("err.pl.mfNotObject2")] };
  }
  const errors: string[] = [];
  const manifest = readManifest(copy, folder, errors);
  const { id } = manifest;
  const warnings = Object.keys(copy)
    .filter((field) => !KNOWN_FIELDS.includes(field))
    .slice(0, MAX_WARNINGS)
    .map((field) => `Unknown manifest field "${field}" in plugin "${id || folder || "?"}"`);
  for (const warning of warnings) warnOnce(warning);
  if (errors.length === 0) return { ok: true, manifest, errors, warnings };

  if (packTexts && Object.keys(packTexts).length > 0) {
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
  const version = appVersion ?? "";
  if (minAppVersion && compareSemver(version, minAppVersion) === -1) return false;
  return !(maxAppVersion && compareSemver(version, maxAppVersion) === 1);
}

/** Looks at the leading X.Y.Z alone; null when one of the two has none. */
export function compareSemver(first: string, second: string): 1 | 0 | -1 | null {
  const [left, right] = [first, second].map((text) => /^(\d+)\.(\d+)\.(\d+)/.exec(text)?.slice(1));
  if (!left || !right) return null;
  for (const [index, digits] of left.entries()) {
    const difference = Number(digits) - Number(right[index]);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}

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
  if (!host || port < 1 || port > 65535 || /\.\.|\.-|-\./.test(host)) return null;
  return { host, port, key: `${host}:${port}` };
}

declare const APPLICATION_VERSION: string | undefined;

function ownVersion(): string | null {
  return typeof APPLICATION_VERSION === "string" ? APPLICATION_VERSION : null;
}

type RawRecord = Record<string, unknown>;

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
  if (raw.apiVersion !== PLUGIN_API_VERSION) {
    errors.push(tMain("err.pl.mfBadApi", { api: PLUGIN_API_VERSION }));
  }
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
    if (host) hosts.add(host.key);
    else errors.push(tMain("err.pl.mfBadHost", { entry: quote(entry) }));
  }
  if (hosts.size > 0 && !permissions.includes("network")) {
    errors.push(tMain("err.pl.mfHostsPermission"));
  }
  return [...hosts];
}

interface Section {
  contributes: unknown;
  permissions: string[];
  errors: string[];
}

/** Raised by the checks of one entry, which is then left out. */
class EntryError extends Error {}

function refuse(message: string): never {
  throw new EntryError(message);
}

function readSection<Entry>(
  { contributes, permissions, errors }: Section,
  rules: {
    name: string;
    max: number;
    badList: string;
    permission: string;
    missingPermission: string;
    label(index: number): string;
    /** Entries before this one have taken the identifiers in `taken`. */
    read(entry: RawRecord, label: string, taken: Set<string>): Entry;
  },
): Entry[] {
  const entries = ownValue(contributes, rules.name);
  if (entries === undefined) return [];
  if (!Array.isArray(entries) || entries.length > rules.max) {
    errors.push(rules.badList);
    return [];
  }
  const taken = new Set<string>();
  const accepted: Entry[] = [];
  for (const [index, entry] of entries.entries()) {
    const label = rules.label(index);
    try {
      if (!isRecord(entry)) refuse(tMain("err.pl.mfNotObject", { label }));
      accepted.push(rules.read(entry, label, taken));
    } catch (error) {
      if (!(error instanceof EntryError)) throw error;
      errors.push(error.message);
    }
  }
  if (accepted.length > 0 && !permissions.includes(rules.permission)) {
    errors.push(rules.missingPermission);
  }
  return accepted;
}

function readCommands(section: Section): CommandContribution[] {
  return readSection(section, {
    name: "commands",
    max: MAX_COMMANDS,
    badList: tMain("err.pl.mfCommands", { max: MAX_COMMANDS }),
    permission: "ui.command",
    missingPermission: tMain("err.pl.mfCommandsPermission"),
    label: (index) => tMain("err.pl.mfCommandLabel", { n: index + 1 }),
    read(entry, label, taken) {
      const { name, ...base } = readTitled(entry, label, taken);
      const where = entry.where === undefined ? ["menu"] : entry.where;
      const isPlace = (place: unknown) => COMMAND_PLACES.includes(place as CommandPlace);
      if (!Array.isArray(where) || where.length === 0 || !where.every(isPlace)) {
        return refuse(
          tMain("err.pl.mfBadWhere", { label: name, places: COMMAND_PLACES.join(", ") }),
        );
      }
      return { ...base, where: [...new Set<CommandPlace>(where)] };
    },
  });
}

function readPanels(section: Section): PanelContribution[] {
  return readSection(section, {
    name: "panels",
    max: MAX_PANELS,
    badList: tMain("err.pl.mfPanels", { max: MAX_PANELS }),
    permission: "ui.panel",
    missingPermission: tMain("err.pl.mfPanelsPermission"),
    label: (index) => tMain("err.pl.mfPanelLabel", { n: index + 1 }),
    read(entry, label, taken) {
      const { name, ...base } = readTitled(entry, label, taken);
      const page = entry.page === undefined ? "panel.html" : entry.page;
      if (
        !isFile(page, ["html"]) ||
        page.split("/").some((part) => !part || part.startsWith("."))
      ) {
        return refuse(tMain("err.pl.mfBadPage", { label: name }));
      }
      return { ...base, page };
    },
  });
}

/** What commands and panels have in common. `name` is for messages. */
function readTitled(entry: RawRecord, label: string, taken: Set<string>) {
  const id = readId(
    entry.id,
    PLUGIN_ID_PATTERN,
    label,
    taken,
    tMain("err.pl.mfBadEntryId", { label }),
  );
  const name = `${label} (${id})`;
  const title = readLabel(entry.title, 60, tMain("err.pl.mfBadTitle", { label: name }));
  return { name, id, title, description: readDescription(entry, name) };
}

function readLanguages(section: Section): LanguageContribution[] {
  return readSection(section, {
    name: "languages",
    max: MAX_LANGUAGES,
    badList: tMain("err.pl.mfLanguages", { max: MAX_LANGUAGES }),
    permission: "language.provide",
    missingPermission: tMain("err.pl.mfLanguagesPermission"),
    label: (index) => `contributes.languages[${index}]`,
    read(entry, label, taken) {
      const { code } = entry;
      if (!matches(code, LANGUAGE_CODE)) return refuse(tMain("err.pl.mfBadCode", { label }));
      if (RESERVED_LANGUAGE_CODES.includes(code)) {
        return refuse(tMain("err.pl.mfReservedCode", { label }));
      }
      if (taken.has(code)) return refuse(tMain("err.pl.mfDuplicateCode", { label, code }));
      taken.add(code);
      const name = { label: `${label} (${code})` };
      const ownName = readLabel(
        shownName(entry.label),
        40,
        tMain("err.pl.mfBadLanguageLabel", name),
      );
      const flag = entry.flag === undefined ? "" : entry.flag;
      if (typeof flag !== "string" || flag.length > 8) {
        return refuse(tMain("err.pl.mfBadFlag", name));
      }
      const locale = entry.locale === undefined ? code : entry.locale;
      if (!matches(locale, LOCALE)) return refuse(tMain("err.pl.mfBadLocale", name));
      const spellcheck = entry.spellcheck === undefined ? null : entry.spellcheck;
      if (entry.spellcheck !== undefined && !matches(spellcheck, LOCALE)) {
        return refuse(tMain("err.pl.mfBadSpellcheck", name));
      }
      return {
        code,
        label: ownName,
        flag: flag.trim(),
        locale,
        spellcheck: spellcheck as string | null,
        files: readLanguageFiles(entry.files, name),
      };
    },
  });
}

function readLanguageFiles(files: unknown, name: { label: string }): LanguageContribution["files"] {
  if (!isRecord(files)) return refuse(tMain("err.pl.mfFilesMissing", name));
  const accepted: Record<string, string> = {};
  for (const [key, file] of Object.entries(files)) {
    if (!["app", "main", "plugins"].includes(key)) {
      return refuse(tMain("err.pl.mfUnknownFileKind", { ...name, key }));
    }
    if (!isFile(file, ["json"])) return refuse(tMain("err.pl.mfBadFileName", { ...name, key }));
    accepted[key] = file;
  }
  const { app, ...others } = accepted;
  return app ? { app, ...others } : refuse(tMain("err.pl.mfAppFileMissing", name));
}

function readDesigns(section: Section): DesignContribution[] {
  return readSection(section, {
    name: "designs",
    max: MAX_DESIGNS,
    badList: tMain("err.pl.mfDesigns", { max: MAX_DESIGNS }),
    permission: "design.provide",
    missingPermission: tMain("err.pl.mfDesignsPermission"),
    label: (index) => `contributes.designs[${index}]`,
    read(entry, label, taken) {
      const id = readId(
        entry.id,
        DESIGN_ID,
        label,
        taken,
        tMain("err.pl.mfBadDesignId", { label }),
      );
      const name = { label: `${label} (${id})` };
      const badFile = (key: string, ext: string) =>
        refuse(tMain("err.pl.mfBadDesignFile", { ...name, key, ext }));
      const ownName = readLabel(shownName(entry.label), 40, tMain("err.pl.mfBadDesignLabel", name));
      const description = readDescription(entry, name.label);
      const layout = entry.layout === undefined ? "sidebar-left" : entry.layout;
      if (!DESIGN_LAYOUTS.includes(layout as DesignLayout)) {
        return refuse(
          tMain("err.pl.mfBadDesignLayout", { ...name, layouts: DESIGN_LAYOUTS.join(", ") }),
        );
      }
      const { css, thumb, previews = [] } = entry;
      if (css === undefined) return refuse(tMain("err.pl.mfDesignFileMissing", name));
      if (!isFile(css, ["css"])) return badFile("css", ".css");
      const isImage = (file: unknown): file is string => isFile(file, IMAGE_ENDINGS);
      if (thumb !== undefined && !isImage(thumb)) return badFile("thumb", IMAGE_LIST);
      if (!Array.isArray(previews) || previews.length > MAX_DESIGN_PREVIEWS) {
        return refuse(tMain("err.pl.mfDesignPreviews", { ...name, max: MAX_DESIGN_PREVIEWS }));
      }
      if (!previews.every(isImage)) return badFile("previews", IMAGE_LIST);
      return {
        id,
        label: ownName,
        description,
        layout: layout as DesignLayout,
        css,
        thumb: thumb ?? previews[0] ?? null,
        previews,
      };
    },
  });
}

/** An identifier counts as taken also when its entry fails a later check. */
function readId(
  id: unknown,
  pattern: RegExp,
  label: string,
  taken: Set<string>,
  message: string,
): string {
  if (!matches(id, pattern)) return refuse(message);
  if (taken.has(id)) return refuse(tMain("err.pl.mfDuplicateId", { label, id }));
  taken.add(id);
  return id;
}

function readLabel(value: unknown, max: number, message: string): string {
  const text = shownText(value);
  return text && text.length <= max ? text : refuse(message);
}

function readDescription({ description }: RawRecord, label: string): string {
  if (description === undefined) return "";
  return typeof description === "string" && description.length <= 200
    ? shownText(description)
    : refuse(tMain("err.pl.mfBadEntryDescription", { label }));
}

function quote(entry: unknown): string {
  try {
    return JSON.stringify(entry);
  } catch {
    // Thousands of lists, one in the other.
    return "[…]";
  }
}

function matches(value: unknown, pattern: RegExp): value is string {
  return typeof value === "string" && pattern.test(value);
}

/** A file below the plugin's folder, with one of the endings. */
function isFile(value: unknown, endings: readonly string[]): value is string {
  return (
    typeof value === "string" &&
    endings.includes(FILE.exec(value)?.[1] ?? "") &&
    !value.includes("//") &&
    !value.split("/").includes("..")
  );
}
