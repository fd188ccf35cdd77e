import type { LinkableNote } from "./note-ranking";

/** A note with a link to another one. */
export interface LinkingNote {
  relPath: string;
  /** Without a final ".md". */
  title: string;
  category: string;
  /** Readable text around its first link. */
  snippet: string;
}

/** `revision` names the state of the wiki that is asked about. */
export interface NoteRequests {
  /** The notes that link to one of the titles, without the note itself. */
  "note:findLinkingNotes": (revision: number, relPath: string, titles: string[]) => LinkingNote[];
  /** The notes that fit a typed title best, and how many fit. */
  "note:suggestNotes": (
    revision: number,
    query: string,
    recentRelPaths: readonly string[],
  ) => { notes: LinkableNote[]; count: number };
}
