// The one lock of this process for everything that changes many files of a wiki: a sync, a change of
// many notes, the copying of a wiki folder.
import { tMain } from "../../i18n/main/i18n-main";

let held = false;

export function isSyncInProgress(): boolean {
  return held;
}

/**
 * Runs `operation` while holding the lock, which is never waited for: a held lock raises an error, or
 * answers null with `skipIfBusy`. An operation must not ask for the lock again.
 */
export function runExclusiveSyncMutation<T>(
  operation: () => T | Promise<T>,
  options?: { skipIfBusy?: false },
): Promise<T>;
export function runExclusiveSyncMutation<T>(
  operation: () => T | Promise<T>,
  options: { skipIfBusy: boolean },
): Promise<T | null>;
export async function runExclusiveSyncMutation<T>(
  operation: () => T | Promise<T>,
  { skipIfBusy = false }: { skipIfBusy?: boolean } = {},
): Promise<T | null> {
  if (held) {
    if (skipIfBusy) return null;
    throw new Error(tMain("err.sync.busy"));
  }
  held = true;
  try {
    return await operation();
  } finally {
    held = false;
  }
}
