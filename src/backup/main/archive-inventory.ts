// Lists what of a wiki's folder goes into an archive, with the marks by which a change shows.
import { lstatSync, readdirSync, statSync } from "node:fs";
import { join, relative, resolve, sep } from "node:path";
import { isAtomicTempFileName } from "../../basics/main/atomic-write";
import { takeTurns } from "../../basics/main/turns";
import { tMain } from "../../i18n/main/i18n-main";
import { CONFIG_BACKUP_FILENAME, CONFIG_FILENAME, TRASH_DIRNAME } from "../../wiki/main/project";
import { type BackupError, backupError } from "./backup-error";

export interface ArchiveInventoryEntry {
  absolutePath: string;
  /** From the wiki's folder, joined by "/"; that of a folder ends in "/". */
  archivePath: string;
  type: "file" | "directory";
  size: number;
  mtimeMs: number;
  ctimeMs: number;
}

export interface ArchiveInventory {
  /** A folder stands directly before what it holds. */
  entries: ArchiveInventoryEntry[];
  /** Archive paths of the symbolic links, which are neither packed nor followed. */
  skippedLinks: string[];
}

export const BACKUP_MANIFEST_NAME = ".wiki-backup-manifest.json";
export const BACKUP_README_NAME = "LIESMICH-BACKUP.txt";

/** Every archive gets its own manifest and read-me, also of a wiki that was unpacked by hand. */
const LEFT_OUT_AT_ROOT = [TRASH_DIRNAME, BACKUP_MANIFEST_NAME, BACKUP_README_NAME];
/** Saved whole, and at every look at another note: each moment's text is as good as the next one's. */
const ALWAYS_IN_STEP = [CONFIG_FILENAME, CONFIG_BACKUP_FILENAME];
const collator = new Intl.Collator("de");

export async function collectProjectArchiveInventory(
  projectPath: string,
  excludedPaths: readonly string[] = [],
): Promise<ArchiveInventory> {
  const root = resolve(projectPath);
  const excluded = new Set(excludedPaths.map((path) => resolve(path)));
  const inventory: ArchiveInventory = { entries: [], skippedLinks: [] };
  const nextTurn = takeTurns();

  async function walk(folder: string): Promise<void> {
    for (const name of listNames(folder, relative(root, folder))) {
      await nextTurn();
      const absolutePath = join(folder, name);
      const isLeftOut =
        (folder === root && LEFT_OUT_AT_ROOT.includes(name)) ||
        isAtomicTempFileName(name) ||
        excluded.has(absolutePath);
      if (isLeftOut) continue;
      const path = relative(root, absolutePath);
      const status = readStatus(absolutePath, path);
      if (status.isSymbolicLink()) {
        inventory.skippedLinks.push(archivePathOf(path, false));
        continue;
      }
      const isDirectory = status.isDirectory();
      if (!isDirectory && !status.isFile()) {
        throw createEntryError("badFileType", path);
      }
      const { size, mtimeMs, ctimeMs } = status;
      inventory.entries.push({
        absolutePath,
        archivePath: archivePathOf(path, isDirectory),
        type: isDirectory ? "directory" : "file",
        size,
        mtimeMs,
        ctimeMs,
      });
      if (isDirectory) await walk(absolutePath);
    }
  }

  requireFolder(root);
  await walk(root);
  refuseBadNames(inventory.entries);
  return inventory;
}

/** Differs once an entry has changed: a file in its content, a folder in the names that it holds. */
export function stateOf({
  archivePath,
  type,
  size,
  mtimeMs,
  ctimeMs,
}: ArchiveInventoryEntry): string {
  return ALWAYS_IN_STEP.includes(archivePath) ? type : [type, size, mtimeMs, ctimeMs].join(" ");
}

export function archivePathOf(relativePath: string, isDirectory: boolean): string {
  return relativePath.split(sep).join("/") + (isDirectory ? "/" : "");
}

export function createArchiveSourceError(message: string, cause?: unknown): BackupError {
  return backupError("BACKUP_SOURCE_CHANGED", message, cause === undefined ? {} : { cause });
}

/** For what one file or folder is to blame for: the user learns which. */
export function createEntryError(
  reason: "incomplete" | "fileGone" | "badFileType" | "vanished" | "readIncomplete",
  path: string,
  cause?: unknown,
): BackupError {
  const userMessage = tMain(`err.export.${reason}`, { path });
  return Object.assign(createArchiveSourceError(userMessage, cause), { userMessage });
}

function requireFolder(root: string): void {
  let isFolder = false;
  let cause: unknown;
  try {
    isFolder = statSync(root).isDirectory();
  } catch (error) {
    cause = error;
  }
  if (!isFolder) throw createArchiveSourceError(tMain("err.export.notReadable"), cause);
}

function listNames(folder: string, path: string): string[] {
  try {
    return readdirSync(folder).sort(collator.compare);
  } catch (error) {
    throw createEntryError("incomplete", path || folder, error);
  }
}

function readStatus(absolutePath: string, path: string) {
  try {
    return lstatSync(absolutePath);
  } catch (error) {
    // A name whose bytes are no text can't be asked for, let alone packed.
    if (path.includes("\ufffd")) throw badName("unreadableName", path);
    throw createEntryError("fileGone", path, error);
  }
}

/** What an archive can't tell apart, or what no restore would accept. */
function refuseBadNames(entries: readonly ArchiveInventoryEntry[]): void {
  const spellings = new Map<string, string>();
  for (const { archivePath } of entries) {
    const path = archivePath.replace(/\/$/, "");
    const form = path.normalize("NFC");
    const other = spellings.get(form) ?? path;
    if (other !== path) throw badName("twoSpellings", path);
    if (path.includes("\\")) throw badName("backslash", path);
    if (/^[A-Za-z]:/.test(path)) throw badName("driveName", path);
    spellings.set(form, path);
  }
}

function badName(
  reason: "backslash" | "twoSpellings" | "driveName" | "unreadableName",
  path: string,
): BackupError {
  const userMessage = tMain(`err.export.${reason}`, { path });
  return Object.assign(backupError("BACKUP_BAD_NAME", userMessage), { userMessage });
}
