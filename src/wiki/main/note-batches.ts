// Moves, archives or trashes many selected notes. A note that changed since the user confirmed is
// left alone.
import { createHash } from "node:crypto";
import { lstatSync } from "node:fs";
import { takeTurns } from "../../basics/main/turns";
import type {
  ArchiveSummary,
  BatchSnapshotEntry,
  MovedBackNote,
  MovedNote,
  MoveSummary,
  MoveUndoEntry,
  MoveUndoSummary,
  NoteOutcome,
  TrashedNote,
  TrashSummary,
} from "../common/batch-records";
import { isArchived } from "../common/notes";
import type { FrontMatter } from "../common/records";
import { runBatch, runTextBatch } from "./batch";
import { noteBodyVersion, planFrontMatterChange, readNoteRaw } from "./note-files";
import { moveEntry, returnEntry } from "./rename-move";
import { deleteEntry } from "./trash";
import { entryExists, resolveNoteSafe, resolveWikiEntrySafe } from "./wiki-paths";

/** Every requested path gets an entry, so that every selected note has its outcome later. */
export async function snapshotNotesForBatch(
  projectPath: string,
  relPaths: string[],
): Promise<BatchSnapshotEntry[]> {
  const snapshot: BatchSnapshotEntry[] = [];
  const nextTurn = takeTurns();
  for (const relPath of relPaths) {
    await nextTurn();
    const note = readIfPresent(projectPath, relPath);
    // A note that cannot be read gets nulls instead of hashes. It is then skipped later, even if a
    // file has appeared at that path by then.
    snapshot.push({ relPath, ...(note ? stateOf(note) : NO_STATE) });
  }
  return snapshot;
}

export function applyBatchMove(
  projectPath: string,
  snapshot: BatchSnapshotEntry[],
  targetRelPath: string,
): Promise<MoveSummary> {
  return changeFreshNotes<MovedNote>(projectPath, snapshot, (relPath) => {
    const moved = moveEntry(projectPath, relPath, targetRelPath);
    const { relPath: newRelPath, retitled } = moved;
    // The note already lies in the target folder, so there is nothing to report or undo.
    if (newRelPath === relPath) return { relPath, status: "skipped" };
    // Read again after the move, so that the hashes describe the file as the move left it.
    // undoBatchMove compares against them, and hashes from before would make a retitled note look
    // edited.
    const state = stateOf(readNoteRaw(resolveNoteSafe(projectPath, newRelPath)));
    return { relPath, status: "changed", oldRelPath: relPath, newRelPath, retitled, ...state };
  });
}

/** Puts notes back into their old folders, under their old names. */
export function undoBatchMove(
  projectPath: string,
  undoEntries: MoveUndoEntry[],
): Promise<MoveUndoSummary> {
  // The freshness check looks at relPath, which here has to be the place where the note lies now.
  const entries = undoEntries.map((entry) => ({ ...entry, relPath: entry.newRelPath }));
  return runBatch<(typeof entries)[number], MovedBackNote | NoteOutcome<"skipped">>(
    entries,
    ["restored", "skipped"],
    (entry) => {
      const { relPath, oldRelPath } = entry;
      const isFresh = checkNoteFreshness(projectPath, entry) !== undefined;
      // Skips a note that was edited or removed after the move, and one whose old path is taken
      // again, so nothing there is overwritten or renamed around.
      if (!isFresh || entryExists(resolveWikiEntrySafe(projectPath, oldRelPath))) {
        return { relPath, status: "skipped" };
      }
      const restoredRelPath = returnEntry(projectPath, entry).relPath;
      return { relPath, status: "restored", restoredRelPath };
    },
  );
}

