// Converts prepared Markdown to HTML, still with the tokens of what is inserted after sanitising.
import { Lexer, Parser, Renderer, type Token, type Tokens } from "marked";
import { escapeHtml } from "../../../basics/common/escape-html";
import type { Steps } from "../../../basics/common/steps";
import { MARKDOWN_OPTIONS } from "../../common/preview/markdown-options";
import { showOpenHtml } from "../../common/preview/open-html";
import {
  type Placeholders,
  replacePlaceholders,
  restoreSource,
} from "../../common/preview/placeholders";
import type { PreparedMarkdown } from "../../common/preview/source-passes";
import { taskCheckbox } from "../../common/preview/task-checkbox";
import { codeBlockHtml } from "./code-block";
import { rendererWithLines } from "./source-lines";

/** Left open, such an element would turn the rest of the note into code or swallow it. */
const TEXT_ELEMENTS =
  "(code|pre|title|textarea|script|style|xmp|plaintext|iframe|noembed|noframes|template)";
const TEXT_ELEMENT = new RegExp(`^<${TEXT_ELEMENTS}\\b`, "i");
const TEXT_ELEMENT_END = new RegExp(`</${TEXT_ELEMENTS}`, "g");
const COMMENT = /<!--(?:-?>|[\s\S]*?-->)/g;
/** Long enough to be worth a step, short enough not to be felt. */
const PIECE_LENGTH = 8000;
const LONGEST_LIST = 200;

/** The markup comes in pieces, each complete in itself. */
export function* convertMarkdown(prepared: PreparedMarkdown): Steps<string[]> {
  const { text, placeholders, blocks, callouts } = prepared;
  const options = { ...MARKDOWN_OPTIONS, renderer: previewRenderer(placeholders) };
  const calloutHtml: string[] = [];
  for (const { kind, title, body } of callouts) {
    const content = new Parser(options).parse(yield* readTokens(body));
    calloutHtml.push(
      `<div class="callout ${kind}"><div class="callout-title">${escapeHtml(title)}</div>${content}</div>`,
    );
  }
  const drawn = [...blocks, { kind: "CALLOUT" as const, html: calloutHtml }];
  const tokens = yield* readTokens(text);
  const renderer = yield* rendererWithLines(options.renderer, tokens, placeholders);
  const pieces: string[] = [];
  for (const group of separateTokens(tokens, placeholders)) {
    const html = new Parser({ ...options, renderer }).parse(group);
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

function* readTokens(text: string): Steps<Token[]> {
  const lexer = new Lexer(MARKDOWN_OPTIONS);
  lexer.blockTokens(text, lexer.tokens);
  yield;
  for (const { src, tokens } of lexer.inlineQueue) {
    lexer.inlineTokens(src, tokens);
    showOpenTextElements(tokens, new Set(src.toLowerCase().match(TEXT_ELEMENT_END)));
    yield;
  }
  return partLongLists(lexer.tokens);
}

/** For each item of a list the engine goes through all of them. The parts look like one list. */
function partLongLists(tokens: readonly Token[]): Token[] {
  return tokens.flatMap((token): Token[] => {
    if (token.type === "blockquote")
      return [{ ...token, tokens: partLongLists(token.tokens ?? []) }];
    if (token.type !== "list") return [token];
    const list = token as Tokens.List;
    const items = list.items.map((item) => ({ ...item, tokens: partLongLists(item.tokens) }));
    if (items.length <= LONGEST_LIST) return [{ ...list, items }];
    const parts: Token[] = [];
    for (let place = 0; place < items.length; place += LONGEST_LIST) {
      const part = items.slice(place, place + LONGEST_LIST);
      const raw = part.map((item) => item.raw).join("");
      const start = list.start === "" ? "" : list.start + place;
      const goesOn = place + LONGEST_LIST < items.length;
      parts.push({ ...list, raw, start, items: part, goesOn });
    }
    return parts;
  });
}

/** "The tag <title> names the page" is a sentence. */
function showOpenTextElements(tokens: Token[], ends: ReadonlySet<string>): void {
  for (const token of tokens as Tokens.Generic[]) {
    const name = token.type === "html" && TEXT_ELEMENT.exec(token.raw)?.[1]?.toLowerCase();
    if (name && !ends.has(`</${name}`)) token.text = escapeHtml(token.raw);
    showOpenTextElements(token.tokens ?? [], ends);
  }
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
  const { image, list } = renderer;
  renderer.list = function (token: Tokens.List & { goesOn?: boolean }) {
    const html = list.call(this, token);
    return token.goesOn ? html.replace(/^<[ou]l/, '$& class="list-part"') : html;
  };
  renderer.image = function (token) {
    const html = image.call(this, token);
    // Its address stands elsewhere in the note, and a width has no place there.
    return token.raw.endsWith("]") ? html.replace("<img", '<img class="fixed-size"') : html;
  };
  renderer.def = function ({ tokens }: Tokens.Def & { tokens?: Token[] }) {
    return tokens ? `<p>${this.parser.parseInline(tokens)}</p>\n` : "";
  };
  // The sanitiser takes its time to remove each comment.
  renderer.html = ({ text, block }) => (block ? showOpenHtml(text) : text).replace(COMMENT, "");
  renderer.checkbox = ({ checked }) => `${taskCheckbox(placeholders, checked)} `;
  return renderer;
}
