// Services that do nothing, for tests of single parts of the shell.
import type { ShellServices } from "./shell";

/**
 * Stands for an idle application: nothing is in progress and the waits before a quit resolve at
 * once. Tests spread it and replace the services they look at.
 */
export const ABSENT_SERVICES: ShellServices = {
  recordDiagnostic: () => {},
  attachWindowDiagnostics: () => {},
  sendUpdateStatus: () => {},
  startMinimized: () => false,
  leaveDesign: () => false,
  checkForUpdateSilently: async () => undefined,
  quitCanceled: () => {},
  startSuccessor: () => {},
  runBackup: async () => undefined,
  isBackupInProgress: () => false,
  finishBackupBeforeQuit: async () => undefined,
  isExportInProgress: () => false,
  finishExportsBeforeQuit: async () => undefined,
  exportProjectZip: async () => ({ saved: false }),
  isSyncInProgress: () => false,
  // Still runs the operation and hands on its result or its error; just the exclusion is left out.
  runExclusiveSyncMutation: async (operation) => operation(),
  resetSyncRuntimeStatus: () => {},
  wikiFollowers: [],
  cancelPendingPluginWork: () => {},
  closeClipReceiver: () => {},
};
