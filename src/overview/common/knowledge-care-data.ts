// What knowledge care lists. Archived notes can be linked to, and are never listed themselves.

import { sortedInSteps } from "../../basics/common/sorting";
import { finish, type Steps } from "../../basics/common/steps";
import {
  foldTitle,
  titlesLinkedFrom,
  type WikiLink,
  wikiLinksOutsideCode,
} from "../../editor/common/wikilink-refs";
import { isArchived, noteTitle } from "../../wiki/common/notes";
import type { NoteNode, SearchDocument } from "../../wiki/common/records";

interface BrokenLink {
  sourceRelPath: string;
  sourceTitle: string;
  target: string;
  displayText: string;
  /** The whole link as it stands in the text. */
  syntax: string;
}

/** One for each note and missing target. */
export interface BrokenLinkEntry extends BrokenLink {
  /** How many notes need the missing one. */
  targetNoteCount: number;
}

export interface CareNoteEntry {
  relPath: string;
  title: string;
  /** Empty for a note in no category. */
  category: string;
}

export interface KnowledgeCareViewModel {
  /** The most needed targets first. */
  brokenLinks: BrokenLinkEntry[];
  notesWithoutTags: CareNoteEntry[];
  emptyNotes: CareNoteEntry[];
}

/** `notes` are all of the wiki, with the archived ones. */
interface KnowledgeCareInput {
  notes: readonly NoteNode[];
  documents: readonly SearchDocument[];
}

/** Resting after each note would take longer than most notes do. */
const NOTES_IN_STEP = 50;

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
  const notesWithoutTags = yield* findNotesWithoutTags(active);
  yield;
  return { brokenLinks, notesWithoutTags, emptyNotes: yield* findEmptyNotes(active, documents) };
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

const noteTitles = new WeakMap<NoteNode, { title: string; folded: string }>();
/** Only of notes with a broken link: finding the places in a text of megabytes takes a second. */
const foundLinks = new WeakMap<SearchDocument, WikiLink[]>();

export const { compare: compareTitles } = new Intl.Collator("de", {
  sensitivity: "base",
  numeric: true,
});

/**
 * By the title of the note that holds the link, then by its target. In steps: a wiki can hold ten
 * thousand texts.
 */
function* searchBrokenWikiLinks(
  notes: readonly NoteNode[],
  documents: readonly SearchDocument[],
): Steps<BrokenLink[]> {
  const titles = new Map<string, string>();
  const known = new Set<string>();
  for (const [place, note] of notes.entries()) {
    if (place % NOTES_IN_STEP === 0) yield;
    const { title, folded } = titleOf(note);
    titles.set(note.relPath, title);
    known.add(folded);
  }
  const isKnown = (title: string) => !title || known.has(title);
  const broken: BrokenLink[] = [];
  for (const [place, document] of documents.entries()) {
    if (place % NOTES_IN_STEP === 0) yield;
    const { relPath, body } = document;
    const sourceTitle = titles.get(relPath);
    if (sourceTitle === undefined || titlesLinkedFrom(document).every(isKnown)) continue;
    for (const { target: written, display, start, end } of linksOf(document)) {
      const target = written.trim();
      if (!target || known.has(foldTitle(target))) continue;
      const displayText = display?.trim() || target;
      const syntax = body.slice(start, end);
      broken.push({ sourceRelPath: relPath, sourceTitle, target, displayText, syntax });
    }
  }
  return broken.sort(
    (one, other) =>
      compareTitles(one.sourceTitle, other.sourceTitle) || compareTitles(one.target, other.target),
  );
}

function linksOf(document: SearchDocument): WikiLink[] {
  const links = foundLinks.get(document) ?? wikiLinksOutsideCode(document.body);
  foundLinks.set(document, links);
  return links;
}

export function findNotesWithoutTags(notes: readonly NoteNode[]): Steps<CareNoteEntry[]> {
  return careEntries(
    notes.filter(({ frontmatter: { tags } }) => {
      const list = Array.isArray(tags) ? tags : [];
      return !list.some((tag) => String(tag ?? "").trim());
    }),
  );
}

function findEmptyNotes(
  notes: readonly NoteNode[],
  documents: readonly SearchDocument[],
): Steps<CareNoteEntry[]> {
  const withText = new Set(
    documents.filter(({ body }) => /\S/.test(body)).map(({ relPath }) => relPath),
  );
  return careEntries(notes.filter(({ relPath }) => !withText.has(relPath)));
}

function* careEntries(notes: readonly NoteNode[]): Steps<CareNoteEntry[]> {
  const entries: CareNoteEntry[] = [];
  for (const [place, note] of notes.entries()) {
    if (place % NOTES_IN_STEP === 0) yield;
    const title = noteTitle(note, { bare: true }).trim();
    entries.push({ relPath: note.relPath, title, category: categoryLabel(note) });
  }
  return yield* sortedInSteps(entries, (one, other) => compareTitles(one.title, other.title));
}

/** After a save, all notes but one are the same objects as before. */
function titleOf(note: NoteNode): { title: string; folded: string } {
  const before = noteTitles.get(note);
  if (before) return before;
  const title = noteTitle(note, { bare: true }).trim();
  const titles = { title, folded: foldTitle(title) };
  noteTitles.set(note, titles);
  return titles;
}

function categoryLabel({ relPath, frontmatter }: NoteNode): string {
  const { category, mainCategory } = frontmatter;
  return String(category || mainCategory || relPath.split("/").at(-2) || "").trim();
}
