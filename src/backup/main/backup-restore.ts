// Restores a backup into a new folder. The wiki appears there only when it is complete; no existing
// folder is ever changed, and nothing is written outside the new one, whatever the archive says.
import {
  access,
  constants,
  type FileHandle,
  mkdir,
  open,
  readdir,
  rename,
  rm,
  stat,
  statfs,
  writeFile,
} from "node:fs/promises";
import { basename, join } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { flushToDisk } from "../../basics/main/replace-file";
import { type ZipError, zipError } from "../../basics/main/zip-error";
import { normalizeZipEntryPath } from "../../basics/main/zip-paths";
import { openZip, type ZipArchive, type ZipEntry } from "../../basics/main/zip-reader";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../../wiki/common/records";
import {
  CONFIG_BACKUP_FILENAME,
  CONFIG_FILENAME,
  CONFIG_SCHEMA_VERSION,
  requireProjectConfig,
} from "../../wiki/main/project";
import { entryExists, isNoteName } from "../../wiki/main/wiki-paths";
import { countTo } from "../common/progress";
import { BACKUP_MANIFEST_NAME } from "./archive-inventory";
import { backupError, codeOf } from "./backup-error";
import { validateOpenBackup } from "./backup-validation";
import { checkExtractionBudget, isSkippedEntry, restoreError } from "./restore-checks";
import {
  BYTES_PER_FILE,
  corrupt,
  digestFiles,
  type Restore,
  type RestoreError,
  type RestoreNotice,
  unpack,
} from "./restore-unpack";

export interface RestoreOptions {
  /** Restores what can be read of a damaged archive, and lists the rest in a file. */
  allowCorrupt?: boolean;
  onNotice?: (code: RestoreNotice) => void;
  /** Hears which share is done, from 0 to 1. */
  onProgress?: (share: number) => void;
  /** Ends the restore, which then leaves nothing behind. */
  signal?: AbortSignal;
}

const PARTIAL = ".partial";
const STALE_AFTER = 15 * 60_000;
/** Also names of older versions. */
const BACKUP_DATE = /^backup-(?:[a-z0-9]+-)?(\d{4}-\d{2}-\d{2})(?:-\d{6}(?:-\d+)?)?\.zip$/i;
const MAX_MANIFEST = 256 * 1024 ** 2;
/** One of them is enough to tell a backup, should the directory of the archive be damaged. */
const MARKS_OF_BACKUP = [CONFIG_FILENAME, CONFIG_BACKUP_FILENAME, BACKUP_MANIFEST_NAME];
/** Checked, unpacked, and read back from the disk. */
const PASSES = 3;

/** Answers the path of the new folder inside `parentDir`. */
export async function restoreBackupToNewFolder(
  zipPath: string,
  parentDir: string,
  { allowCorrupt, onNotice = () => {}, onProgress = () => {}, signal }: RestoreOptions = {},
): Promise<string> {
  await requireParent(zipPath, parentDir);
  const archive = await open(zipPath);
  try {
    const { zip, damage } = await openBackup(archive);
    if (zip.entries.some(({ isEncrypted }) => isEncrypted)) throw restoreError("ENCRYPTED");
    // Comes before the data is read: a small archive can hold more than anyone can wait for.
    const size = await requireSpace(zip, archive, parentDir);
    const files = zip.entries.filter(({ isFolder }) => !isFolder).length;
    const onBytes = countTo(PASSES * size + 2 * BYTES_PER_FILE * files, onProgress);
    const options = { allowCorrupt: allowCorrupt === true, onNotice, onBytes, signal };
    const fault = damage ?? (await findDamage(zip, options));
    // Only the user can say that a part of the wiki is better than none.
    if (fault && !allowCorrupt) throw Object.assign(fault as RestoreError, { corruptFiles: [] });
    await removeStalePartials(parentDir);
    const target = uniqueFolder(parentDir, defaultRestoreFolderName(zipPath));
    const folder = target + PARTIAL;
    await mkdir(folder);
    try {
      await restoreInto(zip, { ...options, folder });
      await rename(folder, target);
    } catch (error) {
      await rm(folder, { recursive: true, force: true }).catch(() => {});
      throw error;
    }
    await flushToDisk(parentDir).catch(() => {});
    return target;
  } finally {
    await archive.close().catch(() => {});
  }
}

export function defaultRestoreFolderName(zipPath: string): string {
  const date = BACKUP_DATE.exec(basename(zipPath))?.[1];
  const name = tMain("names.restoredWiki");
  return date ? `${name}-${date}` : name;
}

async function requireParent(zipPath: string, parentDir: string): Promise<void> {
  if (!zipPath || !parentDir || !(await stat(parentDir)).isDirectory()) {
    throw backupError("RESTORE_ARGS", tMain("err.setting.invalid"));
  }
  await access(parentDir, constants.W_OK);
}

/** Of an archive whose directory is damaged: what can still be found, and the damage. */
async function openBackup(
  archive: FileHandle,
): Promise<{ zip: ZipArchive; damage?: Partial<ZipError> }> {
  try {
    return { zip: await openZip(archive) };
  } catch (error) {
    const damage = error as Partial<ZipError>;
    // Ambiguous names stay ambiguous however often one asks.
    if (damage.duplicatePath) throw error;
    const zip = await openZip(archive, { rescue: true }).catch(() => undefined);
    if (!zip || !isBackup(zip)) throw error;
    return { zip, damage };
  }
}

const isBackup = (zip: ZipArchive) =>
  MARKS_OF_BACKUP.some((path) => findFile(zip, path) || zip.lost.includes(path));

const findFile = (zip: ZipArchive, path: string) =>
  zip.entries.find((entry) => !entry.isFolder && normalizeZipEntryPath(entry.name) === path);

