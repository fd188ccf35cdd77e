// Which notes hold a word, in which fields and how often. A query asks for beginnings of words or for
// letters anywhere in them, so it walks the words of the wiki and not its texts.
import { SEARCH_FIELDS } from "../common/search-scopes";
import type { FieldTexts } from "./folded-texts";

/** In a word, or only where it begins. */
export type Where = "beginning" | "anywhere";

export interface WordIndex {
  /** How many notes were added; each has its number from 0. */
  size: number;
  numbers: Map<string, number>;
  /** By word, one entry a note: its number, a count up to 15 and one bit a field, 4 bits each. */
  notes: number[][];
  /** All words, each after a line break, and where each begins. */
  words: string;
  starts: number[];
  /** Words that `words` does not hold yet. */
  added: string[];
}

export interface WordMatches {
  /** The numbers of the notes that match, each once. */
  notes: number[];
  /** By note, one bit a field. */
  fields: Uint8Array;
  /** By note: more for the whole word and for many occurrences. */
  weights: Uint8Array;
}

const WORD = /[\p{L}\p{N}]+/gu;
const WHOLE_WORD = 4;
export const MOST_COUNTED = 15;

export const weightOf = (isWhole: boolean, count: number): number =>
  (isWhole ? WHOLE_WORD : 0) + (31 - Math.clz32(count));

export function createWordIndex(): WordIndex {
  return {
    size: 0,
    numbers: new Map(),
    notes: [],
    words: "",
    starts: [],
    added: [],
  };
}

export function wordsOf(foldedText: string): string[] {
  return foldedText.match(WORD) ?? [];
}

/** Returns the note's number. Nothing is ever taken out: the caller forgets numbers. */
export function addToWordIndex(index: WordIndex, texts: FieldTexts): number {
  const note = index.size++;
  SEARCH_FIELDS.forEach((field, position) => {
    for (const word of wordsOf(texts[field])) {
      const entries = entriesOf(index, word);
      const last = entries.length - 1;
      const entry = entries[last];
      if (entry === undefined || entry >>> 8 !== note) {
        entries.push((note << 8) | (1 << 4) | (1 << position));
      } else {
        const count = Math.min(MOST_COUNTED, ((entry >>> 4) & 15) + 1);
        entries[last] = (note << 8) | (count << 4) | (entry & 15) | (1 << position);
      }
    }
  });
  return note;
}

export function findInWordIndex(index: WordIndex, letters: string, where: Where): WordMatches {
  const found: number[] = [];
  const fields = new Uint8Array(index.size);
  const weights = new Uint8Array(index.size);
  const needle = where === "beginning" ? `\n${letters}` : letters;
  const { words, starts, notes } = withAddedWords(index);
  let word = 0;
  let at = words.indexOf(needle);
  while (at >= 0) {
    while ((starts[word + 1] ?? Number.POSITIVE_INFINITY) <= at + needle.length - 1) word++;
    const end = starts[word + 1] ?? words.length + 1;
    const isWhole = end - 1 - (starts[word] ?? 0) === letters.length;
    for (const entry of notes[word] ?? []) {
      const note = entry >>> 8;
      const weight = weightOf(isWhole, (entry >>> 4) & 15);
      if (fields[note] === 0) found.push(note);
      fields[note] = (fields[note] ?? 0) | (entry & 15);
      if (weight > (weights[note] ?? 0)) weights[note] = weight;
    }
    at = words.indexOf(needle, end - 1);
  }
  return { notes: found, fields, weights };
}

function entriesOf(index: WordIndex, word: string): number[] {
  const known = index.notes[index.numbers.get(word) ?? -1];
  if (known) return known;
  const entries: number[] = [];
  index.numbers.set(word, index.notes.length);
  index.notes.push(entries);
  index.added.push(word);
  return entries;
}

function withAddedWords(index: WordIndex): WordIndex {
  if (index.added.length === 0) return index;
  let end = index.words.length;
  for (const word of index.added) {
    index.starts.push(end + 1);
    end += word.length + 1;
  }
  index.words += `\n${index.added.join("\n")}`;
  index.added = [];
  return index;
}
