// Reads the notes for what plugins ask. Their questions come in numbers, so all that wait at the same
// time share one look at the files.
import type { SearchDocument } from "../../wiki/common/records";
import { getSearchDocuments } from "../../wiki/main/search-documents";
import { loadNotes } from "../../wiki/main/wiki-listing";

export type DocumentReader = (projectPath: string) => Promise<SearchDocument[]>;

/** Whoever asks gets the notes as they are then, or newer. */
export function createDocumentReader(): DocumentReader {
  let running: Promise<unknown> = Promise.resolve();
  let waiting: { projectPath: string; documents: Promise<SearchDocument[]> } | undefined;
  return (projectPath) => {
    if (waiting?.projectPath === projectPath) return waiting.documents;
    const documents = running.then(async () => {
      if (waiting === own) waiting = undefined;
      return getSearchDocuments(projectPath, await loadNotes(projectPath));
    });
    const own = { projectPath, documents };
    waiting = own;
    running = documents.catch(() => undefined);
    return documents;
  };
}
