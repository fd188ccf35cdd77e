// What this installation remembers of each wiki's backups, by the path of the wiki's folder.
import { resolve } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { readWikiState, writeWikiState } from "../../wiki/main/app-state";

const STATE_KEY = "backupStatusByProject";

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
  const record = readWikiState(STATE_KEY, resolve(projectPath));
  return isRecord(record) ? record : {};
}

/** Keeps the fields that the patch does not name, and answers the whole record. */
export function writeProjectBackupStatus(
  projectPath: string | null | undefined,
  patch: BackupStatusRecord,
): BackupStatusRecord {
  if (!projectPath) return {};
  const record = { ...readProjectBackupStatus(projectPath), ...patch };
  writeWikiState(STATE_KEY, resolve(projectPath), record);
  return record;
}
