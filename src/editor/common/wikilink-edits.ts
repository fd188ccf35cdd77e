// What a change of titles means for the wiki links in texts: which ones to write anew, which ones no
// longer lead anywhere, and which notes may have been meant.
import { canBeLinked, foldTitle, wikiLinksOutsideCode } from "./wikilink-refs";

export interface WikiLinkMatch {
  target: string;
  label: string | undefined;
  /** The whole link as written. */
  raw: string;
  /** Counted from 1. */
  line: number;
  snippet: string;
}

const SNIPPET_MAX = 160;
const MAX_MISSING_TARGETS = 10;

export function extractWikiLinks(markdown: string): WikiLinkMatch[] {
  let line = 0;
  let lineEnd = -1;
  let snippet = "";
  return wikiLinksOutsideCode(markdown).map(({ target, display, start, end }) => {
    // A line can hold thousands of links: each is looked at once.
    while (lineEnd < start) {
      const lineStart = lineEnd + 1;
      const next = markdown.indexOf("\n", lineStart);
      lineEnd = next === -1 ? markdown.length : next;
      line += 1;
      if (lineEnd > start) {
        snippet = shorten(markdown.slice(lineStart, lineEnd).replace(/\s+/g, " ").trim());
      }
    }
    return {
      target: target.trim(),
      label: display?.trim(),
      raw: markdown.slice(start, end),
      line,
      snippet,
    };
  });
}

/** A link that was written anew: its new text stands from `at` on, `length` signs long. */
export interface RewrittenLink {
  at: number;
  length: number;
  /** The link as it stood there. */
  before: string;
  /** The fold of the title that it named. */
  oldTitle: string;
}

/**
 * `newTitles` go by the folds of the old ones and are taken literally; links to one that no link can
 * name stay as they are. Links with a text of their own keep showing it.
 */
export function rewriteWikiLinksOutsideCode(
  markdown: string,
  newTitles: ReadonlyMap<string, string>,
): { text: string; rewritten: RewrittenLink[] } {
  const rewritten: RewrittenLink[] = [];
  let text = "";
  let position = 0;
  for (const { target, start, end } of wikiLinksOutsideCode(markdown)) {
    const oldTitle = foldTitle(target);
    const newTitle = newTitles.get(oldTitle);
    if (!oldTitle || newTitle === undefined || !canBeLinked(newTitle)) continue;
    const before = markdown.slice(start, end);
    const bar = before.indexOf("|");
    const link = `[[${newTitle}${bar === -1 ? "]]" : before.slice(bar)}`;
    text += markdown.slice(position, start);
    rewritten.push({ at: text.length, length: link.length, before, oldTitle });
    text += link;
    position = end;
  }
  return { text: text + markdown.slice(position), rewritten };
}

/** What the new text links to in vain and the old one did not; `knownTitles` are folded. */
export function findNewBrokenTargets(
  before: string,
  after: string,
  knownTitles: ReadonlySet<string>,
): string[] {
  const seen = new Set(wikiLinksOutsideCode(before).map(({ target }) => foldTitle(target)));
  const missing: string[] = [];
  for (const { target } of wikiLinksOutsideCode(after)) {
    const folded = foldTitle(target);
    if (!folded || seen.has(folded) || knownTitles.has(folded)) continue;
    seen.add(folded);
    missing.push(target.trim());
    if (missing.length === MAX_MISSING_TARGETS) break;
  }
  return missing;
}

interface Titled {
  title: string;
}

/** The most similar titles first; the same title is none of them. */
export function findSimilarTitles<Candidate extends Titled>(
  target: string,
  candidates: readonly Candidate[],
  limit = 3,
): Candidate[] {
  const wanted = foldTitle(target);
  if (!wanted || limit <= 0) return [];
  const words = longWords(wanted);
  const scored: { candidate: Candidate; title: string; score: number }[] = [];
  for (const candidate of candidates) {
    const title = foldTitle(candidate.title);
    const score = title && title !== wanted ? distanceScore(wanted, title, words) : undefined;
    if (score !== undefined) scored.push({ candidate, title, score });
  }
  const { compare } = new Intl.Collator("de");
  return scored
    .sort((left, right) => left.score - right.score || compare(left.title, right.title))
    .slice(0, limit)
    .map(({ candidate }) => candidate);
}

/** 1 to 3 for typing errors, 4 for a part of the title, 6 for its beginning, 8 for a common word. */
function distanceScore(wanted: string, title: string, words: string[]): number | undefined {
  const longest = Math.max(wanted.length, title.length);
  const difference = Math.abs(wanted.length - title.length);
  const mostEdits = Math.min(3, Math.max(1, Math.floor(longest / 3)));
  if (difference <= mostEdits) {
    const distance = editDistance(wanted, title, mostEdits);
    if (distance <= mostEdits) return distance;
  }
  const isLongEnough = Math.min(wanted.length, title.length) >= 3;
  if (isLongEnough && (wanted.includes(title) || title.includes(wanted))) {
    return 4 + difference / longest;
  }
  let prefix = 0;
  while (prefix < longest && wanted[prefix] === title[prefix]) prefix += 1;
  if (prefix >= 4 && prefix >= Math.ceil(wanted.length / 2)) {
    return 6 + (longest - prefix) / longest;
  }
  // A look for the word costs far less than taking every title apart.
  if (!words.some((word) => title.includes(word))) return undefined;
  return longWords(title).some((word) => words.includes(word)) ? 8 : undefined;
}

function longWords(text: string): string[] {
  return text.split(/[^\p{L}\p{N}]+/u).filter((word) => word.length >= 4);
}

/** Counts insertions, deletions and substitutions, and gives up beyond `most`. */
function editDistance(first: string, second: string, most: number): number {
  const beyond = most + 1;
  let row = Array.from({ length: second.length + 1 }, (_, index) => index);
  for (let i = 1; i <= first.length; i += 1) {
    const next = new Array<number>(second.length + 1).fill(beyond);
    next[0] = i;
    let best = i;
    // Cells further from the diagonal are beyond the limit in any case.
    for (let j = Math.max(1, i - most); j <= Math.min(second.length, i + most); j += 1) {
      const change = first[i - 1] === second[j - 1] ? 0 : 1;
      const cell = Math.min(
        (row[j - 1] ?? beyond) + change,
        (row[j] ?? beyond) + 1,
        (next[j - 1] ?? beyond) + 1,
      );
      next[j] = cell;
      best = Math.min(best, cell);
    }
    if (best > most) return beyond;
    row = next;
  }
  return row[second.length] ?? beyond;
}

function shorten(text: string): string {
  return text.length > SNIPPET_MAX ? `${text.slice(0, SNIPPET_MAX - 1)}…` : text;
}
