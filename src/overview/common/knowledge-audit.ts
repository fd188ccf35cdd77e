// Which notes need attention: those that link to missing notes, those without tags, and empty ones.
import type { Steps } from "../../editor/common/steps";
import {
  foldTitle,
  titlesLinkedFrom,
  wikiLinksOutsideCode,
} from "../../editor/common/wikilink-refs";
import type { NoteNode, SearchDocument } from "../../wiki/common/records";

export interface BrokenLink {
  sourceRelPath: string;
  sourceTitle: string;
  target: string;
  displayText: string;
  /** The whole link as it stands in the text. */
  syntax: string;
}

export interface CareNoteEntry {
  relPath: string;
  title: string;
  /** Empty for a note in no category. */
  category: string;
}

/** Resting after each note would take longer than most notes do. */
const NOTES_IN_STEP = 50;

const noteTitles = new WeakMap<NoteNode, { title: string; folded: string }>();

export const { compare: compareTitles } = new Intl.Collator("de", {
  sensitivity: "base",
  numeric: true,
});

/**
 * By the title of the note that holds the link, then by its target. In steps: a wiki can hold ten
 * thousand texts.
 */
export function* searchBrokenWikiLinks(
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
    for (const { target: written, display, start, end } of wikiLinksOutsideCode(body)) {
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

export function findNotesWithoutTags(notes: readonly NoteNode[]): CareNoteEntry[] {
  return careEntries(
    notes.filter(({ frontmatter: { tags } }) => {
      const list = Array.isArray(tags) ? tags : [];
      return !list.some((tag) => String(tag ?? "").trim());
    }),
  );
}

export function findEmptyNotes(
  notes: readonly NoteNode[],
  documents: readonly SearchDocument[],
): CareNoteEntry[] {
  const withText = new Set(
    documents.filter(({ body }) => /\S/.test(body)).map(({ relPath }) => relPath),
  );
  return careEntries(notes.filter(({ relPath }) => !withText.has(relPath)));
}

function careEntries(notes: readonly NoteNode[]): CareNoteEntry[] {
  return notes
    .map((note) => ({
      relPath: note.relPath,
      title: visibleNoteTitle(note),
      category: categoryLabel(note),
    }))
    .sort((one, other) => compareTitles(one.title, other.title));
}

/** After a save, all notes but one are the same objects as before. */
function titleOf(note: NoteNode): { title: string; folded: string } {
  const before = noteTitles.get(note);
  if (before) return before;
  const title = visibleNoteTitle(note);
  const titles = { title, folded: foldTitle(title) };
  noteTitles.set(note, titles);
  return titles;
}

function visibleNoteTitle({ name, frontmatter }: NoteNode): string {
  return String(frontmatter.title || name)
    .replace(/\.md$/i, "")
    .trim();
}

function categoryLabel({ relPath, frontmatter }: NoteNode): string {
  const { category, mainCategory } = frontmatter;
  return String(category || mainCategory || relPath.split("/").at(-2) || "").trim();
}
