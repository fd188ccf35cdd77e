// Searches the wiki for what knowledge care lists, once for each state of its texts.
import { workInTurns } from "../../editor/common/steps";
import type { NoteNode, SearchDocument } from "../../wiki/common/records";
import {
  type KnowledgeCareViewModel,
  searchKnowledgeCareIssues,
} from "../common/knowledge-care-data";

let searched: SearchDocument[] | null = null;
let issues: Promise<KnowledgeCareViewModel>;

/** All notes of the wiki, with the archived ones. */
export function findKnowledgeCareIssues(
  notes: NoteNode[],
  documents: SearchDocument[],
): Promise<KnowledgeCareViewModel> {
  if (searched !== documents) {
    searched = documents;
    issues = new Promise((resolve) => {
      workInTurns(searchKnowledgeCareIssues({ notes, documents }), resolve);
    });
  }
  return issues;
}

/** For the count in the sidebar. */
export async function countKnowledgeCareIssues(
  notes: NoteNode[],
  documents: SearchDocument[],
): Promise<number> {
  const found = await findKnowledgeCareIssues(notes, documents);
  return found.brokenLinks.length + found.notesWithoutTags.length + found.emptyNotes.length;
}
