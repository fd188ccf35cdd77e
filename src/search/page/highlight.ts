// Marks in a text what was searched for.
import { escapeHtml } from "../../basics/common/escape-html";
import { normalizeHighlightText, sourceRange } from "../common/fold";

/** Escaped markup with every occurrence of the whole query in a mark. */
export function highlightTerm(text: string, query: string): string {
  const needle = normalizeHighlightText(query).trim();
  if (!needle) return escapeHtml(text);
  const folded = normalizeHighlightText(text);
  let markup = "";
  let end = 0;
  for (let at = folded.indexOf(needle); at >= 0; at = folded.indexOf(needle, at + needle.length)) {
    const range = sourceRange(text, normalizeHighlightText, at, at + needle.length);
    if (range.start < end) continue;
    const match = text.slice(range.start, range.end);
    markup += `${escapeHtml(text.slice(end, range.start))}<mark>${escapeHtml(match)}</mark>`;
    end = range.end;
  }
  return markup + escapeHtml(text.slice(end));
}
