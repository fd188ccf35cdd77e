// Searches all notes of the open wiki. The index lives in the page and answers at once.
import { inTurns, type Steps } from "../../editor/common/steps";
import type { SearchDocument } from "../../wiki/common/records";
import { excerpt } from "./excerpt";
import { normalizeForDisplay } from "./fold";
import {
  areFiltersSet,
  categoryPathOf,
  docMatchesFilters,
  NO_FILTERS,
  type SearchFilters,
  tagsOf,
} from "./search-filters";
import {
  addToWordIndex,
  createWordIndex,
  type FieldTexts,
  findInWordIndex,
  SEARCH_FIELDS,
  type SearchField,
  type WordIndex,
  type WordMatches,
  wordsOf,
} from "./word-index";

export const SEARCH_SCOPES = {
  all: SEARCH_FIELDS,
  title: ["title"],
  body: ["body"],
  tags: ["tags"],
  categories: ["categories"],
} as const satisfies Record<string, readonly SearchField[]>;
export type SearchScope = keyof typeof SEARCH_SCOPES;

export interface SearchResult {
  relPath: string;
  title: string;
  icon: string;
  categoryPath: string;
  tags: string[];
  snippet: string;
}

export type SearchState = "loading" | "ready" | "error";

interface IndexedNote {
  document: SearchDocument;
  /** Its number in the word index. */
  number: number;
  texts: FieldTexts;
}

const UNCHANGED_IN_STEP = 50;
const SHORTEST_INNER_MATCH = 3;
const MOST_NOTES = 2 ** 24;

let searchState: SearchState = "loading";
let index: WordIndex = createWordIndex();
let notes = new Map<string, IndexedNote>();
/** In the order of the document list. */
let ordered: IndexedNote[] = [];
/** By number in the word index the place in `ordered`; -1 for a version that is gone. */
let places = new Int32Array();
let rebuildGeneration = 0;

export function getSearchState(): SearchState {
  return searchState;
}

/**
 * Brings the index in line with the wiki. The notes that changed are read in turns, and searches see
 * them all at once at the end. `applied` is false when a newer call took over.
 */
export async function rebuildIndex(
  loadDocuments: () => Promise<readonly SearchDocument[]>,
): Promise<{ applied: boolean }> {
  const generation = ++rebuildGeneration;
  const isCurrent = () => generation === rebuildGeneration;
  if (searchState !== "ready") searchState = "loading";
  try {
    const documents = await loadDocuments();
    return { applied: await inTurns(indexDocuments(documents, isCurrent)) };
  } catch (error) {
    if (!isCurrent()) return { applied: false };
    if (searchState !== "ready") searchState = "error";
    throw error;
  }
}

function* indexDocuments(
  documents: readonly SearchDocument[],
  isCurrent: () => boolean,
): Steps<boolean> {
  // Numbers of old versions stay in the index: once they are the most, it is built anew.
  const isNew = searchState !== "ready" || index.size > 2 * documents.length + 1000;
  const nextIndex = isNew ? createWordIndex() : index;
  const nextNotes = new Map<string, IndexedNote>();
  for (const [place, document] of documents.entries()) {
    if (!isCurrent()) return false;
    const known = isNew ? undefined : notes.get(document.relPath);
    const note = known ? refreshedNote(known, document) : undefined;
    nextNotes.set(document.relPath, note ?? indexNote(nextIndex, document));
    // Resting after each unchanged note would take longer than the notes do.
    if (!note || place % UNCHANGED_IN_STEP === 0) yield;
  }
  if (!isCurrent()) return false;
  index = nextIndex;
  notes = nextNotes;
  ordered = [...notes.values()];
  places = new Int32Array(index.size).fill(-1);
  ordered.forEach((note, place) => {
    places[note.number] = place;
  });
  searchState = "ready";
  return true;
}

export function searchWithDetails(
  query: string,
  limit = 30,
  {
    fields = SEARCH_FIELDS,
    filters = NO_FILTERS,
  }: { fields?: readonly SearchField[]; filters?: Readonly<SearchFilters> } = {},
): { results: SearchResult[]; hasMore: boolean } {
  const trimmed = query.trim();
  if (searchState !== "ready" || (!trimmed && !areFiltersSet(filters))) {
    return { results: [], hasMore: false };
  }
  const found = trimmed
    ? findNotes(trimmed, fields, filters, limit + 1)
    : ordered.filter((note) => docMatchesFilters(note.document, filters));
  return {
    results: found.slice(0, limit).map((note) => toResult(note, trimmed)),
    hasMore: found.length > limit,
  };
}

/** Over all notes, archived ones too. */
export function getFilterOptions(): { categories: string[]; tags: string[] } {
  const documents = ordered.map((note) => note.document);
  const { compare } = new Intl.Collator("de");
  const sorted = (values: string[]) => [...new Set(values)].filter(Boolean).sort(compare);
  return {
    categories: sorted(documents.map(categoryPathOf)),
    tags: sorted(documents.flatMap(tagsOf)),
  };
}

