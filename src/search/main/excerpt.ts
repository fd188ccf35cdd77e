// A short readable piece of a note around the place that a search found.
import { normalizeForDisplay, sourceRange } from "../common/fold";
import { wordsOf } from "./word-index";

const RADIUS = 60;

/** `foldedBody` is the body as the index holds it. */
export function excerpt(body: string, foldedBody: string, query: string): string {
  const match = findDisplayMatch(body, foldedBody, query);
  if (!match) {
    const start = stripMarkdown(body.slice(0, 2 * RADIUS)).trim();
    return body.length > 2 * RADIUS ? `${start}…` : start;
  }
  const start = Math.max(0, match.start - RADIUS);
  const end = Math.min(body.length, match.end + RADIUS);
  const text = stripMarkdown(wholeCharacters(body, start, end)).trim();
  return `${start > 0 ? "…" : ""}${text}${end < body.length ? "…" : ""}`;
}

/** The whole query, else the first of its words that occurs. */
export function findDisplayMatch(
  body: string,
  foldedBody: string,
  query: string,
): { start: number; end: number } | undefined {
  const phrase = normalizeForDisplay(query).trim();
  const found = [phrase, ...phrase.split(/\s+/), ...wordsOf(phrase)].find(
    (needle) => needle && foldedBody.includes(needle),
  );
  if (!found) return undefined;
  const at = foldedBody.indexOf(found);
  return sourceRange(body, normalizeForDisplay, at, at + found.length);
}

function stripMarkdown(text: string): string {
  return text
    .replace(/\[\[[^\]|]+\|([^\]]+)\]\]/g, "$1")
    .replace(/\[\[([^\]]+)\]\]/g, "$1")
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/[#*_`>~]/g, "")
    .replace(/\s+/g, " ");
}

/** Leaves out halves of emoji at the edges. */
function wholeCharacters(text: string, start: number, end: number): string {
  return text.slice(start, end).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, "");
}
