// Texts without accents and letter case, and the way back from them to the text that is shown.

export type Fold = (text: string) => string;

const ASCII = /^\p{ASCII}*$/u;
const MARKS = /[\u0300-\u036f]/g;

/** For comparing: "STRASSE" finds "Straße". */
export function normalizeForDisplay(value: unknown): string {
  return normalizeHighlightText(String(value ?? "").replace(/[ßẞ]/g, "ss"));
}

/** For marking matches; "ß" stays one letter. */
export function normalizeHighlightText(value: unknown): string {
  const text = String(value ?? "");
  if (ASCII.test(text)) return text.toLowerCase();
  return text.normalize("NFD").replace(MARKS, "").toLowerCase();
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
