// What this installation remembers of each wiki's backups, by the path of the wiki's folder.
import { resolve } from "node:path";
import { isRecord, ownValue, withOwnValue } from "../../basics/common/objects";
import { readAppState, writeAppState } from "../../wiki/main/app-state";

/** Times are ISO texts; fields that were never written are missing. */
export interface BackupStatusRecord {
  consecutiveFailures?: number;
  lastSuccessAt?: string;
  lastSuccessFileName?: string;
  lastSuccessFileSize?: number;
  lastSuccessFileMtimeMs?: number;
  lastSuccessFileCtimeMs?: number;
  lastSuccessFileIno?: number | null;
  lastErrorAt?: string | null;
  lastErrorMessage?: string | null;
  lastErrorCode?: string | null;
  lastErrorUserMessage?: string | null;
  lastCleanupErrorAt?: string | null;
  lastCleanupErrorMessage?: string | null;
  lastCleanupErrorCode?: string | null;
  lastCleanupErrorUserMessage?: string | null;
}

export function readProjectBackupStatus(
  projectPath: string | null | undefined,
): BackupStatusRecord {
  if (!projectPath) return {};
  const record = ownValue(readAppState().backupStatusByProject, resolve(projectPath));
  return isRecord(record) ? record : {};
}

/** Keeps the fields that the patch does not name, and answers the whole record. */
export function writeProjectBackupStatus(
  projectPath: string | null | undefined,
  patch: BackupStatusRecord,
): BackupStatusRecord {
  if (!projectPath) return {};
  const { backupStatusByProject: stored } = readAppState();
  const record = { ...readProjectBackupStatus(projectPath), ...patch };
  const records = withOwnValue(isRecord(stored) ? stored : {}, resolve(projectPath), record);
  writeAppState({ backupStatusByProject: records });
  return record;
}
