// A page that is gone runs nothing any more. Here its timers would go on and find no document.
import { afterAll } from "vitest";

if (typeof document !== "undefined") {
  const started = new Set<NodeJS.Timeout>();
  const start = globalThis.setTimeout;
  let isGone = false;
  const startAndNote = (...args: Parameters<typeof start>) => {
    const timer = start(...args);
    started.add(timer);
    // A frame that was asked for before may still come.
    if (isGone) clearTimeout(timer);
    return timer;
  };
  globalThis.setTimeout = Object.assign(startAndNote, start) as typeof start;
  afterAll(() => {
    isGone = true;
    for (const timer of started) clearTimeout(timer);
  });
}
