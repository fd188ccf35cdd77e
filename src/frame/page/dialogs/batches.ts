// What every change of many notes has around it: a backup before, a summary, and the way back.
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { FailedNote, NoteOutcome } from "../../../wiki/common/batch-records";
import { showFailure } from "../entry-mutation";
import { features } from "../features";
import { noteCountLabel } from "../format";
import { wikiSetting } from "../live-config";
import { refreshAll } from "../refresh";
import { openSettingsWindow } from "../settings-opener";
import { showConfirmDialog, showMessageDialog } from "./dialog";
import { showNotice, showUndoToast } from "./toast";

interface Counts {
  total: number;
  skipped: number;
  failed: number;
  results: (NoteOutcome<string> | FailedNote)[];
}

interface Outcome extends Counts {
  changed: number;
}

type Undone = Counts & { restored: number };

/**
 * Ask it before any other question: without a folder there is no backup, and without a backup no change.
 * Leads to the setting where there is none.
 */
export async function hasBackupFolder(): Promise<boolean> {
  if (wikiSetting("backupPath")) return true;
  const opens = await showConfirmDialog({
    title: t("settingsWin.backup.noFolder"),
    message: t("app.tag.backupNoTarget"),
    confirmLabel: t("palette.cmdBackupTitle"),
  });
  if (opens) await openSettingsWindow("backup");
  return false;
}

/**
 * Answers whether there is a backup now; when there is none, the user has been told why. The button
 * shows that it is being made.
 */
export async function backUpFirst(
  button: HTMLButtonElement | null | undefined,
  failureText: (reason: { message: string }) => string,
): Promise<boolean> {
  const content = [...(button?.childNodes ?? [])];
  if (button) {
    button.disabled = true;
    button.textContent = t("app.batch.creatingBackup");
  }
  const outcome = await features.overview.runBackupBeforeTagBatch();
  if (button) {
    button.disabled = false;
    button.replaceChildren(...content);
  }
  if (outcome.ok) return true;
  await showMessageDialog({
    title: t("app.batch.backupFailedTitle"),
    message: failureText(outcome),
  });
  return false;
}

/**
 * Says how a change of many notes went. What was left out is named until the user has read it; a plain
 * success is a notice, for which `showWayBack` stands where the change can be taken back.
 */
export async function reportBatch(
  result: Counts,
  { title, summary, showWayBack }: { title: string; summary: string; showWayBack?: () => void },
): Promise<void> {
  const isPlainSuccess = result.skipped === 0 && result.failed === 0;
  if (!isPlainSuccess) await showMessageDialog({ title, message: summary });
  else if (!showWayBack) showNotice(summary);
  showWayBack?.();
}

/** `changedLabel` says what was done: "verschoben", "archiviert". */
export function summarizeSelectionBatchResult(result: Outcome, changedLabel: string): string {
  const { changed, skipped } = result;
  const total = noteCountLabel(result.total);
  return paragraphs([
    t("app.batch.summary", { changed, total, label: changedLabel }),
    skipped > 0 && t("app.batch.skipped", { count: skipped, paths: list(result, "skipped") }),
    failures(result),
  ]);
}

export function summarizeTagBatchResult(result: Outcome): string {
  const { changed, skipped } = result;
  return paragraphs([
    t("app.tag.batchChanged", { changed, total: noteCountLabel(result.total) }),
    skipped > 0 && t("app.tag.batchSkipped", { count: skipped, paths: list(result, "skipped") }),
    failures(result),
  ]);
}

export const summarizeBatchMoveUndoResult = (result: Undone): string =>
  summarizeUndo(result, "app.undoBatch.restored");

/** For tags. */
export const summarizeUndoResult = (result: Undone): string =>
  summarizeUndo(result, "app.undo.restored");

function summarizeUndo(result: Undone, restoredKey: MessageKey): string {
  const { restored, skipped } = result;
  return paragraphs([
    t<string>(restoredKey, { restored, total: noteCountLabel(result.total) }),
    skipped > 0 && t("app.undoBatch.skipped", { count: skipped, paths: list(result, "skipped") }),
    failures(result),
  ]);
}

const failures = (result: Counts) =>
  result.failed > 0 &&
  t("app.batch.failed", { count: result.failed, paths: list(result, "failed") });

const paragraphs = (texts: (string | false)[]): string => texts.filter(Boolean).join("\n\n");

function list({ results }: Counts, status: string): string {
  return results
    .filter((note) => note.status === status)
    .map((note) => {
      const reason = "message" in note && note.message ? ` (${note.message})` : "";
      return `– ${note.relPath}${reason}`;
    })
    .join("\n");
}

export function showBatchUndoToast<Result extends Counts>({
  message,
  undo,
  summarize,
  failedText,
}: {
  message: string;
  /** Answers nothing when nothing could be done and the user knows why. */
  undo: () => Promise<Result | null>;
  summarize: (result: Result) => string;
  /** For a failure that gives no reason. */
  failedText: string;
}): void {
  showUndoToast({
    message,
    onUndo: async () => {
      try {
        const result = await undo();
        if (result === null) return;
        await refreshAll();
        await reportBatch(result, {
          title: t("app.undoBatch.doneTitle"),
          summary: summarize(result),
        });
      } catch (error) {
        await showFailure(t("app.undoBatch.failedTitle"), error, failedText);
      }
    },
  });
}
