// The configuration file of a wiki, and the names of a wiki's own files and folders. Every module
// reads and changes the configuration through here; nothing is cached.
import { accessSync, constants, copyFileSync, existsSync, lstatSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { isStrictPlainObject } from "../../basics/common/objects";
import { atomicCopyFileSync, atomicWriteFileSync } from "../../basics/main/atomic-write";
import { tMain } from "../../i18n/main/i18n-main";
import type { OpenProject, ProjectConfig } from "../common/records";
import { isAppLockEnabled } from "../common/settings";

export const CONFIG_FILENAME = ".wiki-config.json";
export const CONFIG_BACKUP_FILENAME = ".wiki-config.json.bak";
export const CONFIG_SCHEMA_VERSION = 1;
export const TRASH_DIRNAME = ".wiki-trash";
/** The inbox is a folder of the system only at the wiki's root and only with its marker inside. */
export const INCOMING_DIRNAME = "incoming";
export const INCOMING_MARKER_FILENAME = ".vrelka-wiki-incoming";

export type ProjectConfigListener = (projectPath: string, config: ProjectConfig) => void;

const CONFIG_ERRORS = {
  PROJECT_CONFIG_UNREADABLE: "err.cfg.unreadable",
  PROJECT_CONFIG_INVALID_JSON: "err.cfg.corrupt",
  PROJECT_CONFIG_INVALID_STRUCTURE: "err.cfg.invalidStructure",
  PROJECT_CONFIG_MISSING: "err.cfg.missing",
  PROJECT_CONFIG_ALREADY_EXISTS: "err.cfg.exists",
  PROJECT_CONFIG_WRITE_FAILED: "err.cfg.writeFailed",
} as const;

/** The folder of the open wiki. */
export function requireOpenPath({ path }: OpenProject): string {
  if (!path) throw new Error(tMain("err.noProject"));
  return path;
}

/** The same, for whatever reads or changes it. */
export function requireOpenWiki(project: OpenProject, mayBeAway = false): string {
  const path = requireOpenPath(project);
  if (!mayBeAway) requireWikiFolder(path);
  return path;
}

/**
 * Ask before anything is written: an unplugged drive can leave an empty folder, and whatever came
 * into it would be hidden once the drive is back.
 */
export function requireWikiFolder(projectPath: string): void {
  const isThere = [CONFIG_FILENAME, CONFIG_BACKUP_FILENAME].some((name) =>
    existsSync(join(projectPath, name)),
  );
  if (isThere) return;
  const error = new Error(tMain("err.fs.wikiGone", { path: projectPath }));
  throw Object.assign(error, { code: "WIKI_GONE" });
}

/** Null when the folder is no wiki. A broken file is replaced from its copy when there is one. */
export function readProjectConfig(projectPath: string): ProjectConfig | null {
  let text: string;
  try {
    text = readFileSync(join(projectPath, CONFIG_FILENAME), "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw configError("PROJECT_CONFIG_UNREADABLE", error);
  }
  try {
    return parseConfig(text);
  } catch (error) {
    const repaired = repairFromCopy(projectPath, text);
    if (repaired) return repaired;
    throw error;
  }
}

export function requireProjectConfig(projectPath: string): ProjectConfig {
  const config = readProjectConfig(projectPath);
  if (!config) throw configError("PROJECT_CONFIG_MISSING");
  return config;
}

export function validateProjectConfig(value: unknown): ProjectConfig {
  if (!isStrictPlainObject(value)) throw configError("PROJECT_CONFIG_INVALID_STRUCTURE");
  return value;
}

/** Answers the record as it now stands on disk. What cannot be read is never overwritten. */
export function writeProjectConfig(
  projectPath: string,
  config: ProjectConfig,
  { create = false }: { create?: boolean } = {},
): ProjectConfig {
  validateProjectConfig(config);
  const path = join(projectPath, CONFIG_FILENAME);
  if (create) {
    if (readProjectConfig(projectPath)) throw configError("PROJECT_CONFIG_ALREADY_EXISTS");
  } else {
    requireProjectConfig(projectPath);
    try {
      atomicCopyFileSync(path, join(projectPath, CONFIG_BACKUP_FILENAME));
    } catch {
      // Saving the user's change matters more than the copy of the state before it.
    }
  }
  try {
    const schemaVersion =
      typeof config.schemaVersion === "number" ? config.schemaVersion : CONFIG_SCHEMA_VERSION;
    const text = JSON.stringify({ ...config, schemaVersion }, null, 2);
    atomicWriteFileSync(path, text, { mode: 0o600 });
    return parseConfig(text);
  } catch (error) {
    throw configError("PROJECT_CONFIG_WRITE_FAILED", error);
  }
}

/** The one way to change a configuration. An error that `mutate` raises comes out unchanged. */
export function updateProjectConfig(
  projectPath: string,
  mutate: (draft: ProjectConfig) => void,
): ProjectConfig {
  const draft = requireProjectConfig(projectPath);
  mutate(draft);
  return writeProjectConfig(projectPath, draft);
}

export function cloneProjectConfig(config: ProjectConfig): ProjectConfig {
  return validateProjectConfig(JSON.parse(JSON.stringify(validateProjectConfig(config))));
}

/** The copy that pages get: of the application lock they learn only whether it is on. */
export function cloneProjectConfigForRenderer(config: ProjectConfig): ProjectConfig {
  const copy = cloneProjectConfig(config);
  if (Object.hasOwn(copy, "appLock")) {
    copy.appLock = { enabled: isAppLockEnabled(copy) };
  }
  return copy;
}

/**
 * For requests that answer a configuration: `onLoaded` takes it first, so that the back end's open wiki
 * and the page that asked hold the same.
 */
export const configAdopter =
  (onLoaded?: ProjectConfigListener) =>
  (projectPath: string, config: ProjectConfig): ProjectConfig => {
    onLoaded?.(projectPath, config);
    return cloneProjectConfigForRenderer(config);
  };

export function isValidProject(folderPath: string | null | undefined): boolean {
  if (!folderPath) return false;
  try {
    return readProjectConfig(folderPath) !== null;
  } catch {
    return false;
  }
}

/** Looks at the name alone: a broken configuration exists too. */
export function hasExistingConfig(folderPath: string): boolean {
  try {
    lstatSync(join(folderPath, CONFIG_FILENAME));
    return true;
  } catch {
    return false;
  }
}

export function isDirWritable(folderPath: string): boolean {
  try {
    accessSync(folderPath, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

export function defaultBackupPath(): string {
  return join(homedir(), ".local", "share", "vrelka-wiki", "backups");
}

function parseConfig(text: string): ProjectConfig {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (error) {
    throw configError("PROJECT_CONFIG_INVALID_JSON", error);
  }
  return validateProjectConfig(value);
}

function repairFromCopy(projectPath: string, brokenText: string): ProjectConfig | undefined {
  const path = join(projectPath, CONFIG_FILENAME);
  try {
    const config = parseConfig(readFileSync(join(projectPath, CONFIG_BACKUP_FILENAME), "utf8"));
    console.warn(
      "[Vrelka Wiki] .wiki-config.json ist beschädigt. Die letzte Sicherung (.bak) wird zurückgespielt; die defekte Datei bleibt als .wiki-config.json.corrupt erhalten.",
    );
    const appLock = salvageAppLock(brokenText);
    if (appLock) config.appLock = appLock;
    try {
      copyFileSync(path, `${path}.corrupt`);
    } catch {
      // The repair goes on without a copy of the broken file.
    }
    atomicWriteFileSync(path, JSON.stringify(config, null, 2));
    return config;
  } catch {
    return undefined;
  }
}

/** A repair must never drop a password protection that the broken file still shows. */
function salvageAppLock(brokenText: string): Record<string, unknown> | undefined {
  const block = /"appLock"\s*:\s*(\{[^{}]*\})/.exec(brokenText)?.[1];
  if (!block) return undefined;
  try {
    const lock = JSON.parse(block) as Record<string, unknown>;
    const complete =
      isAppLockEnabled({ appLock: lock }) &&
      typeof lock.salt === "string" &&
      typeof lock.hash === "string";
    return complete ? lock : undefined;
  } catch {
    return undefined;
  }
}

function configError(code: keyof typeof CONFIG_ERRORS, cause?: unknown): Error {
  const error = new Error(tMain(CONFIG_ERRORS[code]), cause === undefined ? {} : { cause });
  return Object.assign(error, { code });
}
