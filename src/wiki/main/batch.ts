// Runs an operation on many notes: each one on its own, so that one failure never stops the others.
import type { BatchSummary, FailedNote, NoteOutcome } from "../common/batch-records";
import { takeTurns } from "./turns";

/**
 * `work` answers the outcome for one entry; what it raises becomes a failed note. Other requests run
 * between two notes, so it has to test and change its note in one step. `statuses` are the other
 * ones that can occur: each gets its count, also when that is 0.
 */
export async function runBatch<
  Entry extends { relPath: string },
  Outcome extends NoteOutcome<string>,
>(
  entries: Entry[],
  statuses: string[],
  work: (entry: Entry) => Outcome,
): Promise<BatchSummary<Outcome | FailedNote>> {
  const results: (Outcome | FailedNote)[] = [];
  const nextTurn = takeTurns();
  for (const entry of entries) {
    await nextTurn();
    try {
      results.push(work(entry));
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      results.push({ relPath: entry.relPath, status: "failed", message });
    }
  }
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
