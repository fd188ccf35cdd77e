// Draws the start page of the fourth design: the way back to work, the figures of the wiki, the notes
// that were changed last and all of them; beside them the pinned ones and the categories.

import { noteCategoryLabel } from "../../frame/page/categories";
import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { flattenNotes } from "../../frame/page/filesystem";
import { appDateLocale, formatRelativeTime } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { setD4ActiveFolder } from "../../frame/page/sidebar";
import { els, expandGroups, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { FolderNode, NoteNode, TreeNode } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import { D4_ICONS } from "../common/dashboard-icons";
import { activeNotes, dashboardNoteDate } from "../common/dashboard-view-model";
import { type DashboardData, excerptOf, readDashboard, whenExcerptsCome } from "./dashboard-data";
import { mountDashboardStatusTiles } from "./dashboard-status-tiles";
import { continueWorkingParts, greetingFor } from "./dashboard-texts";
import { bindDashboardTipButton } from "./dashboard-tips";
import { figureGrid, showLateFigures } from "./home-design4-figures";
import { addSelectionCheckbox, leadToNote, openNote } from "./note-rows";
import { messageHtml, syncOffer } from "./page-parts";
import { bindShowMore, type OpenableList, showMoreButton } from "./show-more";

/**
 * One shape serves the four panels of body(). `count` is the finished text of the badge, while
 * `total` is the number that decides whether there is a button for more. `first` is drawn at once;
 * `rest` is a function that listPanel() passes on without calling it.
 */
interface ListPanel<Item> {
  /** Part of the ids of the panel, its list and its button. */
  name: "Recent" | "All" | "Quick" | "Cat";
  icon: keyof typeof D4_ICONS;
  heading: string;
  count: string;
  first: Item[];
  rest: OpenableList<Item>["rest"];
  total: number;
  build: (item: Item) => HTMLElement;
  /** Ten thousand entries are built as they come into view. */
  isLong?: boolean;
  /** In place of a list without entries. */
  emptyText?: string;
}

/**
 * One row of the category panel: either a main category without subcategories or a single
 * subcategory. openCategory() needs `parentRel` to unfold the tree down to it, and
 * `firstNoteRelPath` is null where no active note lies in it.
 */
interface CategoryBarEntry {
  displayName: string;
  name: string;
  relPath: string;
  /** The main category of a subcategory. */
  parentRel: string | null;
  /** Notes at any depth, without the archived ones. */
  count: number;
  firstNoteRelPath: string | null;
}

/**
 * With 8 bars the panel starts with 5, and its `rest` yields the other 3.
 */
const SHOWN_CATEGORIES = 5;

/**
 * Keeps the last count for categoryBars(), together with the tree it was made from. The key is the
 * identity of the array, not its content: a tree changed in place would keep its old bars, a new
 * array is counted anew. The array given here is the tree of nobody else, so the first call
 * counts.
 */
let counted: { tree: TreeNode[]; bars: readonly CategoryBarEntry[] } = { tree: [], bars: [] };

/**
 * Builds the page detached, puts it in with one call and lets slower parts follow. There is no
 * await in here: figures and excerpts arrive later through calls that get `isCurrent`, which is
 * taken before anything else so that it belongs to this drawing and not to a later one.
 */
export async function renderHomeDesign4(): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("home.breadcrumb"));
  setActiveNav();
  const data = readDashboard();
  const isEmpty = data.model.notes.length === 0;
  const page = element("div", { class: "d4-dashboard-view" }, hero(data, isEmpty));
  page.append(...(isEmpty ? [emptyWikiPanel()] : [quickActions(data), body(data)]));
  replaceContent(page);
  // This call gets the context but no element, so it stands after replaceContent(), to which the
  // page with #dashboardTipBtn has been handed by then.
  bindDashboardTipButton(data.tipContext);
  // The page of an empty wiki has no figures and no cards, so there is nothing to fill in later.
  if (isEmpty) return;

  mountDashboardStatusTiles();
  // Not awaited, so that the page stands before its late figures are known.
  void showLateFigures(page, data, isCurrent);
  whenExcerptsCome(isCurrent, () => {
    // The cards are looked up when the texts come, not when the page is built. Cards that the
    // button for more has added in the meantime thus get their text too. Each card carries its
    // path in data-relpath, which is what excerptOf() needs to find its text.
    for (const card of page.querySelectorAll<HTMLElement>(".d4-dash-note-card")) {
      showExcerpt(card, excerptOf({ relPath: card.dataset.relpath ?? "" }));
    }
  });
}

