// What the overview of tags shows, and the start pages of it. Archived notes count too: what is changed
// for a tag is changed in them as well.
import type { NoteNode } from "../../wiki/common/records";
import {
  dashboardNoteDate,
  type ExcerptOf,
  type NoteEntry,
  noteEntry,
  noteTags,
} from "./dashboard-view-model";

export interface TagCloudViewModel {
  totalTagCount: number;
  /** The most used ones first. Letter case makes another tag. */
  tags: TagCount[];
}

export interface TagCount {
  name: string;
  count: number;
}

export interface TagEntry extends NoteEntry {
  /** When the note was changed last, unformatted. */
  sourceDate: string | null;
}

export interface TagEntriesViewModel {
  totalCount: number;
  entries: TagEntry[];
}

export function buildTagCloudViewModel(notes: readonly NoteNode[] = []): TagCloudViewModel {
  const counts = new Map<string, number>();
  for (const name of notes.flatMap(noteTags)) counts.set(name, (counts.get(name) ?? 0) + 1);
  const tags = [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((one, other) => other.count - one.count);
  return { totalTagCount: tags.length, tags };
}

export const selectNotesForTag = (
  notes: readonly NoteNode[],
  activeTag: string | null | undefined,
): NoteNode[] => (activeTag ? notes.filter((note) => noteTags(note).includes(activeTag)) : []);

export function buildTagEntriesViewModel({
  taggedNotes,
  excerptOf,
}: {
  taggedNotes: readonly NoteNode[];
  excerptOf: ExcerptOf;
}): TagEntriesViewModel {
  const entries = taggedNotes.map((note) =>
    Object.assign(noteEntry(note, excerptOf), { sourceDate: dashboardNoteDate(note) || null }),
  );
  return { totalCount: entries.length, entries };
}

/** Tags that differ only in letter case, group by group. */
export function similarTags({ tags }: TagCloudViewModel): string[][] {
  const groups = new Map<string, string[]>();
  for (const { name } of tags) {
    const folded = name.toLocaleLowerCase("de");
    groups.set(folded, [...(groups.get(folded) ?? []), name]);
  }
  return [...groups.values()].filter(({ length }) => length > 1);
}
