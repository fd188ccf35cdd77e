// Markup of a code block with its language and colours.
import { escapeHtml } from "../../common/escape-html";
import { lazyLibrary } from "./lazy-library";

const highlighter = lazyLibrary(async () => (await import("./highlighter")).default);

export function codeBlockHtml(code: string, info: string): string {
  const language = info.trim().split(/\s/, 1)[0]?.toLowerCase() ?? "";
  return `<div class="code-block"><span class="lang">${escapeHtml(language || "text")}</span><pre><code class="hljs">${highlight(code, language)}</code></pre></div>\n`;
}

function highlight(code: string, language: string): string {
  try {
    const library = highlighter.get();
    if (!library) return escapeHtml(code);
    return library.getLanguage(language)
      ? library.highlight(code, { language }).value
      : library.highlightAuto(code).value;
  } catch {
    return escapeHtml(code);
  }
}
