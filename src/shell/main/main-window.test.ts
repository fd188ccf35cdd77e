/*
 * Checks with fake timers that reloadAfterCrash reloads a crashed page once the pause is over, but
 * not while crashes follow each other closely.
 */
import { expect, test, vi } from "vitest";
import type { DesktopWindow } from "../../desktop/desktop";
import { reloadAfterCrash } from "./main-window";

test("a page that crashed comes back, but not for ever", () => {
  vi.useFakeTimers();
  const reload = vi.fn();
  let crash = () => {};
  const on = (_event: string, listener: () => void) => {
    crash = listener;
  };
  reloadAfterCrash({ on, reload } as unknown as DesktopWindow);
  // Only the first and last crash come over 10 seconds after the one before.
  for (const seconds of [60, 1, 1, 60]) {
    vi.advanceTimersByTime(seconds * 1000);
    crash();
  }
  expect(reload).toHaveBeenCalledTimes(2);
});
