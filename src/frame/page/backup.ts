// The page's requests about backups.
import { vrelkaAPI } from "../../bridge/page/api";

/**
 * Passes each request straight on to the bridge and hands back its answer, with no state of its
 * own.
 */
export const runBackupNow = () => vrelkaAPI.runBackupNow();
export const getBackupStatus = () => vrelkaAPI.getBackupStatus();
export const onBackupStatusUpdated: typeof vrelkaAPI.onBackupStatusUpdated = (listener) =>
  vrelkaAPI.onBackupStatusUpdated(listener);
