// Unpacks the entries of an archive below one folder, and nowhere else.
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, open, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { isDiskFull } from "../../basics/common/errors";
import { flushToDisk } from "../../basics/main/replace-file";
import { takeTurns } from "../../basics/main/turns";
import { normalizeZipEntryPath, normalizeZipEntryPathKeepForm } from "../../basics/main/zip-paths";
import type { ZipArchive, ZipEntry } from "../../basics/main/zip-reader";
import { tMain } from "../../i18n/main/i18n-main";
import { type BackupError, backupError, stopIfAborted } from "./backup-error";
import { isSkippedEntry, isSymlinkEntry, isUnsafeEntryPath, restoreError } from "./restore-checks";

export type RestoreNotice = "damagedArchive" | "newerFormat" | "noManifest" | "skippedLinks";

export interface Restore {
  folder: string;
  allowCorrupt: boolean;
  onNotice: (code: RestoreNotice) => void;
  /** Hears of every portion that was read, unpacked or read back. */
  onBytes: (bytes: number) => void;
  signal: AbortSignal | undefined;
}

export interface Unpacked {
  /** Where each file lies on the disk, by its normalised path. */
  files: Map<string, string>;
  damaged: Set<string>;
}

/** `corruptFiles` tells that a second call with `allowCorrupt` may succeed. */
export interface RestoreError extends BackupError {
  corruptFiles?: string[];
}

const AT_ONCE = 8;
const LONGEST_PATH = 4096;
/** How much could be read while one more file is made, and again while the disk takes it in. */
export const BYTES_PER_FILE = 100_000;

export async function unpack(zip: ZipArchive, restore: Restore): Promise<Unpacked> {
  const { folder, allowCorrupt, onNotice, onBytes, signal } = restore;
  const unpacked: Unpacked = { files: new Map(), damaged: new Set() };
  const made = new Set<string>();
  let hasLinks = false;
  const nextTurn = takeTurns();
  for (const entry of zip.entries) {
    await nextTurn();
    stopIfAborted(signal);
    const path = normalizeZipEntryPath(entry.name);
    if (isUnsafeEntryPath(path)) throw restoreError("UNSAFE");
    if (isSymlinkEntry(entry) && (await holdsPath(zip, entry))) {
      hasLinks = true;
      continue;
    }
    const diskPath = join(folder, normalizeZipEntryPathKeepForm(entry.name));
    if (!diskPath.startsWith(join(folder, "/"))) throw restoreError("UNSAFE");
    if (isSkippedEntry(path)) continue;
    const parent = entry.isFolder ? diskPath : dirname(diskPath);
    if (!made.has(parent)) await mkdir(parent, { recursive: true });
    made.add(parent);
    if (entry.isFolder) continue;
    if (await unpackFile(zip, entry, diskPath, onBytes)) {
      unpacked.files.set(path, diskPath);
    } else if (allowCorrupt) {
      unpacked.damaged.add(path);
    } else {
      throw corrupt([path]);
    }
    onBytes(BYTES_PER_FILE);
  }
  if (hasLinks) onNotice("skippedLinks");
  return unpacked;
}

/** As every link does. One damaged byte of the directory makes a note look like one. */
async function holdsPath(zip: ZipArchive, entry: ZipEntry): Promise<boolean> {
  if (entry.size > LONGEST_PATH) return false;
  try {
    return !(await zip.readWhole(entry)).includes("\n");
  } catch {
    return false;
  }
}

/** False when the archive is to blame, and not the disk. */
async function unpackFile(
  zip: ZipArchive,
  entry: ZipEntry,
  diskPath: string,
  onBytes: Restore["onBytes"],
): Promise<boolean> {
  try {
    const file = await open(diskPath, "wx");
    try {
      for await (const chunk of zip.read(entry)) {
        await file.writeFile(chunk);
        onBytes(chunk.length);
      }
    } finally {
      await file.close();
    }
    return true;
  } catch (error) {
    const { code = "", syscall = "read" } = error as NodeJS.ErrnoException;
    if (syscall === "read") {
      await rm(diskPath, { force: true });
      return false;
    }
    if (isDiskFull(error)) throw restoreError("NO_SPACE", error);
    if (!["EINVAL", "ENAMETOOLONG", "EEXIST", "ENOENT"].includes(code)) throw error;
    throw restoreError("NAME_INVALID", error);
  }
}

/** Of what really lies on the disk. Several at once share the waits for it. */
export async function digestFiles(
  files: Map<string, string>,
  { onBytes, signal }: Pick<Restore, "onBytes" | "signal">,
): Promise<Map<string, string>> {
  const digests = new Map<string, string>();
  const rest = [...files];
  while (rest.length > 0) {
    stopIfAborted(signal);
    await Promise.all(
      rest.splice(-AT_ONCE).map(async ([path, diskPath]) => {
        await flushToDisk(diskPath).catch(() => {});
        const hash = createHash("sha256");
        for await (const chunk of createReadStream(diskPath)) {
          hash.update(chunk);
          onBytes(chunk.length);
        }
        onBytes(BYTES_PER_FILE);
        digests.set(path, hash.digest("hex"));
      }),
    );
  }
  return digests;
}

export function corrupt(corruptFiles: string[]): RestoreError {
  const message = tMain("dialog.restoreCorruptMsg", { count: corruptFiles.length });
  return Object.assign(backupError("RESTORE_CHECKSUM_MISMATCH", message), { corruptFiles });
}
