// Decides whether an archive is a whole and undamaged backup. Nothing counts as a backup before it has
// passed here, and nothing is deleted or restored on the strength of its name.
import type { Stats } from "node:fs";
import { open, stat } from "node:fs/promises";
import { basename, resolve } from "node:path";
import { messageOf } from "../../shell/main/shell";
import { CONFIG_FILENAME } from "../../wiki/main/project";
import { takeTurns } from "../../wiki/main/turns";
import { type BackupError, backupError, codeOf, stopIfAborted } from "./backup-error";
import { normalizeZipEntryPath } from "./zip-paths";
import { openZip } from "./zip-reader";
import { checkZipStructure } from "./zip-structure";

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

/** The error of an archive whose names are ambiguous: it is never unpacked, not even in part. */
export interface DamageError extends BackupError {
  duplicatePath?: true;
}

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
    const names = await checkZipStructure(file);
    const data = await validateZipEntryData(file, signal);
    if (data.entries !== names.length) {
      throw damaged("Struktur- und Nutzdatenprüfung melden unterschiedliche ZIP-Einträge.");
    }
    return data;
  } finally {
    await file.close();
  }
}

export async function validateVrelkaWikiBackup(
  zipPath: string,
  signal?: AbortSignal,
): Promise<ArchiveValidation> {
  const validation = await validateZipArchive(zipPath, signal);
  if (validation.hasProjectConfig) return validation;
  throw backupError(
    "BACKUP_ZIP_INVALID",
    "Das ZIP enthält keine .wiki-config.json im Projektwurzelverzeichnis.",
  );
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

async function validateZipEntryData(
  file: Parameters<typeof openZip>[0],
  signal: AbortSignal | undefined,
): Promise<ArchiveValidation> {
  const result = { filesChecked: 0, uncompressedBytes: 0, hasProjectConfig: false };
  try {
    const zip = await openZip(file);
    const paths = new Set<string>();
    const nextTurn = takeTurns();
    for (const entry of zip.entries) {
      await nextTurn();
      const path = normalizeZipEntryPath(entry.name);
      if (path === "" || paths.has(path)) {
        const message = "Das Backup enthält doppelte oder ungültige normalisierte ZIP-Pfade.";
        throw Object.assign(damaged(message), { duplicatePath: true });
      }
      paths.add(path);
      if (entry.isFolder) continue;
      if (path === CONFIG_FILENAME) result.hasProjectConfig = true;
      for await (const chunk of zip.read(entry)) {
        stopIfAborted(signal);
        result.uncompressedBytes += chunk.length;
      }
      result.filesChecked += 1;
    }
    return { valid: true, entries: zip.entries.length, ...result };
  } catch (error) {
    const code = codeOf(error);
    if (code === "BACKUP_ZIP_INTEGRITY" || code === "BACKUP_ABORTED") throw error;
    const reason = messageOf(error) || "Unbekannter Integritätsfehler";
    throw damaged(`Die ZIP-Nutzdatenprüfung ist fehlgeschlagen: ${reason}`, { cause: error });
  }
}

function damaged(message: string, options?: ErrorOptions): DamageError {
  return backupError("BACKUP_ZIP_INTEGRITY", message, options);
}
