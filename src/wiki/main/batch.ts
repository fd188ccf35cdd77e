// Runs an operation on many notes: each one on its own, so that one failure never stops the others.

import { takeTurns } from "../../basics/main/turns";
import { explainError } from "../../i18n/main/system-errors";
import type { BatchSummary, FailedNote, NoteOutcome } from "../common/batch-records";
import { changeTogether, type TextChange } from "./change-together";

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
  const results = await workThrough(entries, work);
  return summarizeBatchResults(results, [...statuses, "failed"]);
}

export interface PlannedOutcome<Outcome> {
  outcome: Outcome;
  change: TextChange | undefined;
}

/** For operations that change nothing but the texts of notes, which is many times as fast. */
export async function runTextBatch<
  Entry extends { relPath: string },
  Outcome extends NoteOutcome<string>,
>(
  entries: Entry[],
  statuses: string[],
  plan: (entry: Entry) => PlannedOutcome<Outcome>,
): Promise<BatchSummary<Outcome | FailedNote>> {
  const results = new Array<Outcome | FailedNote>(entries.length);
  await changeTogether(
    entries.entries(),
    ([index, entry]) => {
      const { outcome, change } = plan(entry);
      results[index] = outcome;
      return change;
    },
    ([index, entry], error) => {
      results[index] = failed(entry, error);
    },
  );
  return summarizeBatchResults(results, [...statuses, "failed"]);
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
      results.push(failed(entry, error));
    }
  }
  return results;
}

function failed({ relPath }: { relPath: string }, error: unknown): FailedNote {
  return { relPath, status: "failed", message: explainError(error) };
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
