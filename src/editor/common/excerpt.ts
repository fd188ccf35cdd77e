// Short readable pieces of notes: their text as the preview shows it, without signs of Markdown.

import { Lexer, type Token, type Tokens } from "marked";
import { beginAtWord, endAtWord } from "../../basics/common/shortening";
import { MARKDOWN_OPTIONS } from "./preview/markdown-options";
import type { PlaceholderKind } from "./preview/placeholders";
import { type PreparedMarkdown, prepareMarkdown } from "./preview/source-passes";
import { firstLinkTo } from "./wikilink-refs";

/** Of a long text only the beginning is worth the work, unless that is all code. */
const [FIRST_LENGTH, LONGEST_START] = [2000, 50_000];
/** So far around a place its paragraph is looked at. */
const WIDEST_PARAGRAPH = 2000;
/** Of the area that nobody writes in. */
const [START, END] = ["\ue000", "\ue001"];
const UNREAD_HTML = /<!--[\s\S]*?(?:-->|$)|<(style|script)\b[\s\S]*?(?:<\/\1>|$)|<\/?[a-z][^>]*>/gi;
/** Those that people write; any other stays as it is. */
const ENTITIES: Record<string, string> = {
  ...{ amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " ", shy: "", euro: "€", copy: "©" },
  ...{ auml: "ä", ouml: "ö", uuml: "ü", Auml: "Ä", Ouml: "Ö", Uuml: "Ü", szlig: "ß" },
  ...{ ndash: "–", mdash: "—", hellip: "…", times: "×" },
};

/** From the first text on. A title that stands beside it already is left out. */
export function excerptOf(markdown: string, length: number, title = ""): string {
  const written = markdown.trimStart();
  const beginning = readableText(written.slice(0, FIRST_LENGTH), title);
  const isEnough = beginning.length > length || written.length <= FIRST_LENGTH;
  const text = isEnough ? beginning : readableText(written.slice(0, LONGEST_START), title);
  return endAtWord(text, length);
}

/** The surroundings of a place in a note. */
export function excerptAround(
  markdown: string,
  start: number,
  end: number,
  radius: number,
): string {
  const from = Math.max(0, start - WIDEST_PARAGRAPH, markdown.lastIndexOf("\n\n", start));
  const next = markdown.indexOf("\n\n", end);
  const to = Math.min(end + WIDEST_PARAGRAPH, next < 0 ? markdown.length : next);
  const found = `${START}${markdown.slice(start, end)}${END}`;
  const paragraph = markdown.slice(from, start) + found + markdown.slice(end, to);
  // What was sought may stand in code or on a board.
  const text = readableText(paragraph.replace(/^[ \t>]*(?:`{3,}|~{3,}).*$/gm, ""));
  const place = Math.max(0, text.indexOf(START));
  const placeEnd = Math.max(place, text.indexOf(END));
  const first = beginAtWord(text.slice(0, place), radius);
  const last = endAtWord(text.slice(placeEnd), radius);
  const piece = `${first}${text.slice(place, placeEnd)}${last}`.replace(/[\ue000\ue001]/g, "");
  const isCutBefore = !piece.startsWith("…") && markdown.slice(0, from).trim();
  const isCutAfter = !piece.endsWith("…") && markdown.slice(to).trim();
  return `${isCutBefore ? "…" : ""}${piece}${isCutAfter ? "…" : ""}`;
}

/** Around the first link to the title; empty without such a link. */
export function backlinkSnippet(body: string, title: string, radius = 50): string {
  const link = firstLinkTo(body, title);
  return link ? excerptAround(body, link.start, link.end, radius) : "";
}

function readableText(markdown: string, title = ""): string {
  const prepared = prepareMarkdown(markdown);
  const tokens = new Lexer(MARKDOWN_OPTIONS).lex(prepared.text);
  const first = tokens.findIndex(({ type }) => type !== "space");
  const heading = tokens[first];
  const isTitle =
    heading?.type === "heading" && title !== "" && heading.text.trim() === title.trim();
  return withoutPlaceholders(textOf(isTitle ? tokens.slice(first + 1) : tokens), prepared)
    .replace(/==([^=\n]+)==/g, "$1")
    .replace(/\[\^[^\]\s]+\]:?/g, "")
    .replace(/&([a-z]+);/gi, (entity, name: string) =>
      Object.hasOwn(ENTITIES, name) ? (ENTITIES[name] ?? "") : entity,
    )
    .replace(/\s+/g, " ")
    .replace(/…(?: ?…)+/g, "…")
    .trim();
}

/** Blocks are parted by blanks, what stands in a line by nothing. */
function textOf(tokens: readonly Token[]): string {
  return (tokens as Tokens.Generic[]).map(textOfToken).join("");
}

function textOfToken(token: Tokens.Generic): string {
  switch (token.type) {
    case "code":
    case "image":
    case "checkbox":
      return "";
    case "space":
    case "hr":
    case "br":
      return " ";
    case "html":
      return token.text.replace(UNREAD_HTML, token.block ? " " : "");
    case "list":
      return (token as Tokens.List).items.map((item) => `${textOf(item.tokens)} `).join("");
    case "table": {
      const { header, rows } = token as Tokens.Table;
      return [header, ...rows]
        .flat()
        .map((cell) => `${textOf(cell.tokens)} `)
        .join("");
    }
    case "text":
      // Only what begins an item of a list holds others.
      return token.tokens ? `${textOf(token.tokens)} ` : token.text;
    case "paragraph":
    case "heading":
    case "blockquote":
    case "def":
      return `${textOf(token.tokens ?? [])} `;
    default:
      return token.tokens ? textOf(token.tokens) : (token.text ?? "");
  }
}

function withoutPlaceholders(text: string, prepared: PreparedMarkdown): string {
  const { placeholders, wikiLinks, formulas, callouts } = prepared;
  const tokens = new RegExp(`${placeholders.prefix}([A-Z]+)(\\d+)@@`, "g");
  return text.replace(tokens, (token, kind: PlaceholderKind, number: string) => {
    const index = Number(number);
    if (kind === "WIKILINK") return wikiLinks[index]?.display ?? "";
    if (kind === "MATH") return formulaText(formulas[index]?.source ?? "");
    if (kind === "STRETCH") return placeholders.sources.get(token) ?? "";
    const callout = kind === "CALLOUT" ? callouts[index] : undefined;
    if (!callout) return "";
    const title = callout.title.toLowerCase() === callout.kind ? "" : callout.title;
    const body = textOf(new Lexer(MARKDOWN_OPTIONS).lex(callout.body));
    return ` ${title} ${withoutPlaceholders(body, prepared)} `;
  });
}

/** Commands are nothing to read. */
const formulaText = (source: string): string => (/[\\{}]/.test(source) ? "…" : source);
