// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { init } from "./start-up";
import { loadMainWindowPage } from "./test-page";

// A promise that never settles keeps the start waiting, so only the key or the timer can show the
// page.
vi.hoisted(() => {
  const getCurrentProject = () => new Promise(() => {});
  Object.assign(window, { vrelkaAPI: { getCurrentProject } });
});

test.each([
  ["somebody types", () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "k" }))],
  ["half a second has passed", () => vi.advanceTimersByTime(500)],
])("a page that waits for its wiki is shown once %s", (_, happen) => {
  // Before init, so that its timeout runs on the fake clock.
  vi.useFakeTimers();
  loadMainWindowPage();
  void init();
  expect(document.body.hidden).toBe(true);
  happen();
  expect(document.body.hidden).toBe(false);
});
