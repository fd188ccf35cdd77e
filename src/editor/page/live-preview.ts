// The preview beside the editor: draws it anew and keeps what the reader opened and where they are.

import { begin, type Steps, type Work, workInTurns } from "../../basics/common/steps";
import { type MessageKey, t } from "../../i18n/page/i18n";
import type { PreviewLabels } from "../common/preview/labels";
import { lineBreaks } from "../common/source-blocks";
import { showChangedBlocks } from "./changed-blocks";
import { letKeysScroll, watchSize } from "./component/resize";
import { type EditorSearchSpec, EMPTY_SEARCH } from "./component/search-panel";
import type { GetNoteIndex } from "./component/wikilink-completion";
import { markMissingPictures, unmarkMissingPictures } from "./missing-pictures";
import { onPreviewLibraryLoaded } from "./preview/lazy-library";
import { renderInSteps } from "./preview/render-preview";
import {
  type BlockLines,
  blocksWithin,
  type DrawnBlocks,
  type LinedBlock,
  linesOf,
} from "./preview/source-lines";
import { markMatches, removeMarks } from "./search-marks";

/** Where links and pictures lead to. */
export interface PreviewPlace {
  getNoteIndex: GetNoteIndex;
  projectPath: string | null;
}

/** A text that was drawn before its page is shown, and what it was drawn from. */
export interface PreviewAhead {
  readonly of: readonly unknown[];
  readonly content: Steps<HTMLElement>;
}

export interface PreviewSource extends PreviewPlace {
  readText: () => string;
  onRendered: (pane: HTMLElement, text: string) => void;
}

/** Walking a large preview on every key in the search field would be felt. */
const SEARCH_PAUSE_MS = 200;
/** An empty pane beside a text that is there already would be seen. */
const FIRST_DRAWING_MS = 30;
/** So long the beginning of a long text is drawn before its page is shown. */
const LONG_TEXT_AHEAD_MS = 20;
/** So much is drawn at once, also where a busy machine would need many turns for it. */
const SHORT_TEXT = 5000;
/** They scroll by themselves and hold nothing that Tab reaches. */
const WIDE_BLOCKS = "pre, .math-display, .saeulen-body";
const NO_BLOCKS: DrawnBlocks = { blocks: [], end: 0 };

let open: {
  pane: HTMLElement;
  source: PreviewSource;
  unwatch: () => void;
  /** Until the first drawing has used it. */
  ahead: PreviewAhead | null;
} | null = null;
/** Counts the libraries that have arrived: what was drawn without them is outdated. */
let libraries = 0;
/** The pane was hidden when its content changed: it is drawn once it is shown or printed. */
let outdated = false;
/** The text that everything in the pane comes from; null while some of it comes from an older one. */
let drawnText: string | null = null;
/** What the pane shows, with its blocks once somebody has asked for them and all are there. */
let drawn: { lines: BlockLines; lastLine: number; known?: DrawnBlocks } | null = null;
/** The markup of a long note takes several turns. */
let drawing: Work | null = null;
/** What waits until the whole text is shown. */
let waiting: (() => void)[] = [];
/** Ends what follows the size of the wide blocks. */
let endWatching = () => {};
let search: EditorSearchSpec = EMPTY_SEARCH;
let searchTimer: ReturnType<typeof setTimeout> | undefined;

onPreviewLibraryLoaded(() => {
  libraries += 1;
  refreshPreview();
});
// Read anew by every render, so that a change of language needs no event.
const LABELS: Record<keyof PreviewLabels, MessageKey> = {
  missingLink: "app.ed.previewMissingLink",
  codeCopy: "app.ed.codeCopy",
  codeCopyAria: "app.ed.codeCopyAria",
  tableEdit: "app.ed.previewTableEdit",
  kanbanPrev: "app.ed.kanbanPrev",
  kanbanNext: "app.ed.kanbanNext",
  task: "editor.checklistPlaceholder",
  barChart: "app.edBlocks.barChart",
  columnChart: "app.edBlocks.columnChart",
  flowChart: "app.edBlocks.flowChart",
  kanbanBoard: "app.edBlocks.kanbanBoard",
  kanbanTasks: "app.edBlocks.kanbanTasks",
  sumChecklist: "app.edBlocks.sumChecklist",
  sumPaidShare: "app.edBlocks.sumPaidShare",
  sumPaid: "app.edBlocks.sumPaid",
  sumOpen: "app.edBlocks.sumOpen",
  sumTotal: "app.edBlocks.sumTotal",
};
const readLabel = (key: MessageKey): PropertyDescriptor => ({ get: () => t(key) });
globalThis.__vrelkaWikiPreviewLabels = Object.defineProperties(
  {},
  Object.fromEntries(Object.entries(LABELS).map(([name, key]) => [name, readLabel(key)])),
);

