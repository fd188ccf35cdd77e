// Tells in a few lines how a change of many notes went.
import { t } from "../../i18n/page/i18n";
import type { FailedNote, NoteOutcome } from "../../wiki/common/batch-records";
import { noteCountLabel } from "./format";

interface Outcome {
  changed: number;
  total: number;
  skipped: number;
  failed: number;
  results: (NoteOutcome<string> | FailedNote)[];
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

const failures = (result: Outcome) =>
  result.failed > 0 &&
  t("app.batch.failed", { count: result.failed, paths: list(result, "failed") });

const paragraphs = (texts: (string | false)[]): string => texts.filter(Boolean).join("\n\n");

function list({ results }: Outcome, status: string): string {
  return results
    .filter((note) => note.status === status)
    .map((note) => {
      const reason = "message" in note && note.message ? ` (${note.message})` : "";
      return `– ${note.relPath}${reason}`;
    })
    .join("\n");
}
