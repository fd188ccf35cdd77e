// Everything that happens to a note's text before the Markdown converter sees it, in order.

import { escapeHtml } from "../../../basics/common/escape-html";
import { finish, type Steps } from "../../../basics/common/steps";
import type { NoteIndexEntry } from "../note-index";
import {
  renderBalkendiagrammeToPlaceholders,
  renderSaeulendiagrammeToPlaceholders,
} from "./charts";
import { renderDiagrammeToPlaceholders } from "./flow-diagram";
import {
  type Callout,
  type Formula,
  protectCodeToPlaceholders,
  type ResolvedWikiLink,
  renderCalloutsToPlaceholders,
  renderMathToPlaceholders,
  renderWikiLinksToPlaceholders,
  restoreCodePlaceholders,
} from "./inline-passes";
import { renderKanbanToPlaceholders } from "./kanban-board";
import { createPlaceholders, hide, type PlaceholderKind, type Placeholders } from "./placeholders";
import { endLongItems, replaceStretches } from "./stretches";
import { renderSummenChecklistenToPlaceholders } from "./sum-checklist-card";

/**
 * The number in a token is the index into the list of its kind, so no list may be sorted or
 * filtered on its own. `blocks` carries markup that is ready to insert, while links, formulas and
 * callouts travel as data. `placeholders` keeps the sources, from which the lines of the note can
 * be counted again.
 */
export interface PreparedMarkdown {
  text: string;
  placeholders: Placeholders;
  /** Finished markup of the blocks that the preview draws itself. */
  blocks: { kind: PlaceholderKind; html: string[] }[];
  wikiLinks: ResolvedWikiLink[];
  formulas: Formula[];
  callouts: Callout[];
}

// Blocks come before the protection of code, which would take their fences for code. Links,
// formulas and callouts come after it, so that they stay literal text in code.
export const prepareMarkdown = (
  markdown: string,
  noteIndex?: readonly NoteIndexEntry[],
): PreparedMarkdown => finish(prepareInSteps(markdown, noteIndex));

/**
 * Each pass must read the text that the one before it returned; going back to an earlier text
 * would bring back constructs already taken out. The bare yields are places where a caller may
 * pause, and the result comes with the return.
 */
export function* prepareInSteps(
  markdown: string,
  noteIndex: readonly NoteIndexEntry[] = [],
): Steps<PreparedMarkdown> {
  const written = markdown.replace(/\r\n/g, "\n");
  const placeholders = createPlaceholders(written);
  // These tokens carry no `<pre>`, so they stay within their line. Of 25 quote marks in a row the
  // first 20 remain and the other five become one token.
  const short = replaceStretches(written, (stretch) => hide(placeholders, "STRETCH", stretch));
  const itemEnds: string[] = [];
  // After an item's first line and 1000 lines that continue it, the next line becomes a LINE
  // token, whose `<pre>` ends the item. Push and hide belong together: they keep the index in
  // `itemEnds` equal to the token's number.
  const source = endLongItems(short, (line) => {
    itemEnds.push(`<p>${escapeHtml(line)}</p>`);
    return hide(placeholders, "LINE", line);
  });
  const sums = renderSummenChecklistenToPlaceholders(source, placeholders);
  const boards = renderKanbanToPlaceholders(sums.text, placeholders);
  yield;
  const diagrams = renderDiagrammeToPlaceholders(boards.text, placeholders);
  const bars = renderBalkendiagrammeToPlaceholders(diagrams.text, placeholders);
  const columns = renderSaeulendiagrammeToPlaceholders(bars.text, placeholders);
  yield;
  const code = protectCodeToPlaceholders(columns.text, placeholders);
  yield;
  const links = renderWikiLinksToPlaceholders(code, noteIndex, placeholders);
  yield;
  const formulas = renderMathToPlaceholders(links.text, placeholders);
  yield;
  const callouts = renderCalloutsToPlaceholders(formulas.text, placeholders);
  yield;
  // Code returns to the text last, when links, formulas and callouts have already been taken out
  // around it.
  return {
    text: restoreCodePlaceholders(callouts.text, placeholders),
    placeholders,
    blocks: [
      { kind: "KANBAN", html: boards.store },
      { kind: "DIAGRAMM", html: diagrams.store },
      { kind: "BALKENDIAGRAMM", html: bars.store },
      { kind: "SAEULENDIAGRAMM", html: columns.store },
      { kind: "SUMMENCHECKLISTE", html: sums.store },
      { kind: "FORMULA", html: formulas.blocks },
      { kind: "LINE", html: itemEnds },
    ],
    wikiLinks: links.store,
    formulas: formulas.store,
    callouts: callouts.store,
  };
}
