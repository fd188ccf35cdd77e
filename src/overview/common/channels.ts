import type { KnowledgeCareViewModel } from "./knowledge-care-data";

/** `revision` names the state of the wiki that is asked about. */
export interface OverviewRequests {
  /** What only the texts tell; the tree has the tags. */
  "overview:findCareIssues": (revision: number) => Omit<KnowledgeCareViewModel, "notesWithoutTags">;
  /** With the notes that have no tags. */
  "overview:countCareIssues": (revision: number) => number;
  "overview:countLinks": (revision: number) => number;
  /** Without the archived notes. */
  "overview:countWords": (revision: number) => number;
  /** One for each path; empty where a note has no text or can't be read. */
  "overview:readExcerpts": (revision: number, relPaths: string[]) => string[];
}
