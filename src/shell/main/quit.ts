// Ends the application without losing a word: running work gets its time, and a page with unsaved
// text can stop the quit.
import { setTimeout as delay } from "node:timers/promises";
import { messageOf } from "../../basics/common/errors";
import { sendEvent } from "../../bridge/main/window-bridge";
import { finishChanges } from "../../wiki/main/write-order";
import type { Shell } from "./shell";

const SYNC_WAIT = 5000;
const SYNC_POLL = 100;
const UNNOTICED_WAIT = 300;

/** The one quit sequence; a second call while it runs does nothing. */
export async function quitCleanly(shell: Shell): Promise<void> {
  if (shell.quitInProgress) return;
  shell.quitInProgress = true;
  const stopTelling = tellOfWait(shell);
  try {
    await finishRunningWork(shell);
  } catch (error) {
    console.error("[Vrelka Wiki] Vor dem Beenden ging etwas schief:", messageOf(error));
  }
  stopTelling();
  shell.isQuitting = true;
  requestQuit(shell);
}

/** A terminal or the end of the session may not take unsaved text with it. */
export function quitOnSignals(shell: Shell): void {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
    process.on(signal, () => void quitCleanly(shell));
  }
  shell.desktop.onSessionOver(() => void quitCleanly(shell));
}

/** Every road to the end of the process passes here before a window closes. */
export function requestQuit(shell: Shell): void {
  const { services } = shell;
  const isAtWork =
    services.isBackupInProgress() || services.isExportInProgress() || services.isSyncInProgress();
  if (!shell.isQuitting && isAtWork) {
    void quitCleanly(shell);
    return;
  }
  shell.isQuitting = true;
  const windows = shell.desktop.windows();
  if (windows.length === 0) void endProcess(shell);
  // A window that its page keeps open stops the quit; both flags stay until that page decides.
  else for (const window of windows) window.close();
}

/** Call when a window has closed: without any the application ends. */
export function quitAfterLastWindow(shell: Shell): void {
  if (shell.desktop.windows().length === 0) requestQuit(shell);
}

/** The user stays although a quit was under way. */
export function resetQuitState(shell: Shell): void {
  shell.isQuitting = false;
  shell.quitInProgress = false;
  shell.services.quitCanceled();
}

/** So that a window that stays open for a while doesn't look as if it hung. */
function tellOfWait(shell: Shell): () => void {
  const tell = (waits: boolean) => sendEvent(shell.mainWindow, "window:quitWaits", waits);
  const timer = setTimeout(() => tell(true), UNNOTICED_WAIT);
  return () => {
    clearTimeout(timer);
    tell(false);
  };
}

/** Backups and exports end or give up their unfinished files; a sync is waited for only so long. */
async function finishRunningWork({ services }: Shell): Promise<void> {
  await Promise.all([services.finishBackupBeforeQuit(), services.finishExportsBeforeQuit()]);
  await finishChanges();
  const end = Date.now() + SYNC_WAIT;
  while (services.isSyncInProgress() && Date.now() < end) await delay(SYNC_POLL);
}

let ending = false;

async function endProcess(shell: Shell): Promise<void> {
  if (ending) return;
  ending = true;
  try {
    shell.services.closeClipReceiver();
    await shell.desktop.shutDown();
    // Until here a second start would open a wiki that this one may still be writing.
    shell.instanceLock.release();
    shell.services.startSuccessor();
  } finally {
    process.exit();
  }
}