/**
 * The head is drawn for an empty wiki as well; the line below the title then leaves out today's
 * date.
 */
function hero({ config }: DashboardData, isEmpty: boolean): HTMLElement {
  const title = element("h2", { class: "d4-dash-title" });
  // The greeting is put in as markup, not as text.
  title.innerHTML = greetingFor(readSetting(config, "wikiName"));
  // The locale decides the order of the parts: 5 March 2024 reads 05.03.2024 in German and
  // 03/05/2024 in American English.
  const today = new Date().toLocaleDateString(appDateLocale(), {
    day: "2-digit",
    month: "2-digit",
    year: "numeric",
  });
  // The button shows nothing but an icon, so this text is both its tooltip and its name for screen
  // readers.
  const name = t("home.tipBtnTitle");
  const tip = element("button", {
    type: "button",
    class: "d4-dash-tool-btn",
    id: "dashboardTipBtn",
    title: name,
    "aria-label": name,
  });
  tip.innerHTML = renderIconHtml("projects/lightbulb");
  const meta = isEmpty ? [t("home.localKnowledgeBase")] : [t("home.localKnowledgeBase"), today];
  return element(
    "header",
    { class: "d4-dash-hero" },
    element(
      "div",
      { class: "d4-dash-hero-main" },
      title,
      element(
        "div",
        { class: "d4-dash-meta" },
        element("span", { class: "d4-dash-meta-item" }, meta.join(" · ")),
      ),
    ),
    element("div", { class: "d4-dash-header-actions" }, tip),
  );
}

/**
 * Takes the place of quick actions and body where there are no notes. The button gets no listener
 * here; it is marked by its data-action.
 */
function emptyWikiPanel(): HTMLElement {
  const panel = element("div", { class: "d4-dash-panel" });
  panel.innerHTML = [
    `<h3>${messageHtml("home.emptyWikiTitle")}</h3>`,
    `<p>${messageHtml("home.emptyWikiBody")}</p>`,
    `<button type="button" class="btn primary" id="d4DashEmptyNewNoteBtn" data-action="first-note">${D4_ICONS.plus}${messageHtml("home.firstNoteBtn")}</button>`,
  ].join("");
  // Has to follow the innerHTML above, which would throw away nodes appended before it. The offer
  // is spread because it comes as a list.
  panel.append(...syncOffer());
  return panel;
}

/**
 * The way back to work stands first, and is left out when the model has no recent note. The other
 * two buttons hand over to controls of the frame instead of doing the work themselves.
 */
function quickActions({ model }: DashboardData): HTMLElement {
  const bar = element("div", { class: "d4-dash-actions" });
  const [lastEdited] = model.recent;
  if (lastEdited) bar.append(resumeButton(lastEdited));
  bar.append(
    actionButton("d4DashNewNoteBtn", D4_ICONS.plus, {
      text: t("sidebar.addNote"),
      title: t("palette.cmdNewNoteTitle"),
      // Clicks the frame's own button, so a new note begins the same way from both places.
      act: () => els.btnAddNote.click(),
    }),
  );
  const search = actionButton("d4DashSearchBtn", D4_ICONS.search, {
    text: t("common.search"),
    title: t("palette.cmdSearchTitle"),
    // Moves the focus to the search field of the navigation; no search starts yet.
    act: () => els.navSearch.focus(),
  });
  // A label for the eye. The shortcut itself is not bound here.
  search.append(element("kbd", {}, `${t("shortcuts.ctrlKey")}+K`));
  bar.append(search);
  return bar;
}

/**
 * Takes just the prefix from continueWorkingParts(), because the title follows as an element of
 * its own, in its bare form and in bold.
 */
