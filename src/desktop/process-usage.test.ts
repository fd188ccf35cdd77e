/*
 * Checks how processor times counted over three seconds become a percentage.
 */
import { expect, test } from "vitest";
import { shareOf } from "./process-usage";

test.each([
  ["a page that never rests, alone on the machine", { used: 3, main: 3, held: 0 }, 100],
  ["the same page among many other programs", { used: 1, main: 1, held: 2 }, 100],
  ["a page that rests half of the time it could run", { used: 1, main: 1, held: 1 }, 50],
  ["a page whose work other threads do", { used: 1.5, main: 0, held: 0 }, 50],
  ["a page that didn't get to run at all", { used: 0, main: 0, held: 3 }, 0],
])("%s", (_name, now, share) => {
  // All times start from zero: used 1, main 1 and held 1 give 1 / (3 - 1), so 50.
  expect(shareOf({ used: 0, main: 0, held: 0 }, now, 3)).toBe(share);
});
