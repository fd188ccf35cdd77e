// Wraps the rendered text of a note into one HTML file that opens in any browser and runs nothing.
import { escapeHtml } from "../../basics/common/escape-html";

/**
 * `title`, `tags` and `category` are plain text that `buildStandaloneNoteHtml` escapes itself;
 * escaping them beforehand would show the reader `&amp;`. The other two fields go into the page
 * unchanged.
 */
export interface StandaloneNote {
  title: string;
  /**
   * Without the "#", which is put before each one: "a" is shown as "#a".
   */
  tags: readonly string[];
  category: string;
  /** Inserted as it is: only what `renderMarkdownForExport` has sanitised may come here. */
  sanitizedBodyHtml: string;
  /**
   * CSS that stands before the page's own styles, so that those win at equal specificity. It is
   * written raw into the style element and must not contain its end tag.
   */
  mathCss?: string;
}

/**
 * Whatever has no entry of its own falls back to 'none'. Inline styles are allowed because all CSS
 * of the page stands in it, and fonts load only from data: addresses, so `mathCss` has to embed
 * the ones it needs. The value ends up in a double-quoted attribute: single quotes are fine, a
 * double quote would cut it short.
 */
const POLICY =
  "default-src 'none'; script-src 'none'; style-src 'unsafe-inline'; img-src https: http: data:; font-src data:; connect-src 'none'; media-src 'none'; frame-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'";

/**
 * Colours for the classes that highlight.js gives to parts of code. A part whose class is not
 * listed keeps the colour of the surrounding text.
 */
const CODE_COLOURS = `
.hljs-comment, .hljs-quote { color: #6a737d; font-style: italic; }
.hljs-keyword, .hljs-selector-tag { color: #b3261e; }
.hljs-string, .hljs-attr, .hljs-template-tag { color: #0b3a70; }
.hljs-number, .hljs-literal { color: #0b57c2; }
.hljs-title, .hljs-name, .hljs-built_in { color: #6b3fb5; }
.hljs-type { color: #1f6b35; }
.hljs-variable, .hljs-attribute { color: #a04a00; }
`;

/**
 * `pre code` has to inherit its font size. Otherwise the 0.9em of `code, pre` would apply twice:
 * 16px would shrink to 14.4px and then to 12.96px.
 */
const PAGE_STYLES = `
body { max-width: 760px; margin: 40px auto; padding: 0 24px; color: #1b1d21; font: 16px/1.65 system-ui, sans-serif; }
h1 { margin: 0 0 6px; font-size: 28px; line-height: 1.25; }
a[href] { color: #0b57c2; }
img { max-width: 100%; }
blockquote { margin: 1em 0; padding-left: 14px; border-left: 3px solid #d5d7db; color: #5c6068; }
code, pre { background: #f3f4f6; border-radius: 5px; font-family: ui-monospace, monospace; font-size: 0.9em; }
code { padding: 2px 5px; }
pre { padding: 12px 14px; overflow-x: auto; }
pre code { padding: 0; background: none; font-size: inherit; }
table { border-collapse: collapse; }
th, td { padding: 6px 10px; border: 1px solid #d5d7db; text-align: left; }
.meta { margin-bottom: 26px; color: #6a6e76; font-size: 13px; }
.tag { padding: 2px 8px; border-radius: 9px; background: #eceef1; }
`;