function resumeButton(note: NoteNode): HTMLElement {
  const { prefix } = continueWorkingParts(note);
  // The space at the end of the text separates the prefix from the title, which is appended as the
  // next element.
  const button = actionButton("d4DashResumeBtn", D4_ICONS.flash, {
    text: `${prefix} `,
    title: t("home.continueWorkingTitle"),
    act: () => openNote(note),
  });
  // The arrow is decoration and therefore hidden from screen readers.
  button.append(
    element("strong", {}, noteTitle(note, { bare: true })),
    element("span", { class: "d4-dash-resume-arrow", "aria-hidden": "true" }, "→"),
  );
  return button;
}

/**
 * Common build of the quick actions. `icon` is markup while `text` is plain text. Callers may
 * append more to the returned button, as resumeButton() does with the title and the search with
 * its key.
 */
function actionButton(
  id: string,
  icon: string,
  { text, title, act }: { text: string; title: string; act: () => void },
): HTMLElement {
  const button = element("button", { type: "button", class: "d4-dash-action", id, title });
  // The icon comes first, since setting innerHTML replaces whatever the button already holds.
  button.innerHTML = icon;
  button.append(element("span", {}, text));
  button.addEventListener("click", act);
  return button;
}

/**
 * Puts the figures, the two lists of notes and the two side panels together. renderHomeDesign4()
 * calls it only when there are notes, which is why the panels for recent and all notes need no
 * text for an empty list.
 */
function body(data: DashboardData): HTMLElement {
  const { model } = data;
  const total = model.notes.length;
  // Shared by both lists of notes. Date and excerpt are read when a card is built, so a card that
  // is built on opening the list uses what is known at that moment.
  const card = (note: NoteNode) => {
    const date = formatRelativeTime(dashboardNoteDate(note));
    return buildDashboardNoteCardDesign4(note, excerptOf(note), date);
  };
  const bars = categoryBars(state.tree);
  // The longest bar sets the scale for the others. The 1 keeps the divisor above zero: without it,
  // categories that all count 0 would divide by zero, and no bars at all would give -Infinity.
  const largest = Math.max(1, ...bars.map(({ count }) => count));
  return element(
    "div",
    { class: "d4-dash-body" },
    figureGrid(data),
    element(
      "div",
      { class: "d4-dash-main" },
      listPanel({
        name: "Recent",
        icon: "clock",
        heading: t("home.recentNotesTitle"),
        count: String(total),
        first: model.recent,
        rest: model.recentRest,
        total,
        build: card,
        isLong: true,
      }),
      listPanel({
        name: "All",
        icon: "document",
        heading: t("home.allSection"),
        count: `${total} · ${t("home.sortedByTitle")}`,
        first: model.allFirst,
        rest: model.allRest,
        total,
        build: card,
        isLong: true,
      }),
    ),
    element(
      "aside",
      { class: "d4-dash-side" },
      listPanel({
        name: "Quick",
        icon: "star",
        heading: t("home.quickAccessFavorites"),
        count: model.pinnedAll.length > 0 ? String(model.pinnedAll.length) : "",
        first: model.pinned,
        // Holds as long as `pinned` is the beginning of `pinnedAll`. With 5 shown of 11, the slice
        // starts at index 5 and yields the other 6.
        rest: () => model.pinnedAll.slice(model.pinned.length),
        total: model.pinnedAll.length,
        build: buildQuickItem,
        emptyText: t("home.quickAccessEmptyMsg"),
      }),
      listPanel({
        name: "Cat",
        icon: "folder",
        heading: t("home.topicsAndCategories"),
        count: String(bars.length),
        first: bars.slice(0, SHOWN_CATEGORIES),
        // Starts where the slice above ends, so no bar is missing or shown twice. Both must use
        // the same constant.
        rest: () => bars.slice(SHOWN_CATEGORIES),
        total: bars.length,
        // `largest` spans all bars, also the hidden ones, so widths stay comparable once the list
        // is opened.
        build: (entry) => buildCatRow(entry, largest),
        emptyText: t("home.noCategoriesYet"),
      }),
    ),
  );
}

/**
 * Builds a panel from its description, whatever its entries are. All ids derive from `name`: "Cat"
 * gives d4DashCatSection, d4DashCatList and d4DashCatShowMore, so two panels must not share a
 * name.
 */
