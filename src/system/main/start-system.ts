// Starts what looks after the installation: diagnostics first, so that they see every failure.
import type { AnswersOf } from "../../bridge/main/registry";
import { messageOf, type Shell, type ShellServices } from "../../shell/main/shell";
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
import { systemRequests } from "./system-ipc";
import { createUpdateStatus } from "./update-status";

export interface System {
  readonly services: Pick<
    ShellServices,
    "recordDiagnostic" | "attachWindowDiagnostics" | "sendUpdateStatus" | "startMinimized"
  >;
  /** A source that is not there yet has nothing to tell. */
  requests(shell: Shell, sources?: Partial<RuntimeSources>): AnswersOf<"system">;
}

/** Call once, before anything else can fail. */
export function startSystem(installation: Installation): System {
  const { getShell, version } = installation;
  const diagnostics = createDiagnostics(installation);
  observeProcessFailures(diagnostics);
  setAutostartInstallation(installation);
  const updates = createUpdateStatus({
    version,
    updaterFailure: "Diese Installation enthält keinen Updater.",
    getWindows: () => [getShell()?.mainWindow, getShell()?.wizardWindow],
  });
  return {
    services: {
      recordDiagnostic: diagnostics.recordAutomaticDiagnostic,
      attachWindowDiagnostics: (window, kind) => attachWindowDiagnostics(diagnostics, window, kind),
      sendUpdateStatus: updates.broadcastUpdateStatus,
      startMinimized: () => getAutoStartSettings().startMinimized,
    },
    requests(shell, sources = {}) {
      const { services } = shell;
      const runtimeSources: RuntimeSources = {
        isProjectOpen: () => Boolean(shell.currentProject.path),
        getUpdateStatusSnapshot: updates.getUpdateStatusSnapshot,
        isBackupInProgress: services.isBackupInProgress,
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
  syncAppImageIntegration();
}

/** Only an AppImage has launchers that name its file. */
function syncAppImageIntegration(): void {
  const { APPIMAGE: currentAppImagePath } = process.env;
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

function syncStatus(inProgress: boolean): ReturnType<RuntimeSources["getSyncStatusSnapshot"]> {
  return {
    state: inProgress ? "syncing" : "idle",
    inProgress,
    conflictCount: 0,
    lastError: null,
  };
}
