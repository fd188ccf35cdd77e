// Shows the matches of the editor's search in the preview too.
import type { EditorSearchSpec } from "./component/search-panel";

/** Each mark is an element of its own; a preview full of them would no longer scroll. */
const MAX_PREVIEW_SEARCH_MARKS = 2000;
const MARK_CLASS = "preview-search-match";
/**
 * In capitals, as `tagName` gives the names of HTML elements.
 */
const UNMARKED_PARENTS = new Set([
  "SCRIPT",
  "STYLE",
  "TEXTAREA",
  "INPUT",
  "SELECT",
  "OPTION",
  "BUTTON",
]);

/**
 * Old marks go first, since text inside a mark isn't searched. The limit is checked between text
 * nodes, so the last one marked may exceed it.
 */
export function markMatches(pane: HTMLElement, spec: EditorSearchSpec): void {
  removeMarks(pane);
  const pattern = searchPattern(spec);
  if (!pattern) return;
  let count = 0;
  for (const node of searchableTexts(pane)) {
    if (count >= MAX_PREVIEW_SEARCH_MARKS) return;
    count += markNode(node, pattern);
  }
}

export function removeMarks(pane: HTMLElement): void {
  const marks = pane.querySelectorAll(`mark.${MARK_CLASS}`);
  for (const mark of marks) mark.replaceWith(mark.textContent ?? "");
  // Joins the split texts again: with "no" and "te" apart, a search for "note" would find nothing.
  if (marks.length > 0) pane.normalize();
}

/** Nothing for an empty search and for a regular expression that is still being typed. */
export function searchPattern(spec: EditorSearchSpec): RegExp | undefined {
  if (!spec.search) return undefined;
  const text = spec.regexp ? spec.search : spec.search.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  const letter = "[\\p{L}\\p{N}_]";
  // A plain `\b` knows only ASCII letters and would find "der" in "Räder". The group makes both
  // bounds hold for each half of `a|b`.
  const pattern = spec.wholeWord ? `(?<!${letter})(?:${text})(?!${letter})` : text;
  try {
    // `matchAll` throws without `g`, and `\p{L}` needs `u`.
    return new RegExp(pattern, spec.caseSensitive ? "gu" : "giu");
  } catch {
    return undefined;
  }
}

/**
 * Collects all texts before any is replaced, as a walker can't go on from a node that has left the
 * tree.
 */
function searchableTexts(pane: HTMLElement): Text[] {
  const walker = document.createTreeWalker(pane, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const parent = node.parentElement;
    if (!node.nodeValue || !parent || UNMARKED_PARENTS.has(parent.tagName)) continue;
    if (parent.closest("script, style, mark, .katex")) continue;
    texts.push(node as Text);
  }
  return texts;
}

function markNode(node: Text, pattern: RegExp): number {
  const text = node.data;
  const parts: (string | HTMLElement)[] = [];
  let done = 0;
  let count = 0;
  for (const match of text.matchAll(pattern)) {
    // An expression such as `x*` also matches the empty string, which would give empty marks.
    if (!match[0]) continue;
    const mark = document.createElement("mark");
    mark.className = MARK_CLASS;
    mark.textContent = match[0];
    parts.push(text.slice(done, match.index), mark);
    done = match.index + match[0].length;
    count += 1;
  }
  // For "b" in "abcb" this puts in "a", a mark, "c", a mark and an empty rest.
  if (count > 0) node.replaceWith(...parts, text.slice(done));
  return count;
}
