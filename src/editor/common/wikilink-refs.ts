// Finds wiki links in note texts and tells which notes link to a title. Reads only.

import type { Steps } from "../../basics/common/steps";
import { withoutEnding } from "../../wiki/common/notes";
import { replaceCode } from "./source-blocks";

export interface LinkingDocument {
  relPath: string;
  title: string;
  body: string;
}

export interface WikiLink {
  target: string;
  display: string | undefined;
  start: number;
  end: number;
}

/** A bar or a bracket in the target would end it: no link can lead to such a title. */
export const canBeLinked = (title: string): boolean => !/[[\]|\n]/.test(title);

/** Documents are the same objects as before while their notes are unchanged. */
const linkedTitles = new WeakMap<LinkingDocument, readonly string[]>();

/** Two titles link to each other exactly when their folds are equal. */
export function foldTitle(value: unknown): string {
  const text = String(value || "");
  // Asking for the normal form is slow, and below U+0300 every text has it.
  const normal = /[\u0300-\uffff]/.test(text) ? text.normalize("NFC") : text;
  return normal.trim().toLowerCase();
}

/** Replaces code by spaces of the same length, so that every position stays valid. */
export function maskCodeRegions(markdown: string): string {
  return replaceCode(markdown, (code) => " ".repeat(code.length));
}

/**
 * The wiki links of a text, code or not: a target and, after a vertical bar, the text to show. A
 * pattern would look for the end of each bracket anew.
 */
export function wikiLinksIn(text: string): WikiLink[] {
  const links: WikiLink[] = [];
  let start = text.indexOf("[[");
  let [bracket, lineEnd, bar] = [-1, -1, -1];
  const next = (sign: string, known: number) => {
    if (known >= start + 2) return known;
    const found = text.indexOf(sign, start + 2);
    return found < 0 ? text.length : found;
  };
  while (start >= 0) {
    bracket = next("]", bracket);
    lineEnd = next("\n", lineEnd);
    bar = next("|", bar);
    const isLink = bracket < lineEnd && text[bracket + 1] === "]" && bracket > start + 2;
    const hasBar = bar < bracket;
    if (isLink && (!hasBar || (bar > start + 2 && bar < bracket - 1))) {
      const target = text.slice(start + 2, hasBar ? bar : bracket);
      const display = hasBar ? text.slice(bar + 1, bracket) : undefined;
      links.push({ target, display, start, end: bracket + 2 });
      start = text.indexOf("[[", bracket + 2);
    } else {
      start = text.indexOf("[[", start + 1);
    }
  }
  return links;
}

export function replaceWikiLinks(text: string, replace: (link: WikiLink) => string): string {
  let result = "";
  let position = 0;
  for (const link of wikiLinksIn(text)) {
    result += text.slice(position, link.start) + replace(link);
    position = link.end;
  }
  return result + text.slice(position);
}

export function countWikiLinks(markdown: string): number {
  return wikiLinksOutsideCode(markdown).length;
}

export function wikiLinksOutsideCode(markdown: string): WikiLink[] {
  if (!markdown.includes("[[")) return [];
  return wikiLinksIn(replaceCode(markdown, (code) => " ".repeat(code.length), /\[\[/));
}

export function bodyLinksToTitle(body: string, title: string): boolean {
  return firstLinkTo(body, title) !== undefined;
}

/** Reads every text that is new. After that, `findNotesLinkingToTitle` answers at once. */
export function* readLinksInSteps(documents: readonly LinkingDocument[]): Steps<void> {
  for (const document of documents) {
    if (linkedTitles.has(document)) continue;
    titlesLinkedFrom(document);
    yield;
  }
}

/** The notes that link to the title, without the note itself; titles lose a final ".md". */
export function findNotesLinkingToTitle<Document extends LinkingDocument>(
  documents: readonly (Document | null | undefined)[] | null | undefined,
  relPath: string,
  title: string,
): Document[] {
  const folded = foldTitle(title);
  if (!Array.isArray(documents) || !folded) return [];
  return documents
    .filter(
      (document): document is Document =>
        !!document && document.relPath !== relPath && titlesLinkedFrom(document).includes(folded),
    )
    .map((document) => ({ ...document, title: withoutEnding(String(document.title)) }));
}

export function renameBreaksTitleLinks(oldTitle: string, newTitle: string): boolean {
  return foldTitle(oldTitle) !== foldTitle(newTitle);
}

/** The folded titles that a note links to, read once for each state of its text. */
export function titlesLinkedFrom(document: LinkingDocument): readonly string[] {
  const known = linkedTitles.get(document);
  if (known) return known;
  const links = wikiLinksOutsideCode(document.body);
  const titles = [...new Set(links.map(({ target }) => foldTitle(target)))];
  linkedTitles.set(document, titles);
  return titles;
}

export function firstLinkTo(body: string, title: string): WikiLink | undefined {
  const folded = foldTitle(title);
  if (!folded || !body) return undefined;
  return wikiLinksOutsideCode(body).find((link) => foldTitle(link.target) === folded);
}
