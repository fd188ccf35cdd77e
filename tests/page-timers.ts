// A page that is gone runs nothing any more. Here its timers and observers would go on and find no
// document.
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
  const observers: MutationObserver[] = [];
  globalThis.MutationObserver = class extends MutationObserver {
    constructor(callback: MutationCallback) {
      super(callback);
      observers.push(this);
    }
  };
  afterAll(() => {
    isGone = true;
    for (const timer of started) clearTimeout(timer);
    for (const observer of observers) observer.disconnect();
  });
}
