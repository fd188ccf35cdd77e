// The failures of the trash. Callers in the back end tell them apart by `code`.
import { tMain } from "../../i18n/main/i18n-main";

export type TrashErrorCode =
  | "TRASH_INDEX_INVALID"
  | "TRASH_INDEX_UNREADABLE"
  | "TRASH_INDEX_MISSING"
  | "TRASH_INDEX_INCONSISTENT"
  | "TRASH_INDEX_WRITE_FAILED"
  | "TRASH_ROLLBACK_FAILED"
  | "TRASH_ENTRY_INVALID"
  | "TRASH_ENTRY_METADATA_MISSING"
  | "TRASH_ENTRY_MISSING";

export interface TrashError extends Error {
  code: TrashErrorCode;
  rollbackError?: unknown;
}

export function createTrashError(
  code: TrashErrorCode,
  message: string,
  cause?: unknown,
): TrashError {
  return Object.assign(new Error(message, cause === undefined ? {} : { cause }), { code });
}

/** For an index that could not be written; `rollbackError` says that the way back failed as well. */
export function trashMutationError(
  action: string,
  writeError: unknown,
  rollbackError?: unknown,
): TrashError {
  if (rollbackError === undefined) {
    const message = tMain("err.trash.writeFailed", { action });
    return createTrashError("TRASH_INDEX_WRITE_FAILED", message, writeError);
  }
  const message = tMain("err.trash.rollbackFailed", { action });
  return Object.assign(createTrashError("TRASH_ROLLBACK_FAILED", message, writeError), {
    rollbackError,
  });
}
