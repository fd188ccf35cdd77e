// Renames, merges and deletes a tag in all notes that carry it, and takes that back. Tags live only
// in the notes, and a note that changed since the snapshot is left alone.

import { takeTurns } from "../../basics/main/turns";
import { tMain } from "../../i18n/main/i18n-main";
import type {
  NoteOutcome,
  TagOperation,
  TagSnapshotEntry,
  TagSummary,
  TagUndoEntry,
  TagUndoSummary,
} from "../common/batch-records";
import { type PlannedOutcome, runTextBatch } from "./batch";
import { keepTagRules } from "./entry-rules";
import { noteBodyVersion, planFrontMatterChange } from "./note-files";
import { getSearchDocuments } from "./search-documents";
import { resolveNoteSafe } from "./wiki-paths";

/** `since` is explained at `listWiki`. The texts are read in short turns. */
export async function collectNotesByTags(
  projectPath: string,
  tags: string | string[],
  since?: number,
): Promise<TagSnapshotEntry[]> {
  const wanted = new Set([tags].flat());
  const snapshot: TagSnapshotEntry[] = [];
  const nextTurn = takeTurns();
  for (const document of getSearchDocuments(projectPath, since)) {
    const { relPath, tags } = document;
    if (!tags.some((tag) => wanted.has(tag))) continue;
    snapshot.push({ relPath, tags, bodyVersion: noteBodyVersion(document.body) });
    await nextTurn();
  }
  return snapshot;
}

/** Each tag stays once, at its first place. */
export function computeTagsAfterOperation(current: unknown, operation: TagOperation): string[] {
  const tags: string[] = Array.isArray(current) ? current : [];
  const changed =
    operation.type === "delete"
      ? tags.filter((tag) => tag !== operation.tag)
      : tags.map((tag) => (tag === operation.from ? operation.to : tag));
  return [...new Set(changed)];
}

export async function applyTagOperation(
  projectPath: string,
  operation: TagOperation,
  snapshot: TagSnapshotEntry[],
): Promise<TagSummary> {
  // Notes are read with trimmed tags, so any other target would never be found again.
  const change =
    operation.type === "delete" ? operation : { ...operation, to: operation.to.trim() };
  if (change.type !== "delete" && change.to === "") {
    throw new Error(tMain("err.fs.emptyTag"));
  }
  if (change.type !== "delete") keepTagRules(projectPath, change.from, change.to);
  return runTextBatch<TagSnapshotEntry, TagSummary["results"][number]>(
    snapshot,
    ["changed", "skipped", "unchanged"],
    ({ relPath, tags: expectedTags, bodyVersion }) =>
      planTags(projectPath, relPath, (previousTags, body) => {
        if (!isSameList(previousTags, expectedTags) || noteBodyVersion(body) !== bodyVersion) {
          return { relPath, status: "skipped" };
        }
        const tags = computeTagsAfterOperation(previousTags, change);
        if (isSameList(tags, previousTags)) return { relPath, status: "unchanged" };
        return { relPath, status: "changed", previousTags, tags };
      }),
  );
}

/** A note whose text changed since is restored all the same; only its tags must be as we left them. */
export function undoTagBatch(
  projectPath: string,
  undoEntries: TagUndoEntry[],
): Promise<TagUndoSummary> {
  return runTextBatch<TagUndoEntry, TagUndoSummary["results"][number]>(
    undoEntries,
    ["restored", "skipped"],
    ({ relPath, previousTags, tags: expectedTags }) => {
      const { outcome, change } = planTags<RestoredTags>(projectPath, relPath, (current) =>
        isSameList(current, expectedTags)
          ? { relPath, status: "restored", tags: previousTags }
          : { relPath, status: "skipped" },
      );
      return { outcome: { relPath, status: outcome.status }, change };
    },
  );
}

type RestoredTags = NoteOutcome<"restored" | "skipped"> & { tags?: string[] };

/** `decide` answers the outcome, with the new tags if the note gets some. */
function planTags<Outcome extends { tags?: string[] }>(
  projectPath: string,
  relPath: string,
  decide: (tags: string[], body: string) => Outcome,
): PlannedOutcome<Outcome> {
  let outcome = {} as Outcome;
  const change = planFrontMatterChange(
    resolveNoteSafe(projectPath, relPath),
    ({ frontmatter, body }) => {
      outcome = decide(tagsOf(frontmatter), body);
      const { tags } = outcome;
      return tags && { ...frontmatter, tags, modified: new Date().toISOString() };
    },
  );
  return { outcome, change };
}

function tagsOf(frontmatter: Record<string, unknown>): string[] {
  return Array.isArray(frontmatter.tags) ? frontmatter.tags : [];
}

function isSameList(a: string[], b: string[]): boolean {
  return Array.isArray(b) && a.length === b.length && a.every((item, index) => item === b[index]);
}
