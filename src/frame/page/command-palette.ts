// What the command palette offers and how it finds it. Touches no page element.

export const PALETTE_RESULT_LIMIT = 50;

/** A command, or a note to jump to. */
export interface PaletteEntry {
  id: string;
  title: string;
  /** Where the entry comes from. */
  source: string;
  description: string;
  shortcut?: string;
  /** Appears only once the user types. */
  searchOnly?: boolean;
  isFromPlugin?: boolean;
  run: () => unknown;
}

export interface PaletteState {
  readonly query: string;
  readonly results: readonly PaletteEntry[];
  /** −1 without results. */
  readonly selectedIndex: number;
  setQuery(text: string): void;
  /** Wraps around at both ends. */
  move(delta: number): void;
  select(index: number): void;
  selected(): PaletteEntry | null;
}

/** German order, in which case and accents don't count, for every language. */
const { compare } = new Intl.Collator("de", { sensitivity: "base" });

export function sortEntries(entries: readonly PaletteEntry[]): PaletteEntry[] {
  return entries.toSorted(
    (one, other) =>
      compare(one.title, other.title) ||
      originOrder(one) - originOrder(other) ||
      compare(one.source, other.source) ||
      one.id.localeCompare(other.id),
  );
}

/** Each word of the query must be found somewhere in an entry; the best finds come first. */
export function matchEntries(
  entries: readonly PaletteEntry[],
  query: string,
  limit = PALETTE_RESULT_LIMIT,
): PaletteEntry[] {
  const words = normalizeSearch(query).split(/\s+/).filter(Boolean);
  if (words.length === 0) return entries.filter(({ searchOnly }) => !searchOnly).slice(0, limit);
  const found: { entry: PaletteEntry; score: number }[] = [];
  for (const entry of entries) {
    const score = scoreEntry(entry, words);
    if (score !== null) found.push({ entry, score });
  }
  found.sort(
    (one, other) => one.score - other.score || originOrder(one.entry) - originOrder(other.entry),
  );
  return found.slice(0, limit).map(({ entry }) => entry);
}

export function createPaletteState(
  entries: readonly PaletteEntry[],
  { limit = PALETTE_RESULT_LIMIT } = {},
): PaletteState {
  let query = "";
  let results: PaletteEntry[] = [];
  let selectedIndex = -1;
  const setQuery = (text: string) => {
    query = text;
    results = matchEntries(entries, query, limit);
    selectedIndex = results.length > 0 ? 0 : -1;
  };
  setQuery("");
  return {
    get query() {
      return query;
    },
    get results() {
      return results;
    },
    get selectedIndex() {
      return selectedIndex;
    },
    setQuery,
    move(delta) {
      const { length } = results;
      if (length > 0) selectedIndex = (((selectedIndex + delta) % length) + length) % length;
    },
    select(index) {
      if (index in results) selectedIndex = index;
    },
    selected: () => results[selectedIndex] ?? null,
  };
}

/** A text without case, accents and "ß", as it is compared with what the user types. */
export function normalizeSearch(text: string): string {
  return text
    .toLowerCase()
    .replaceAll("ß", "ss")
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .trim();
}

interface FoldedTexts {
  title: string;
  titleWords: string[];
  source: string;
  description: string;
}

/** Entries stay the same while the palette is open, and there may be many thousands. */
const foldedTexts = new WeakMap<PaletteEntry, FoldedTexts>();

function fold(entry: PaletteEntry): FoldedTexts {
  const known = foldedTexts.get(entry);
  if (known) return known;
  const title = normalizeSearch(entry.title);
  const folded = {
    title,
    titleWords: title.split(/[^a-z0-9]+/).filter(Boolean),
    source: normalizeSearch(entry.source),
    description: normalizeSearch(entry.description),
  };
  foldedTexts.set(entry, folded);
  return folded;
}

/** Lower is better; null when a word is found nowhere. */
function scoreEntry(entry: PaletteEntry, words: readonly string[]): number | null {
  const { title, titleWords, source, description } = fold(entry);
  let score = 0;
  for (const word of words) {
    if (title.startsWith(word)) continue;
    if (titleWords.some((titleWord) => titleWord.startsWith(word))) score += 1;
    else if (title.includes(word)) score += 2;
    else if (source.includes(word)) score += 3;
    else if (description.includes(word)) score += 4;
    else return null;
  }
  return score;
}

/** At equal finds the application comes before plugins. */
const originOrder = ({ isFromPlugin }: PaletteEntry): number => (isFromPlugin ? 1 : 0);
