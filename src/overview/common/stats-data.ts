// The figures of the statistics page. Archived notes take part in none of them.
import { finish, type Steps } from "../../editor/common/steps";
import type { NoteNode } from "../../wiki/common/records";
import { activeNotes } from "./dashboard-view-model";
import { buildTagCloudViewModel, type TagCount } from "./tags-data";

const TOP_TAG_LIMIT = 5;

export interface StatsViewModel {
  totalNotes: number;
  mainCategoryCount: number;
  subCategoryCount: number;
  totalWords: number;
  /** The largest first. The name is null for the notes without a main category. */
  categoryCounts: { name: string | null; count: number }[];
  topTags: TagCount[];
}

interface NoteWords {
  notes?: NoteNode[];
  /**
   * By `relPath`; a note without an entry adds no words.
   */
  bodyByRelPath?: ReadonlyMap<string, string>;
  stripMarkdown: (markdown: string) => string;
}

/**
 * Runs the word count to its end in one go. `countWords` gets the unfiltered notes, as it leaves
 * out the archived ones itself; the two category figures are passed through as given.
 */
export function buildStatsViewModel({
  mainCategoryCount,
  subCategoryCount,
  ...words
}: NoteWords & { mainCategoryCount: number; subCategoryCount: number }): StatsViewModel {
  const notes = activeNotes(words.notes ?? []);
  return {
    totalNotes: notes.length,
    mainCategoryCount,
    subCategoryCount,
    totalWords: finish(countWords(words)),
    categoryCounts: countCategories(notes),
    topTags: buildTagCloudViewModel(notes).tags.slice(0, TOP_TAG_LIMIT),
  };
}

/** In steps: a wiki can hold ten thousand texts. */
export function* countWords({
  notes = [],
  bodyByRelPath = new Map(),
  stripMarkdown,
}: NoteWords): Steps<number> {
  let words = 0;
  for (const { relPath } of activeNotes(notes)) {
    const text = bodyByRelPath.get(relPath);
    // A missing or empty text is skipped without a pause.
    if (!text) continue;
    // White space at either end leaves empty pieces, which the filter drops: " a b " splits into
    // four and counts as 2.
    words += stripMarkdown(text).split(/\s+/).filter(Boolean).length;
    yield;
  }
  return words;
}

function countCategories(notes: readonly NoteNode[]): StatsViewModel["categoryCounts"] {
  const counts = new Map<string | null, number>();
  for (const { frontmatter } of notes) {
    // An empty category counts as none. Null as the key keeps these notes apart from a category
    // named "null".
    const name = frontmatter.mainCategory ? String(frontmatter.mainCategory) : null;
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  // Equal counts stay in the order in which the notes first brought them up.
  return [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((one, other) => other.count - one.count);
}
