// Finds a wiki's newest valid backup, and deletes old ones while keeping some of every age. Only files
// that have passed the check as backups of this wiki are ever deleted.
import type { Stats } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { groupBy } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import { backupError, codeOf } from "./backup-error";
import {
  compareBackups,
  isAutomaticBackup,
  localCalendarDay,
  type NamedBackup,
  normalizeNow,
  parseBackupDate,
  sameBackupScope,
} from "./backup-names";
import {
  type ArchiveValidation,
  backupValidationKey,
  validateExistingBackup,
} from "./backup-validation";

export interface ValidBackup extends NamedBackup {
  filePath: string;
  stat: Stats;
  validation: ArchiveValidation;
}

interface Scope {
  now?: Date | number | string;
  scopeId?: string | null;
}

export interface RotationError {
  /** Null when the whole folder could not be looked at. */
  fileName: string | null;
  error: unknown;
}

export const DEFAULT_KEEP_COUNT = 14;

const KEPT_NEWEST = 7;
const KEPT_DAYS = 7;
const KEPT_BIG = 3;
const DAYS_OF_BIG = 30;
/** Below this size, no backup holds enough to be worth a place of its own. */
const BIG_SIZE = 200 * 1024;
const WEEKLY_DAYS = 35;
const MONTHLY_DAYS = 400;

/** Null also when the folder can't be read. */
export async function findLatestValidBackup(
  backupPath: string,
  scope: Scope = {},
): Promise<ValidBackup | null> {
  let candidates: NamedBackup[];
  try {
    candidates = await listCandidates(backupPath, scope);
  } catch (error) {
    if (codeOf(error) !== "ENOENT") {
      console.warn(
        "[Vrelka Wiki] Backup-Status konnte den Backup-Ordner nicht lesen:",
        messageOf(error),
      );
    }
    return null;
  }
  for (const candidate of candidates.reverse()) {
    const backup = await checkCandidate(backupPath, candidate);
    if (backup) return backup;
  }
  return null;
}

/**
 * Never fails: answers what went wrong. The first failure ends it, and so does the signal, at once: to
 * read an old archive takes as long as it is large.
 */
export async function pruneOldBackups(
  backupPath: string,
  keepCount = DEFAULT_KEEP_COUNT,
  { tiered = false, signal, ...scope }: Scope & { tiered?: boolean; signal?: AbortSignal } = {},
): Promise<RotationError[]> {
  const now = normalizeNow(scope.now);
  let candidates: NamedBackup[];
  try {
    candidates = await listCandidates(backupPath, { ...scope, now });
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Backup-Aufbewahrung konnte nicht geprüft werden:",
      messageOf(error),
    );
    return [{ fileName: null, error }];
  }
  const backups: ValidBackup[] = [];
  const ended = new Promise<null>((resolve) =>
    signal?.addEventListener("abort", () => resolve(null)),
  );
  for (const candidate of candidates) {
    if (signal?.aborted) return [];
    const backup = await Promise.race([checkCandidate(backupPath, candidate), ended]);
    if (backup) backups.push(backup);
  }
  if (signal?.aborted) return [];
  const kept = tiered
    ? tieredKeepSet(backups, localCalendarDay(now))
    : new Set(backups.slice(-wholeCount(keepCount)).map(({ fileName }) => fileName));
  for (const backup of backups) {
    if (kept.has(backup.fileName)) continue;
    try {
      await deleteUnchanged(backup);
    } catch (error) {
      const { fileName } = backup;
      console.error(
        `[Vrelka Wiki] Altes Backup konnte nicht gelöscht werden (${fileName}):`,
        messageOf(error),
      );
      return [{ fileName, error }];
    }
  }
  return [];
}

type SizedBackup = NamedBackup & { stat: { size: number } };