function listPanel<Item>({
  name,
  icon,
  heading,
  count,
  first,
  rest,
  total,
  build,
  isLong = false,
  emptyText = "",
}: ListPanel<Item>): HTMLElement {
  const sign = element("span", { class: "d4-panel-title-icon", "aria-hidden": "true" });
  sign.innerHTML = D4_ICONS[icon];
  const header = element(
    "header",
    { class: "d4-dash-panel-header" },
    element("h3", { class: "d4-dash-panel-title" }, sign, heading),
  );
  // An empty text means no badge, which is how the pinned panel hides its zero. The categories
  // pass "0", which is not empty, and so do show it.
  if (count) header.append(element("span", { class: "d4-badge-count" }, count));

  const attributes = { class: "d4-dash-list", id: `d4Dash${name}List` };
  const list = element("div", { ...attributes, "data-first": first.length });
  if (first.length > 0) list.append(...first.map(build));
  else list.append(element("p", { class: "d4-dash-empty" }, emptyText));
  // A button appears only if something is left to show: 4 first entries of 11 get one, 4 of 4 do
  // not.
  if (total > first.length) {
    const id = `d4Dash${name}ShowMore`;
    const button = showMoreButton({ class: "d4-dash-show-more", id }, total);
    header.append(button);
    // A long list is its own scroller and says how many columns it has. For the side panels
    // `isLong` is false, and spreading false adds no properties.
    bindShowMore(button, {
      list,
      rest,
      total,
      build,
      ...(isLong && { scroller: list, columns: () => columnsOf(list) }),
      onToggle: (isOpen) => list.classList.toggle("is-expanded", isOpen),
    });
  }
  return element("section", { class: "d4-dash-panel", id: `d4Dash${name}Section` }, header, list);
}

/**
 * The computed value lists the width of each column, so "200px 200px 200px" gives 3; a list that
 * is no grid reads "none" and gives 1. It is a function called on demand because the number of
 * columns may change with the width of the window.
 */
const columnsOf = (list: HTMLElement): number =>
  getComputedStyle(list).gridTemplateColumns.split(" ").length;

/**
 * Builds a note as a link with title, date, category and path. The category pill is left out where
 * the note has none. data-relpath must stay, as the late excerpts are matched to their cards by
 * it.
 */
function buildDashboardNoteCardDesign4(
  note: NoteNode,
  excerpt: string,
  dateLabel: string,
): HTMLElement {
  const { relPath } = note;
  const title = noteTitle(note);
  const category = noteCategoryLabel(note);
  const card = element("a", {
    class: "d4-dash-note-card",
    href: noteRoute(relPath),
    draggable: "false",
    "data-relpath": relPath,
  });
  addSelectionCheckbox(card, { relPath, title }, "selectable-card");
  card.append(
    element(
      "span",
      { class: "d4-dash-note-top" },
      element("span", { class: "d4-dash-note-title" }, title),
      element("span", { class: "d4-dash-note-date" }, dateLabel),
    ),
    element(
      "span",
      { class: "d4-dash-note-meta" },
      ...(category ? [element("span", { class: "d4-dash-cat-pill" }, category)] : []),
      element("span", { class: "d4-dash-note-path" }, relPath),
    ),
  );
  // Comes after the append above, because showExcerpt() places the text behind the top row and
  // would find no place for it earlier.
  showExcerpt(card, excerpt);
  // The card has a real address, but the browser must not follow it by itself on a click; opening
  // the note is left to leadToNote(). Preventing the default does not keep other listeners from
  // running.
  card.addEventListener("click", (event) => event.preventDefault());
  leadToNote(card, { relPath, title });
  return card;
}

/** The texts may come after the card. */
function showExcerpt(card: HTMLElement, excerpt: string): void {
  // May be called again and again for the same card: an equal text changes nothing, a new one
  // replaces the old, and an empty one removes the line.
  const shown = card.querySelector(".d4-dash-note-excerpt");
  // Without a line the left side is undefined, which equals no string, so the code goes on and
  // adds one.
  if (shown?.textContent === excerpt) return;
  shown?.remove();
  if (!excerpt) return;
  const line = element("span", { class: "d4-dash-note-excerpt" }, excerpt);
  // Directly behind the top row, and thus above category and path.
  card.querySelector(".d4-dash-note-top")?.after(line);
}

/**
 * A smaller entry for the side: star and bare title, without excerpt or date. It is a plain div,
 * so what makes it lead to the note comes from leadToNote().
 */
