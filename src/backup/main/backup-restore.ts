// Restores a backup into a new folder. The wiki appears there only when it is complete; no existing
// folder is ever changed, and nothing is written outside the new one, whatever the archive says.
import {
  access,
  constants,
  type FileHandle,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  statfs,
  writeFile,
} from "node:fs/promises";
import { basename, join } from "node:path";
import { atomicWriteFileSync } from "../../wiki/main/atomic-write";
import { isRecord } from "../../wiki/main/object-utils";
import { CONFIG_BACKUP_FILENAME, CONFIG_FILENAME } from "../../wiki/main/project";
import { entryExists } from "../../wiki/main/wiki-paths";
import { BACKUP_MANIFEST_NAME } from "./archive-inventory";
import { backupError, codeOf } from "./backup-error";
import { type DamageError, validateVrelkaWikiBackup } from "./backup-validation";
import { flushToDisk } from "./replace-file";
import { checkExtractionBudget, isSkippedEntry } from "./restore-checks";
import {
  corrupt,
  digestFiles,
  type Restore,
  type RestoreError,
  type RestoreNotice,
  unpack,
  unsafe,
} from "./restore-unpack";
import { normalizeZipEntryPath } from "./zip-paths";
import { openZip, type ZipArchive, type ZipEntry } from "./zip-reader";

export interface RestoreOptions {
  /** Restores what can be read of a damaged archive, and lists the rest in a file. */
  allowCorrupt?: boolean;
  onNotice?: (code: RestoreNotice) => void;
}

const FOLDER_NAME = "Wiki-wiederhergestellt";
const PARTIAL = ".partial";
const STALE_AFTER = 15 * 60_000;
const DAMAGED_FILES_NAME = "WIEDERHERSTELLUNG-DEFEKTE-DATEIEN.txt";
/** Also names of older versions. */
const BACKUP_DATE = /^backup-(?:[a-z0-9]+-)?(\d{4}-\d{2}-\d{2})(?:-\d{6}(?:-\d+)?)?\.zip$/i;
const MAX_MANIFEST = 256 * 1024 ** 2;

/** Answers the path of the new folder inside `parentDir`. */
export async function restoreBackupToNewFolder(
  zipPath: string,
  parentDir: string,
  { allowCorrupt, onNotice = () => {} }: RestoreOptions = {},
): Promise<string> {
  await requireParent(zipPath, parentDir);
  const archive = await open(zipPath);
  try {
    await refuseBomb(archive, parentDir);
    const options = { allowCorrupt: allowCorrupt === true, onNotice };
    await validate(zipPath, options);
    await removeStalePartials(parentDir);
    const target = uniqueFolder(parentDir, defaultRestoreFolderName(zipPath));
    const folder = target + PARTIAL;
    await mkdir(folder);
    try {
      await restoreInto(await openZip(archive), { ...options, folder });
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
  return date ? `${FOLDER_NAME}-${date}` : FOLDER_NAME;
}

async function requireParent(zipPath: string, parentDir: string): Promise<void> {
  if (!zipPath || !parentDir) {
    throw backupError("RESTORE_ARGS", "ZIP-Datei oder Zielordner fehlt.");
  }
  if (!(await stat(parentDir)).isDirectory()) {
    throw backupError("RESTORE_ARGS", "Der Zielordner ist kein Ordner.");
  }
  await access(parentDir, constants.W_OK);
}

/** Comes before the data is read: a small archive can hold more than anyone can wait for. */
async function refuseBomb(archive: FileHandle, parentDir: string): Promise<void> {
  // What is wrong with an archive that can't be listed, the validation tells.
  const zip = await openZip(archive).catch(() => undefined);
  if (!zip) return;
  const space = await statfs(parentDir).catch(() => undefined);
  const { size } = await archive.stat();
  checkExtractionBudget(zip.entries, size, space && space.bavail * space.bsize);
}

async function validate(
  zipPath: string,
  { allowCorrupt, onNotice }: Omit<Restore, "folder">,
): Promise<void> {
  try {
    await validateVrelkaWikiBackup(zipPath);
  } catch (error) {
    // Ambiguous names stay ambiguous however often one asks.
    const isPartlyReadable =
      codeOf(error) === "BACKUP_ZIP_INTEGRITY" && !(error as DamageError).duplicatePath;
    if (!isPartlyReadable) throw error;
    if (!allowCorrupt) throw Object.assign(error as RestoreError, { corruptFiles: [] });
    onNotice("damagedArchive");
  }
}

/** What restores left whose process ended. */
async function removeStalePartials(parentDir: string): Promise<void> {
  try {
    for (const name of await readdir(parentDir)) {
      if (!name.startsWith(FOLDER_NAME) || !name.endsWith(PARTIAL)) continue;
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
  const { folder, allowCorrupt } = restore;
  const findFile = (path: string) =>
    zip.entries.find((entry) => !entry.isFolder && normalizeZipEntryPath(entry.name) === path);
  if (!findFile(CONFIG_FILENAME)) {
    throw unsafe("Das Archiv enthält keine .wiki-config.json und ist kein Vrelka-Wiki-Backup.");
  }
  const checksums = await readChecksums(zip, findFile(BACKUP_MANIFEST_NAME), restore);
  const { files, damaged } = await unpack(zip, restore);
  const digests = await digestFiles(files);
  const differing = Object.entries(checksums ?? {})
    .map(([path, digest]) => ({ path: normalizeZipEntryPath(path), digest }))
    .filter(({ path, digest }) => !isSkippedEntry(path) && digests.get(path) !== digest);
  for (const { path } of differing) damaged.add(path);
  if (damaged.size > 0) {
    if (!allowCorrupt) {
      throw corrupt(
        `Backup-Prüfsummenfehler bei ${damaged.size} Datei(en). Das Backup wurde nicht entpackt.`,
        [...damaged],
      );
    }
    await leaveOutDamaged(folder, files, damaged);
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
  if (!allowCorrupt) {
    throw corrupt("Das Backup-Manifest ist beschädigt und das Backup wurde nicht entpackt.", [
      BACKUP_MANIFEST_NAME,
    ]);
  }
  onNotice("noManifest");
  return null;
}

/** Undefined for an entry that is damaged or no JSON. */
async function readJson(zip: ZipArchive, entry: ZipEntry): Promise<unknown> {
  if (entry.size > MAX_MANIFEST) return undefined;
  try {
    const chunks: Uint8Array[] = [];
    for await (const chunk of zip.read(entry)) chunks.push(chunk);
    return parseJson(Buffer.concat(chunks).toString());
  } catch {
    return undefined;
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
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
  const lines = [
    "Diese Dateien waren im Backup beschädigt und wurden nicht wiederhergestellt:",
    "",
    ...damaged,
  ];
  await writeFile(join(folder, DAMAGED_FILES_NAME), `${lines.join("\n")}\n`);
}

/** So that the copy neither replaces the original's backups nor syncs with its server. */
async function detachConfigFromOriginal(folder: string): Promise<void> {
  const path = join(folder, CONFIG_FILENAME);
  const text = await readFile(path, "utf8").catch(() => "");
  const config = parseJson(text);
  if (isRecord(config)) {
    const { sync, backupPath, wikiId, ...own } = config;
    atomicWriteFileSync(path, `${JSON.stringify(own, null, 2)}\n`);
  }
  for (const name of [CONFIG_BACKUP_FILENAME, `${CONFIG_FILENAME}.corrupt`]) {
    await rm(join(folder, name), { force: true }).catch(() => {});
  }
}
