// Collects what the host's engine no longer needs, before the engine does so by itself. It would work
// in slices, and when one ends while it sweeps, GJS answers no callback any more: nothing allocates
// then, no further slice comes, and every window has stopped for good.
import { gc } from "system";

/** The engine begins at some 50 MB; it takes 2 ms here. */
const MOST = 8 << 20;
/** What a callback leaves behind however little it handles. */
const LEAST = 4096;
/** For callbacks that leave next to nothing, and for what was still in use the last time. */
const INTERVAL = 60_000;

let garbage = 0;

/** Call it after texts or bytes have been copied, in the same callback, with the size of all copies. */
export function leaveGarbage(size: number): void {
  garbage += size + LEAST;
  if (garbage >= MOST) collect();
}

function collect(): void {
  garbage = 0;
  gc();
}

setInterval(collect, INTERVAL);
