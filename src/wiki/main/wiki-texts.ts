// The texts of all notes for whatever a page asks about them. They are looked through once for each
// state of the wiki, which the page names by a number.
import type { NoteNode, SearchDocument } from "../common/records";
import { getSearchDocuments } from "./search-documents";
import { type ListedEntry, listWiki, loadNotes } from "./wiki-listing";
import { relocationsDone } from "./write-order";

let latest: {
  projectPath: string;
  revision: number;
  documents: Promise<readonly SearchDocument[]>;
} | null = null;
let latestListing: number | undefined;

/** Unchanged notes come back as the same objects; callers must not change them. */
export function textsOfRevision(
  projectPath: string,
  revision: number,
): Promise<readonly SearchDocument[]> {
  if (latest?.projectPath === projectPath && latest.revision === revision) return latest.documents;
  const documents = readTexts(projectPath);
  const asked = { projectPath, revision, documents };
  latest = asked;
  // Whoever waits learns of a failure; the next one tries again.
  documents.catch(() => {
    if (latest === asked) latest = null;
  });
  return documents;
}

/** The notes as the tree has them, also those that can't be read. */
export function listNotes(projectPath: string): NoteNode[] {
  const notes: NoteNode[] = [];
  const collect = (entry: ListedEntry) => {
    if ("node" in entry) notes.push(entry.node);
    else entry.entries.forEach(collect);
  };
  // Reading the texts has reported what can't be listed.
  listWiki(projectPath, () => {}, latestListing).forEach(collect);
  return notes;
}

async function readTexts(projectPath: string): Promise<readonly SearchDocument[]> {
  await relocationsDone();
  const since = await loadNotes(projectPath);
  latestListing = since;
  return getSearchDocuments(projectPath, since);
}
