// Errors of backups carry a code, by which the user's text is chosen.
import { tMain } from "../../i18n/main/i18n-main";

export interface BackupError extends Error {
  code?: string;
  /** Shown in place of the text that belongs to the code. */
  userMessage?: string;
}

export function backupError(code: string, message: string, options?: ErrorOptions): BackupError {
  return Object.assign(new Error(message, options), { code });
}

export function codeOf(error: unknown): string | undefined {
  const code = (error as BackupError | undefined)?.code;
  return typeof code === "string" ? code : undefined;
}

/** Call between two steps of long work that the end of the application may stop. */
export function stopIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw backupError("BACKUP_ABORTED", tMain("err.backup.ABORTED"));
}
