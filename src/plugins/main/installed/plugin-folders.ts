// The installed plugins, one folder each, and whether one is active. Everything is read afresh, so a
// changed file counts from the next look on. Reading runs no plugin code.
import { existsSync, lstatSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../../basics/common/errors";
import { tMain } from "../../../i18n/main/i18n-main";
import type {
  PluginGrantState,
  PluginManifest,
  PluginRecord,
  PluginStatus,
} from "../../common/records";
import {
  isAppVersionCompatible,
  MANIFEST_FILENAME,
  MANIFEST_MAX_BYTES,
  validateManifest,
} from "./manifest";

interface StatusOptions {
  appVersion?: string | null;
}

/** Never raises: what is wrong stands in `errors`. */
export function readPluginFolder(pluginsDir: string, folder: string): PluginRecord {
  const record: PluginRecord = {
    id: folder,
    folder,
    valid: false,
    manifest: null,
    errors: [],
  };
  const raw = readManifestFile(join(pluginsDir, folder));
  if ("error" in raw) return { ...record, errors: [raw.error] };
  const { ok, manifest, errors, warnings = [] } = validateManifest(raw.value, folder);
  const missing = pagesOf(manifest).filter((page) => !existsSync(join(pluginsDir, folder, page)));
  const missed = missing.map((file) => tMain("err.pl.mfMissing", { file }));
  return { ...record, valid: ok, manifest, errors, warnings: [...warnings, ...missed] };
}

/** Whoever opens one that isn't there would see nothing. */
function pagesOf(manifest: PluginManifest | null): string[] {
  const panels = manifest?.panels.map(({ page }) => page) ?? [];
  return [...new Set(manifest?.background ? ["index.html", ...panels] : panels)];
}

/** Hidden folders are left over from installations; a linked folder counts as missing. */
export function scanPlugins(pluginsDir: string): PluginRecord[] {
  let names: string[];
  try {
    names = readdirSync(pluginsDir, { withFileTypes: true })
      .filter((entry) => entry.isDirectory() && !entry.name.startsWith("."))
      .map((entry) => entry.name);
  } catch {
    return [];
  }
  const { compare } = new Intl.Collator("de");
  return names.sort(compare).map((name) => readPluginFolder(pluginsDir, name));
}

export function evaluatePluginStatus(
  record: PluginRecord | null | undefined,
  grants: Partial<PluginGrantState> | null | undefined,
  { appVersion }: StatusOptions = {},
): PluginStatus {
  const manifest = record?.valid ? record.manifest : null;
  if (!manifest) return "invalid";
  if (!isAppVersionCompatible(manifest, appVersion)) return "incompatible";
  if (grants?.enabled !== true) return "disabled";
  const granted = Array.isArray(grants.granted) ? grants.granted : [];
  return requiredGrants(manifest).every((grant) => granted.includes(grant))
    ? "enabled"
    : "needs-approval";
}

/** Each server is confirmed by itself, so a new one asks again. */
export function requiredGrants(manifest: PluginManifest): string[] {
  return [...manifest.permissions, ...manifest.network.hosts.map((host) => `network@${host}`)];
}

export function effectivePermissions(
  record: PluginRecord,
  grants: Partial<PluginGrantState> | null | undefined,
  options?: StatusOptions,
): string[] {
  if (evaluatePluginStatus(record, grants, options) !== "enabled") return [];
  return [...(record.manifest?.permissions ?? [])];
}

export function effectiveNetworkHosts(
  record: PluginRecord,
  grants: Partial<PluginGrantState> | null | undefined,
  options?: StatusOptions,
): string[] {
  const mayConnect = effectivePermissions(record, grants, options).includes("network");
  return mayConnect ? [...(record.manifest?.network.hosts ?? [])] : [];
}

function readManifestFile(folder: string): { value: unknown } | { error: string } {
  const file = MANIFEST_FILENAME;
  const path = join(folder, file);
  try {
    // A link would make another folder's files part of this one.
    if (!lstatSync(folder).isDirectory()) return { error: tMain("err.pl.mfMissing", { file }) };
    const status = lstatSync(path);
    if (!status.isFile()) return { error: tMain("err.pl.mfNotFile", { file }) };
    if (status.size > MANIFEST_MAX_BYTES) {
      return { error: tMain("err.pl.mfTooBig", { file, kb: MANIFEST_MAX_BYTES / 1024 }) };
    }
  } catch {
    return { error: tMain("err.pl.mfMissing", { file }) };
  }
  try {
    return { value: JSON.parse(readFileSync(path, "utf8")) };
  } catch (error) {
    const reason = messageOf(error);
    return { error: tMain("err.pl.mfBadJson", { file, error: reason }) };
  }
}
