// One note in a list, with the beginning of its text.
import type { NoteNode } from "../../wiki/common/records";
import { dashboardExcerptFor, dashboardNoteTitle } from "./dashboard-view-model";

export interface NoteEntry {
  /** The tree's own record. */
  note: NoteNode;
  relPath: string;
  title: string;
  /** Worked out when it is read; a list may hold ten thousand notes. */
  readonly excerpt: string;
}

export interface NoteTexts {
  bodyByRelPath?: Pick<ReadonlyMap<string, string>, "get">;
  stripMarkdown: (markdown: string) => string;
}

export const noteEntry = (
  note: NoteNode,
  { bodyByRelPath = new Map<string, string>(), stripMarkdown }: NoteTexts,
): NoteEntry => ({
  note,
  relPath: note.relPath,
  title: dashboardNoteTitle(note),
  get excerpt() {
    return dashboardExcerptFor(note, bodyByRelPath, stripMarkdown);
  },
});
