/*
 * Drives work in turns through a clock that moves only when a step is done and through frames run
 * by hand, so the length of each turn can be measured exactly. A second test lets real time pass
 * to reach a failure after the first turn.
 */
import { afterEach, expect, it, vi } from "vitest";
import { giveWayToKeys, inTurns, type Steps, workInTurns } from "./steps";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it("gives all work together one short turn a frame, and each its share", () => {
  let now = 0;
  const frames: (() => void)[] = [];
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  vi.spyOn(performance, "now").mockImplementation(() => now);
  let pressKey = () => {};
  vi.stubGlobal("document", {
    hidden: false,
    addEventListener: (_type: string, listener: () => void) => (pressKey = listener),
  });
  giveWayToKeys();
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => frames.push(callback));
  const frame = () => {
    // `splice` empties the queue first, so a frame asked for meanwhile waits for the next call.
    // The timers follow because a turn starts in a timeout set by the frame.
    for (const callback of frames.splice(0)) callback();
    vi.advanceTimersByTime(0);
  };
  function* work(): Steps<string> {
    for (let step = 0; step < 15; step += 1) {
      now += 2;
      yield;
    }
    return "done";
  }
  const done = vi.fn();
  // Each work needs 15 steps of 2 ms and does 12 ms at once, which leaves 18 ms each, 54 together.
  for (let count = 0; count < 3; count += 1) workInTurns(work(), done);
  const stopped = workInTurns(work(), done);
  stopped?.stop();
  pressKey();
  const pressed = now;
  frame();
  expect(now - pressed).toBeLessThanOrEqual(6);
  now += 1000;
  // The key is now more than 500 ms ago, so turns last 12 ms again, plus at most one step. The
  // remaining 50 ms fit into five.
  for (let count = 0; count < 5; count += 1) {
    const before = now;
    frame();
    expect(now - before).toBeLessThanOrEqual(14);
  }
  expect(done).toHaveBeenCalledTimes(3);
});

it("tells of work that fails in a later turn", async () => {
  function* work(): Steps<void> {
    const end = performance.now() + 30;
    while (performance.now() < end) yield;
    throw new Error("broken");
  }
  await expect(inTurns(work())).rejects.toThrow("broken");
});
