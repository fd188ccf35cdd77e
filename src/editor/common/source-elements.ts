// Finds in a Markdown source the elements that the preview numbers: tasks, tables and images.
import { Lexer, type Token, type Tokens } from "marked";
import { BLOCK_TASK_LINE } from "./preview/fenced-blocks";
import { MARKDOWN_OPTIONS } from "./preview/markdown-options";
import { showOpenHtml } from "./preview/open-html";
import { restoreSource } from "./preview/placeholders";
import { type PreparedMarkdown, prepareMarkdown } from "./preview/source-passes";
import { blocksWithLines, lineBreaks } from "./source-blocks";

/** In the order of the preview, read by the same passes and the same converter. */
export interface SourceElements {
  /** The line of each task checkbox. */
  tasks: number[];
  tables: SourceTable[];
  /** Images and what may hold text that only looks like one: code, comments and the like. */
  inline: SourceInline[];
}

export interface SourceTable {
  startLine: number;
  endLine: number;
  html: boolean;
}

export interface SourceInline {
  /** The line on which the paragraph, cell or element around it begins. */
  line: number;
  raw: string;
  image?: SourceImage;
}

export interface SourceImage {
  address: string;
  /** It stands amid other HTML, where no Markdown is read. */
  amidHtml: boolean;
}

const HIDDEN =
  "<!--[\\s\\S]*?(?:-->|$)|<(script|style|template|textarea|title|noscript|svg|iframe|audio|video)\\b[\\s\\S]*?(?:</\\1>|$)";

export function findSourceElements(markdown: string): SourceElements {
  return findElements(markdown, readTokens);
}

/** In a third of the time: tasks are blocks, and nobody looks into the lines. */
export function findSourceTasks(markdown: string): SourceElements["tasks"] {
  return findElements(markdown, (text) => new Lexer(MARKDOWN_OPTIONS).blockTokens(text)).tasks;
}

const readTokens = (text: string): Token[] => new Lexer(MARKDOWN_OPTIONS).lex(text);

function findElements(markdown: string, read: (text: string) => Token[]): SourceElements {
  const prepared = prepareMarkdown(markdown);
  const elements: SourceElements = { tasks: [], tables: [], inline: [] };
  visitBlocks(read(prepared.text), 0, prepared, elements);
  return elements;
}

function visitBlocks(
  tokens: Token[],
  firstLine: number,
  prepared: PreparedMarkdown,
  found: SourceElements,
): void {
  const countBreaks = (raw: string) => sourceBreaks(raw, prepared);
  for (const { token, line } of blocksWithLines(tokens, countBreaks, firstLine)) {
    if (token.type === "list_item") {
      if (token.task) found.tasks.push(line);
    } else if (token.type === "table") {
      const { header, rows } = token as Tokens.Table;
      found.tables.push({ startLine: line, endLine: line + 1 + rows.length, html: false });
      for (const cell of [header, ...rows].flat()) visitInline(cell.tokens, line, prepared, found);
    } else {
      visitInline([token], line, prepared, found);
    }
  }
}

function visitInline(
  tokens: Token[],
  line: number,
  prepared: PreparedMarkdown,
  found: SourceElements,
): void {
  for (const token of tokens as Tokens.Generic[]) {
    if (/^(?:image|codespan|escape)$/.test(token.type)) {
      const raw = restoreSource(token.raw, prepared.placeholders);
      const image = token.type === "image" && { address: token.href, amidHtml: false };
      found.inline.push({ line, raw, ...(image && { image }) });
    } else if (token.type === "html") {
      visitHtml(token.raw, line, prepared, found);
    } else {
      visitInline(token.tokens ?? [], line, prepared, found);
    }
  }
}

/** Raw HTML holds tables and images of its own, and the places of the blocks that we draw. */
function visitHtml(
  written: string,
  firstLine: number,
  prepared: PreparedMarkdown,
  found: SourceElements,
): void {
  const html = showOpenHtml(written);
  const { prefix, sources } = prepared.placeholders;
  const shown = `<pre>${prefix}([A-Z]+)(\\d+)@@</pre>|<table(?=[\\s/>])|<img\\b[^>]*>`;
  for (const match of html.matchAll(new RegExp(`${HIDDEN}|${shown}`, "gi"))) {
    const [raw, , kind, index] = match;
    const line = firstLine + sourceBreaks(html.slice(0, match.index), prepared);
    if (kind === "CALLOUT") {
      const body = prepared.callouts[Number(index)]?.body ?? "";
      visitBlocks(readTokens(body), line + 1, prepared, found);
    } else if (kind === "KANBAN" || kind === "SUMMENCHECKLISTE") {
      sources
        .get(raw)
        ?.split("\n")
        .forEach((text, offset) => {
          if (BLOCK_TASK_LINE.test(text)) found.tasks.push(line + offset);
        });
    } else if (/^<table/i.test(raw)) {
      found.tables.push({ startLine: line, endLine: line, html: true });
    } else if (/^<img/i.test(raw)) {
      const image = { address: htmlAttribute(raw, "src"), amidHtml: raw !== html.trim() };
      found.inline.push({ line, raw, image });
    } else {
      found.inline.push({ line, raw });
    }
  }
}

export function htmlAttribute(tag: string, name: string): string {
  const value = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, "i").exec(
    tag,
  );
  return value?.[1] ?? value?.[2] ?? value?.[3] ?? "";
}

/** Lines of the source, also where a token stands for several. */
function sourceBreaks(raw: string, prepared: PreparedMarkdown): number {
  return lineBreaks(restoreSource(raw, prepared.placeholders));
}
