// Turns dates, sizes and counts into the texts that the main window shows.
import { countLabel, getDateLocale, t } from "../../i18n/page/i18n";

/** Others are counted. */
const NAMED_TITLES = 5;
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

export const appDateLocale = (): string => getDateLocale();

export function formatDate(iso: string | null | undefined): string {
  return iso ? formatted(new Date(iso), {}) : "";
}

export function formatTime(date: Date): string {
  return formatted(date, { hour: "2-digit", minute: "2-digit" });
}

/** Making a format takes longer than using it for a hundred dates. */
export function formatted(date: Date, options: Intl.DateTimeFormatOptions): string {
  if (Number.isNaN(date.getTime())) return "Invalid Date";
  const key = appDateLocale() + JSON.stringify(options);
  const format = formats.get(key) ?? new Intl.DateTimeFormat(appDateLocale(), options);
  formats.set(key, format);
  return format.format(date);
}

const formats = new Map<string, Intl.DateTimeFormat>();

export function formatDateTime(iso: string | null | undefined): string {
  const date = readDate(iso);
  if (!date) return t("app.fmt.timeUnavailable");
  return t("app.fmt.timeSuffix", { date: formatDate(iso), time: formatTime(date) });
}

/** Day, month and year joined by points, in every language. */
export function formatAbsoluteDate(iso: string | null | undefined): string {
  const date = readDate(iso);
  if (!date) return "";
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  return [twoDigits(date.getDate()), twoDigits(date.getMonth() + 1), date.getFullYear()].join(".");
}

export function formatRelativeTime(iso: string | null | undefined): string {
  const date = readDate(iso);
  if (!date) return "";
  const elapsed = Date.now() - date.getTime();
  const days = Math.floor(elapsed / DAY);
  if (elapsed < MINUTE) return t("app.relTime.justNow");
  if (elapsed < HOUR) return t("app.relTime.minutes", { n: Math.floor(elapsed / MINUTE) });
  if (elapsed < DAY) return t("app.relTime.hours", { n: Math.floor(elapsed / HOUR) });
  if (days === 1) return t("app.relTime.yesterday");
  return days < 7 ? t("app.relTime.days", { n: days }) : formatAbsoluteDate(iso);
}

/** The relative time as part of a sentence, such as "Backup vor 5 Min.". */
export function compactRelativeTime(iso: string | null | undefined): string {
  const text = formatRelativeTime(iso);
  return text.charAt(0).toLowerCase() + text.slice(1);
}

/** Decimal units; only the word for single bytes is translated. */
export function formatBytes(bytes: number | null | undefined): string {
  if (typeof bytes !== "number" || Number.isNaN(bytes)) return t("app.fmt.infoUnavailable");
  if (bytes < 1000) return `${bytes} ${t("app.fmt.byte")}`;
  if (bytes < 1_000_000) return `${(bytes / 1000).toFixed(1)} KB`;
  return `${(bytes / 1_000_000).toFixed(1)} MB`;
}

export function noteCountLabel(count: number): string {
  return countLabel(count, t("app.noteOne"), t("app.noteMany"));
}

/** The first titles, and after them how many others there are. */
export function nameTitles(titles: readonly string[]): { shown: string; more: string } {
  const shown = titles.slice(0, NAMED_TITLES).map((title) => t("common.quoted", { text: title }));
  const unnamed = titles.length - shown.length;
  const count = `${unnamed} ${t("app.rename.moreWord")}`;
  return { shown: shown.join(", "), more: unnamed > 0 ? t("app.rename.andMore", { count }) : "" };
}

/** Above the notes column of design4. */
export function d4NotesCountText(count: number): string {
  return count === 1 ? t("d4.notesCountOne") : t("d4.notesCount", { count });
}

function readDate(iso: string | null | undefined): Date | null {
  const date = new Date(iso || Number.NaN);
  return Number.isNaN(date.getTime()) ? null : date;
}
