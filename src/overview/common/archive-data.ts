// Which notes the archive lists, in which order.
import { isArchived } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import {
  dashboardExcerptFor,
  dashboardNoteTitle,
  latestFirst,
  sorted,
} from "./dashboard-view-model";

export interface ArchiveEntry {
  /** The tree's own record. */
  note: NoteNode;
  relPath: string;
  title: string;
  /** Null for a note that was archived by hand. */
  archivedAt: string | null;
  /** Worked out when it is read. */
  readonly excerpt: string;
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
  bodyByRelPath = new Map<string, string>(),
  stripMarkdown,
}: {
  archivedNotes?: readonly NoteNode[];
  bodyByRelPath?: Pick<ReadonlyMap<string, string>, "get">;
  stripMarkdown: (markdown: string) => string;
}): ArchiveViewModel {
  const entries = archivedNotes.map((note) => ({
    note,
    relPath: note.relPath,
    title: dashboardNoteTitle(note),
    archivedAt: timeOfArchiving(note) || null,
    get excerpt() {
      return dashboardExcerptFor(note, bodyByRelPath, stripMarkdown);
    },
  }));
  return { totalCount: entries.length, entries };
}

const timeOfArchiving = ({ frontmatter }: NoteNode): string => String(frontmatter.archivedAt || "");
