// The plugins that the application brings along: copied once into the installation, kept up to date,
// and never brought back after the user has deleted one.
import { cpSync, existsSync, readFileSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { messageOf } from "../../../basics/common/errors";
import { ownValue } from "../../../basics/common/objects";
import type { AppState } from "../../../wiki/main/app-state";
import { isValidPluginId } from "../../common/plugin-id";
import { compareSemver, MANIFEST_FILENAME } from "./manifest";
import {
  listFolders,
  makeStagingFolder,
  mendInterruptedReplacements,
  replacePlugin,
} from "./plugin-replacement";

export const BUILTIN_PLUGIN_IDS: readonly string[] = Object.freeze([
  "aufgaben-kalender",
  "designs",
  "editor-bausteine",
  "export-text",
  "ollama-chat",
]);

/** Rights to features of the application that a plugin holds without asking for them. */
const DEFAULT_CAPABILITIES = { "aufgaben-kalender": ["checklist.quick-edit"] };

export function resolveDefaultDir(base = dirname(fileURLToPath(import.meta.url))): string {
  return join(base, "default-plugins");
}

export function isDefaultPlugin(id: unknown, defaultsDir = resolveDefaultDir()): id is string {
  return (
    isValidPluginId(id) && (BUILTIN_PLUGIN_IDS.includes(id) || isFolder(join(defaultsDir, id)))
  );
}

export function defaultCapabilitiesFor(id: string): string[] {
  return [...((ownValue(DEFAULT_CAPABILITIES, id) as string[] | undefined) ?? [])];
}

/** False as soon as one of the two is no plain X.Y.Z. */
export function isNewerVersion(candidate: unknown, installed: unknown): boolean {
  const isVersion = (text: unknown): text is string =>
    typeof text === "string" && /^\d+\.\d+\.\d+$/.test(text);
  return isVersion(candidate) && isVersion(installed) && compareSemver(candidate, installed) === 1;
}

/** Answers what was copied. What can't be copied now is tried again at the next start. */
export function seedDefaultPlugins({
  pluginsDir,
  defaultsDir = resolveDefaultDir(),
  readState,
  writeState,
}: {
  pluginsDir: string;
  defaultsDir?: string;
  readState(): AppState | undefined;
  writeState(partial: AppState): unknown;
}): string[] {
  const stored = readState()?.seededDefaultPlugins;
  const seeded: unknown[] = Array.isArray(stored) ? [...stored] : [];
  const copied: string[] = [];
  const known = seeded.length;
  for (const id of listFolders(defaultsDir)) {
    if (!isValidPluginId(id) || seeded.includes(id)) continue;
    if (!existsSync(join(pluginsDir, id))) {
      try {
        replacePlugin(pluginsDir, id, copyBeside(join(defaultsDir, id), pluginsDir, id));
      } catch (error) {
        report(id, error);
        continue;
      }
      copied.push(id);
    }
    seeded.push(id);
  }
  if (seeded.length > known) writeState({ seededDefaultPlugins: seeded });
  return copied;
}

/** Replaces older files by newer ones; state, rights and settings of the plugin stay. */
export function upgradeDefaultPlugins({
  pluginsDir,
  defaultsDir = resolveDefaultDir(),
}: {
  pluginsDir: string;
  defaultsDir?: string;
}): string[] {
  mendInterruptedReplacements(pluginsDir);
  return BUILTIN_PLUGIN_IDS.filter((id) => {
    const [shipped, installed] = [join(defaultsDir, id), join(pluginsDir, id)];
    if (!isFolder(shipped) || !isFolder(installed)) return false;
    // The user can neither remove nor install one that is broken.
    if (!isNewerVersion(readVersion(shipped), readVersion(installed) ?? "0.0.0")) return false;
    try {
      replacePlugin(pluginsDir, id, copyBeside(shipped, pluginsDir, id));
    } catch (error) {
      report(id, error);
      return false;
    }
    return true;
  });
}

/** A hidden copy next to the place where it is to lie. */
function copyBeside(source: string, pluginsDir: string, id: string): string {
  const copy = makeStagingFolder(pluginsDir, id);
  try {
    cpSync(source, copy, { recursive: true });
  } catch (error) {
    rmSync(copy, { recursive: true, force: true });
    throw error;
  }
  return copy;
}

function readVersion(folder: string): unknown {
  try {
    return ownValue(JSON.parse(readFileSync(join(folder, MANIFEST_FILENAME), "utf8")), "version");
  } catch {
    return undefined;
  }
}

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
}

function report(id: string, error: unknown): void {
  const reason = messageOf(error);
  console.warn(`[Vrelka Wiki] Standard-Plugin ${id} nicht eingerichtet:`, reason);
}
