// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { animateIn, animateOut, runWithViewTransition } from "./motion";

const root = document.documentElement;

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("a newer fade takes the place of an older one", async () => {
  const surface = document.createElement("div");
  const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()];
  animateOut(surface, first);
  // The first fade would be over at 100 ms. The second starts at 60 and so is due at 160: at 120
  // it must still be waiting, and 40 ms later it must have completed.
  await vi.advanceTimersByTimeAsync(60);
  animateOut(surface, second);
  await vi.advanceTimersByTimeAsync(60);
  expect(second).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(40);
  expect(second).toHaveBeenCalledOnce();
  animateOut(surface, third);
  // Fading in cancels the timer of the fade before it, so `third` stays uncalled however long the
  // clock runs on, and the element ends up visible.
  animateIn(surface);
  await vi.advanceTimersByTimeAsync(300);
  expect([first, third].map((done) => done.mock.calls.length)).toEqual([0, 0]);
  expect(surface.style.opacity).toBe("1");
});

it("with reduced motion everything happens at once", () => {
  // jsdom has no `matchMedia` of its own, so the other tests run with full motion.
  vi.stubGlobal("matchMedia", () => ({ matches: true }));
  const surface = document.createElement("div");
  const done = vi.fn();
  animateOut(surface, done);
  expect(done).toHaveBeenCalled();
  animateIn(surface);
  expect(surface.style.opacity).toBe("1");
});

it("the reveal reaches the farthest corner, and its mark lasts as long as the latest one", async () => {
  Object.assign(window, { innerWidth: 800, innerHeight: 600 });
  const finish: (() => void)[] = [];
  const startViewTransition = (update: () => void) => {
    update();
    const finished = new Promise<void>((resolve) => finish.push(resolve));
    // `ready` rejects as it does for a skipped transition. The code under test has to catch that,
    // or the rejection would go unhandled.
    return { finished, ready: Promise.reject(new Error()), updateCallbackDone: Promise.resolve() };
  };
  Object.assign(document, { startViewTransition });
  const update = vi.fn();
  await runWithViewTransition(update, { x: 100, y: 100 });
  // From (100, 100) the farthest corner is 700 px across and 500 down: the root of 740000 is about
  // 860.2, rounded up to 861. From the middle it is 400 and 300, which gives exactly 500.
  expect(root.style.getPropertyValue("--vt-r")).toBe("861px");
  await runWithViewTransition(update);
  expect(root.style.getPropertyValue("--vt-r")).toBe("500px");
  // The first transition ends while the second one still runs, so its cleanup must leave the mark
  // alone.
  finish[0]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(root.dataset.uiTransition).toBe("circular");
  finish[1]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(root.dataset.uiTransition).toBeUndefined();
  expect(update).toHaveBeenCalledTimes(2);
});
