// Tells code and comments from text in a Markdown source, line by line.

export interface MarkdownLineInfo {
  /** Quote markers; inside a fenced block only as many as its opening line has. */
  prefix: string;
  /** The line after the prefix, leading tabs as four blanks each outside fenced blocks. */
  content: string;
  /** The line belongs to a fenced block, or is indented code. */
  code: boolean;
}

/**
 * What the opening line of a fenced block fixes; later lines are measured against it until one
 * closes the block or leaves its quote.
 */
interface OpenFence {
  character: string;
  length: number;
  depth: number;
  indentation: number;
}

const QUOTE_MARKERS = /^(?: {0,3}> ?)*/;
const LIST_MARKER = /^ *(?:[-*+]|\d{1,9}[.)])(?: +|$)/;
const HEADING = /^ {0,3}#{1,6}(?:\s|$)/;
/**
 * The s flag lets the rest take in a "\r" left over from splitting at "\n"; without it no fence
 * with such a line end would match.
 */
const FENCE = /^(`{3,}|~{3,})(.*)$/s;
/**
 * A span closes at a run of just as many backticks as opened it, and may cross line breaks.
 */
const INLINE_CODE_OR_COMMENT = /(?<![`\\])(`+)(?!`)[\s\S]*?(?<!`)\1(?!`)|<!--[\s\S]*?-->/g;

export function scanMarkdownLines(lines: readonly string[]): MarkdownLineInfo[] {
  let fence: OpenFence | undefined;
  let itemIndentation = 0;
  let codeMayStart = true;
  let afterBlank = true;
  let lastDepth = 0;

  return lines.map((line) => {
    const prefix = QUOTE_MARKERS.exec(line)?.[0] ?? "";
    const depth = countQuotes(prefix);

    // A line with fewer quote markers ends the block even without a closing fence and is then read
    // afresh: after "> ```" a bare "x" is no code.
    if (fence && depth >= fence.depth) {
      const ownPrefix = quotePrefix(line, fence.depth);
      const content = line.slice(ownPrefix.length);
      if (closesFence(content, fence)) {
        fence = undefined;
        codeMayStart = true;
        afterBlank = false;
      }
      return { prefix: ownPrefix, content, code: true };
    }
    fence = undefined;

    // Indentation counted from a list item means nothing at another quote depth, so it starts
    // again from 0.
    if (depth !== lastDepth) {
      itemIndentation = 0;
      codeMayStart = true;
      lastDepth = depth;
    }
    const content = line.slice(prefix.length).replace(/^\t+/, (tabs) => "    ".repeat(tabs.length));
    const text = { prefix, content, code: false };
    if (!content.trim()) {
      afterBlank = true;
      codeMayStart = true;
      return text;
    }
    const indentation = leadingBlanks(content);
    // Below "- a" the item's text begins at 2, so code needs 6 blanks there. Directly after
    // paragraph text an indented line just continues it, which is why codeMayStart has to be true;
    // it stays true here, so the next indented line is code as well.
    if (codeMayStart && indentation >= itemIndentation + 4) return { ...text, code: true };

    const marker = indentation <= 3 || itemIndentation > 0 ? LIST_MARKER.exec(content)?.[0] : "";
    if (marker) itemIndentation = marker.length;
    else if (afterBlank && indentation < 2) itemIndentation = 0;
    afterBlank = false;

    const opening = FENCE.exec(marker ? content.slice(marker.length) : content.trimStart());
    const [, run = "", info = ""] = opening ?? [];
    const inReach = indentation <= 3 || itemIndentation > 0;
    // A further backtick after a run of them makes it a code span, as in "```a```", not a fence.
    if (opening && inReach && !(run.startsWith("`") && info.includes("`"))) {
      fence = {
        character: run.charAt(0),
        length: run.length,
        depth,
        indentation: marker ? marker.length : indentation,
      };
      return { ...text, code: true };
    }
    codeMayStart = HEADING.test(content);
    return text;
  });
}

/**
 * Replaces what is not rendered: each line of a code block after its quote markers, and in
 * paragraphs every code span and comment.
 */
export function replaceCode(text: string, replace: (code: string) => string): string {
  const lines = text.split("\n");
  const infos = scanMarkdownLines(lines);
  const parts: string[] = [];
  let paragraph: string[] = [];
  // Spans are sought in the joined lines, as one may cross a line break. List items and headings
  // end the paragraph, so a lone backtick in one item can't pair with one in the next.
  const endParagraph = () => {
    if (paragraph.length === 0) return;
    parts.push(paragraph.join("\n").replace(INLINE_CODE_OR_COMMENT, (code) => replace(code)));
    paragraph = [];
  };
  lines.forEach((line, index) => {
    const { code, content, prefix } = infos[index] as MarkdownLineInfo;
    const isText = !code && content.trim() !== "";
    if (!isText || LIST_MARKER.test(content) || HEADING.test(content)) endParagraph();
    if (isText) {
      paragraph.push(line);
      return;
    }
    parts.push(code ? prefix + replace(line.slice(prefix.length)) : line);
  });
  endParagraph();
  return parts.join("\n");
}

/**
 * Four backticks are not closed by three, nor by tildes, nor by a run with text after it.
 */
function closesFence(content: string, fence: OpenFence): boolean {
  const [, run = "", rest = ""] = FENCE.exec(content.trimStart()) ?? [];
  return (
    run.startsWith(fence.character) &&
    run.length >= fence.length &&
    !rest.trim() &&
    leadingBlanks(content) <= fence.indentation + 3
  );
}

function quotePrefix(line: string, depth: number): string {
  return new RegExp(`^(?: {0,3}> ?){${depth}}`).exec(line)?.[0] ?? "";
}

function countQuotes(prefix: string): number {
  return prefix.split(">").length - 1;
}

function leadingBlanks(text: string): number {
  return text.length - text.trimStart().length;
}
