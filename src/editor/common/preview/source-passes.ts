// Everything that happens to a note's text before the Markdown converter sees it, in order.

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
import { renderSummenChecklistenToPlaceholders } from "./sum-checklist-card";

export interface PreparedMarkdown {
  text: string;
  placeholders: Placeholders;
  /** Finished markup of the blocks that the preview draws itself. */
  blocks: { kind: PlaceholderKind; html: string[] }[];
  wikiLinks: ResolvedWikiLink[];
  formulas: Formula[];
  callouts: Callout[];
}

/** Pictures written as text, and gaps: the converter would take seconds for what nobody reads. */
const LONG_STRETCH = /\bdata:[^\s"'`<>()]{500,}|(?<=\S) {500,}(?=\S)/g;
/** Nobody can tell more levels apart, and each would cost the window its time. */
const DEEP_QUOTES = /^((?: {0,3}>){20})((?: {0,3}>)+)/gm;
const DEEP_ITEMS = /^([ \t]{100})([ \t]+)(?=(?:[-*+]|\d+[.)])[ \t])/gm;

// Blocks come before the protection of code, which would take their fences for code. Links,
// formulas and callouts come after it, so that they stay literal text in code.
export const prepareMarkdown = (
  markdown: string,
  noteIndex?: readonly NoteIndexEntry[],
): PreparedMarkdown => finish(prepareInSteps(markdown, noteIndex));

export function* prepareInSteps(
  markdown: string,
  noteIndex: readonly NoteIndexEntry[] = [],
): Steps<PreparedMarkdown> {
  const written = markdown.replace(/\r\n/g, "\n");
  const placeholders = createPlaceholders(written);
  const source = written
    .replace(LONG_STRETCH, (stretch) => hide(placeholders, "STRETCH", stretch))
    .replace(DEEP_QUOTES, (_line, quotes, rest) => quotes + hide(placeholders, "STRETCH", rest))
    .replace(DEEP_ITEMS, (_line, indent, rest) => indent + hide(placeholders, "STRETCH", rest));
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
    ],
    wikiLinks: links.store,
    formulas: formulas.store,
    callouts: callouts.store,
  };
}
