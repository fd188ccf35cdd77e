// What pages, tray and diagnostics see of a wiki's backups. It can take long, since the newest archive
// may have to be read.
import type { OpenProject } from "../../wiki/common/records";
import type { BackupStatus } from "../common/channels";
import { backupPathOf, intervalDaysOf, isBackupInProgress } from "./backup";
import { isMissingBackupFolder } from "./backup-folder";
import { isBackupScope } from "./backup-names";
import {
  getBackupFolderState,
  resolveBackupSuccessAt,
  storedSuccessMatchesBackup,
} from "./backup-schedule";
import { readProjectBackupStatus } from "./backup-status-record";

export async function computeBackupStatus({ path, config }: OpenProject): Promise<BackupStatus> {
  // One moment serves both the search and the check of the remembered time, so midnight can't fall
  // between them.
  const now = new Date();
  const intervalDays = intervalDaysOf(config);
  // A wiki without a usable id is looked up with null; none is made for it here.
  const scopeId = isBackupScope(config?.wikiId) ? config.wikiId : null;
  const options = { now, scopeId };
  const folder = await getBackupFolderState(backupPathOf(config), intervalDays, options);
  const { latestValidBackup, nextScheduledAt } = folder;
  // Read last: a backup may have ended while the archive was looked at.
  const record = readProjectBackupStatus(path);
  // Asked only when no valid backup was found, since one that was found proves that the folder
  // exists.
  const isFolderMissing = !latestValidBackup && isMissingBackupFolder(path, backupPathOf(config));
  // Cleanup errors show only while the newest valid backup is the very file in the record; once
  // that is deleted, changed or followed by another, they are left out.
  const cleanup = storedSuccessMatchesBackup(latestValidBackup, record) ? record : {};
  // With the folder missing, the remembered time of the last success is answered. A folder that is
  // there but holds no valid backup gives null, whatever the record says.
  return {
    consecutiveFailures: record.consecutiveFailures ?? 0,
    lastSuccessAt: isFolderMissing
      ? (record.lastSuccessAt ?? null)
      : resolveBackupSuccessAt(latestValidBackup, record, now),
    isFolderMissing,
    lastErrorAt: record.lastErrorAt || null,
    lastErrorMessage: record.lastErrorMessage || null,
    lastErrorCode: record.lastErrorCode || null,
    lastErrorUserMessage: record.lastErrorUserMessage || null,
    lastCleanupErrorAt: cleanup.lastCleanupErrorAt || null,
    lastCleanupErrorMessage: cleanup.lastCleanupErrorMessage || null,
    lastCleanupErrorCode: cleanup.lastCleanupErrorCode || null,
    lastCleanupErrorUserMessage: cleanup.lastCleanupErrorUserMessage || null,
    intervalDays,
    nextScheduledAt: nextScheduledAt?.toISOString() ?? null,
    inProgress: isBackupInProgress(),
  };
}
