/** Of the open wiki. Times are ISO texts; what never happened is null. */
export interface BackupStatus {
  consecutiveFailures: number;
  /** When the newest valid backup in the folder was made, whoever made it. */
  lastSuccessAt: string | null;
  /** As when its drive is away; `lastSuccessAt` is then what this installation remembers. */
  isFolderMissing: boolean;
  lastErrorAt: string | null;
  lastErrorMessage: string | null;
  lastErrorCode: string | null;
  lastErrorUserMessage: string | null;
  /** The last backup was made, but old ones could not be deleted. */
  lastCleanupErrorAt: string | null;
  lastCleanupErrorMessage: string | null;
  lastCleanupErrorCode: string | null;
  lastCleanupErrorUserMessage: string | null;
  intervalDays: number;
  nextScheduledAt: string | null;
  inProgress: boolean;
}

export type BackupOutcome =
  | { started: false; reason: "busy" | "not-configured" | "disabled" }
  | { started: false; reason: "not-due"; latestValidBackup: string | null }
  | { started: true; success: true; filePath: string; cleanupWarnings: number }
  | {
      started: true;
      success: false;
      error: { message: string; code: string | null; userMessage: string };
    };

export type BackupRunResult = BackupOutcome & { status: BackupStatus };

/** Without a path the user has cancelled. */
export type ExportResult = { saved: true; filePath: string } | { saved: false };

export interface RunningExport {
  kind: "pdf" | "zip";
  /** Null where nobody can tell. */
  percent: number | null;
}

export interface BackupRequests {
  "app:getBackupStatus": () => BackupStatus;
  "app:runBackupNow": () => BackupRunResult;
  "app:openBackupFolder": () => { opened: true } | { opened: false; error: string };
  "export:saveHtml": (html: string, suggestedName: string) => ExportResult;
  "export:saveMarkdown": (markdown: string, suggestedName: string) => ExportResult;
  "export:notePdf": (suggestedName: string) => ExportResult;
  "export:projectZip": () => ExportResult;
}

export interface BackupEvents {
  "backup:statusUpdated": BackupStatus;
  /** Percent of a running restore. */
  "backup:restoreProgress": number;
  /** All that are being written now. */
  "export:running": RunningExport[];
}