/** The names of the backups to keep, of a list that begins with the oldest one. */
export function tieredKeepSet(
  sortedAscending: readonly SizedBackup[],
  todayDay: number,
): Set<string> {
  const newestFirst = sortedAscending.toReversed();
  const dayOf = ({ backupDate }: SizedBackup) => localCalendarDay(backupDate);
  const days = [...groupBy(newestFirst, dayOf).values()];
  const youngerThan = (age: number) =>
    newestFirst.filter((backup) => todayDay - dayOf(backup) <= age);
  const newestOfEach = (backups: SizedBackup[], period: (backup: SizedBackup) => number) =>
    [...groupBy(backups, period).values()].map((group) => group[0]);
  // Many manual backups on one day must not push the older days out.
  const ofDays = days
    .slice(0, KEPT_DAYS)
    .flatMap((day) => [day[0], day.find(({ fileName }) => isAutomaticBackup(fileName))]);

  const kept = [
    ...newestFirst.slice(0, KEPT_NEWEST),
    ...ofDays,
    ...biggest(days),
    // Weeks begin on Monday; the first day of the count was a Thursday.
    ...newestOfEach(youngerThan(WEEKLY_DAYS), (backup) => Math.floor((dayOf(backup) + 3) / 7)),
    ...newestOfEach(
      youngerThan(MONTHLY_DAYS),
      ({ backupDate }) => backupDate.getFullYear() * 12 + backupDate.getMonth(),
    ),
  ];
  return new Set(kept.flatMap((backup) => backup?.fileName ?? []));
}

/**
 * The last good states of a wiki that was emptied by mistake: its later backups are small, and would
 * push the large ones out.
 */
function biggest(days: SizedBackup[][]): SizedBackup[] {
  const sizes = days.slice(0, DAYS_OF_BIG).flatMap((day) => day.map(({ stat }) => stat.size));
  const largest = sizes.reduce((size, other) => Math.max(size, other), 0);
  if (largest <= BIG_SIZE) return [];
  return days
    .flatMap((day) => day.find(({ stat }) => stat.size >= largest / 2) ?? [])
    .slice(0, KEPT_BIG);
}

/** Oldest first. Folders, links, other wikis' backups and those of the future are left out. */
async function listCandidates(backupPath: string, { now, scopeId }: Scope): Promise<NamedBackup[]> {
  const today = localCalendarDay(normalizeNow(now));
  const entries = await readdir(backupPath, { withFileTypes: true });
  return entries
    .flatMap((entry): NamedBackup[] => {
      const backupDate = entry.isFile() ? parseBackupDate(entry.name) : null;
      const counts =
        backupDate && sameBackupScope(entry.name, scopeId) && localCalendarDay(backupDate) <= today;
      return counts ? [{ fileName: entry.name, backupDate }] : [];
    })
    .sort(compareBackups);
}

/** Null for a file that is no valid backup, or that changed or vanished during the check. */
async function checkCandidate(folder: string, candidate: NamedBackup): Promise<ValidBackup | null> {
  const filePath = join(folder, candidate.fileName);
  try {
    const before = await stat(filePath);
    const { valid, validation } = await validateExistingBackup(filePath, before);
    if (!valid) return null;
    const after = await stat(filePath);
    const isUnchanged =
      backupValidationKey(filePath, before) === backupValidationKey(filePath, after);
    return isUnchanged ? { ...candidate, filePath, stat: after, validation } : null;
  } catch {
    return null;
  }
}

async function deleteUnchanged(backup: ValidBackup): Promise<void> {
  const { filePath } = backup;
  const present = backupValidationKey(filePath, await stat(filePath));
  if (present !== backupValidationKey(filePath, backup.stat)) {
    throw backupError("BACKUP_ROTATION_CHANGED", tMain("err.backup.candidateChanged"));
  }
  await rm(filePath);
}

/** At least one backup stays, whatever the caller says. */
function wholeCount(keepCount: number): number {
  return Number.isInteger(keepCount) && keepCount > 0 ? keepCount : DEFAULT_KEEP_COUNT;
}
