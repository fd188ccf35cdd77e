// Decides whether an archive is a whole and undamaged backup. Nothing counts as a backup before it has
// passed here, and nothing is deleted or restored on the strength of its name.
import type { Stats } from "node:fs";
import { open, stat } from "node:fs/promises";
import { basename, resolve } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { takeTurns } from "../../basics/main/turns";
import { zipError } from "../../basics/main/zip-error";
import { normalizeZipEntryPath } from "../../basics/main/zip-paths";
import { openZip, type ZipArchive } from "../../basics/main/zip-reader";
import { tMain } from "../../i18n/main/i18n-main";
import { CONFIG_FILENAME } from "../../wiki/main/project";
import { codeOf, stopIfAborted } from "./backup-error";

export interface ArchiveValidation {
  valid: true;
  /** Of the directory, folders included. */
  entries: number;
  filesChecked: number;
  uncompressedBytes: number;
  hasProjectConfig: boolean;
}

export type ValidationOutcome =
  { valid: true; validation: ArchiveValidation } | { valid: false; validation: null };

const INVALID: ValidationOutcome = { valid: false, validation: null };
const CACHE_LIMIT = 256;
const existingBackupValidationCache = new Map<string, Promise<ValidationOutcome>>();

/** Raises an error for an archive that is not wholly readable. */
export async function validateZipArchive(
  zipPath: string,
  signal?: AbortSignal,
): Promise<ArchiveValidation> {
  const file = await open(zipPath);
  try {
    return await validateZipEntryData(await openZip(file), { signal });
  } finally {
    await file.close();
  }
}

export async function validateVrelkaWikiBackup(
  zipPath: string,
  signal?: AbortSignal,
): Promise<ArchiveValidation> {
  return requireProjectConfig(await validateZipArchive(zipPath, signal));
}

/** `onRead` hears of every portion of unpacked data. */
export async function validateOpenBackup(
  zip: ZipArchive,
  onRead: (bytes: number) => void,
  signal?: AbortSignal,
): Promise<void> {
  requireProjectConfig(await validateZipEntryData(zip, { onRead, signal }));
}

/** Never fails, and checks an unchanged file only once in a run of the application. */
export function validateExistingBackup(filePath: string, stats: Stats): Promise<ValidationOutcome> {
  if (!stats.isFile() || stats.size === 0) return Promise.resolve(INVALID);
  const key = backupValidationKey(filePath, stats);
  const known = existingBackupValidationCache.get(key);
  if (known) return known;
  const outcome = validateVrelkaWikiBackup(filePath).then(
    (validation): ValidationOutcome => ({ valid: true, validation }),
    (error) => {
      console.warn(
        `[Vrelka Wiki] Backup-Kandidat ist ungültig (${basename(filePath)}):`,
        messageOf(error) || "Validierung fehlgeschlagen",
      );
      return INVALID;
    },
  );
  existingBackupValidationCache.set(key, outcome);
  if (existingBackupValidationCache.size > CACHE_LIMIT) existingBackupValidationCache.clear();
  return outcome;
}

/** For a backup that was checked before it got its name. Answers the file's state. */
export async function rememberValidatedBackup(
  filePath: string,
  validation: ArchiveValidation,
): Promise<Stats> {
  const stats = await stat(filePath);
  const outcome = Promise.resolve({ valid: true, validation } as const);
  existingBackupValidationCache.set(backupValidationKey(filePath, stats), outcome);
  return stats;
}

/** Tells an unchanged file from one that was changed or replaced. */
export function backupValidationKey(filePath: string, stats: Stats): string {
  const { size, mtimeMs, ctimeMs, ino } = stats;
  return [resolve(filePath), size, mtimeMs, ctimeMs, ino || ""].join("\0");
}

function requireProjectConfig(validation: ArchiveValidation): ArchiveValidation {
  if (validation.hasProjectConfig) return validation;
  throw zipError("INVALID", tMain("err.zip.noConfig"));
}

async function validateZipEntryData(
  zip: ZipArchive,
  { signal, onRead }: { signal?: AbortSignal | undefined; onRead?: (bytes: number) => void },
): Promise<ArchiveValidation> {
  const result = { filesChecked: 0, uncompressedBytes: 0, hasProjectConfig: false };
  try {
    const nextTurn = takeTurns();
    for (const entry of zip.entries) {
      await nextTurn();
      if (entry.isFolder) continue;
      if (normalizeZipEntryPath(entry.name) === CONFIG_FILENAME) result.hasProjectConfig = true;
      for await (const chunk of zip.read(entry)) {
        stopIfAborted(signal);
        result.uncompressedBytes += chunk.length;
        onRead?.(chunk.length);
      }
      result.filesChecked += 1;
    }
    return { valid: true, entries: zip.entries.length, ...result };
  } catch (error) {
    const code = codeOf(error);
    if (code === "BACKUP_ZIP_INTEGRITY" || code === "BACKUP_ABORTED") throw error;
    const message = messageOf(error) || tMain("err.zip.unknownDamage");
    throw zipError("INTEGRITY", tMain("err.zip.dataFailed", { message }), { cause: error });
  }
}
