// Ends the application without losing a word: running work gets its time, and a page with unsaved
// text can stop the quit.
import { setTimeout as delay } from "node:timers/promises";
import type { DesktopWindow } from "../../desktop/desktop";
import type { Shell } from "./shell";

const SYNC_WAIT = 5000;
const SYNC_POLL = 100;

/** The one quit sequence; a second call while it runs does nothing. */
export async function quitCleanly(shell: Shell): Promise<void> {
  if (shell.quitInProgress) return;
  shell.quitInProgress = true;
  try {
    await shell.services.finishBackupBeforeQuit();
    await waitForSync(shell);
  } finally {
    shell.isQuitting = true;
    requestQuit(shell);
  }
}

/** Every road to the end of the process passes here before a window closes. */
export function requestQuit(shell: Shell): void {
  const { services } = shell;
  if (!shell.isQuitting && (services.isBackupInProgress() || services.isSyncInProgress())) {
    void quitCleanly(shell);
    return;
  }
  shell.isQuitting = true;
  const windows = shell.desktop.windows();
  if (windows.length === 0) void endProcess(shell);
  // Windows that a page keeps open stop the quit; the flags stay until that page decides.
  else for (const window of windows) window.close();
}

export function resetQuitState(shell: Shell): void {
  shell.isQuitting = false;
  shell.quitInProgress = false;
}

/** Quits when the last window has closed. */
export function followLastWindow(shell: Shell, window: DesktopWindow): void {
  window.on("closed", () => {
    if (shell.desktop.windows().length === 0) requestQuit(shell);
  });
}

export async function waitForSync(shell: Shell): Promise<void> {
  const end = Date.now() + SYNC_WAIT;
  while (shell.services.isSyncInProgress() && Date.now() < end) await delay(SYNC_POLL);
}

let ending = false;

async function endProcess(shell: Shell): Promise<void> {
  if (ending) return;
  ending = true;
  try {
    shell.services.closeClipReceiver();
    await shell.desktop.shutDown();
  } finally {
    process.exit(process.exitCode ?? 0);
  }
}
