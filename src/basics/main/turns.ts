// Long work in short turns, between which saving and every other request go on.
import { setImmediate } from "node:timers/promises";

/**
 * How long other requests wait at most, unless a single step takes longer. A long answer leaves in many
 * pieces, and each of them waits for a turn.
 */
const TURN_TIME = 2;

/** Await the answered function between two steps: once the turn is over it lets others go first. */
export function takeTurns(): () => Promise<void> {
  let end = performance.now() + TURN_TIME;
  return async () => {
    if (performance.now() < end) return;
    await setImmediate();
    end = performance.now() + TURN_TIME;
  };
}
