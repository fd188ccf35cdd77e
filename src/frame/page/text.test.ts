/*
 * Checks the functions that turn sizes, times, Markdown and backup errors into text for the user,
 * against the exact German wording. The clock stands still at noon on 20 May 2026, local time, and
 * the relative times are measured from there. Most tests are tables whose rows pair an input with
 * its text.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { stripMarkdownSyntax } from "../../editor/common/markdown-text";
import { friendlyBackupErrorText } from "./backup-status";
import {
  compactRelativeTime,
  formatAbsoluteDate,
  formatBytes,
  formatDateTime,
  formatRelativeTime,
} from "./format";

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 4, 20, 12, 0) });
});
afterEach(() => {
  vi.useRealTimers();
});

// The unit is chosen before rounding: 999,999 bytes are still below a million, so they are shown
// as 999.999 KB rounded to 1000.0 KB.
test.each([
  [undefined, "Information nicht verfügbar"],
  [0, "0 Byte"],
  [999, "999 Byte"],
  [1536, "1.5 KB"],
  [999_999, "1000.0 KB"],
  [1_000_000, "1.0 MB"],
])("%s bytes are %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

// Months count from 0, so 4 is May. A time half an hour ahead still reads as just now. Units are
// rounded down: 23 hours 59 minutes give 23 hours, and 47 hours 59 minutes are still yesterday.
test.each([
  [new Date(2026, 4, 20, 12, 30), "Gerade eben"],
  [new Date(2026, 4, 20, 11, 1), "Vor 59 Min."],
  [new Date(2026, 4, 19, 12, 1), "Vor 23 Std."],
  [new Date(2026, 4, 18, 12, 1), "Gestern"],
  [new Date(2026, 4, 14, 12, 0), "Vor 6 Tagen"],
  [new Date(2026, 4, 3, 12, 0), "03.05.2026"],
])("%s is %s", (date, text) => {
  expect(formatRelativeTime(date.toISOString())).toBe(text);
});

test("times that are none say so or stay empty", () => {
  expect(formatDateTime("gestern")).toBe("Zeitpunkt nicht verfügbar");
  expect([formatAbsoluteDate("gestern"), compactRelativeTime(null)]).toEqual(["", ""]);
  expect(formatDateTime(new Date(2026, 4, 3, 7, 5).toISOString())).toBe("3.5.2026, 07:05 Uhr");
});

test.each([
  ["> [!note] Titel\n> Text", "Titel Text"],
  ["[[Ziel|Anzeige]] und [Text](https://a.b)", "Ziel|Anzeige und Text"],
  [
    "# A\n\n- eins\n  - zwei\n```js\ncode\n```\n`x` **fett** *kursiv* ~~weg~~",
    "A eins - zwei fett kursiv weg",
  ],
])("%j reads %j", (markdown, text) => {
  expect(stripMarkdownSyntax(markdown)).toBe(text);
});

// Every plain object inherits a `constructor`, so this code must be treated as unknown and not be
// found in a table of messages.
test.each([
  ["EPERM", null, "Schreibrechte für den Zielordner fehlen."],
  ["constructor", "kaputt", "Der Fehler konnte nicht genauer bestimmt werden: kaputt"],
  [null, null, "Der Fehler konnte nicht genauer bestimmt werden."],
])("a backup that failed with %s is explained", (code, message, text) => {
  expect(friendlyBackupErrorText(code, message)).toBe(text);
});
