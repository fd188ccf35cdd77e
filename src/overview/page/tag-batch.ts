// Renames, merges or deletes a tag in all notes that carry it, archived ones too. Nothing is changed
// before a backup was made, and a note that has changed since the question was asked is left alone.
import { backUpFirst } from "../../frame/page/backup-first";
import { summarizeTagBatchResult, summarizeUndoResult } from "../../frame/page/batch-summary";
import { showBatchUndoToast } from "../../frame/page/batch-undo";
import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialog";
import { showFailure } from "../../frame/page/failure-dialog";
import {
  applyTagOperation,
  collectNotesByTags,
  undoTagOperation,
} from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";
import type { TagOperation, TagSummary, TagUndoEntry } from "../../wiki/common/batch-records";

export interface TagBatchOptions {
  confirmTitle: string;
  confirmMessage: string;
  confirmLabel: string;
  danger?: boolean;
  /** Shows that the backup runs. */
  triggerButton?: HTMLButtonElement;
}

/** Answers nothing when the batch was cancelled, blocked or failed; the user has been told why. */
export async function runTagBatchOperation(
  operation: TagOperation,
  { confirmTitle, confirmMessage, confirmLabel, danger, triggerButton }: TagBatchOptions,
): Promise<TagSummary | undefined> {
  const tag = operation.type === "delete" ? operation.tag : operation.from;
  const failed = (fallback: string) => (error: unknown) =>
    showFailure(t("app.tag.opFailedTitle"), error, fallback);
  const snapshot = await collectNotesByTags([tag]).catch(failed(t("app.tag.cannotDetermine")));
  if (!snapshot) return;
  if (snapshot.length === 0) {
    await showMessageDialog({
      title: t("app.tag.noneAffectedTitle"),
      message: t("app.tag.noneAffectedBody"),
    });
    return;
  }
  const affected = t("app.tag.affected", { count: noteCountLabel(snapshot.length) });
  const confirmed = await showConfirmDialog({
    title: confirmTitle,
    message: `${confirmMessage}\n${affected}`,
    confirmLabel,
    ...(danger && { danger }),
  });
  if (!confirmed) return;
  const failureText = (reason: { message: string }) => t("app.tag.backupFailedBody", reason);
  if (!(await backUpFirst(triggerButton, failureText))) return;

  const result = await applyTagOperation(operation, snapshot).catch(
    failed(t("app.tag.cannotPerform")),
  );
  if (!result) return;
  await refreshAll();
  await showMessageDialog({
    title: t("app.tag.opDoneTitle"),
    message: summarizeTagBatchResult(result),
  });
  const changed = result.results.filter((note) => note.status === "changed");
  if (changed.length > 0) showTagUndoToast(changed);
  return result;
}

/** What is needed for the way back lives as long as the toast. */
export function showTagUndoToast(changed: readonly TagUndoEntry[]): void {
  const entries = changed.map(({ relPath, previousTags, tags }) => ({
    relPath,
    previousTags,
    tags,
  }));
  showBatchUndoToast({
    message: t("app.tag.changeDone", { count: noteCountLabel(entries.length) }),
    undo: () => undoTagOperation(entries),
    summarize: summarizeUndoResult,
    failedText: t("app.tag.undoFailedBody"),
  });
}
