// Runs an operation on many notes: each one on its own, so that one failure never stops the others.
import { explainError } from "../../i18n/main/system-errors";
import type { BatchSummary, FailedNote, NoteOutcome } from "../common/batch-records";
import { takeTurns } from "./turns";

const running = new Set<Promise<unknown>>();

/** Ending the process earlier would leave an operation half done, with nothing to undo it. */
export async function finishBatches(): Promise<void> {
  await Promise.all(running);
}

/**
 * `work` answers the outcome for one entry; what it raises becomes a failed note. Other requests run
 * between two notes, so it has to test and change its note in one step. `statuses` are the other
 * ones that can occur: each gets its count, also when that is 0.
 */
export function runBatch<Entry extends { relPath: string }, Outcome extends NoteOutcome<string>>(
  entries: Entry[],
  statuses: string[],
  work: (entry: Entry) => Outcome,
): Promise<BatchSummary<Outcome | FailedNote>> {
  const batch = workThrough(entries, work).then((results) =>
    summarizeBatchResults(results, [...statuses, "failed"]),
  );
  running.add(batch);
  return batch.finally(() => running.delete(batch));
}

async function workThrough<Entry extends { relPath: string }, Outcome>(
  entries: Entry[],
  work: (entry: Entry) => Outcome,
): Promise<(Outcome | FailedNote)[]> {
  const results: (Outcome | FailedNote)[] = [];
  const nextTurn = takeTurns();
  for (const entry of entries) {
    await nextTurn();
    try {
      results.push(work(entry));
    } catch (error) {
      results.push({ relPath: entry.relPath, status: "failed", message: explainError(error) });
    }
  }
  return results;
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
