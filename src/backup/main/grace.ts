// Work that the end of the application waits for, but not for ever.
import { setTimeout as delay } from "node:timers/promises";

export interface StoppableWork {
  /** Never fails. */
  ended: Promise<unknown>;
  stop: AbortController;
}

export const QUIT_GRACE_MS = 30_000;

/** Gives the work its time, then takes back what it has written so far. Answers whether it had to. */
export async function finishOrStop(
  { ended, stop }: StoppableWork,
  graceMs: number,
): Promise<boolean> {
  const timer = new AbortController();
  const grace = delay(graceMs, "late", { signal: timer.signal }).catch(() => {});
  const isLate = (await Promise.race([ended, grace])) === "late";
  timer.abort();
  if (isLate) {
    stop.abort();
    await ended;
  }
  return isLate;
}