function buildQuickItem(note: NoteNode): HTMLElement {
  const title = noteTitle(note, { bare: true });
  const item = element("div", { class: "d4-dash-quick-item", "data-relpath": note.relPath });
  item.innerHTML = D4_ICONS.star;
  item.append(element("span", { class: "d4-dash-quick-title" }, title));
  leadToNote(item, { relPath: note.relPath, title });
  return item;
}

/** The page is often drawn again while the tree is the same. */
function categoryBars(tree: TreeNode[]): readonly CategoryBarEntry[] {
  if (counted.tree !== tree) counted = { tree, bars: countCategories(tree) };
  return counted.bars;
}

/** Notes beside subcategories count in no bar. The fullest categories come first. */
function countCategories(tree: TreeNode[]): CategoryBarEntry[] {
  // Only folders of the first two levels get bars. If "Haus" holds 2 notes of its own, "Bad" with
  // 7 and "Flur" with 3, the result is "Haus / Bad" 7 and "Haus / Flur" 3. Sorting works on the
  // new array from flatMap, not on the tree, and equal counts keep the order of the tree.
  return tree
    .filter(isFolder)
    .flatMap((main) => {
      const subCategories = main.children.filter(isFolder);
      // A main category without subcategories stands for itself, and its own notes do count.
      if (subCategories.length === 0) return [barEntry(main, null)];
      return subCategories.map((sub) => barEntry(sub, main));
    })
    .sort((one, other) => other.count - one.count);
}

/**
 * Builds the row of a category, with its bar measured against `largest`, which must be at least 1.
 */
function buildCatRow(entry: CategoryBarEntry, largest: number): HTMLElement {
  const { displayName, relPath, count } = entry;
  const row = element("div", {
    class: "d4-dash-cat-row",
    "data-relpath": relPath,
    title: displayName,
  });
  row.innerHTML = D4_ICONS.folder;
  const fill = element("span", { class: "d4-dash-cat-bar-fill" });
  // A share in whole percent: 3 of 8 is 37.5 and becomes 38%. A small share can round to 0%, as 1
  // of 300 does; the number beside the bar still tells the count.
  fill.style.width = `${Math.round((count * 100) / largest)}%`;
  row.append(
    element("span", { class: "d4-dash-cat-name" }, displayName),
    element("span", { class: "d4-dash-cat-bar" }, fill),
    element("span", { class: "d4-dash-cat-count" }, String(count)),
  );
  row.addEventListener("click", () => openCategory(entry));
  // A div takes neither focus nor keys by itself, so the click alone would leave out the keyboard.
  makeKeyboardActivatable(row);
  return row;
}

/** Shows its notes in the column beside the sidebar, and the first of them in the content. */
function openCategory({ relPath, parentRel, firstNoteRelPath }: CategoryBarEntry): void {
  // The active folder and the unfolded groups are set first and the navigation is drawn
  // afterwards, so that the drawing finds the new state.
  const { navigation } = features;
  setD4ActiveFolder(relPath);
  document.body.classList.remove("d4-system-view");
  // A subcategory is visible only when its main category is open too, hence both paths for it.
  expandGroups(parentRel === null ? [relPath] : [parentRel, relPath]);
  navigation.renderNavTree();
  navigation.renderD4NotesColumn(relPath);
  // A category without active notes leaves the content as it is.
  if (firstNoteRelPath !== null) void navigateTo(noteRoute(firstNoteRelPath));
}

/**
 * Counts through all depths: the folder is flattened first, then archived notes are dropped. The
 * first note is the first of what remains, so opening a category does not lead to an archived one.
 */
function barEntry({ name, relPath, children }: FolderNode, main: FolderNode | null) {
  const notes = activeNotes(flattenNotes(children));
  return {
    displayName: main ? `${main.name} / ${name}` : name,
    name,
    relPath,
    parentRel: main?.relPath ?? null,
    count: notes.length,
    firstNoteRelPath: notes[0]?.relPath ?? null,
  };
}

/**
 * The type predicate lets filter() return FolderNode[], so that `children` can be read without a
 * cast.
 */
const isFolder = (node: TreeNode): node is FolderNode => node.type === "folder";