export function applyBatchArchive(
  projectPath: string,
  snapshot: BatchSnapshotEntry[],
): Promise<ArchiveSummary> {
  // Taken once, so all notes of the batch carry the same time.
  const now = new Date().toISOString();
  // The callback writes nothing itself: it hands each planned text change to runTextBatch along
  // with its outcome.
  return runTextBatch<BatchSnapshotEntry, NoteOutcome<"changed" | "skipped">>(
    snapshot,
    ["changed", "skipped"],
    (entry) => {
      const { relPath } = entry;
      const note = checkNoteFreshness(projectPath, entry);
      // Skipping archived notes also preserves their earlier archivedAt.
      if (!note || isArchived(note.frontmatter)) {
        return { outcome: { relPath, status: "skipped" }, change: undefined };
      }
      const path = resolveNoteSafe(projectPath, relPath);
      // Spreading the front matter just read keeps all other keys. Broken front matter or damaged
      // text raises an error here, since such a note can still be fresh: its hashes are the same
      // as in the snapshot.
      const change = planFrontMatterChange(path, ({ frontmatter }) => ({
        ...frontmatter,
        archived: true,
        archivedAt: now,
        modified: now,
      }));
      return { outcome: { relPath, status: "changed" }, change };
    },
  );
}

export function applyBatchTrash(
  projectPath: string,
  snapshot: BatchSnapshotEntry[],
): Promise<TrashSummary> {
  return changeFreshNotes<TrashedNote>(projectPath, snapshot, (relPath) => {
    return { relPath, status: "changed", ...deleteEntry(projectPath, relPath) };
  });
}

/** The note as it is now, or nothing when anything in it changed since the snapshot. */
export function checkNoteFreshness(
  projectPath: string,
  snapshot: BatchSnapshotEntry,
): Note | undefined {
  const note = readIfPresent(projectPath, snapshot.relPath);
  if (!note) return undefined;
  const state = stateOf(note);
  // Both hashes must match, as the body's version says nothing about the front matter. Content
  // decides, not file times, so a file saved again with the same content is still fresh.
  const isFresh =
    state.bodyVersion === snapshot.bodyVersion &&
    state.frontmatterFingerprint === snapshot.frontmatterFingerprint;
  return isFresh ? note : undefined;
}

/** Changes with any key of the front matter, whatever their order. */
export function frontmatterFingerprint(frontmatter: FrontMatter): string {
  // Sorting makes "title, color" and "color, title" give the same hash. It covers the top level;
  // the order of keys inside nested values still counts.
  const entries = Object.entries(frontmatter).sort(([a], [b]) => (a < b ? -1 : 1));
  return createHash("sha256")
    .update(JSON.stringify(Object.fromEntries(entries)))
    .digest("hex");
}

interface Note {
  frontmatter: FrontMatter;
  body: string;
}

/**
 * Null never equals a hash, so an entry with this state cannot pass checkNoteFreshness.
 */
const NO_STATE = { bodyVersion: null, frontmatterFingerprint: null };

/**
 * Shared by moving and trashing. The check runs inside the callback, directly before the change,
 * so that an edit made while earlier notes of the batch were handled is noticed too.
 */
function changeFreshNotes<Outcome extends NoteOutcome<"changed">>(
  projectPath: string,
  snapshot: BatchSnapshotEntry[],
  change: (relPath: string, note: Note) => Outcome | NoteOutcome<"skipped">,
) {
  return runBatch<BatchSnapshotEntry, Outcome | NoteOutcome<"skipped">>(
    snapshot,
    ["changed", "skipped"],
    (entry) => {
      const note = checkNoteFreshness(projectPath, entry);
      return note ? change(entry.relPath, note) : { relPath: entry.relPath, status: "skipped" };
    },
  );
}

function stateOf({ frontmatter, body }: Note) {
  return {
    bodyVersion: noteBodyVersion(body),
    frontmatterFingerprint: frontmatterFingerprint(frontmatter),
  };
}

function readIfPresent(projectPath: string, relPath: string): Note | undefined {
  try {
    const path = resolveNoteSafe(projectPath, relPath);
    // lstatSync does not follow links, so a link at the resolved path is treated like a missing
    // note, as is a folder.
    return lstatSync(path).isFile() ? readNoteRaw(path) : undefined;
  } catch {
    // Whatever prevents reading counts as absent, including the error that readNoteRaw raises for
    // front matter in a script language. One such note is thus skipped and does not stop a
    // snapshot of the others.
    return undefined;
  }
}
