// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import type { RunningExport } from "../common/channels";

const api = { exportApi: { onRunning: vi.fn() }, windowControls: { onQuitWaits: vi.fn() } };
// Set before the modules are loaded dynamically, so that they find the stub in place.
vi.stubGlobal("vrelkaAPI", api);
const { showUndoToast } = await import("../../frame/page/dialogs/toast");
const { loadMainWindowPage } = await import("../../frame/page/test-page");
const { followRunningWork } = await import("./running-work");

const shownText = () => document.querySelector(".update-toast")?.textContent ?? "";

it("shares the place of notices with offers to undo", () => {
  loadMainWindowPage();
  followRunningWork();
  // Takes the listeners that followRunningWork registered, so the test can send the reports
  // itself.
  const [tell] = api.exportApi.onRunning.mock.lastCall as [(running: RunningExport[]) => void];
  const [wait] = api.windowControls.onQuitWaits.mock.lastCall as [(waits: boolean) => void];
  const offer = () => showUndoToast({ message: "Verschoben", onUndo: () => {} });

  // An offer that is already open keeps its place. Progress shows only with the next report after
  // the offer is gone.
  const before = offer();
  tell([{ kind: "zip", percent: 0 }]);
  expect(shownText()).toContain("Verschoben");
  before.remove();
  tell([{ kind: "zip", percent: 10 }]);
  expect(shownText()).toContain("10 %");

  // The other way round, a new offer displaces progress that is already shown.
  const meanwhile = offer();
  tell([{ kind: "zip", percent: 20 }]);
  expect(shownText()).toContain("Verschoben");
  meanwhile.remove();
  tell([{ kind: "zip", percent: 30 }]);
  expect(shownText()).toContain("30 %");

  // Waiting to quit outranks even an open offer. Once the wait is over and no export is left, the
  // place is empty.
  offer();
  wait(true);
  expect(shownText()).not.toContain("Verschoben");
  wait(false);
  tell([]);
  expect(shownText()).toBe("");
});
