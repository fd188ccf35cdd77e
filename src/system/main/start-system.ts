// Starts what looks after the installation: diagnostics first, so that they see every failure.

import { messageOf } from "../../basics/common/errors";
import type { AnswersOf } from "../../bridge/main/registry";
import type { Shell, ShellServices } from "../../shell/main/shell";
import { syncAppImageDesktopIntegration } from "./appimage-desktop";
import { getAutoStartSettings, renewAutostart } from "./autostart";
import { setAutostartInstallation } from "./autostart-deps";
import {
  attachWindowDiagnostics,
  createDiagnostics,
  type Installation,
  observeProcessFailures,
} from "./diagnostic-hooks";
import type { RuntimeSources } from "./diagnostics-runtime";
import { systemRequests } from "./system-requests";
import { createUpdates } from "./update-lifecycle";

export interface System {
  readonly services: Pick<
    ShellServices,
    | "recordDiagnostic"
    | "attachWindowDiagnostics"
    | "startMinimized"
    | "sendUpdateStatus"
    | "checkForUpdateSilently"
    | "quitCanceled"
    | "startSuccessor"
  >;
  /** A source that is not there yet has nothing to tell. */
  requests(shell: Shell, sources?: Partial<RuntimeSources>): AnswersOf<"system">;
}

/** Call once, before anything else can fail. */
export function startSystem(installation: Installation): System {
  const { getShell, version } = installation;
  const diagnostics = createDiagnostics(installation);
  // Runs as soon as the diagnostics exist and before the updates are created, so that a failure in
  // the steps below is already observed.
  observeProcessFailures(diagnostics);
  setAutostartInstallation(installation);
  const updates = createUpdates({ version, getShell });
  return {
    services: {
      recordDiagnostic: diagnostics.recordAutomaticDiagnostic,
      // Binds the diagnostics made above, so the shell hands over just the window and its kind.
      attachWindowDiagnostics: (window, kind) => attachWindowDiagnostics(diagnostics, window, kind),
      // Reads the settings at the moment of the call, not once at start.
      startMinimized: () => getAutoStartSettings().startMinimized,
      sendUpdateStatus: updates.broadcastUpdateStatus,
      // Looks at the status first because runUpdateCheck rejects where the updater can't work. A
      // check that does run and fails still rejects here, and the caller has to handle that.
      checkForUpdateSilently: async () => {
        if (updates.getUpdateStatusSnapshot().updaterAvailable) {
          await updates.runUpdateCheck({ silent: true });
        }
      },
      quitCanceled: updates.quitCanceled,
      startSuccessor: updates.startSuccessor,
    },
    // The sources are spread last, so one that is passed replaces the default of the same name. A
    // key passed with the value undefined replaces it too.
    requests(shell, sources = {}) {
      const { services } = shell;
      const runtimeSources: RuntimeSources = {
        // Asks the shell anew at each call, so a project opened after this table was built counts.
        // An empty path counts as no project.
        isProjectOpen: () => Boolean(shell.currentProject.path),
        getUpdateStatusSnapshot: updates.getUpdateStatusSnapshot,
        isBackupInProgress: services.isBackupInProgress,
        // Wraps the plain yes or no of the service in the promise and object that the runtime
        // report awaits.
        getCurrentBackupStatus: async () => ({ inProgress: services.isBackupInProgress() }),
        getSyncStatusSnapshot: () => syncStatus(services.isSyncInProgress()),
        getClipReceiverStatus: () => null,
        ...sources,
      };
      return systemRequests({ diagnostics, updates, runtimeSources });
    },
  };
}

/** Both name files that may have moved since the last start. */
export function renewLaunchers(): void {
  renewAutostart();
  // Handles its own failure with a warning, so launchers that can't be renewed don't end the
  // start.
  syncAppImageIntegration();
}

/** Only an AppImage has launchers that name its file. */
function syncAppImageIntegration(): void {
  const { APPIMAGE: currentAppImagePath } = process.env;
  // An unset and an empty APPIMAGE both end here, as does any platform other than Linux.
  if (process.platform !== "linux" || !currentAppImagePath) return;
  try {
    syncAppImageDesktopIntegration({ currentAppImagePath });
  } catch (error) {
    console.warn(
      "[Vrelka Wiki] AppImage Desktop-Integration konnte nicht synchronisiert werden:",
      messageOf(error),
    );
  }
}

/**
 * Builds a whole status from one boolean: true gives "syncing", false gives "idle". Conflicts and
 * the last error are constants here, so a source with real figures has to come in through the
 * sources of requests().
 */
function syncStatus(inProgress: boolean): ReturnType<RuntimeSources["getSyncStatusSnapshot"]> {
  return {
    state: inProgress ? "syncing" : "idle",
    inProgress,
    conflictCount: 0,
    lastError: null,
  };
}
