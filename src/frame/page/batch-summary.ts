// Tells in a few lines how a change of many notes went.
import { type MessageKey, t } from "../../i18n/page/i18n";
import type { FailedNote, NoteOutcome } from "../../wiki/common/batch-records";
import { noteCountLabel } from "./format";

/**
 * Builds the text that reports on a change of many notes. A summary starts with a line of counts,
 * then come a paragraph for skipped and one for failed notes, each listing the notes concerned.
 * The exported functions differ in their message keys and share the rest. A paragraph with nothing
 * to tell is false until `paragraphs` drops it.
 */
interface Counts {
  total: number;
  skipped: number;
  failed: number;
  results: (NoteOutcome<string> | FailedNote)[];
}

interface Outcome extends Counts {
  changed: number;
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

type Undone = Counts & { restored: number };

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

/**
 * The number comes from `failed` and the lines from `results`, so a caller must fill both to
 * match. False at zero.
 */
const failures = (result: Counts) =>
  result.failed > 0 &&
  t("app.batch.failed", { count: result.failed, paths: list(result, "failed") });

/**
 * Drops false and empty texts before joining, so a missing middle part leaves no gap: "A", false,
 * "B" becomes "A", a blank line, "B".
 */
const paragraphs = (texts: (string | false)[]): string => texts.filter(Boolean).join("\n\n");

/**
 * Gives one line for each note whose status matches, in the order of `results`, and an empty
 * string when none does.
 */
function list({ results }: Counts, status: string): string {
  return results
    .filter((note) => note.status === status)
    .map((note) => {
      // Not every outcome has a `message`, hence the check with "in". An empty message adds no
      // brackets.
      const reason = "message" in note && note.message ? ` (${note.message})` : "";
      return `– ${note.relPath}${reason}`;
    })
    .join("\n");
}
