// When the next backup is due, and when the last one was made. What counts is the content of the backup
// folder: a backup that was deleted or damaged by hand is none.
import { localCalendarDay, normalizeNow } from "./backup-names";
import { findLatestValidBackup, type ValidBackup } from "./backup-rotation";
import type { BackupStatusRecord } from "./backup-status-record";

export interface BackupFolderState {
  latestValidBackup: ValidBackup | null;
  due: boolean;
  nextScheduledAt: Date | null;
}

export async function getBackupFolderState(
  backupPath: string | null,
  intervalDays: number,
  options: { now?: Date; scopeId?: string | null } = {},
): Promise<BackupFolderState> {
  if (!backupPath) return { latestValidBackup: null, due: false, nextScheduledAt: null };
  const now = normalizeNow(options.now);
  const latestValidBackup = await findLatestValidBackup(backupPath, { ...options, now });
  return {
    latestValidBackup,
    due: isBackupDue(latestValidBackup, intervalDays, now),
    nextScheduledAt: intervalDays > 0 ? nextBackup(latestValidBackup, intervalDays, now) : null,
  };
}

/** The first look after midnight makes the day's backup; the time of day plays no part. */
export function isBackupDue(
  latestValidBackup: Pick<ValidBackup, "backupDate"> | null,
  intervalDays: number | null | undefined,
  now: Date,
): boolean {
  if (!intervalDays || intervalDays <= 0) return false;
  if (!latestValidBackup) return true;
  const elapsed = localCalendarDay(now) - localCalendarDay(latestValidBackup.backupDate);
  return elapsed < 0 || elapsed >= intervalDays;
}

/** Whether the newest backup is the one that this installation made last, and unchanged. */
export function storedSuccessMatchesBackup(
  latestValidBackup: ValidBackup | null,
  record: BackupStatusRecord,
): boolean {
  if (!latestValidBackup) return false;
  const { fileName, stat } = latestValidBackup;
  return (
    record.lastSuccessFileName === fileName &&
    record.lastSuccessFileSize === stat.size &&
    record.lastSuccessFileMtimeMs === stat.mtimeMs &&
    record.lastSuccessFileCtimeMs === stat.ctimeMs &&
    record.lastSuccessFileIno === (stat.ino || null)
  );
}

/** To the second for a backup of this installation, else the day in its name. */
export function resolveBackupSuccessAt(
  latestValidBackup: ValidBackup | null,
  record: BackupStatusRecord,
  now: Date,
): string | null {
  if (!latestValidBackup) return null;
  const { lastSuccessAt = "" } = record;
  const isKnown =
    storedSuccessMatchesBackup(latestValidBackup, record) &&
    Date.parse(lastSuccessAt) <= now.getTime();
  return isKnown ? lastSuccessAt : latestValidBackup.backupDate.toISOString();
}

function nextBackup(latest: ValidBackup | null, intervalDays: number, now: Date): Date {
  if (!latest) return now;
  const next = new Date(latest.backupDate);
  next.setDate(next.getDate() + intervalDays);
  return next;
}
