// Tells where in a Markdown source the converter's blocks stand, and what is code there.
import { Lexer, type Token, type Tokens } from "marked";
import { MARKDOWN_OPTIONS } from "./preview/markdown-options";
import { endLongItems, replaceStretches } from "./preview/stretches";

/** A block that holds no others, or an item of a list; items come before what they hold. */
export interface SourceBlock {
  token: Tokens.Generic;
  /** Its first line. */
  line: number;
  /** How many quotes it stands in. */
  depth: number;
}

interface Region {
  start: number;
  end: number;
}

const MAY_HOLD_CODE = /`|~~~|<!--| {4}|\t/;

/** `countBreaks` counts the lines that a stretch has in the source, where it stands for a longer one. */
export function* blocksWithLines(
  tokens: readonly Token[],
  countBreaks: (raw: string) => number = lineBreaks,
  firstLine = 0,
  depth = 0,
): Generator<SourceBlock, void, undefined> {
  let line = firstLine;
  let lineEnded = true;
  for (const token of tokens as Tokens.Generic[]) {
    if (token.type === "checkbox") continue;
    // Every block begins a line, but the converter drops the break before some blocks in quotes.
    if (!lineEnded && !/^[ \t]*\n/.test(token.raw)) line++;
    lineEnded = token.raw.endsWith("\n");
    if (token.type === "list") {
      let itemLine = line;
      for (const item of (token as Tokens.List).items) {
        yield { token: item, line: itemLine, depth };
        yield* blocksWithLines(item.tokens, countBreaks, itemLine, depth);
        itemLine += countBreaks(item.raw);
      }
    } else if (token.type === "blockquote") {
      yield* blocksWithLines(token.tokens ?? [], countBreaks, line, depth + 1);
    } else {
      yield { token, line, depth };
    }
    line += countBreaks(token.raw);
  }
}

/**
 * Replaces what is not rendered: each line of a code block after its quote markers, and every code
 * span and comment. Paragraphs in which `sought` does not occur may be left as they are.
 */
export function replaceCode(
  text: string,
  replace: (code: string) => string,
  sought?: RegExp,
): string {
  let result = "";
  let position = 0;
  for (const { start, end } of MAY_HOLD_CODE.test(text) ? codeRegions(text, sought) : []) {
    result += text.slice(position, start) + replace(text.slice(start, end));
    position = end;
  }
  return result + text.slice(position);
}

function codeRegions(written: string, sought: RegExp | undefined): Region[] {
  const short = replaceStretches(written, (stretch) => "x".repeat(stretch.length));
  // Every place stays where it is, and a heading ends a list.
  const text = endLongItems(short, (line) => `# ${line.slice(2)}`.slice(0, line.length));
  const lexer = new Lexer(MARKDOWN_OPTIONS);
  lexer.blockTokens(text.replaceAll("\r\n", "\n"), lexer.tokens);
  const starts = lineStarts(text);
  const regions: Region[] = [];
  for (const { token, line, depth } of blocksWithLines(lexer.tokens)) {
    if (token.type === "list_item" || token.type === "space") continue;
    const last = line + lineBreaks(token.raw.replace(/\n+$/, ""));
    if (token.type === "code") {
      for (let index = line; index <= last; index++) {
        const start = starts[index] ?? text.length;
        const end = (starts[index + 1] ?? text.length + 1) - 1;
        const quotes = quoteMarkers(text.slice(start, end), depth);
        if (start + quotes < end) regions.push({ start: start + quotes, end });
      }
      continue;
    }
    const start = starts[line] ?? text.length;
    const source = text.slice(start, (starts[last + 1] ?? text.length + 1) - 1);
    if (!/`|<!--/.test(source) || (sought && !sought.test(source))) continue;
    for (const span of codeSpans(token, source, lexer)) {
      regions.push({ start: start + span.start, end: start + span.end });
    }
  }
  return regions;
}

function codeSpans(block: Tokens.Generic, source: string, lexer: Lexer): Region[] {
  const spans: Region[] = [];
  let position = 0;
  /** The converter's text lacks the indentation and the quote markers of further lines. */
  const pass = (raw: string): Region => {
    let start = -1;
    raw.split("\n").forEach((piece, index) => {
      if (index > 0) position = source.indexOf("\n", position) + 1 || source.length;
      const place = source.indexOf(piece, position);
      if (place < 0) return;
      if (start < 0) start = place;
      position = place + piece.length;
    });
    return { start, end: position };
  };
  const visit = (tokens: readonly Token[]) => {
    for (const token of tokens as Tokens.Generic[]) {
      if (token.tokens?.length) {
        visit(token.tokens);
        continue;
      }
      const place = pass(token.raw);
      const isCode =
        token.type === "codespan" || (token.type === "html" && token.raw.startsWith("<!--"));
      if (isCode && place.start >= 0) spans.push(place);
    }
  };
  if (block.type === "html") {
    for (const comment of source.matchAll(/<!--[\s\S]*?-->/g)) {
      spans.push({ start: comment.index, end: comment.index + comment[0].length });
    }
  } else if (block.type === "table") {
    const { header, rows } = block as Tokens.Table;
    for (const { text } of [header, ...rows].flat()) visit(lexer.inlineTokens(text));
  } else if (block.text) {
    const obvious = obviousCodeSpans(source);
    if (obvious) return obvious;
    visit(lexer.inlineTokens(block.text));
  }
  return spans;
}

/**
 * Where no tag, escape or address can take a backtick, code ends at the next run of as many. Answers nothing for
 * other paragraphs, which the converter has to read.
 */
function obviousCodeSpans(source: string): Region[] | undefined {
  const runs = [...source.matchAll(/`+/g)];
  const spans: Region[] = [];
  let rest = "";
  let position = 0;
  for (let index = 0; index < runs.length; index += 1) {
    const [marks = "", start = 0] = [runs[index]?.[0], runs[index]?.index];
    let last = index + 1;
    while (last < runs.length && runs[last]?.[0] !== marks) last += 1;
    if (last === runs.length) continue;
    const end = (runs[last]?.index ?? 0) + marks.length;
    spans.push({ start, end });
    rest += `${source.slice(position, start)}\``;
    position = end;
    index = last;
  }
  rest += source.slice(position);
  const isTaken =
    /[<\\]|\]\([^()`]*[(`]|\]\[/.test(rest) ||
    (/\/\/|www\./.test(rest) &&
      rest.split(/\s+/).some((word) => word.includes("`") && /\/\/|www\./.test(word)));
  return isTaken ? undefined : spans;
}

function quoteMarkers(line: string, depth: number): number {
  if (depth === 0) return 0;
  return new RegExp(`^(?: {0,3}> ?){${depth}}`).exec(line)?.[0].length ?? 0;
}

function lineStarts(text: string): number[] {
  const starts = [0];
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", end + 1)) {
    starts.push(end + 1);
  }
  return starts;
}

export function lineBreaks(text: string): number {
  let count = 0;
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", end + 1)) count += 1;
  return count;
}
