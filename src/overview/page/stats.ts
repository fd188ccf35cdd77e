// The statistics of the wiki and how each design shows them. Nothing on the page can be clicked, and
// archived notes take part in no figure.

import { inOwnFrame } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import { collectMainCategories, collectSubCategories } from "../../frame/page/categories";
import { element } from "../../frame/page/element";
import { flattenNotes, textsRevision } from "../../frame/page/filesystem";
import { appDateLocale } from "../../frame/page/format";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { state } from "../../frame/page/state";
import { pluralWord, t } from "../../i18n/page/i18n";
import { titleText } from "../../wiki/common/notes";
import type { NoteNode, TreeNode } from "../../wiki/common/records";
import { activeNotes } from "../common/dashboard-view-model";
import { buildTagCloudViewModel, type TagCount } from "../common/tags-data";
import { prepareDashboard } from "./dashboard-data";

/** Classes, and how a part of the page begins. */
interface StatsLook {
  page: string;
  figures: string;
  figure: string;
  number: string;
  label: string;
  columns: string;
  block: string;
  /**
   * Called once for each of the two blocks, the categories and the tags.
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

interface StatsViewModel {
  /**
   * Active notes only. The counts in categoryCounts add up to this number, which is why the bars
   * can use it as their whole.
   */
  totalNotes: number;
  mainCategoryCount: number;
  subCategoryCount: number;
  /** The largest first. The name is null for notes that lie in no category and name none. */
  categoryCounts: { name: string | null; count: number }[];
  topTags: TagCount[];
}

/**
 * Cuts off the list in the order that the tag cloud gives it; nothing is sorted again here.
 */
const TOP_TAG_LIMIT = 5;
/** In percent. */
const SMALLEST_BAR = 4;

/** Kept, so that a page drawn again shows it at once. */
let words: number | null = null;
/** Going through ten thousand notes takes time, and often none has changed. */
let lastRead: { tree: TreeNode[]; model: StatsViewModel } | null = null;

/** Serves every design but the second. */
export const renderStatsPage = (): Promise<void> =>
  drawStats({
    page: "overview-page",
    figures: "stats-widget",
    figure: "stat-chip",
    number: "stat-num",
    label: "stat-label",
    columns: "stats-columns",
    block: "stats-block",
    buildHeader: (title) => element("h2", { class: "tag-section-heading" }, title),
    bars: "stats-bar-list",
    bar: "stats-bar-row",
    barLabel: "stats-bar-label",
    barTrack: "stats-bar-track",
    barFill: "stats-bar-fill",
    barCount: "stats-bar-count",
    tags: "tag-cloud",
    tag: "tag-chip",
    tagCount: "tag-count",
  });

/**
 * Hands over the same parts as the other design under other classes. Only the header is built
 * differently: its rule is mere decoration and therefore hidden from screen readers.
 */
export const renderStatsPageDesign2 = (): Promise<void> =>
  drawStats({
    page: "stats-view-d2",
    figures: "d2-stats-headline",
    figure: "d2-stats-metric",
    number: "d2-stats-num",
    label: "d2-stats-label",
    columns: "d2-stats-columns",
    block: "d2-stats-section",
    buildHeader: (title) =>
      element(
        "header",
        { class: "d2-stats-section-header" },
        element("h2", {}, title),
        element("span", { class: "d2-stats-section-rule", "aria-hidden": "true" }),
      ),
    bars: "d2-stats-bar-list",
    bar: "d2-stats-bar-row",
    barLabel: "d2-stats-bar-label",
    barTrack: "d2-stats-bar-track",
    barFill: "d2-stats-bar-fill",
    barCount: "d2-stats-bar-count",
    tags: "d2-stats-tag-cloud",
    tag: "d2-stats-tag-chip",
    tagCount: "d2-stats-tag-count",
  });

/**
 * Puts the whole page up at once, with the word count known so far, and resolves without waiting
 * for the new count. That one comes in later and changes a single figure.
 */
async function drawStats(look: StatsLook): Promise<void> {
  // Taken before anything else, so that it stands for this drawing and can tell later whether
  // another one has followed.
  const isCurrent = currentRender();
  setBreadcrumb(t("statsView.title"));
  setActiveNav();
  const model = readStats();
  // Built apart from the other figures, because the late answer has to fill this very element
  // again after it has been placed on the page.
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
  // The catch stands before the then, so a failed count goes the same way as a good one: it is
  // kept and shown as 0, and no rejection is left unhandled.
  void vrelkaAPI.texts
    .countWords(textsRevision())
    .catch(() => 0)
    .then((counted) => {
      // Kept even if the user has left the page, since the next drawing starts with it. Only the
      // writing into the figure depends on the page still being current.
      words = counted;
      if (isCurrent()) showWords(wordFigure, look);
    });
}

