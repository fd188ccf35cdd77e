// Converts prepared Markdown to HTML, still with the tokens of what is inserted after sanitising.
import { Marked, Renderer } from "marked";
import { escapeHtml } from "../../common/escape-html";
import { MARKDOWN_OPTIONS } from "../../common/preview/markdown-options";
import {
  type Placeholders,
  replacePlaceholders,
  restoreSource,
} from "../../common/preview/placeholders";
import type { PreparedMarkdown } from "../../common/preview/source-passes";
import { taskCheckbox } from "../../common/preview/task-checkbox";
import { codeBlockHtml } from "./code-block";

const converter = new Marked(MARKDOWN_OPTIONS);

export function convertMarkdown({
  text,
  placeholders,
  blocks,
  callouts,
}: PreparedMarkdown): string {
  const convert = (markdown: string) =>
    converter.parse(markdown, { async: false, renderer: previewRenderer(placeholders) });
  const calloutHtml = callouts.map(
    ({ kind, title, body }) =>
      `<div class="callout ${kind}"><div class="callout-title">${escapeHtml(title)}</div>${convert(body)}</div>`,
  );
  return [...blocks, { kind: "CALLOUT" as const, html: calloutHtml }].reduce(
    (html, block) =>
      replacePlaceholders(html, placeholders, block.kind, (index) => block.html[index] ?? ""),
    convert(text),
  );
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
