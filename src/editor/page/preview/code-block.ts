// Markup of a code block with its language and colours.
import { escapeHtml } from "../../../basics/common/escape-html";
import { lazyLibrary } from "./lazy-library";

const highlighter = lazyLibrary(async () => (await import("./highlighter")).default);

/** More would stop the window: a dump or a log is shown without colours. */
const LONGEST_COLOURED = 20_000;
/** Each language is tried on it. */
const TELLING_LENGTH = 2000;

export function codeBlockHtml(code: string, info: string): string {
  const language = info.trim().split(/\s/, 1)[0]?.toLowerCase() ?? "";
  return `<div class="code-block"><span class="lang">${escapeHtml(language || "text")}</span><pre><code class="hljs">${highlight(code, language)}</code></pre></div>\n`;
}

function highlight(code: string, language: string): string {
  try {
    const library = highlighter.get();
    if (!library || code.length > LONGEST_COLOURED) return escapeHtml(code);
    if (library.getLanguage(language)) return library.highlight(code, { language }).value;
    const guess = library.highlightAuto(code.slice(0, TELLING_LENGTH));
    if (code.length <= TELLING_LENGTH) return guess.value;
    if (!guess.language) return escapeHtml(code);
    return library.highlight(code, { language: guess.language }).value;
  } catch {
    return escapeHtml(code);
  }
}