/** Draws ahead what is short, and the beginning of what is long. */
export function* drawPreviewAhead(
  pane: HTMLElement,
  text: string,
  place: Partial<PreviewPlace>,
): Steps<PreviewAhead | null> {
  if (!text.trim() || !isShown(pane)) return null;
  const noteIndex = place.getNoteIndex?.() ?? [];
  const projectPath = place.projectPath ?? null;
  const of = [text, noteIndex, projectPath, libraries];
  const steps = renderInSteps(text, { noteIndex, projectPath });
  const isShort = text.length <= SHORT_TEXT;
  return { of, content: isShort ? done(yield* steps) : begin(steps, LONG_TEXT_AHEAD_MS) };
}

/** There is nothing left to do. */
// biome-ignore lint/correctness/useYield: its callers take steps.
function* done<Result>(result: Result): Steps<Result> {
  return result;
}

export function openPreview(
  pane: HTMLElement,
  source: PreviewSource,
  ahead: PreviewAhead | null = null,
): void {
  endDrawing();
  open?.unwatch();
  const unwatch = watchSize(pane, () => isShown(pane) && drawOutdated());
  open = { pane, source, unwatch, ahead };
  refreshPreview();
}

export function refreshPreview(): void {
  if (!open) return;
  outdated = true;
  if (isShown(open.pane)) drawOutdated();
}

/** Draws at once what is left. */
export function finishPreviewDrawing(): void {
  drawOutdated();
  while (drawing) drawing.finish();
}

/** Also when the rest of it is still being drawn. */
export function isPreviewCurrent(): boolean {
  return open !== null && drawnText === open.source.readText();
}

/** Only then does the pane have its full height. */
export function whenPreviewIsDrawn(callback: () => void): void {
  if (open && isShown(open.pane)) drawOutdated();
  if (drawing) waiting.push(callback);
  else callback();
}

/** With the lines of the text on which they begin. While others take their places, those that stay. */
export function previewBlocks(): DrawnBlocks {
  const shown = open?.pane.firstElementChild;
  if (!drawn || !shown) return NO_BLOCKS;
  const known = drawn.known ?? blocksWithin(shown, drawn.lines, drawn.lastLine);
  if (!drawing) drawn.known = known;
  return drawing ? { ...known, blocks: known.blocks.filter(isThere) } : known;
}

const isThere = ({ element }: LinedBlock): boolean => element.isConnected;

export function closePreview(): void {
  clearPreviewSearch();
  endDrawing();
  open?.unwatch();
  open = null;
  drawn = null;
}

/** Marks in the preview what the editor's search finds. */
export function showSearchInPreview(spec: EditorSearchSpec): void {
  search = spec;
  clearTimeout(searchTimer);
  const mark = () => open && markMatches(open.pane, search);
  if (spec.search) searchTimer = setTimeout(mark, SEARCH_PAUSE_MS);
  else mark();
}

/** Returns whether there was a search. */
export function clearPreviewSearch(): boolean {
  const wasActive = search.search !== "";
  search = EMPTY_SEARCH;
  clearTimeout(searchTimer);
  if (open) removeMarks(open.pane);
  return wasActive;
}

function drawOutdated(): void {
  // What changes during a drawing is drawn after it: someone who types without a rest sees it too.
  if (!open || !outdated || drawing) return;
  outdated = false;
  const { pane, source } = open;
  const text = source.readText();
  const ahead = takeAhead(text, source);
  const finishDrawing = () => {
    source.onRendered(pane, text);
    markMatches(pane, search);
    for (const callback of waiting.splice(0)) callback();
    if (isShown(pane)) drawOutdated();
  };
  const unfinished = workInTurns(
    draw(pane, text, source, ahead),
    finishDrawing,
    patience(pane, text, ahead),
  );
  if (unfinished) drawing = unfinished;
}

