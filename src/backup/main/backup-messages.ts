// What a backup's error code means to the user.
import { tMain } from "../../i18n/main/i18n-main";

/**
 * Codes of Node's file system stand beside those of backups. ENOTDIR can come from either, since
 * the folder check throws it itself.
 */
const MESSAGES = {
  ENOENT: "err.backup.ENOENT",
  EACCES: "err.backup.EACCES",
  EPERM: "err.backup.EACCES",
  ENOSPC: "err.backup.ENOSPC",
  EBUSY: "err.backup.EBUSY",
  ENOTDIR: "err.backup.notDirectory",
  EROFS: "err.backup.EROFS",
  BACKUP_PATH_INSIDE_PROJECT: "err.backup.INSIDE_PROJECT",
  BACKUP_ZIP_INVALID: "err.backup.ZIP_INVALID",
  BACKUP_ZIP_INTEGRITY: "err.backup.ZIP_INTEGRITY",
  BACKUP_ZIP_UNSUPPORTED: "err.backup.ZIP_UNSUPPORTED",
  BACKUP_SOURCE_CHANGED: "err.backup.SOURCE_CHANGED",
  BACKUP_ABORTED: "err.backup.ABORTED",
  BACKUP_PATH_MISSING: "err.backup.noFolder",
  BACKUP_PATH_UNAVAILABLE: "err.backup.PATH_UNAVAILABLE",
  BACKUP_PATH_INVALID: "err.backup.PATH_INVALID",
} as const;

export function backupUserMessage(code: string | null | undefined): string {
  // Looks at own keys alone, so that a code such as "toString" is not found on the prototype.
  // Null, an empty code and an unknown one all get the general text.
  const known = code && Object.hasOwn(MESSAGES, code) ? (code as keyof typeof MESSAGES) : undefined;
  return tMain(known ? MESSAGES[known] : "err.backup.createFailed");
}
