// A short readable piece of a note around the place that a search found.
import { excerptAround, excerptOf } from "../../editor/common/excerpt";
import { normalizeForDisplay, sourceRange } from "../common/fold";
import { wordsOf } from "./word-index";

const RADIUS = 60;

/** `foldedBody` is the body as the index holds it. */
export function excerpt(body: string, foldedBody: string, query: string): string {
  const match = findDisplayMatch(body, foldedBody, query);
  if (!match) return excerptOf(body, 2 * RADIUS);
  return excerptAround(body, match.start, match.end, RADIUS);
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
