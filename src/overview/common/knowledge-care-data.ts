// What knowledge care lists. Archived notes can be linked to, and are never listed themselves.
import { finish, type Steps } from "../../editor/common/steps";
import { isArchived } from "../../wiki/common/notes";
import type { NoteNode, SearchDocument } from "../../wiki/common/records";
import {
  type BrokenLink,
  type CareNoteEntry,
  compareTitles,
  findEmptyNotes,
  findNotesWithoutTags,
  searchBrokenWikiLinks,
} from "./knowledge-audit";

/** One for each note and missing target. */
export interface BrokenLinkEntry extends BrokenLink {
  /** How many notes need the missing one. */
  targetNoteCount: number;
}

export interface KnowledgeCareViewModel {
  /** The most needed targets first. */
  brokenLinks: BrokenLinkEntry[];
  notesWithoutTags: CareNoteEntry[];
  emptyNotes: CareNoteEntry[];
}

/** `notes` are all of the wiki, with the archived ones. */
export interface KnowledgeCareInput {
  notes: readonly NoteNode[];
  documents: readonly SearchDocument[];
}

export const buildKnowledgeCareViewModel = (input: KnowledgeCareInput): KnowledgeCareViewModel =>
  finish(searchKnowledgeCareIssues(input));

export function* searchKnowledgeCareIssues({
  notes,
  documents,
}: KnowledgeCareInput): Steps<KnowledgeCareViewModel> {
  const active = notes.filter(({ frontmatter }) => !isArchived(frontmatter));
  const sources = new Set(active.map(({ relPath }) => relPath));
  yield;
  const broken = yield* searchBrokenWikiLinks(notes, documents);
  const brokenLinks = mergeBrokenLinks(broken.filter((link) => sources.has(link.sourceRelPath)));
  yield;
  const notesWithoutTags = findNotesWithoutTags(active);
  yield;
  return { brokenLinks, notesWithoutTags, emptyNotes: findEmptyNotes(active, documents) };
}

function mergeBrokenLinks(links: BrokenLink[]): BrokenLinkEntry[] {
  const merged = new Map<string, BrokenLink>();
  const counts = new Map<string, number>();
  const folded = ({ target }: BrokenLink) => target.toLocaleLowerCase("de");
  for (const link of links) {
    const target = folded(link);
    const key = `${link.sourceRelPath}\n${target}`;
    if (merged.has(key)) continue;
    merged.set(key, link);
    counts.set(target, (counts.get(target) ?? 0) + 1);
  }
  return [...merged.values()]
    .map((link) => ({ ...link, targetNoteCount: counts.get(folded(link)) ?? 1 }))
    .sort(
      (one, other) =>
        other.targetNoteCount - one.targetNoteCount ||
        compareTitles(one.target, other.target) ||
        compareTitles(one.sourceTitle, other.sourceTitle),
    );
}
