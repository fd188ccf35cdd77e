// Texts without accents and letter case, and the way back from them to the text that is shown.

export type Fold = (text: string) => string;

const SHARP_S = /ß/g;
const MARKS = /[\u0300-\u036f]/g;
const BEYOND_ASCII = /[\u0080-\uffff]+/g;
const MOST_KNOWN = 10_000;

/** Few different ones come up again and again, and looking them up is faster than taking them apart. */
const plainLetters = new Map<string, string>();

/** For comparing: "STRASSE" finds "Straße". */
export function normalizeForDisplay(value: unknown): string {
  return normalizeHighlightText(value).replace(SHARP_S, "ss");
}

/** For marking matches; "ß" stays one letter. */
export function normalizeHighlightText(value: unknown): string {
  return String(value ?? "")
    .toLowerCase()
    .replace(BEYOND_ASCII, withoutMarks);
}

function withoutMarks(letters: string): string {
  const known = plainLetters.get(letters);
  if (known !== undefined) return known;
  const plain = letters.normalize("NFD").replace(MARKS, "");
  if (plainLetters.size < MOST_KNOWN) plainLetters.set(letters, plain);
  return plain;
}

/** Where a stretch of the folded text stands in its source, as whole characters with their marks. */
export function sourceRange(
  source: string,
  fold: Fold,
  foldedStart: number,
  foldedEnd: number,
): { start: number; end: number } {
  let start = 0;
  let end = 0;
  let folded = 0;
  for (let position = 0; position < source.length; ) {
    const code = source.charCodeAt(position);
    const character = code < 0x80 ? "" : String.fromCodePoint(source.codePointAt(position) ?? code);
    const width = character ? fold(character).length : 1;
    if (folded >= foldedEnd && width > 0) break;
    if (folded <= foldedStart && width > 0) start = position;
    position += character.length || 1;
    folded += width;
    end = position;
  }
  return { start, end };
}
