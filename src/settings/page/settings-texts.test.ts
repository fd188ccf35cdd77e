/*
 * Checks how times are worded, with the clock held at one fixed moment so that each offset has one
 * right answer. The rows sit at the edges of the rounding: 29 seconds are still "just now", 30
 * already a minute.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { formatDateTime, formatFuture, formatRelative } from "./settings-texts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const NOW = Date.parse("2026-03-10T12:00:00Z");
const at = (offset: number) => new Date(NOW + offset).toISOString();

beforeAll(() => void vi.useFakeTimers({ now: NOW }));

test.each([
  [formatRelative, null, "noch nie"],
  [formatRelative, at(-29_000), "gerade eben"],
  [formatRelative, at(HOUR), "gerade eben"],
  [formatRelative, at(-30_000), "vor 1 Min."],
  [formatRelative, at(-90 * MINUTE), "vor 2 Std."],
  [formatRelative, at(-24 * HOUR), "vor 1 Tag"],
  [formatRelative, at(-36 * HOUR), "vor 2 Tagen"],
  [formatFuture, null, "deaktiviert"],
  [formatFuture, at(0), "jederzeit fällig"],
  [formatFuture, at(11 * HOUR), "heute"],
  [formatFuture, at(13 * HOUR), "in 1 Tag"],
  [formatDateTime, "gestern", null],
])("%o words %s as %s", (format, time, text) => {
  // The cast gives the three functions of the table one common signature.
  expect((format as typeof formatRelative)(time)).toBe(text);
});
