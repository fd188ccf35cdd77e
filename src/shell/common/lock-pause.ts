// How long no further password is accepted after wrong ones. The back end enforces the pause; the
// lock screen counts it down.

const FAILURES_BEFORE_PAUSE = 5;
const LONGEST_PAUSE_MS = 30_000;

export function lockPauseMs(failures: number): number {
  if (failures < FAILURES_BEFORE_PAUSE) return 0;
  return Math.min(LONGEST_PAUSE_MS, 1000 * 2 ** (failures - FAILURES_BEFORE_PAUSE));
}
