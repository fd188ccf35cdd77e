// What stands in a text by the thousand would keep the converter searching for minutes, and with it the
// window. Its marks search only so far, and its tables stay within what they hold.
import { Lexer, Tokenizer } from "marked";
import { beginsOpenHtml } from "./open-html";

/** In characters, for all marks of a paragraph. After that the rest of them stand as text. */
const LONGEST_SEARCH = 2_000_000;
/** For each character of a shorter one. */
const SEARCHES = 100;
/** Cells that a table's rows leave out and the converter adds. */
const MOST_ADDED_CELLS = 50_000;

/** What is known of the text whose blocks are being read. Each block is sought in the rest of it. */
interface KnownText {
  /** How far from its end the last end of each kind of HTML stands. */
  htmlEnds: Map<string, number>;
  /** The next line that is empty or underlines, which makes those before it a heading. */
  line: { fromEnd: number; underlines: boolean };
}

/** An empty line, or one that underlines. */
const DECIDING_LINE = /(?: {0,3}(=+|-+))?[ \t]*(?:\n|$)/y;

let known = newText();
let depth = 0;
let searchLeft = 0;

const { inlineTokens, blockTokens } = Lexer.prototype;
const { html, lheading, table } = Tokenizer.prototype;
const { emStrongRDelimAst, emStrongRDelimUnd, delRDelim } = Lexer.rules.inline.breaks;

for (const partner of [emStrongRDelimAst, emStrongRDelimUnd, delRDelim]) {
  partner.exec = (text) => {
    if (searchLeft < 0) return null;
    const start = partner.lastIndex;
    const found = RegExp.prototype.exec.call(partner, text);
    searchLeft -= (found ? partner.lastIndex : text.length) - start;
    return found;
  };
}

// Emphasis, links and the like read what stands in them by the same method.
Lexer.prototype.inlineTokens = function (text, tokens) {
  if (depth === 0) searchLeft = Math.min(LONGEST_SEARCH, SEARCHES * text.length);
  depth += 1;
  try {
    return inlineTokens.call(this, text, tokens);
  } finally {
    depth -= 1;
  }
};

Lexer.prototype.blockTokens = function (
  ...[text, tokens, isClipped]: Parameters<typeof blockTokens>
) {
  const outer = known;
  known = newText();
  try {
    return blockTokens.call(this, text, tokens, isClipped);
  } finally {
    known = outer;
  }
};

Tokenizer.prototype.html = function (text) {
  return beginsOpenHtml(text, known.htmlEnds) ? undefined : html.call(this, text);
};

Tokenizer.prototype.lheading = function (text) {
  return hasUnderline(text) ? lheading.call(this, text) : undefined;
};

Tokenizer.prototype.table = function (text) {
  const [written, header = "", , rows = ""] = this.rules.block.table.exec(text) ?? [];
  if (!written) return undefined;
  const cells = header.split("|").length * rows.split("\n").length;
  return cells > written.length + MOST_ADDED_CELLS ? undefined : table.call(this, text);
};

function hasUnderline(text: string): boolean {
  if (known.line.fromEnd >= text.length) known.line = nextDecidingLine(text);
  return known.line.underlines;
}

function nextDecidingLine(text: string): KnownText["line"] {
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", end + 1)) {
    DECIDING_LINE.lastIndex = end + 1;
    const line = DECIDING_LINE.exec(text);
    if (line) return { fromEnd: text.length - end - 1, underlines: line[1] !== undefined };
  }
  return { fromEnd: 0, underlines: false };
}

function newText(): KnownText {
  return { htmlEnds: new Map(), line: { fromEnd: Number.POSITIVE_INFINITY, underlines: false } };
}