/**
 * Field by field the notes in which every word of the query begins a word, the closest first; then
 * those that hold it within words, in the order of the wiki. Stops at `count`.
 */
function findNotes(
  query: string,
  fields: readonly SearchField[],
  filters: Readonly<SearchFilters>,
  count: number,
): IndexedNote[] {
  const folded = normalizeForDisplay(query);
  const words = wordsOf(folded);
  const scope = fields.reduce((bits, field) => bits | (1 << SEARCH_FIELDS.indexOf(field)), 0);
  const found: IndexedNote[] = [];
  const taken = new Set<IndexedNote>();
  for (const key of closestFirst(words, scope)) {
    const note = ordered[key % MOST_NOTES];
    if (!note || !docMatchesFilters(note.document, filters)) continue;
    found.push(note);
    taken.add(note);
    if (found.length === count) return found;
  }

  const pieces = folded.split(/\s+/).filter(Boolean);
  if (!pieces.some((piece) => piece.length >= SHORTEST_INNER_MATCH)) return found;
  // The word index finds no short pieces within words, and nothing that parts words.
  const unindexed = pieces.filter(
    (piece) => piece.length < SHORTEST_INNER_MATCH || !words.includes(piece),
  );
  for (const place of placesOfInnerMatches(words, scope)) {
    const note = ordered[place];
    if (!note || taken.has(note)) continue;
    const holds = (piece: string) => fields.some((field) => note.texts[field].includes(piece));
    if (!unindexed.every(holds) || !docMatchesFilters(note.document, filters)) continue;
    found.push(note);
    if (found.length === count) return found;
  }
  return found;
}

/** Runs on every key over up to all notes, so it sorts plain numbers: rank times most, plus place. */
function closestFirst(words: string[], scope: number): Float64Array {
  const matches = words.map((word) => findInWordIndex(index, word, "beginning"));
  const keys: number[] = [];
  for (const note of fewestNotes(matches)) {
    const place = places[note] ?? -1;
    let fields = place < 0 ? 0 : scope;
    let weight = 0;
    for (const match of matches) {
      fields &= match.fields[note] ?? 0;
      weight += match.weights[note] ?? 0;
    }
    if (fields === 0) continue;
    const field = 31 - Math.clz32(fields & -fields);
    // Of two titles that hold the words, the shorter one is closer to them.
    const length = field === 0 ? Math.min(255, ordered[place]?.texts.title.length ?? 0) : 0;
    const rank = (field * 256 + 255 - Math.min(255, weight)) * 256 + length;
    keys.push(rank * MOST_NOTES + place);
  }
  return new Float64Array(keys).sort();
}

function placesOfInnerMatches(words: string[], scope: number): number[] {
  const matches = words
    .filter((word) => word.length >= SHORTEST_INNER_MATCH)
    .map((word) => findInWordIndex(index, word, "anywhere"));
  if (matches.length === 0) return ordered.map((_note, place) => place);
  const found: number[] = [];
  for (const note of fewestNotes(matches)) {
    const place = places[note] ?? -1;
    if (place >= 0 && matches.every((match) => (match.fields[note] ?? 0) & scope))
      found.push(place);
  }
  return found.sort((a, b) => a - b);
}

function fewestNotes(matches: WordMatches[]): number[] {
  const lists = matches.map((match) => match.notes);
  return lists.reduce((a, b) => (b.length < a.length ? b : a), lists[0] ?? []);
}

function toResult({ document, texts }: IndexedNote, query: string): SearchResult {
  return {
    relPath: document.relPath,
    title: document.title,
    icon: document.icon || "",
    categoryPath: categoryPathOf(document),
    tags: tagsOf(document),
    snippet: excerpt(String(document.body ?? ""), texts.body, query),
  };
}

/** The same note with its new document, or nothing when its words have to be read again. */
function refreshedNote(known: IndexedNote, document: SearchDocument): IndexedNote | undefined {
  if (known.document === document) return known;
  return indexedFieldsDiffer(known.document, document) ? undefined : { ...known, document };
}

function indexedFieldsDiffer(a: SearchDocument, b: SearchDocument): boolean {
  const [before, after] = [fieldsOf(a), fieldsOf(b)];
  return SEARCH_FIELDS.some((field) => before[field] !== after[field]);
}

function indexNote(target: WordIndex, document: SearchDocument): IndexedNote {
  const source = fieldsOf(document);
  const texts = {
    title: normalizeForDisplay(source.title),
    body: normalizeForDisplay(source.body),
    tags: normalizeForDisplay(source.tags),
    categories: normalizeForDisplay(source.categories),
  };
  return { document, texts, number: addToWordIndex(target, texts) };
}

function fieldsOf(document: SearchDocument): FieldTexts {
  const { mainCategory, subCategory, categoryPath } = document;
  return {
    title: String(document.title ?? ""),
    body: String(document.body ?? ""),
    tags: tagsOf(document).join(" "),
    categories: [mainCategory, subCategory, categoryPath].filter(Boolean).join(" "),
  };
}
