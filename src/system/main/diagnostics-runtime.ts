// Gathers what a manual report tells of the running application.
import { messageOf } from "../../basics/common/errors";
import type { DiagnosticRuntime } from "../common/diagnostics";
import type { UpdateStatus } from "../common/update-status";

/** Where the state comes from. Of each answer only what the report needs is named. */
export interface RuntimeSources {
  isProjectOpen(): boolean;
  getUpdateStatusSnapshot(): UpdateStatus;
  /** May fail, when the backup folder can't be read. */
  getCurrentBackupStatus(): Promise<{
    inProgress?: boolean;
    consecutiveFailures?: number;
    lastErrorCode?: string | null;
    lastErrorMessage?: string | null;
    lastErrorUserMessage?: string | null;
  }>;
  isBackupInProgress(): boolean;
  getSyncStatusSnapshot(): DiagnosticRuntime["sync"];
  /** Nothing while the receiver does not run. */
  getClipReceiverStatus(): Partial<DiagnosticRuntime["webClipper"]> | null | undefined;
}

export async function buildManualDiagnosticsRuntime(
  sources: RuntimeSources,
): Promise<DiagnosticRuntime> {
  const backup = await readBackup(sources);
  const { phase, errorType, errorMessage, errorDetails } = sources.getUpdateStatusSnapshot();
  const { state, inProgress, conflictCount, lastError } = sources.getSyncStatusSnapshot();
  const clipper = sources.getClipReceiverStatus();
  return {
    projectOpen: sources.isProjectOpen(),
    update: { phase, errorType, errorMessage, errorDetails },
    backup,
    sync: { state, inProgress, conflictCount, lastError },
    webClipper: {
      receiverReady: Boolean(clipper?.receiverReady),
      browserConnected: Boolean(clipper?.browserConnected),
      lastError: clipper?.lastError || null,
    },
  };
}

async function readBackup(sources: RuntimeSources): Promise<DiagnosticRuntime["backup"]> {
  try {
    const status = await sources.getCurrentBackupStatus();
    return {
      inProgress: Boolean(status.inProgress),
      consecutiveFailures: status.consecutiveFailures ?? 0,
      lastErrorCode: status.lastErrorCode ?? null,
      lastErrorMessage: status.lastErrorMessage || status.lastErrorUserMessage || null,
    };
  } catch (error) {
    return {
      inProgress: sources.isBackupInProgress(),
      consecutiveFailures: null,
      lastErrorCode: null,
      lastErrorMessage: messageOf(error) || null,
    };
  }
}