async function requireSpace(
  zip: ZipArchive,
  archive: FileHandle,
  parentDir: string,
): Promise<number> {
  const space = await statfs(parentDir).catch(() => undefined);
  const { size } = await archive.stat();
  return checkExtractionBudget(zip.entries, size, space && space.bavail * space.bsize);
}

/** Nothing for an archive that can be read from beginning to end. */
async function findDamage(
  zip: ZipArchive,
  { onBytes, signal }: Pick<Restore, "onBytes" | "signal">,
): Promise<Partial<ZipError> | undefined> {
  try {
    await validateOpenBackup(zip, onBytes, signal);
    return undefined;
  } catch (error) {
    if (codeOf(error) === "BACKUP_ZIP_INTEGRITY") return error as ZipError;
    throw error;
  }
}

/** What restores left whose process ended. */
async function removeStalePartials(parentDir: string): Promise<void> {
  try {
    for (const name of await readdir(parentDir)) {
      if (!name.startsWith(tMain("names.restoredWiki")) || !name.endsWith(PARTIAL)) continue;
      const path = join(parentDir, name);
      const age = Date.now() - (await stat(path)).mtimeMs;
      if (age > STALE_AFTER) await rm(path, { recursive: true });
    }
  } catch {
    // The next restore tries again.
  }
}

function uniqueFolder(parentDir: string, name: string): string {
  for (let number = 1; ; number += 1) {
    const path = join(parentDir, number === 1 ? name : `${name} (${number})`);
    if (!entryExists(path) && !entryExists(path + PARTIAL)) return path;
  }
}

async function restoreInto(zip: ZipArchive, restore: Restore): Promise<void> {
  const { folder, allowCorrupt, onNotice } = restore;
  if (!isBackup(zip)) throw restoreError("UNSAFE");
  const checksums = await readChecksums(zip, findFile(zip, BACKUP_MANIFEST_NAME), restore);
  const { files, damaged } = await unpack(zip, restore);
  const digests = await digestFiles(files, restore);
  const differing = Object.entries(checksums ?? {})
    .map(([path, digest]) => ({ path: normalizeZipEntryPath(path), digest }))
    .filter(({ path, digest }) => !isSkippedEntry(path) && digests.get(path) !== digest);
  for (const { path } of differing) damaged.add(path);
  // Checksums name every file of the wiki exactly; without them the archive's own names have to do.
  for (const path of checksums ? [] : zip.lost) if (!isSkippedEntry(path)) damaged.add(path);
  if (damaged.size > 0) {
    if (!allowCorrupt) throw corrupt([...damaged]);
    requireNote(files, damaged);
    await leaveOutDamaged(folder, files, damaged);
    onNotice("damagedArchive");
  }
  await detachConfigFromOriginal(folder);
}

/** The checksums of the manifest by path; null when there is nothing to compare with. */
async function readChecksums(
  zip: ZipArchive,
  entry: ZipEntry | undefined,
  { allowCorrupt, onNotice }: Restore,
): Promise<Record<string, unknown> | null> {
  if (!entry) {
    onNotice("noManifest");
    return null;
  }
  const manifest = await readJson(zip, entry);
  if (isRecord(manifest)) {
    if (isRecord(manifest.files)) return manifest.files;
    if (typeof manifest.schemaVersion === "number" && manifest.schemaVersion > 1) {
      onNotice("newerFormat");
      return null;
    }
  }
  if (!allowCorrupt) throw corrupt([BACKUP_MANIFEST_NAME]);
  onNotice("noManifest");
  return null;
}

/** Undefined for an entry that is damaged or no JSON. */
async function readJson(zip: ZipArchive, entry: ZipEntry): Promise<unknown> {
  if (entry.size > MAX_MANIFEST) return undefined;
  try {
    return JSON.parse((await zip.readWhole(entry)).toString());
  } catch {
    return undefined;
  }
}

/** A wiki that has lost every one of its notes is not restored. */
function requireNote(files: Map<string, string>, damaged: Set<string>): void {
  const isLost = [...damaged].some(isNoteName);
  if (isLost && ![...files.keys()].some((path) => isNoteName(path) && !damaged.has(path))) {
    throw zipError("INTEGRITY", tMain("err.zip.noNotes"));
  }
}

async function leaveOutDamaged(
  folder: string,
  files: Map<string, string>,
  damaged: Set<string>,
): Promise<void> {
  for (const path of damaged) {
    const diskPath = files.get(path);
    if (diskPath) await rm(diskPath, { force: true }).catch(() => {});
  }
  const lines = [tMain("err.backup.damagedFiles"), "", ...damaged];
  await writeFile(join(folder, tMain("names.damagedFiles")), `${lines.join("\n")}\n`);
}

/** So that the copy neither replaces the original's backups nor syncs with its server. */
async function detachConfigFromOriginal(folder: string): Promise<void> {
  const { sync, backupPath, wikiId, ...own } = await readRestoredConfig(folder);
  atomicWriteFileSync(join(folder, CONFIG_FILENAME), `${JSON.stringify(own, null, 2)}\n`);
  for (const name of [CONFIG_BACKUP_FILENAME, `${CONFIG_FILENAME}.corrupt`]) {
    await rm(join(folder, name), { force: true }).catch(() => {});
  }
}

/** Without a configuration no wiki opens, however many of its notes are safe. */
async function readRestoredConfig(folder: string): Promise<ProjectConfig> {
  const path = join(folder, CONFIG_FILENAME);
  if (!entryExists(path)) await rename(join(folder, CONFIG_BACKUP_FILENAME), path).catch(() => {});
  try {
    return requireProjectConfig(folder);
  } catch {
    return { schemaVersion: CONFIG_SCHEMA_VERSION };
  }
}