function patience(pane: HTMLElement, text: string, ahead: PreviewAhead | null): number | undefined {
  if (pane.firstChild) return undefined;
  if (!ahead) return firstPatience(text);
  // The frame that shows a long note has enough to do with its editor.
  return text.length <= SHORT_TEXT ? undefined : 0;
}

const firstPatience = (text: string): number =>
  text.length <= SHORT_TEXT ? Number.POSITIVE_INFINITY : FIRST_DRAWING_MS;

function* draw(
  pane: HTMLElement,
  text: string,
  { getNoteIndex, projectPath }: PreviewSource,
  ahead: PreviewAhead | null,
): Steps<void> {
  try {
    const noteIndex = getNoteIndex();
    const content = text.trim()
      ? yield* ahead?.content ?? renderInSteps(text, { noteIndex, projectPath })
      : emptyState();
    drawnText = !pane.firstChild || drawnText === text ? text : null;
    // The blocks of the first drawing come one after the other, each in its place.
    const next = { lines: linesOf(content), lastLine: lineBreaks(text) + 1 };
    drawn = pane.firstChild ? { ...next, known: previewBlocks() } : next;
    const sections = foldableSections(pane);
    unmarkMissingPictures(pane);
    endKeyScrolling(pane);
    yield* showChangedBlocks(pane, content);
    markMissingPictures(pane);
    endWatching = letKeysScroll([...pane.querySelectorAll<HTMLElement>(WIDE_BLOCKS)]);
    restoreSections(pane, sections);
    drawnText = text;
    drawn = next;
  } finally {
    drawing = null;
  }
}

/** Blocks are compared by their markup: the marks are no part of it. */
function endKeyScrolling(pane: HTMLElement): void {
  endWatching();
  for (const block of pane.querySelectorAll(WIDE_BLOCKS)) block.removeAttribute("tabindex");
}

/** What was drawn from something else, or without a library that is there now, is of no use. */
function takeAhead(
  text: string,
  { getNoteIndex, projectPath }: PreviewSource,
): PreviewAhead | null {
  const ahead = open?.ahead;
  if (!open || !ahead) return null;
  open.ahead = null;
  const now = [text, getNoteIndex(), projectPath, libraries];
  return now.every((part, place) => part === ahead.of[place]) ? ahead : null;
}

function endDrawing(): void {
  waiting = [];
  drawing?.stop();
  drawing = null;
}

/** By its view mode: the engine would first lay out the whole page to name the display. */
function isShown(pane: HTMLElement): boolean {
  return pane.parentElement?.classList.contains("mode-editor") !== true;
}

interface FoldableSection {
  title: string;
  open: boolean;
}

function foldableSections(pane: HTMLElement): FoldableSection[] {
  return Array.from(pane.querySelectorAll("details"), (section) => ({
    title: sectionTitle(section),
    open: section.open,
  }));
}

/** Sections are found again by their titles, else by their places. */
function restoreSections(pane: HTMLElement, remembered: readonly FoldableSection[]): void {
  const sections = Array.from(pane.querySelectorAll("details"));
  const taken = new Set<HTMLDetailsElement>();
  remembered.forEach(({ title, open }, place) => {
    const hasTitle = (section: HTMLDetailsElement) =>
      !taken.has(section) && sectionTitle(section) === title;
    const section = (title ? sections.find(hasTitle) : undefined) ?? sections[place];
    if (!section || taken.has(section)) return;
    taken.add(section);
    section.open = open;
  });
}

function sectionTitle(section: HTMLDetailsElement): string {
  return section.querySelector("summary")?.textContent?.trim() ?? "";
}

function emptyState(): HTMLElement {
  const state = document.createElement("div");
  state.className = "preview-empty-state";
  const text = document.createElement("p");
  text.className = "preview-empty-text";
  text.textContent = t("editor.emptyNote");
  const button = document.createElement("button");
  button.type = "button";
  button.id = "btnPreviewEmptyEdit";
  button.className = "btn small preview-empty-action";
  button.textContent = t("editor.switchToEdit");
  button.addEventListener("click", () => {
    document.querySelector<HTMLElement>('#viewToggle [data-mode="editor"]')?.click();
  });
  state.append(text, button);
  return state;
}
