// Texts without accents and letter case, and the way back from them to the text that is shown.

export type Fold = (text: string) => string;

const MARKS = /[\u0300-\u036f]/g;
const BEYOND_ASCII = /[\u0080-\uffff]+/g;
const MOST_KNOWN = 10_000;

/** For comparing: "STRASSE" finds "Straße". */
export const normalizeForDisplay = folding((letters) => plainLetters(letters).replace(/ß/g, "ss"));

/** For marking matches; "ß" stays one letter. */
export const normalizeHighlightText = folding(plainLetters);

function plainLetters(letters: string): string {
  return letters.normalize("NFD").replace(MARKS, "");
}

/** Few different letters come up again and again: looking them up is faster than taking them apart. */
function folding(foldLetters: (letters: string) => string): (value: unknown) => string {
  const known = new Map<string, string>();
  const foldAgain = (letters: string) => {
    const before = known.get(letters);
    if (before !== undefined) return before;
    const folded = foldLetters(letters);
    if (known.size < MOST_KNOWN) known.set(letters, folded);
    return folded;
  };
  return (value) =>
    String(value ?? "")
      .toLowerCase()
      .replace(BEYOND_ASCII, foldAgain);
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
