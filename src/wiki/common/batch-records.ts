// What operations on many notes take and answer. The page holds the undo data and hands it back.

/** The outcome for one note; every note of an operation gets one, in the order of the request. */
export interface NoteOutcome<Status extends string> {
  relPath: string;
  status: Status;
}

export interface FailedNote extends NoteOutcome<"failed"> {
  message: string;
}

/** `total`, one count for each status that can occur, and the outcomes themselves. */
export type BatchSummary<Outcome extends NoteOutcome<string>> = Record<
  Outcome["status"] | "total",
  number
> & { results: Outcome[] };

/** A merge is a rename onto a tag that exists already. */
export type TagOperation =
  { type: "rename" | "merge"; from: string; to: string } | { type: "delete"; tag: string };

export interface TagSnapshotEntry {
  relPath: string;
  tags: string[];
  bodyVersion: string;
}

export interface RetaggedNote extends NoteOutcome<"changed"> {
  previousTags: string[];
  tags: string[];
}

export type TagUndoEntry = Pick<RetaggedNote, "relPath" | "previousTags" | "tags">;

export type TagSummary = BatchSummary<
  RetaggedNote | NoteOutcome<"skipped"> | FailedNote | NoteOutcome<"unchanged">
>;

export type TagUndoSummary = BatchSummary<NoteOutcome<"restored" | "skipped"> | FailedNote>;

/** Both values are null for a path at which no readable note lay. */
export interface BatchSnapshotEntry {
  relPath: string;
  bodyVersion: string | null;
  frontmatterFingerprint: string | null;
}

/** What a move took from an entry beside its folder, for the undo. */
export interface FormerPlace {
  /** The place in the order that the user gave the folder; absent when the order lacks the entry. */
  place?: number;
  /** Present when the note got a numbered name and its title followed. */
  retitled?: { from: unknown; to: unknown };
}

export interface MovedEntry extends FormerPlace {
  relPath: string;
}

export interface MoveUndo extends FormerPlace {
  oldRelPath: string;
  newRelPath: string;
}

/** With the state right after the move, which the undo of a batch compares with. */
export interface MoveUndoEntry extends MoveUndo {
  bodyVersion: string;
  frontmatterFingerprint: string;
}

export interface MovedNote extends NoteOutcome<"changed">, MoveUndoEntry {}

export interface TrashedNote extends NoteOutcome<"changed"> {
  trashRelPath: string;
}

export interface MovedBackNote extends NoteOutcome<"restored"> {
  restoredRelPath: string;
}

export type MoveSummary = BatchSummary<MovedNote | NoteOutcome<"skipped"> | FailedNote>;
export type ArchiveSummary = BatchSummary<NoteOutcome<"changed" | "skipped"> | FailedNote>;
export type TrashSummary = BatchSummary<TrashedNote | NoteOutcome<"skipped"> | FailedNote>;
export type MoveUndoSummary = BatchSummary<MovedBackNote | NoteOutcome<"skipped"> | FailedNote>;
