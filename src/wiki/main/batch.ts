// Runs an operation on many notes: each one on its own, so that one failure never stops the others.
import type { BatchSummary, FailedNote, NoteOutcome } from "../common/batch-records";

/**
 * `work` answers the outcome for one entry; what it raises becomes a failed note. `statuses` are the
 * other ones that can occur: each gets its count, also when that is 0.
 */
export function runBatch<Entry extends { relPath: string }, Outcome extends NoteOutcome<string>>(
  entries: Entry[],
  statuses: string[],
  work: (entry: Entry) => Outcome,
): BatchSummary<Outcome | FailedNote> {
  const results = entries.map((entry): Outcome | FailedNote => {
    try {
      return work(entry);
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      return { relPath: entry.relPath, status: "failed", message };
    }
  });
  return summarizeBatchResults(results, [...statuses, "failed"]);
}

function summarizeBatchResults<Outcome extends NoteOutcome<string>>(
  results: Outcome[],
  statuses: string[],
): BatchSummary<Outcome> {
  const counts = statuses.map((status) => [
    status,
    results.filter((result) => result.status === status).length,
  ]);
  return { ...Object.fromEntries(counts), total: results.length, results };
}
