// Times and names as the settings window words them.
import { countLabel, getDateLocale, t } from "../../i18n/page/i18n";
import { ACCENT_PALETTES } from "../../looks/common/accents";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/**
 * Each unit is rounded from the one before: 90 minutes become 2 hours, 36 hours become 2 days. A
 * time in the future gives negative minutes and reads as "just now".
 */
export function formatRelative(iso: string | null | undefined): string {
  if (!iso) return t("settingsWin.never");
  const minutes = Math.round((Date.now() - Date.parse(iso)) / MINUTE);
  const hours = Math.round(minutes / 60);
  if (minutes < 1) return t("settingsWin.justNow");
  if (minutes < 60) return t("settingsWin.minsAgo", { n: minutes });
  if (hours < 24) return t("settingsWin.hoursAgo", { n: hours });
  return t("settingsWin.daysAgo", { count: dayCountLabel(Math.round(hours / 24)) });
}

export function formatFuture(iso: string | null | undefined): string {
  if (!iso) return t("settingsWin.disabled");
  const remaining = Date.parse(iso) - Date.now();
  if (remaining <= 0) return t("settingsWin.anytimeDue");
  // Rounds spans of 24 hours and does not look at the calendar: 11 hours ahead is "today", 13
  // hours ahead is "in 1 day", even past midnight.
  const days = Math.round(remaining / DAY);
  return days < 1
    ? t("settingsWin.today")
    : t("settingsWin.inDays", { count: dayCountLabel(days) });
}

/** Null where there is no readable time. */
export function formatDateTime(
  iso: string | null | undefined,
  dateStyle: "short" | "medium" = "short",
): string | null {
  // NaN makes an invalid date of a missing value; `new Date(null)` would be a real one in 1970.
  const date = new Date(iso || Number.NaN);
  if (Number.isNaN(date.getTime())) return null;
  return date.toLocaleString(getDateLocale(), { dateStyle, timeStyle: "short" });
}

export function presetLabel(kind: string, key: string, fallback: string): string {
  return textOr(`settingsWin.preset.${kind}.${key}`, fallback);
}

/**
 * Takes the translation first, then the palette's own label, then the bare key.
 */
export function accentLabel(key: string): string {
  return textOr(`settingsWin.accent.${key}`, ACCENT_PALETTES[key]?.label ?? key);
}

function dayCountLabel(days: number): string {
  return countLabel(days, t("settingsWin.dayOne"), t("settingsWin.dayMany"));
}

/**
 * An answer equal to the key counts as a missing text. `t<string>` admits keys that are put
 * together at run time.
 */
function textOr(key: string, fallback: string): string {
  const text = t<string>(key);
  return text === key ? fallback : text;
}
