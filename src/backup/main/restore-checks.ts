// What an archive may ask of the folder that it is unpacked into.
import { basename } from "node:path";
import { isAtomicTempFileName } from "../../basics/main/atomic-write";
import type { ZipEntry } from "../../basics/main/zip-reader";
import { tMain } from "../../i18n/main/i18n-main";
import { type BackupError, backupError } from "./backup-error";

const MAX_RESTORE_ENTRIES = 500_000;
/** Notes never compress this well, and small archives may. */
const BOMB_RATIO = 200;
const BOMB_MIN_BYTES = 2 * 1024 ** 3;
const SHARE_OF_FREE_SPACE = 0.9;

const FILE_TYPE = 0o170000;
const SYMBOLIC_LINK = 0o120000;
/** Belongs to the archive, or to the wiki that was backed up and not to its copy. */
const NOT_RESTORED =
  /^(\.wiki-sync-manifest\.json|\.wiki-backup-manifest\.json|LIESMICH-BACKUP\.txt|\.{1,2}wiki-(config|sync-manifest)\.json\.tmp-[^/]*)$/;

/** Answers the size of all files, as the archive declares it. */
export function checkExtractionBudget(
  entries: readonly Pick<ZipEntry, "isFolder" | "size">[],
  zipSize: number,
  freeBytes: number | undefined,
): number {
  if (entries.length > MAX_RESTORE_ENTRIES) {
    throw restoreError("TOO_MANY");
  }
  const total = entries.reduce((sum, { isFolder, size }) => sum + (isFolder ? 0 : size), 0);
  if (total > BOMB_MIN_BYTES && total > BOMB_RATIO * zipSize) {
    throw restoreError("BOMB");
  }
  if (total > SHARE_OF_FREE_SPACE * (freeBytes ?? Number.POSITIVE_INFINITY)) {
    throw restoreError("NO_SPACE");
  }
  return total;
}

export function restoreError(
  fault: "ENCRYPTED" | "UNSAFE" | "TOO_MANY" | "BOMB" | "NO_SPACE" | "NAME_INVALID",
  cause?: unknown,
): BackupError {
  return backupError(`RESTORE_${fault}`, tMain(`dialog.restoreErr_RESTORE_${fault}`), { cause });
}

/** For a normalised path, which has no more ".." than those that lead out of the folder. */
export function isUnsafeEntryPath(normalized: string): boolean {
  return (
    /^[A-Za-z]:/.test(normalized) ||
    normalized.includes("\0") ||
    normalized.split("/").some((segment) => segment === "" || segment === "..")
  );
}

export function isSymlinkEntry(entry: { externalFileAttributes: number }): boolean {
  return ((entry.externalFileAttributes >>> 16) & FILE_TYPE) === SYMBOLIC_LINK;
}

export function isSkippedEntry(normalized: string): boolean {
  return NOT_RESTORED.test(normalized) || isAtomicTempFileName(basename(normalized));
}
