// Finds words straight in the texts. It answers the same as the word index, which takes seconds to
// build in a large wiki, and is slower.

import { takeTurns } from "../../basics/main/turns";
import type { SearchDocument } from "../../wiki/common/records";
import { SEARCH_FIELDS } from "../common/search-scopes";
import { type FieldTexts, foldedTexts } from "./folded-texts";
import { MOST_COUNTED, type Where, type WordMatches, weightOf } from "./word-index";

const LETTER = /[\p{L}\p{N}]/u;

/** For each word the notes that hold all of them; they go by their place in `documents`. */
export async function findInTexts(
  documents: readonly SearchDocument[],
  words: readonly string[],
  where: Where,
  isWanted: () => boolean,
): Promise<WordMatches[]> {
  const matches = words.map(
    (): WordMatches => ({
      notes: [],
      fields: new Uint8Array(documents.length),
      weights: new Uint8Array(documents.length),
    }),
  );
  const rarestFirst = [...words].sort((a, b) => b.length - a.length);
  const nextTurn = takeTurns();
  for (const [place, document] of documents.entries()) {
    const texts = foldedTexts(document);
    if (rarestFirst.every((word) => SEARCH_FIELDS.some((field) => texts[field].includes(word)))) {
      for (const [index, { notes, fields, weights }] of matches.entries()) {
        const match = matchIn(texts, words[index] ?? "", where);
        notes.push(place);
        fields[place] = match.fields;
        weights[place] = match.weight;
      }
    }
    await nextTurn();
    if (!isWanted()) break;
  }
  return matches;
}

function matchIn(texts: FieldTexts, letters: string, where: Where) {
  let fields = 0;
  let wholeWords = 0;
  const longerWords = new Map<string, number>();
  for (const [bit, field] of SEARCH_FIELDS.entries()) {
    const text = texts[field];
    let end = 0;
    for (let at = text.indexOf(letters); at >= 0; at = text.indexOf(letters, end)) {
      end = at + letters.length;
      if (where === "beginning" && isLetter(text, at - 1)) continue;
      fields |= 1 << bit;
      if (where === "anywhere" || wholeWords === MOST_COUNTED) break;
      while (isLetter(text, end)) end += 1;
      const word = text.slice(at, end);
      if (word.length === letters.length) wholeWords += 1;
      else longerWords.set(word, (longerWords.get(word) ?? 0) + 1);
    }
  }
  // The whole word weighs more than any longer one.
  const count = wholeWords || Math.min(MOST_COUNTED, Math.max(0, ...longerWords.values()));
  return { fields, weight: count > 0 ? weightOf(wholeWords > 0, count) : 0 };
}

function isLetter(text: string, position: number): boolean {
  const unit = text.charCodeAt(position);
  if (unit < 128) return (unit > 96 && unit < 123) || (unit > 47 && unit < 58);
  return unit >= 128 && LETTER.test(text.charAt(position));
}
