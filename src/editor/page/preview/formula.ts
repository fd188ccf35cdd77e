// Typesets formulas.

import { escapeHtml } from "../../../basics/common/escape-html";
import type { Formula } from "../../common/preview/inline-passes";
import { lazyLibrary } from "./lazy-library";

const typesetter = lazyLibrary(async () => (await import("katex")).default);

/** Until the typesetter is loaded, and when it fails, the formula's source is shown. */
export function formulaHtml({ source, displayMode }: Formula): string {
  try {
    const library = typesetter.get();
    if (!library) return `<span class="math-source">${escapeHtml(source)}</span>`;
    return library.renderToString(source, {
      displayMode,
      throwOnError: false,
      output: "html",
      trust: false,
      maxSize: 50,
      maxExpand: 500,
    });
  } catch {
    return `<span class="katex-error">${escapeHtml(source)}</span>`;
  }
}
