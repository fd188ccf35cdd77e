// Takes code, wiki links, formulas and callouts out of the text before its conversion.
import { type NoteIndexEntry, pathsByTitle } from "../note-index";
import { replaceCode } from "../source-blocks";
import { foldTitle, replaceWikiLinks } from "../wikilink-refs";
import { hide, type PassResult, type Placeholders, restoreSource } from "./placeholders";

export interface ResolvedWikiLink {
  target: string;
  display: string;
  relPath: string | null;
}

export interface Formula {
  source: string;
  displayMode: boolean;
}

export interface Callout {
  kind: string;
  title: string;
  body: string;
}

const CALLOUT_KINDS = ["note", "tip", "warning", "danger", "abstract", "example", "info"];
const CALLOUT_LINE = /^>\s*\[!(\w+)\]\s*(.*)$/;
const DISPLAY_FORMULA = /\$\$([\s\S]+?)\$\$/g;
const INLINE_FORMULA = /(?<![\\$])\$(?!\s)((?:\\.|[^$\\\n])+)(?<!\s)\$(?!\d)/g;
/**
 * What is longer is text, which can stand between two prices, and would stop the window as a formula. Its
 * second sign begins no other one, so the expressions find it all the same.
 */
const LONGEST_FORMULA = 5000;

/** Keeps every line and its quote markers, so that quotes and callouts are still found. */
export function protectCodeToPlaceholders(text: string, placeholders: Placeholders): string {
  const protectLines = (code: string) =>
    code.replace(
      /(\n[ \t]*(?:>[ \t]?)*)?([^\n]+)/g,
      (_line, quotes = "", rest) => quotes + hide(placeholders, "CODE", rest),
    );
  return replaceCode(text, protectLines, /\[\[|\$/);
}

export function restoreCodePlaceholders(text: string, placeholders: Placeholders): string {
  const { prefix, sources } = placeholders;
  return text.replace(
    new RegExp(`${prefix}CODE\\d+@@`, "g"),
    (token) => sources.get(token) ?? token,
  );
}

export function renderWikiLinksToPlaceholders(
  text: string,
  noteIndex: readonly NoteIndexEntry[],
  placeholders: Placeholders,
): PassResult<ResolvedWikiLink> {
  const store: ResolvedWikiLink[] = [];
  const result = replaceWikiLinks(text, (link) => {
    const target = restoreSource(link.target, placeholders).trim();
    const display = link.display ? restoreSource(link.display, placeholders).trim() : target;
    const relPath = pathsByTitle(noteIndex).get(foldTitle(target)) ?? null;
    store.push({ target, display, relPath });
    return hide(placeholders, "WIKILINK", text.slice(link.start, link.end));
  });
  return { text: result, store };
}

export function renderMathToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<Formula> & { blocks: string[] } {
  const store: Formula[] = [];
  const blocks: string[] = [];
  const take = (source: string, formula: string, displayMode: boolean, isRow = false) => {
    const written = restoreSource(formula, placeholders);
    if (written.length > LONGEST_FORMULA || endsLink(formula)) return source;
    store.push({ source: written.trim(), displayMode });
    const token = hide(placeholders, "MATH", source);
    if (!isRow) return token;
    blocks.push(`<p>${token}</p>`);
    return hide(placeholders, "FORMULA", source);
  };
  let lineStart = 0;
  let lineEnd = text.indexOf("\n");
  const result = text
    .replace(DISPLAY_FORMULA, (match, formula: string, offset: number) => {
      // One long line can hold thousands of them.
      for (; lineEnd !== -1 && lineEnd < offset; lineEnd = text.indexOf("\n", lineStart)) {
        lineStart = lineEnd + 1;
      }
      const before = text.slice(lineStart, offset);
      // In a quote, the markers of the following lines are not part of the formula.
      const inQuote = /^\s*>/.test(before);
      const source = inQuote ? formula.replace(/\n[ \t]*(?:>[ \t]?)+/g, "\n") : formula;
      // Right below a table, the converter would take it for a row.
      const lineAbove = text.slice(text.lastIndexOf("\n", lineStart - 2) + 1, lineStart);
      const isAlone =
        /^[\s>]*$/.test(before) &&
        /^[ \t]*(?:\n|$)/.test(text.slice(offset + match.length, offset + match.length + 80));
      return take(match, source, true, isAlone && lineAbove.includes("|"));
    })
    .replace(INLINE_FORMULA, (match, formula: string) => take(match, formula, false));
  return { text: result, store, blocks };
}

/** A dollar sign in a link's text and one in its address make no formula. */
function endsLink(formula: string): boolean {
  const end = formula.indexOf("](");
  if (end < 0) return false;
  const text = formula.slice(0, end);
  return text.split("[").length <= text.split("]").length;
}

/** The text in the same length, with filler in place of links and formulas. */
export function coverLinksAndFormulas(text: string): string {
  const fill = (length: number) => "x".repeat(length);
  return [DISPLAY_FORMULA, INLINE_FORMULA].reduce(
    (covered, pattern) =>
      covered.replace(pattern, (match, formula: string) =>
        formula.length > LONGEST_FORMULA ? match : fill(match.length),
      ),
    replaceWikiLinks(text, ({ start, end }) => fill(end - start)),
  );
}

export function renderCalloutsToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<Callout> {
  const store: Callout[] = [];
  const result: string[] = [];
  const lines = text.split("\n");
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index] ?? "";
    const [, word = "", title = ""] = CALLOUT_LINE.exec(line) ?? [];
    const kind = word.toLowerCase();
    if (!CALLOUT_KINDS.includes(kind)) {
      result.push(line);
      continue;
    }
    const source = [line];
    while (lines[index + 1]?.startsWith(">")) source.push(lines[++index] ?? "");
    const body = source.slice(1).map((line) => line.replace(/^>\s?/, ""));
    store.push({
      kind,
      title: title.trim() || kind.charAt(0).toUpperCase() + kind.slice(1),
      body: restoreCodePlaceholders(body.join("\n"), placeholders),
    });
    result.push(hide(placeholders, "CALLOUT", source.join("\n")));
  }
  return { text: result.join("\n"), store };
}
