// Which notes the archive lists, in which order.
import { isArchived } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { latestFirst, sorted } from "./dashboard-view-model";
import { type NoteEntry, type NoteTexts, noteEntry } from "./note-entries";

export interface ArchiveEntry extends NoteEntry {
  /** Null for a note that was archived by hand. */
  archivedAt: string | null;
}

export interface ArchiveViewModel {
  totalCount: number;
  entries: ArchiveEntry[];
}

/** What was archived last comes first; notes without a time come last. */
export function selectArchivedNotes(notes: readonly NoteNode[] = []): NoteNode[] {
  const archived = notes.filter(({ frontmatter }) => isArchived(frontmatter));
  return sorted(archived, { keyOf: timeOfArchiving, compare: latestFirst });
}

export function buildArchiveViewModel({
  archivedNotes = [],
  ...texts
}: { archivedNotes?: readonly NoteNode[] } & NoteTexts): ArchiveViewModel {
  const entries = archivedNotes.map((note) =>
    Object.assign(noteEntry(note, texts), { archivedAt: timeOfArchiving(note) || null }),
  );
  return { totalCount: entries.length, entries };
}

const timeOfArchiving = ({ frontmatter }: NoteNode): string => String(frontmatter.archivedAt || "");
