// Connects backups and exports with the application: the open wiki, its window, the tray and the quit.
import { lstatSync } from "node:fs";
import { messageOf } from "../../basics/common/errors";
import { type AnswersTo, fromMainWindow } from "../../bridge/main/registry";
import { sendEvent } from "../../bridge/main/window-bridge";
import { tMain } from "../../i18n/main/i18n-main";
import type { Shell, ShellServices } from "../../shell/main/shell";
import { refreshTrayMenu } from "../../shell/main/tray";
import type { BackupRunResult, BackupStatus } from "../common/channels";
import {
  backupPathOf,
  finishBackupBeforeQuit,
  isBackupInProgress,
  maybeRunAutoBackup,
} from "./backup";
import { computeBackupStatus } from "./backup-status";
import { exportProjectZip } from "./export-requests";
import { finishExportsBeforeQuit, isExportInProgress } from "./running-exports";

export interface Backups {
  services: Pick<
    ShellServices,
    | "runBackup"
    | "isBackupInProgress"
    | "finishBackupBeforeQuit"
    | "isExportInProgress"
    | "finishExportsBeforeQuit"
    | "exportProjectZip"
  >;
  getCurrentBackupStatus(): Promise<BackupStatus>;
  /**
   * The pattern leaves out the b, so app:runBackupNow fits as well as a name with a small backup
   * in it.
   */
  requests: AnswersTo<`app:${string}ackup${string}`>;
}

/**
 * The shell is asked for when something is needed and not here, so this may run before the shell
 * has its services.
 */
export function connectBackups(getShell: () => Shell): Backups {
  let newestBroadcast = 0;

  const isWikiChanging = () => getShell().services.isSyncInProgress();
  const getCurrentBackupStatus = () => computeBackupStatus(getShell().currentProject);

  /** A slow answer never replaces a newer one. */
  async function broadcastBackupStatus(): Promise<BackupStatus> {
    // Example: the broadcast at the start of a backup takes 1 and the one at its end 2. If 1 is
    // answered last, it finds 2 as the newest and sends nothing, but its caller still gets the
    // status.
    newestBroadcast += 1;
    const broadcast = newestBroadcast;
    const status = await getCurrentBackupStatus();
    if (broadcast === newestBroadcast) {
      const shell = getShell();
      sendEvent(shell.mainWindow, "backup:statusUpdated", status);
      refreshTrayMenu(shell, status);
    }
    return status;
  }

  async function runBackup({ force }: { force: boolean }): Promise<BackupRunResult> {
    const shell = getShell();
    const context = { getCurrentProject: () => shell.currentProject, isWikiChanging };
    // Not awaited here: the call marks a due backup as running before its first pause, so the tray
    // refreshed next already shows it. With a wait at this place the tray would learn of the
    // backup only after its end.
    const run = maybeRunAutoBackup(context, force);
    refreshTrayMenu(shell);
    // A status that cannot be read leaves a warning and does not stop the backup.
    broadcastBackupStatus().catch((error) => {
      console.warn(
        "[Vrelka Wiki] Backup-Status konnte nicht aktualisiert werden:",
        messageOf(error),
      );
    });
    const outcome = await run;
    // After a backup of its own the running mark is gone; after the answer busy, the other backup
    // still holds it.
    return { ...outcome, status: await broadcastBackupStatus() };
  }

  return {
    services: {
      runBackup,
      isBackupInProgress,
      // Passes no argument on, so the default grace period applies whatever the caller hands over.
      finishBackupBeforeQuit: () => finishBackupBeforeQuit(),
      isExportInProgress,
      finishExportsBeforeQuit: () => finishExportsBeforeQuit(),
      exportProjectZip: () =>
        exportProjectZip({
          desktop: getShell().desktop,
          getCurrentProject: () => getShell().currentProject,
          getMainWindow: () => getShell().mainWindow,
          isWikiChanging,
        }),
    },
    getCurrentBackupStatus,
    requests: {
      "app:getBackupStatus": fromMainWindow([], getCurrentBackupStatus),
      "app:runBackupNow": fromMainWindow([], () => runBackup({ force: true })),
      "app:openBackupFolder": fromMainWindow([], () => openBackupFolder(getShell()), {
        whileLocked: () => ({ opened: false, error: tMain("err.backup.openFailed") }),
      }),
    },
  };
}

/**
 * Answers a failure instead of raising it. A missing path gives undefined and, like a plain file,
 * leads to the answer that there is no folder yet; other errors of the file system or of the
 * opening end in the catch.
 */
async function openBackupFolder(
  shell: Shell,
): Promise<{ opened: true } | { opened: false; error: string }> {
  const path = backupPathOf(shell.currentProject.config);
  try {
    // The path may have been written elsewhere, and a link could open anything.
    if (!path || !lstatSync(path, { throwIfNoEntry: false })?.isDirectory()) {
      return { opened: false, error: tMain("err.backup.noFolderYet") };
    }
    await shell.desktop.openPath(path);
    return { opened: true };
  } catch (error) {
    return { opened: false, error: messageOf(error) || tMain("err.backup.openFailed") };
  }
}