function showWords(figure: HTMLElement, look: StatsLook): void {
  const word = pluralWord(words ?? 0, t("statsView.wordSingular"), t("statsView.wordPlural"));
  // Null means that no count has come back yet and gives a dash, while a counted 0 is shown as a
  // number. With a German locale 2468 becomes 2.468.
  const number = words === null ? "–" : words.toLocaleString(appDateLocale());
  fillFigure(figure, look, number, `${word} ${t("statsView.wordsTotal")}`);
}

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
 * Replaces what the element held, so it serves a new figure as well as the second filling of the
 * word figure. The space between the spans keeps number and label apart in the plain text, as in
 * "1 Notiz".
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
    // The share is taken of all active notes, not of the largest category: 40 of 43 gives 93.02%,
    // and 1 of 43 would give 2.33% but is drawn with 4%. The widths may thus add up to more than
    // 100. Without notes there are no entries, so nothing is divided by zero.
    fill.style.width = `${Math.max(SMALLEST_BAR, (count / totalNotes) * 100)}%`;
    // The track is hidden from screen readers, because the count beside it says the same in text.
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
    bars.length > 0
      ? element("ul", { class: look.bars }, ...bars)
      : element("p", { class: "home-sub" }, t("app.dash.noNotes")),
  );
}

function topTags({ topTags: tags }: StatsViewModel, look: StatsLook): HTMLElement {
  const chips = tags.map(({ name, count }) =>
    element(
      "li",
      { class: look.tag },
      `${name} `,
      element("span", { class: look.tagCount }, String(count)),
    ),
  );
  return element(
    "section",
    { class: look.block },
    look.buildHeader(t("statsView.topTags")),
    chips.length > 0
      ? element("ul", { class: look.tags }, ...chips)
      : element("p", { class: "home-sub" }, t("statsView.noTagsYet")),
  );
}

/** While the page before still stands. */
export async function prepareStats(): Promise<void> {
  // The dashboard's data comes first, then the statistics are computed in a frame of their own.
  // The result is not passed on: it stays in lastRead, where drawStats finds it as long as the
  // tree is still the same.
  await prepareDashboard();
  await inOwnFrame(readStats);
}

/**
 * Compares the tree by identity, not by content. A change must therefore put a new array into the
 * state; a tree altered in place would go on showing the old figures.
 */
function readStats(): StatsViewModel {
  const { tree } = state;
  if (lastRead?.tree !== tree) lastRead = { tree, model: buildStatsViewModel(tree) };
  return lastRead.model;
}

/**
 * Total, categories and tags come from the active notes, while the two category figures are
 * collected from the tree itself. That is how a folder without any note can count as a main
 * category.
 */
function buildStatsViewModel(tree: TreeNode[]): StatsViewModel {
  const notes = activeNotes(flattenNotes(tree));
  return {
    totalNotes: notes.length,
    mainCategoryCount: collectMainCategories(tree).length,
    subCategoryCount: collectSubCategories(tree).length,
    categoryCounts: countCategories(notes),
    topTags: buildTagCloudViewModel(notes).tags.slice(0, TOP_TAG_LIMIT),
  };
}

/**
 * A Map takes null as a key and has no inherited names, so notes without a category get an entry
 * of their own and a category called "constructor" is counted like the others.
 */
function countCategories(notes: NoteNode[]): StatsViewModel["categoryCounts"] {
  const counts = new Map<string | null, number>();
  for (const { relPath, frontmatter } of notes) {
    // Notes from elsewhere name none, and lie in one all the same.
    const [folder = ""] = relPath.split("/").slice(0, -1);
    // Haus/0.md without a category of its own counts for Haus. For oben.md no folder is left after
    // the file name is cut off, so the name is empty and becomes null.
    const name = titleText(frontmatter.mainCategory, folder) || null;
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  // The sort is stable: categories with equal counts stay in the order in which the notes first
  // named them.
  return [...counts]
    .map(([name, count]) => ({ name, count }))
    .sort((one, other) => other.count - one.count);
}
