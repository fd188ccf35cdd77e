// The names of backup files: the wiki's id, the local day, and the time of a manual backup. Everything
// that is said about a backup's age comes from its name.
import { join } from "node:path";
import { entryExists } from "../../wiki/main/wiki-paths";

const BACKUP =
  "backup-(?:(?<scope>[0-9a-f]{8})-)?(?<year>\\d{4})-(?<month>\\d{2})-(?<day>\\d{2})(?:-(?<time>\\d{6})(?:-(?<counter>\\d+))?)?\\.zip";
const DAY = 86_400_000;
const SCOPE_RE = /^[0-9a-f]{8}$/;

export const BACKUP_FILENAME_RE = new RegExp(`^${BACKUP}$`);
/** Of an archive that is being written; the number is that of the process. */
export const BACKUP_TEMP_FILENAME_RE = new RegExp(`^${BACKUP}\\.tmp-\\d+$`);

export interface NamedBackup {
  fileName: string;
  /** Local midnight of the day in the name. */
  backupDate: Date;
}

export function isBackupScope(value: unknown): value is string {
  return typeof value === "string" && SCOPE_RE.test(value);
}

/** Without a valid scope id the name has the form that wikis without an id use. */
export function backupFileNameFor(
  date: Date,
  scopeId: string | null = null,
  { withTime = false, suffix = 0 }: { withTime?: boolean; suffix?: number } = {},
): string {
  const scope = isBackupScope(scopeId) ? `${scopeId}-` : "";
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join("-");
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join("");
  const counter = suffix === 0 ? "" : `-${suffix}`;
  return `backup-${scope}${day}${withTime ? `-${time}${counter}` : ""}.zip`;
}

/** A name that no file has yet, also when two backups are made in one second. */
export function manualBackupPath(backupRoot: string, date: Date, scopeId: string | null): string {
  for (let suffix = 0; ; suffix += 1) {
    const path = join(backupRoot, backupFileNameFor(date, scopeId, { withTime: true, suffix }));
    if (!entryExists(path)) return path;
  }
}

/** Null for a name that is no backup's, also when its day is in no calendar. */
export function parseBackupDate(fileName: string): Date | null {
  const { year, month, day } = partsOf(fileName);
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  const isInCalendar =
    date.getFullYear() === Number(year) &&
    date.getMonth() === Number(month) - 1 &&
    date.getDate() === Number(day);
  return isInCalendar ? date : null;
}

export function parseBackupScope(fileName: string): string | null {
  return partsOf(fileName).scope ?? null;
}

export function sameBackupScope(fileName: string, scopeId: string | null | undefined): boolean {
  return parseBackupScope(fileName) === (scopeId ?? null);
}

/** Counts calendar days, so that neither summer time nor the time of day plays a part. */
export function localCalendarDay(date: Date): number {
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY;
}

export function normalizeNow(now: Date | number | string = Date.now()): Date {
  const date = new Date(now);
  if (Number.isNaN(date.getTime())) {
    throw new TypeError("Ungültiger Zeitpunkt für die Backup-Prüfung.");
  }
  return date;
}

/** Oldest first; the automatic backup of a day comes before its manual ones. */
export function compareBackups(left: NamedBackup, right: NamedBackup): number {
  const [a, b] = [partsOf(left.fileName), partsOf(right.fileName)];
  return (
    localCalendarDay(left.backupDate) - localCalendarDay(right.backupDate) ||
    Number(a.time ?? -1) - Number(b.time ?? -1) ||
    Number(a.counter ?? 0) - Number(b.counter ?? 0) ||
    left.fileName.localeCompare(right.fileName)
  );
}

/** Automatic backups have no time in their names. */
export function isAutomaticBackup(fileName: string): boolean {
  return partsOf(fileName).time === undefined;
}

function partsOf(fileName: string): Record<string, string | undefined> {
  return BACKUP_FILENAME_RE.exec(fileName)?.groups ?? {};
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
