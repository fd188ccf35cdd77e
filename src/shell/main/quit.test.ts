import { beforeEach, expect, test, vi } from "vitest";
import { quitCleanly, requestQuit, resetQuitState } from "./quit";
import { ABSENT_SERVICES, NEW_SHELL, type Shell } from "./shell";

const close = vi.fn();
let finishBackup: (() => void) | undefined;
let shell: Shell;

beforeEach(() => {
  vi.clearAllMocks();
  finishBackup = undefined;
  shell = {
    ...NEW_SHELL,
    desktop: { windows: () => [{ close }] },
    services: {
      ...ABSENT_SERVICES,
      isBackupInProgress: () => finishBackup !== undefined,
      finishBackupBeforeQuit: () =>
        new Promise<void>((resolve) => {
          finishBackup = () => {
            finishBackup = undefined;
            resolve();
          };
        }),
    },
  } as unknown as Shell;
});

test("every quit waits for a running backup, and there is only one", async () => {
  const quit = quitCleanly(shell);
  await quitCleanly(shell);
  requestQuit(shell);
  expect(close).not.toHaveBeenCalled();
  finishBackup?.();
  await quit;
  expect(close).toHaveBeenCalledOnce();
  expect(shell).toMatchObject({ isQuitting: true, quitInProgress: true });
});

test("work that fails does not keep the application from ending", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  shell.services.finishBackupBeforeQuit = () => Promise.reject(new Error("kaputt"));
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
