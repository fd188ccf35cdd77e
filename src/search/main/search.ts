// Searches all notes of the open wiki: first in their texts, later by an index of their words, which
// is built once somebody searches.

import { takeTurns } from "../../basics/main/turns";
import type { SearchDocument } from "../../wiki/common/records";
import type { FilterOptions, SearchAnswer, SearchOptions, SearchResult } from "../common/channels";
import { normalizeForDisplay } from "../common/fold";
import {
  areFiltersSet,
  categoryPathOf,
  docMatchesFilters,
  NO_FILTERS,
  type SearchFilters,
  tagsOf,
} from "../common/search-filters";
import { SEARCH_FIELDS, type SearchField } from "../common/search-scopes";
import { excerpt } from "./excerpt";
import { foldedTexts } from "./folded-texts";
import { findInTexts } from "./text-matches";
import {
  addToWordIndex,
  createWordIndex,
  findInWordIndex,
  type Where,
  type WordIndex,
  type WordMatches,
  wordsOf,
} from "./word-index";

/** What a search sees: one state of the wiki, from its beginning to its end. */
interface Searched {
  documents: readonly SearchDocument[];
  /** By number in the word index the place in `documents`; -1 for a version that is gone. */
  indexed?: { words: WordIndex; places: Int32Array };
}

interface Search extends Searched {
  /** Who types on only wants the answer to the latest search. */
  isWanted: () => boolean;
}

interface KnownWords {
  index: WordIndex;
  numbers: WeakMap<SearchDocument, number>;
}

const SHORTEST_INNER_MATCH = 3;
const MOST_NOTES = 2 ** 24;

let searched: Searched = { documents: [] };
/** Nothing until the first search. */
let words: KnownWords | null = null;
let newestChange = 0;
let newestSearch = 0;
let newestDocuments: readonly SearchDocument[] = [];
/** Completes when the newest state is read, or gives way to a newer one. */
let reading: Promise<boolean> | undefined;

/**
 * Searches see the new state once all of it is read. `applied` is false when a newer call took over, and
 * when nothing has changed. Unchanged notes must be the same objects as before.
 */
export async function rebuildIndex(
  documents: readonly SearchDocument[],
): Promise<{ applied: boolean }> {
  // The page asks for what was read ahead: the work on it goes on, and so does a search in it.
  if (isSame(documents, newestDocuments)) {
    await reading;
    return { applied: false };
  }
  newestDocuments = documents;
  newestChange += 1;
  const change = newestChange;
  // Old versions and other wikis stay in the index: once they are the most, it is built anew.
  if (words && isOutdated(words, documents)) {
    words = null;
    searched = { documents };
  }
  reading = words ? indexWords(documents, words, change) : readTexts(documents, change);
  return { applied: await reading };
}

/** For what was read before a page asks: what one has asked for meanwhile is newer. */
export async function rebuildIndexAhead(documents: readonly SearchDocument[]): Promise<void> {
  if (newestChange === 0) await rebuildIndex(documents);
}

async function readTexts(documents: readonly SearchDocument[], change: number): Promise<boolean> {
  searched = { documents };
  const nextTurn = takeTurns();
  for (const document of documents) {
    foldedTexts(document);
    await nextTurn();
    if (change !== newestChange) return false;
  }
  return true;
}

/** A newer search ends one that still goes through the texts; its answer is incomplete then. */
export async function searchWithDetails(
  query: string,
  limit = 30,
  { fields = SEARCH_FIELDS, filters = NO_FILTERS }: SearchOptions = {},
): Promise<SearchAnswer> {
  newestSearch += 1;
  const search = newestSearch;
  const trimmed = query.trim();
  if (!trimmed && !areFiltersSet(filters)) return { results: [], hasMore: false };
  const wiki = { ...searched, isWanted: () => search === newestSearch };
  const found = trimmed
    ? await findNotes(wiki, trimmed, fields, filters, limit + 1)
    : wiki.documents.filter((document) => docMatchesFilters(document, filters));
  return {
    results: found.slice(0, limit).map((document) => toResult(document, trimmed)),
    hasMore: found.length > limit,
  };
}

/** From now on searches get faster. Completes when the index is built. */
export async function speedUpSearches(): Promise<void> {
  if (words) return;
  words = { index: createWordIndex(), numbers: new WeakMap() };
  await indexWords(searched.documents, words, newestChange);
}

export function getFilterOptions(): FilterOptions {
  const { documents } = searched;
  const { compare } = new Intl.Collator("de");
  const sorted = (values: string[]) => [...new Set(values)].filter(Boolean).sort(compare);
  return {
    categories: sorted(documents.map(categoryPathOf)),
    tags: sorted(documents.flatMap(tagsOf)),
  };
}

async function indexWords(
  documents: readonly SearchDocument[],
  { index, numbers }: KnownWords,
  change: number,
): Promise<boolean> {
  if (!searched.indexed) searched = { documents };
  const nextTurn = takeTurns();
  for (const document of documents) {
    if (!numbers.has(document)) {
      numbers.set(document, addToWordIndex(index, foldedTexts(document)));
    }
    await nextTurn();
    if (change !== newestChange) return false;
  }
  const places = new Int32Array(index.size).fill(-1);
  for (const [place, document] of documents.entries()) places[numbers.get(document) ?? -1] = place;
  searched = { documents, indexed: { words: index, places } };
  return true;
}

