/*
 * Drives the quit sequence with a shell whose backup and export end when the test says so. A
 * request to quit during such work goes into quitCleanly, which waits, tells the page and then
 * closes the window. The other tests cover work that rejects and a user who stays.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { quitCleanly, requestQuit, resetQuitState } from "./quit";
import { NEW_SHELL, type Shell } from "./shell";
import { ABSENT_SERVICES } from "./test-services";

const close = vi.fn();
const post = vi.fn();
let finishWork: Record<string, () => void>;
let shell: Shell;

beforeEach(() => {
  vi.clearAllMocks();
  finishWork = {};
  // Each call leaves its resolver in finishWork, so a test ends the backup and the export one at a
  // time.
  const work = (name: string) => () =>
    new Promise<void>((resolve) => {
      finishWork[name] = () => {
        delete finishWork[name];
        resolve();
      };
    });
  // The window list keeps its one window even after close, so requestQuit doesn't reach
  // endProcess, which would exit the test process.
  shell = {
    ...NEW_SHELL,
    mainWindow: { post },
    desktop: { windows: () => [{ close }] },
    services: {
      ...ABSENT_SERVICES,
      finishBackupBeforeQuit: work("backup"),
      finishExportsBeforeQuit: work("export"),
    },
  } as unknown as Shell;
});

test.each(["isBackupInProgress", "isExportInProgress"] as const)(
  "every quit waits for running work, says so, and there is only one: %s",
  async (isInProgress) => {
    shell.services[isInProgress] = () => true;
    requestQuit(shell);
    // This one finds quitInProgress set and returns, hence the single close at the end.
    requestQuit(shell);
    const told = () => post.mock.calls.map(([event]) => JSON.parse(event).payload);
    await vi.waitUntil(() => told().length > 0);
    // The notice goes out after 300 ms; with the backup done, the export still holds the quit.
    finishWork.backup?.();
    await vi.waitFor(() => expect(told()).toEqual([true]));
    expect(close).not.toHaveBeenCalled();
    finishWork.export?.();
    await vi.waitUntil(() => close.mock.calls.length > 0);
    expect(close).toHaveBeenCalledOnce();
    expect(told()).toEqual([true, false]);
    expect(shell).toMatchObject({ isQuitting: true, quitInProgress: true });
  },
);

test("work that fails does not keep the application from ending", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  shell.services.finishBackupBeforeQuit = () => Promise.reject(new Error("kaputt"));
  shell.services.finishExportsBeforeQuit = async () => undefined;
  await quitCleanly(shell);
  expect(close).toHaveBeenCalledOnce();
});

test("staying clears both flags and calls an update off", () => {
  shell.isQuitting = true;
  shell.quitInProgress = true;
  shell.services.quitCanceled = vi.fn();
  resetQuitState(shell);
  expect(shell).toMatchObject({ isQuitting: false, quitInProgress: false });
  expect(shell.services.quitCanceled).toHaveBeenCalledOnce();
});
