// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";

/**
 * Checks which page failures reach the back end and in what shape. The bridge is stubbed before
 * the dynamic import, since loading the module registers its listeners. The stub always rejects,
 * so every test also passes through the swallowed failure. The module's memory of the last error
 * outlives each test.
 */
const report = vi.fn(async (_payload: unknown) => Promise.reject(new Error("voll")));
vi.stubGlobal("vrelkaAPI", { diagnostics: { reportRendererError: report } });
await import("./diagnostics-capture");

const fail = (message: string, more: ErrorEventInit = {}) =>
  dispatchEvent(new ErrorEvent("error", { message, ...more }));
const reject = (reason: unknown) =>
  dispatchEvent(Object.assign(new Event("unhandledrejection"), { reason }));
const messages = () => report.mock.calls.map(([payload]) => (payload as Error).message);

beforeEach(() => {
  // Only the date is faked, as the repeat check compares Date.now() values.
  vi.useFakeTimers({ toFake: ["Date"] });
});
afterEach(() => {
  vi.useRealTimers();
  report.mockClear();
});

// Ten quick repeats count once; 6000 ms exceeds the limit of 5000, and "Zwei" replaces the
// remembered error.
it("sends a repeated error again only after five seconds or another error", () => {
  for (let times = 0; times < 10; times += 1) fail("Eins");
  vi.setSystemTime(Date.now() + 6000);
  fail("Eins");
  fail("Zwei");
  fail("Eins");
  expect(messages()).toEqual(["Eins", "Eins", "Zwei", "Eins"]);
});

it("tells where an error arose, and leaves out the engine's notices", () => {
  fail("resizeobserver loop completed with undelivered notifications.");
  fail("ResizeObserver loop limit exceeded");
  const error = new Error("kaputt");
  fail("Uncaught Error: kaputt", { error, filename: "vrelka://app/x.js", lineno: 3, colno: 4 });
  expect(report.mock.calls).toEqual([
    [
      {
        type: "uncaught-error",
        message: "kaputt",
        stack: error.stack,
        filename: "vrelka://app/x.js",
        line: 3,
        column: 4,
      },
    ],
  ]);
});

it("takes every reason of a rejected promise", () => {
  // Null gets the fallback text, 5 its string form.
  for (const reason of ["Text", null, new Error("kaputt"), 5]) reject(reason);
  expect(messages()).toEqual(["Text", "Unbekannte Promise-Rejection", "kaputt", "5"]);
});