const isSame = (some: readonly SearchDocument[], others: readonly SearchDocument[]): boolean =>
  some.length === others.length && some.every((document, place) => document === others[place]);

function isOutdated({ index, numbers }: KnownWords, documents: readonly SearchDocument[]): boolean {
  const isOtherWiki = !documents.some((document) => numbers.has(document));
  return isOtherWiki || index.size > 2 * documents.length + 1000;
}

/**
 * Field by field the notes in which every word of the query begins a word, the closest first; then
 * those that hold it within words, in the order of the wiki. Stops at `count`.
 */
async function findNotes(
  wiki: Search,
  query: string,
  fields: readonly SearchField[],
  filters: Readonly<SearchFilters>,
  count: number,
): Promise<SearchDocument[]> {
  const folded = normalizeForDisplay(query);
  const queried = wordsOf(folded);
  const scope = fields.reduce((bits, field) => bits | (1 << SEARCH_FIELDS.indexOf(field)), 0);
  const found: SearchDocument[] = [];
  const taken = new Set<SearchDocument>();
  for (const key of await closestFirst(wiki, queried, scope)) {
    const document = wiki.documents[key % MOST_NOTES];
    if (!document || !docMatchesFilters(document, filters)) continue;
    found.push(document);
    taken.add(document);
    if (found.length === count) return found;
  }

  const pieces = folded.split(/\s+/).filter(Boolean);
  if (!pieces.some((piece) => piece.length >= SHORTEST_INNER_MATCH)) return found;
  // The word index finds no short pieces within words, and nothing that parts words.
  const unindexed = pieces.filter(
    (piece) => piece.length < SHORTEST_INNER_MATCH || !queried.includes(piece),
  );
  for (const place of await placesOfInnerMatches(wiki, queried, scope)) {
    const document = wiki.documents[place];
    if (!document || taken.has(document) || !docMatchesFilters(document, filters)) continue;
    const texts = foldedTexts(document);
    const holds = (piece: string) => fields.some((field) => texts[field].includes(piece));
    if (!unindexed.every(holds)) continue;
    found.push(document);
    if (found.length === count) return found;
  }
  return found;
}

/** Runs on every key over up to all notes, so it sorts plain numbers: rank times most, plus place. */
async function closestFirst(wiki: Search, queried: string[], scope: number): Promise<Float64Array> {
  const matches = await matchesOf(wiki, queried, "beginning");
  const keys: number[] = [];
  for (const note of fewestNotes(matches)) {
    const place = placeOf(wiki, note);
    let fields = place < 0 ? 0 : scope;
    let weight = 0;
    for (const match of matches) {
      fields &= match.fields[note] ?? 0;
      weight += match.weights[note] ?? 0;
    }
    const document = wiki.documents[place];
    if (fields === 0 || !document) continue;
    const field = 31 - Math.clz32(fields & -fields);
    // Of two titles that hold the words, the shorter one is closer to them.
    const length = field === 0 ? Math.min(255, foldedTexts(document).title.length) : 0;
    const rank = (field * 256 + 255 - Math.min(255, weight)) * 256 + length;
    keys.push(rank * MOST_NOTES + place);
  }
  return new Float64Array(keys).sort();
}

async function placesOfInnerMatches(
  wiki: Search,
  queried: string[],
  scope: number,
): Promise<number[]> {
  const long = queried.filter((word) => word.length >= SHORTEST_INNER_MATCH);
  if (long.length === 0) return wiki.documents.map((_document, place) => place);
  const matches = await matchesOf(wiki, long, "anywhere");
  const found: number[] = [];
  for (const note of fewestNotes(matches)) {
    const place = placeOf(wiki, note);
    if (place >= 0 && matches.every((match) => (match.fields[note] ?? 0) & scope))
      found.push(place);
  }
  return found.sort((a, b) => a - b);
}

async function matchesOf(
  { documents, indexed, isWanted }: Search,
  queried: string[],
  where: Where,
): Promise<WordMatches[]> {
  if (!indexed) return findInTexts(documents, queried, where, isWanted);
  return queried.map((word) => findInWordIndex(indexed.words, word, where));
}

const placeOf = ({ indexed }: Searched, note: number): number =>
  indexed ? (indexed.places[note] ?? -1) : note;

function fewestNotes(matches: WordMatches[]): number[] {
  const lists = matches.map((match) => match.notes);
  return lists.reduce((a, b) => (b.length < a.length ? b : a), lists[0] ?? []);
}

function toResult(document: SearchDocument, query: string): SearchResult {
  return {
    relPath: document.relPath,
    title: document.title,
    icon: document.icon || "",
    categoryPath: categoryPathOf(document),
    tags: tagsOf(document),
    snippet: excerpt(String(document.body ?? ""), foldedTexts(document).body, query),
  };
}
