// The statistics of the wiki, as far as the designs share them. Nothing on the page can be clicked.
import { inTurnsWhile } from "../../editor/common/steps";
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { collectMainCategories, collectSubCategories } from "../../frame/page/categories";
import { element } from "../../frame/page/element";
import { flattenNotes, getSearchDocuments } from "../../frame/page/filesystem";
import { appDateLocale } from "../../frame/page/format";
import { stripMarkdownSyntax } from "../../frame/page/markdown-text";
import { currentRender } from "../../frame/page/render";
import { state } from "../../frame/page/state";
import { pluralWord, t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { buildStatsViewModel, countWords, type StatsViewModel } from "../common/stats-data";
import { replaceContent } from "./replace-content";

/** Classes, and how a part of the page begins. */
export interface StatsLook {
  /**
   * Goes on the outermost element of the page.
   */
  page: string;
  figures: string;
  figure: string;
  number: string;
  label: string;
  columns: string;
  block: string;
  /**
   * Gets the translated title as plain text and is called for the topics and for the tags.
   */
  buildHeader(title: string): HTMLElement;
  bars: string;
  bar: string;
  barLabel: string;
  barTrack: string;
  barFill: string;
  barCount: string;
  tags: string;
  tag: string;
  tagCount: string;
}

/**
 * In percent of the track, so that a topic with very few notes still shows a visible bar.
 */
const SMALLEST_BAR = 4;

/** Kept, so that a page drawn again shows it at once. */
let words: number | null = null;

/**
 * Draws everything that the tree alone can tell, then lets the word count follow, since that needs
 * the text of the notes. `currentRender` is taken first, so the count belongs to this drawing and
 * gives up once another page has replaced it.
 */
export async function drawStats(look: StatsLook): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("statsView.title"));
  setActiveNav();
  const notes = flattenNotes(state.tree);
  const model = buildStatsViewModel({
    notes,
    mainCategoryCount: collectMainCategories(state.tree).length,
    subCategoryCount: collectSubCategories(state.tree).length,
    stripMarkdown: stripMarkdownSyntax,
  });
  // Made here and kept, because the count fills this same element again after the page is in
  // place.
  const wordFigure = element("div", { class: look.figure });
  showWords(wordFigure, look);
  replaceContent(
    element(
      "div",
      { class: look.page },
      element("h1", { class: "home-heading" }, t("statsView.title")),
      figures(model, look, wordFigure),
      element("div", { class: look.columns }, categories(model, look), topTags(model, look)),
    ),
  );
  // Not awaited, so the page is usable while the words are counted. The result goes into `words`
  // before `showWords` reads it from there.
  void countWordsOf(notes, isCurrent).then((counted) => {
    // Compared with `undefined` and not by truth, because a count of 0 is a result that must be
    // shown.
    if (counted === undefined) return;
    words = counted;
    showWords(wordFigure, look);
  });
}

/** Answers nothing when the page was left meanwhile. */
async function countWordsOf(
  notes: NoteNode[],
  isCurrent: () => boolean,
): Promise<number | undefined> {
  // A failed read goes on with an empty list, so no rejection escapes from the call that nobody
  // awaits.
  const documents = await getSearchDocuments().catch(() => []);
  // Joins texts to notes by path, as the tree holds the notes without their bodies.
  const bodyByRelPath = new Map(documents.map(({ relPath, body }) => [relPath, body]));
  const steps = countWords({ notes, bodyByRelPath, stripMarkdown: stripMarkdownSyntax });
  return inTurnsWhile(isCurrent, steps);
}

/**
 * Called before and after the count. While `words` is null a dash stands for the number and the
 * noun takes the form for 0; a counted zero shows as "0".
 */
function showWords(figure: HTMLElement, look: StatsLook): void {
  const word = pluralWord(words ?? 0, t("statsView.wordSingular"), t("statsView.wordPlural"));
  const number = words === null ? "–" : words.toLocaleString(appDateLocale());
  fillFigure(figure, look, number, `${word} ${t("statsView.wordsTotal")}`);
}

/**
 * The word figure comes in ready-made, because `drawStats` must keep hold of it. The others are
 * final at once and are built here.
 */
function figures(model: StatsViewModel, look: StatsLook, wordFigure: HTMLElement): HTMLElement {
  const figure = (count: number, one: string, many: string) =>
    fillFigure(
      element("div", { class: look.figure }),
      look,
      String(count),
      pluralWord(count, one, many),
    );
  return element(
    "div",
    { class: look.figures },
    figure(model.totalNotes, t("statsView.noteSingular"), t("statsView.notePlural")),
    figure(
      model.mainCategoryCount,
      t("statsView.mainCategorySingular"),
      t("statsView.mainCategoryPlural"),
    ),
    figure(
      model.subCategoryCount,
      t("statsView.subCategorySingular"),
      t("statsView.subCategoryPlural"),
    ),
    wordFigure,
  );
}

/**
 * Replaces what the element held, so the word figure can be filled a second time without doubling.
 * The space keeps number and label apart when the text is read or copied without styles.
 */
function fillFigure(figure: HTMLElement, look: StatsLook, number: string, label: string) {
  figure.replaceChildren(
    element("span", { class: look.number }, number),
    " ",
    element("span", { class: look.label }, label),
  );
  return figure;
}

function categories({ categoryCounts, totalNotes }: StatsViewModel, look: StatsLook): HTMLElement {
  const bars = categoryCounts.map(({ name, count }) => {
    const fill = element("span", { class: look.barFill });
    // The share of all notes, not of the largest topic: 3 of 12 notes fill 25%, while 1 of 200
    // would be 0.5% and is raised to 4%.
    fill.style.width = `${Math.max(SMALLEST_BAR, (count / totalNotes) * 100)}%`;
    // A topic without a name gets the label for notes without one. The track is hidden from screen
    // readers, since the count beside it says the same in figures.
    return element(
      "li",
      { class: look.bar },
      element("span", { class: look.barLabel }, name ?? t("statsView.withoutTopic")),
      element("span", { class: look.barTrack, "aria-hidden": "true" }, fill),
      element("span", { class: look.barCount }, String(count)),
    );
  });
  return element(
    "section",
    { class: look.block },
    look.buildHeader(t("statsView.notesPerTopic")),
    element("ul", { class: look.bars }, ...bars),
  );
}

function topTags({ topTags: tags }: StatsViewModel, look: StatsLook): HTMLElement {
  // The space after the name keeps "name" and count from running together as text.
  const chips = tags.map(({ name, count }) =>
    element(
      "li",
      { class: look.tag },
      `${name} `,
      element("span", { class: look.tagCount }, String(count)),
    ),
  );
  // Without tags a sentence takes the place of the list, so no empty `ul` is left under the
  // header.
  return element(
    "section",
    { class: look.block },
    look.buildHeader(t("statsView.topTags")),
    chips.length > 0
      ? element("ul", { class: look.tags }, ...chips)
      : element("p", { class: "home-sub" }, t("statsView.noTagsYet")),
  );
}
