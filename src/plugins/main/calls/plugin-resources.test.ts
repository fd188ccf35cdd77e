/*
 * Checks which plugin the figures of a process are charged to, and when the watchdog reports a
 * plugin for memory or processor load. Small helpers build frames, process figures and usage
 * records, and an injected clock lets the load test run through its time without waiting.
 */
import { expect, test } from "vitest";
import { aggregate, createWatchdog, normalizeLimits } from "./plugin-resources";

const frame = (id: string, osPid?: number) => ({ url: `vrelka-plugin://${id}/x.html`, osPid });
const metric = (pid: number, mb: number, cpu = 0) => ({ pid, privateKB: mb * 1024, cpu });
const use = (memoryMB: number, cpu = 0) => ({ frames: 1, memoryMB, cpu, measurable: true });

test("figures belong to a plugin only where a process serves no one else", () => {
  const frames = [
    frame("one", 11),
    frame("one", 11),
    frame("two", 12),
    frame("three", 12),
    frame("three", 13),
    frame("main", 1),
    frame("unknown"),
    { url: "vrelka://app/main-window.html", osPid: 1 },
  ];
  // Process 11 serves `one` alone, so its 40 MB count, and its load of 12.5 times the 8 passed in
  // gives 100. Process 12 is shared, so its 70 MB go to nobody; `three` keeps the 30 of process 13
  // but is not measurable as a whole.
  const metrics = [metric(1, 500), metric(11, 40, 12.5), metric(12, 70), metric(13, 30)];
  expect(aggregate(frames, metrics, 1, 8)).toEqual({
    plugins: {
      one: { frames: 2, memoryMB: 40, cpu: 100, measurable: true },
      two: { frames: 1, memoryMB: 0, cpu: 0, measurable: false },
      three: { frames: 2, memoryMB: 30, cpu: 0, measurable: false },
      main: { frames: 1, memoryMB: 0, cpu: 0, measurable: false },
      unknown: { frames: 1, memoryMB: 0, cpu: 0, measurable: false },
    },
    totalMB: 40,
  });
});

test("memory over the limit ends a plugin at once, and the largest goes when all need too much", () => {
  const watchdog = createWatchdog({ getLimits: () => ({ memoryMB: 600 }) });
  const evaluate = (plugins: Record<string, ReturnType<typeof use>>) =>
    watchdog.evaluate({ plugins, totalMB: 0 });
  expect(evaluate({ a: use(600), b: use(601) })).toEqual([
    { pluginId: "b", reason: "memory", value: 601, limit: 600 },
  ]);
  // Each is below 600, but together they need 1050. That sum comes from the plugins, as `totalMB`
  // is 0 here.
  expect(evaluate({ a: use(350), b: use(400), c: use(300) })).toEqual([
    { pluginId: "b", reason: "total", value: 1050, limit: 1024 },
  ]);
  expect(normalizeLimits({ memoryMB: 500 }).memoryMB).toBe(300);
});

test("a busy plugin has its time of grace, and every rest begins the count anew", () => {
  let time = 0;
  const watchdog = createWatchdog({ now: () => time });
  const runUntilStopped = (restAt?: number) => {
    const started = time;
    for (;;) {
      const cpu = time - started === restAt ? 80 : 95;
      const violations = watchdog.evaluate({ plugins: { busy: use(40, cpu) }, totalMB: 40 });
      time += 3000;
      if (violations.length > 0) return time - 3000 - started;
    }
  };
  // Samples are 3,000 apart. A rest at 24,000 puts the end off to 48,000, which is 21,000 after
  // the next busy sample at 27,000.
  expect(runUntilStopped()).toBe(33_000);
  expect(runUntilStopped(24_000)).toBe(48_000);
});