/** What the preview draws beyond plain Markdown. Its buttons have no effect in a file. */
const BLOCK_STYLES = `
.copy-btn, .img-size-buttons, .kanban-move-btn { display: none; }
.markdown-align-center { text-align: center; }
.markdown-align-right { text-align: right; }
.icon { width: 1.25em; height: 1.25em; vertical-align: -0.25em; stroke-width: 1.75; }
.code-block .lang { color: #6a6e76; font-size: 12px; }
.code-block { margin: 1em 0; }
.code-block pre { margin: 2px 0 0; }
li:has(> input, > p > input) { list-style: none; }
.list-part, .list-part + :is(ul, ol) { margin-block: 0; }
mark { background: #fbeeb0; }
.callout { margin: 1em 0; padding: 10px 16px; border-left: 4px solid #5b8def; border-radius: 5px; background: #f3f6fc; }
.callout.tip { border-color: #3f9a5b; background: #f1f8f3; }
.callout.warning { border-color: #d59a2b; background: #fcf7ec; }
.callout.danger { border-color: #cc4b44; background: #fcf1f0; }
.callout > :last-child { margin-bottom: 0; }
.callout-title, .kanban-header, .kanban-column-title, .diagramm-title, .sum-card-title { font-weight: 600; }
.kanban-wrap, .summen-checkliste-card, .diagramm-card { margin: 1em 0; padding: 12px 16px; border: 1px solid #d5d7db; border-radius: 8px; font-size: 14px; }
.kanban-board, .saeulen-body, .diagramm-flow-row { display: flex; gap: 12px; margin-top: 8px; }
.kanban-column { flex: 1; min-width: 0; overflow-wrap: anywhere; padding: 8px; border-radius: 6px; background: #f3f4f6; }
.kanban-column-header, .sum-card-header, .diagramm-header, .sum-item-row { display: flex; justify-content: space-between; gap: 12px; }
.kanban-card { margin-top: 6px; padding: 6px 8px; border: 1px solid #e3e5e8; border-radius: 5px; background: #fff; }
.sum-card-kpis { display: flex; gap: 28px; margin: 8px 0; }
.sum-kpi-val { font-weight: 600; }
.sum-item-row { padding: 4px 0; border-top: 1px solid #eceef1; }
.sum-progress-bar, .balken-track { height: 8px; margin: 4px 0 8px; border-radius: 4px; background: #eceef1; }
.sum-progress-fill, .balken-fill { height: 100%; border-radius: 4px; background: var(--bar, #5b8def); }
.balken-row { display: grid; grid-template-columns: 1fr auto; gap: 0 12px; }
.balken-track { grid-column: 1 / -1; }
.saeulen-val, .saeulen-label { display: block; }
.color-green { --bar: #3f9a5b; }
.color-red { --bar: #cc4b44; }
.color-yellow { --bar: #d9b52b; }
.color-blue { --bar: #3f76d9; }
.color-orange { --bar: #dd8430; }
.color-purple { --bar: #8a5fd0; }
.color-gray { --bar: #8d929b; }
.saeulen-col { flex: 1; text-align: center; }
.saeulen-track { display: flex; align-items: flex-end; width: 40px; height: 150px; margin: 4px auto; background: #f3f4f6; }
.saeulen-fill { width: 100%; background: var(--bar, #5b8def); }
.diagramm-flow-row { flex-wrap: wrap; align-items: center; }
.diagramm-node { padding: 4px 12px; border: 1px solid #b9bdc4; border-radius: 6px; }
`;

export function buildStandaloneNoteHtml(note: StandaloneNote): string {
  const title = escapeHtml(note.title);
  // An empty list gives an empty string, which the next step drops.
  const tags = note.tags.map((tag) => `<span class="tag">#${escapeHtml(tag)}</span>`).join(" ");
  // The dot stands only between two parts that exist: "Haus" with the tag "a" gives "Haus · #a",
  // "Haus" alone has no dot. With neither, the meta line stays in the page, but empty.
  const meta = [escapeHtml(note.category), tags].filter(Boolean).join(" · ");
  // A policy in a meta element governs only what comes after it, so it has to stand before the
  // styles and the body. The charset comes first because browsers look for it only at the start of
  // a file.
  return `<!doctype html>
<html lang="de">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta name="referrer" content="no-referrer">
<title>${title}</title>
<style>${note.mathCss ?? ""}${CODE_COLOURS}${PAGE_STYLES}${BLOCK_STYLES}</style>
</head>
<body>
<h1>${title}</h1>
<div class="meta">${meta}</div>
${note.sanitizedBodyHtml}
</body>
</html>
`;
}
