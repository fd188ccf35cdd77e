// Tells on which line of the source each block of the preview begins, so that both can show the same passage.
// The markup itself says nothing of it: a new line at the top would change every block below.
import { Renderer, type Token } from "marked";
import type { Steps } from "../../../basics/common/steps";
import { type Placeholders, restoreSource } from "../../common/preview/placeholders";
import { blocksWithLines, lineBreaks } from "../../common/source-blocks";

/** Between the converter and the end of the drawing. */
export const LINE_ATTRIBUTE = "data-line";

/** The rows of a table and the lines of a paragraph can be quite differently high. */
const BLOCKS = "h1, h2, h3, h4, h5, h6, p, li, table, tr, br, hr, .code-block";
const MARKED_KINDS = ["heading", "paragraph", "listitem", "code", "table", "hr"] as const;

/** Rows and breaks know only which block they stand in. */
const UNCOUNTED = new RegExp(`<(tr|br) ${LINE_ATTRIBUTE}>`, "g");

/** A break of the line, or a whole tag of HTML. */
const BREAK_OR_TAG = /\n|<(\/?[a-z][a-z0-9]{0,9})(?![a-z0-9])((?:[^"'<>]|"[^"]*"|'[^']*')*>)/gi;
const HTML_BLOCK = /^(?:h[1-6]|p|li|tr)$/i;

/** Of each block in the markup; those that we draw ourselves have none. */
export type BlockLines = readonly (number | null)[];

const linesOfDrawings = new WeakMap<Element, BlockLines>();

export const linesOf = (drawing: Element): BlockLines => linesOfDrawings.get(drawing) ?? [];

/** The same renderer, whose blocks carry their lines. */
export function* rendererWithLines(
  plain: Renderer,
  tokens: readonly Token[],
  placeholders: Placeholders,
): Steps<Renderer> {
  const lines = new Map<Token, number>();
  const countBreaks = (raw: string) => lineBreaks(restoreSource(raw, placeholders));
  for (const { token, line } of blocksWithLines(tokens, countBreaks)) {
    lines.set(token, line);
    yield;
  }
  const renderer = Object.assign(new Renderer(), plain);
  for (const kind of MARKED_KINDS) {
    renderer[kind] = function (this: Renderer, token: never) {
      const html: string = plain[kind].call(this, token);
      const line = lines.get(token);
      if (line === undefined) return html;
      let last = line;
      return html
        .replace(/^<\w+/, `$& ${LINE_ATTRIBUTE}="${line}"`)
        .replace(UNCOUNTED, (_part, name) => `<${name} ${LINE_ATTRIBUTE}="${++last}">`);
    };
  }
  renderer.html = (token) => {
    const line = lines.get(token);
    return line === undefined ? plain.html(token) : withLines(plain.html(token), line);
  };
  renderer.br = () => `<br ${LINE_ATTRIBUTE}>`;
  renderer.tablerow = (row) => plain.tablerow(row).replace("<tr", `$& ${LINE_ATTRIBUTE}`);
  return renderer;
}

/** What stands in the cells of a table lies side by side: there only rows have lines. */
function withLines(html: string, firstLine: number): string {
  let line = firstLine;
  let tables = 0;
  return html.replace(BREAK_OR_TAG, (part: string, name = "", rest = "") => {
    const own = line;
    line += lineBreaks(part);
    if (/^\/?table$/i.test(name)) tables += name.startsWith("/") ? -1 : 1;
    const isLined = HTML_BLOCK.test(name) && (tables === 0 || /^tr$/i.test(name));
    return isLined ? `<${name} ${LINE_ATTRIBUTE}="${own}"${rest}` : part;
  });
}

/** Takes the lines out of the finished markup and keeps them beside it. */
export function takeLines(drawing: Element): void {
  const lines = Array.from(drawing.querySelectorAll(BLOCKS), (block) => {
    const line = block.getAttribute(LINE_ATTRIBUTE);
    return line ? Number(line) : null;
  });
  for (const block of drawing.querySelectorAll(`[${LINE_ATTRIBUTE}]`)) {
    block.removeAttribute(LINE_ATTRIBUTE);
  }
  linesOfDrawings.set(drawing, lines);
}

export interface LinedBlock {
  line: number;
  element: Element;
}

export interface DrawnBlocks {
  blocks: readonly LinedBlock[];
  /** On this line begins what isn't drawn yet. */
  end: number;
}

/** `shown` has the markup to which the lines belong, or the beginning of it. The text ends at `lastLine`. */
export function blocksWithin(shown: Element, lines: BlockLines, lastLine: number): DrawnBlocks {
  const elements = shown.querySelectorAll(BLOCKS);
  const blocks = lines.flatMap((line, place) => {
    const element = elements[place];
    return line === null || !element ? [] : [{ line, element }];
  });
  const next = lines.slice(elements.length).find((line) => line !== null);
  return { blocks, end: next ?? lastLine };
}
