// Packs a wiki into one ZIP archive that never mixes two states of it: what changes while it is written
// is packed again. Backups hold everything; exports go to others and hold no secrets.
import { createHash } from "node:crypto";
import { createReadStream, readdirSync, readFileSync } from "node:fs";
import { type FileHandle, open, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { isRecord } from "../../basics/common/objects";
import { replaceFile } from "../../basics/main/replace-file";
import { takeTurns } from "../../basics/main/turns";
import { readZipDirectory } from "../../basics/main/zip-directory";
import { createZipWriter, SMALL_FILE, type ZipWriter } from "../../basics/main/zip-writer";
import { tMain } from "../../i18n/main/i18n-main";
import { CONFIG_FILENAME } from "../../wiki/main/project";
import { countTo } from "../common/progress";
import {
  type ArchiveInventory,
  type ArchiveInventoryEntry,
  BACKUP_MANIFEST_NAME,
  BACKUP_README_NAME,
  collectProjectArchiveInventory,
  createArchiveSourceError,
  createEntryError,
  stateOf,
} from "./archive-inventory";
import { codeOf, stopIfAborted } from "./backup-error";

/** Set by the build. */
declare const APPLICATION_VERSION: string | undefined;

export interface ZipProjectOptions {
  signal?: AbortSignal;
  /** The destination is the caller's own temporary file, who checks it and gives it its name. */
  stagingTarget?: boolean;
  /** Writes the form for others: without passwords, addresses and checksums. */
  sanitizeConfig?: boolean;
  /** Hears which share is done, from 0 to 1. */
  onProgress?: (share: number) => void;
  /** As long as it answers true, as during a sync, the wiki is given time to come to rest. */
  isWikiChanging?: () => boolean;
}

interface EntryOptions extends Pick<ZipProjectOptions, "signal" | "sanitizeConfig"> {
  onPacked: (bytes: number) => void;
}

interface BackupManifest {
  schemaVersion: 1;
  appVersion: string | null;
  createdAt: string;
  skippedSymlinks: string[];
  /** SHA-256 of every file by its path. */
  files: Record<string, string>;
}

const CHUNK = 256 * 1024;
/** How much could be packed while one more entry is begun. */
const BYTES_PER_ENTRY = 1000;
/** How often in a row something may have changed. A look at a large wiki takes a fraction of a second. */
const MOST_REPEATS = 8;
const REST_POLL = 200;
const PRIVATE_SETTINGS = ["appLock", "sync", "backupPath", "wikiId"];
/** Files at the root that hold the same as the settings that an export leaves out. */
const PRIVATE_FILE =
  /^\.wiki-sync-manifest\.json$|^\.wiki-config\.json\.(bak|corrupt)$|^\.{1,2}wiki-(config|sync-manifest)\.json\.tmp-/;

/** After a failure the destination is as it was, or gone when it is a staging target. */
export async function zipProjectTo(
  projectPath: string,
  destFilePath: string,
  options: ZipProjectOptions = {},
): Promise<void> {
  const takeInventory = () => {
    const excluded = options.sanitizeConfig ? privateFiles(projectPath) : [];
    return collectProjectArchiveInventory(projectPath, [destFilePath, ...excluded]);
  };
  const pack = (path: string) => writeArchive(takeInventory, path, options);
  if (options.stagingTarget) {
    try {
      await pack(destFilePath);
    } catch (error) {
      await rm(destFilePath, { force: true }).catch(() => {});
      throw error;
    }
    return;
  }
  await replaceFile(destFilePath, async (temporaryPath) => {
    // A new file changes the times of its folder, which may lie in the wiki.
    await (await open(temporaryPath, "wx", 0o600)).close();
    await pack(temporaryPath);
  });
}

/** What can't be understood is left out whole, so that nothing secret gets through. */
export function sanitizeConfigForExport(text: string): string {
  let config: unknown;
  try {
    config = JSON.parse(text);
  } catch {}
  const shared = Object.entries(isRecord(config) ? config : {}).filter(
    ([key]) => !PRIVATE_SETTINGS.includes(key),
  );
  return `${JSON.stringify(Object.fromEntries(shared), null, 2)}\n`;
}

/** Tells a file that can't be read from a disk that is full. */
export function archiveSourceProcessingError(error: unknown, path: string): unknown {
  switch (codeOf(error)) {
    case "ENOENT":
      return createEntryError("vanished", path, error);
    case "EACCES":
    case "EPERM":
    case "EBUSY":
    case "EIO":
      return createEntryError("readIncomplete", path, error);
    default:
      return error;
  }
}

async function writeArchive(
  takeInventory: () => Promise<ArchiveInventory>,
  path: string,
  options: ZipProjectOptions,
): Promise<void> {
  const { signal, sanitizeConfig = false } = options;
  stopIfAborted(signal);
  const output = await open(path, "w+", 0o600);
  try {
    const zip = createZipWriter(output);
    const { inventory, digests } = await packWiki(zip, takeInventory, options);
    const planned = inventory.entries.map(({ archivePath }) => archivePath);
    if (!sanitizeConfig) {
      const manifest = buildManifest(inventory, digests);
      await addText(zip, BACKUP_MANIFEST_NAME, JSON.stringify(manifest, null, 2));
      await addText(zip, BACKUP_README_NAME, tMain("err.backup.readme"));
      planned.push(BACKUP_MANIFEST_NAME, BACKUP_README_NAME);
    }
    await zip.finish(planned);
    await requireEntries(output, planned);
  } catch (error) {
    await output.close().catch(() => {});
    stopIfAborted(signal);
    throw error;
  }
  await output.close();
}

/**
 * Ends with a look at the wiki that finds everything as it was packed. Until then only what has changed
 * is packed again, so that someone who goes on writing does not stop the archive.
 */
async function packWiki(
  zip: ZipWriter,
  takeInventory: () => Promise<ArchiveInventory>,
  { signal, sanitizeConfig, onProgress = () => {}, isWikiChanging }: ZipProjectOptions,
): Promise<{ inventory: ArchiveInventory; digests: Map<string, string> }> {
  const packed = new Map<string, string>();
  const digests = new Map<string, string>();
  const untilRest = async () => {
    while (isWikiChanging?.()) {
      stopIfAborted(signal);
      await delay(REST_POLL);
    }
  };
  for (let repeats = 0; ; repeats += 1) {
    try {
      const inventory = await takeInventory();
      const changed = inventory.entries.filter(
        (entry) => packed.get(entry.archivePath) !== stateOf(entry),
      );
      if (changed.length === 0) return { inventory, digests };
      if (repeats > 0) await untilRest();
      if (repeats > MOST_REPEATS) {
        throw createArchiveSourceError(tMain("err.export.changedDuring"));
      }
      const nextTurn = takeTurns();
      // What is packed again is little, and would only lead the share back.
      const onPacked = repeats === 0 ? countTo(effortOf(changed), onProgress) : () => {};
      for (const entry of changed) {
        await nextTurn();
        stopIfAborted(signal);
        const parts = { signal, sanitizeConfig, onPacked };
        digests.set(entry.archivePath, await addEntry(zip, entry, parts));
        packed.set(entry.archivePath, stateOf(entry));
        onPacked(BYTES_PER_ENTRY);
      }
    } catch (error) {
      // Renamed or deleted between two looks.
      const hasVanished = codeOf((error as Error).cause) === "ENOENT";
      if (!hasVanished || repeats > MOST_REPEATS) throw error;
      await untilRest();
    }
  }
}

const effortOf = (entries: ArchiveInventoryEntry[]): number =>
  entries.reduce((sum, { type, size }) => sum + BYTES_PER_ENTRY + (type === "file" ? size : 0), 0);

/** Answers the checksum of exactly the bytes that went into the archive; that of a folder is empty. */
async function addEntry(
  zip: ZipWriter,
  entry: ArchiveInventoryEntry,
  { signal, sanitizeConfig, onPacked }: EntryOptions,
): Promise<string> {
  const { archivePath, size } = entry;
  const modified = new Date(entry.mtimeMs);
  if (entry.type === "directory") {
    await zip.addFolder(archivePath, modified);
    return "";
  }
  if (sanitizeConfig && archivePath === CONFIG_FILENAME) {
    await addText(zip, CONFIG_FILENAME, sanitizeConfigForExport(readSource(entry).toString()));
    return "";
  }
  const hash = createHash("sha256");
  const onRead = (bytes: Buffer) => {
    hash.update(bytes);
    onPacked(bytes.length);
  };
  if (size <= SMALL_FILE) {
    const content = readSource(entry);
    onRead(content);
    await zip.addFile(archivePath, modified, content);
  } else {
    await zip.addFile(archivePath, modified, { size, chunks: streamSource(entry, onRead) }, signal);
  }
  return hash.digest("hex");
}

function privateFiles(projectPath: string): string[] {
  try {
    return readdirSync(projectPath)
      .filter((name) => PRIVATE_FILE.test(name))
      .map((name) => join(projectPath, name));
  } catch (error) {
    throw createArchiveSourceError(tMain("err.export.notReadable"), error);
  }
}

function readSource({ absolutePath, archivePath }: ArchiveInventoryEntry): Buffer {
  try {
    return readFileSync(absolutePath);
  } catch (error) {
    throw archiveSourceProcessingError(error, archivePath);
  }
}

async function* streamSource(
  { absolutePath, archivePath }: ArchiveInventoryEntry,
  onRead: (bytes: Buffer) => void,
): AsyncGenerator<Buffer> {
  try {
    for await (const chunk of createReadStream(absolutePath, { highWaterMark: CHUNK })) {
      onRead(chunk);
      yield chunk;
    }
  } catch (error) {
    throw archiveSourceProcessingError(error, archivePath);
  }
}

function addText(zip: ZipWriter, name: string, text: string): Promise<void> {
  return zip.addFile(name, new Date(), Buffer.from(text));
}

function buildManifest(
  { entries, skippedLinks }: ArchiveInventory,
  digests: Map<string, string>,
): BackupManifest {
  return {
    schemaVersion: 1,
    appVersion: typeof APPLICATION_VERSION === "string" ? APPLICATION_VERSION : null,
    createdAt: new Date().toISOString(),
    skippedSymlinks: skippedLinks,
    files: Object.fromEntries(
      entries
        .filter(({ type }) => type === "file")
        .map(({ archivePath }) => [archivePath, digests.get(archivePath) ?? ""]),
    ),
  };
}

/** The last look at what was written, through the eyes of a reader. */
async function requireEntries(output: FileHandle, planned: string[]): Promise<void> {
  const written = await readZipDirectory(output);
  if (written.length < planned.length) {
    throw createArchiveSourceError(tMain("err.export.missingFiles"));
  }
  if (written.some(({ name }, index) => name !== planned[index])) {
    throw createArchiveSourceError(tMain("err.export.zipMismatch"));
  }
}
