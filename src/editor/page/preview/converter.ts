// Converts prepared Markdown to HTML, still with the tokens of what is inserted after sanitising.
import { Lexer, Marked, Parser, Renderer, type Token } from "marked";
import { escapeHtml } from "../../common/escape-html";
import { MARKDOWN_OPTIONS } from "../../common/preview/markdown-options";
import {
  type Placeholders,
  replacePlaceholders,
  restoreSource,
} from "../../common/preview/placeholders";
import type { PreparedMarkdown } from "../../common/preview/source-passes";
import { taskCheckbox } from "../../common/preview/task-checkbox";
import type { Steps } from "../../common/steps";
import { codeBlockHtml } from "./code-block";

const converter = new Marked(MARKDOWN_OPTIONS);
/** Long enough to be worth a step, short enough not to be felt. */
const PIECE_LENGTH = 8000;

/** The markup comes in pieces, each complete in itself. */
export function* convertMarkdown(prepared: PreparedMarkdown): Steps<string[]> {
  const { text, placeholders, blocks, callouts } = prepared;
  const options = { ...MARKDOWN_OPTIONS, renderer: previewRenderer(placeholders) };
  const calloutHtml = callouts.map(
    ({ kind, title, body }) =>
      `<div class="callout ${kind}"><div class="callout-title">${escapeHtml(title)}</div>${converter.parse(body, { ...options, async: false })}</div>`,
  );
  const drawn = [...blocks, { kind: "CALLOUT" as const, html: calloutHtml }];

  const lexer = new Lexer(MARKDOWN_OPTIONS);
  lexer.blockTokens(text, lexer.tokens);
  yield;
  for (const { src, tokens } of lexer.inlineQueue) {
    lexer.inlineTokens(src, tokens);
    yield;
  }
  const pieces: string[] = [];
  for (const tokens of separateTokens(lexer.tokens, placeholders)) {
    const html = new Parser(options).parse(tokens);
    pieces.push(
      drawn.reduce(
        (filled, block) =>
          replacePlaceholders(filled, placeholders, block.kind, (index) => block.html[index] ?? ""),
        html,
      ),
    );
    yield;
  }
  return pieces;
}

/** HTML of the note's own may reach over any number of blocks: from there on nothing is cut. */
function separateTokens(tokens: readonly Token[], { prefix }: Placeholders): Token[][] {
  const groups: Token[][] = [[]];
  let length = 0;
  let mayCut = true;
  for (const token of tokens) {
    if (token.type === "html" && !token.raw.includes(prefix)) mayCut = false;
    if (length > PIECE_LENGTH && mayCut && token.type !== "text") {
      groups.push([]);
      length = 0;
    }
    groups.at(-1)?.push(token);
    length += token.raw.length;
  }
  return groups;
}

/** Code shows the note's own text, whatever a pass has taken for a link or a formula in it. */
function previewRenderer(placeholders: Placeholders): Renderer {
  const renderer = new Renderer();
  renderer.code = ({ text, lang }) =>
    codeBlockHtml(restoreSource(text, placeholders), restoreSource(lang ?? "", placeholders));
  renderer.codespan = ({ text }) => `<code>${escapeHtml(restoreSource(text, placeholders))}</code>`;
  renderer.checkbox = ({ checked }) => `${taskCheckbox(placeholders, checked)} `;
  return renderer;
}
