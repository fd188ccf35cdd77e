// Draws the start page of the second design, which lies open like a book: the notes on its left page,
// and on the right one what waits and what is needed often.

import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { formatAbsoluteDate, formatRelativeTime } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { incomingRoute, tagRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { els } from "../../frame/page/state";
import { pluralWord, t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import {
  D2_QUICK_ACCESS_MAX,
  type DashboardViewModel,
  dashboardNoteDate,
} from "../common/dashboard-view-model";
import { buildTagCloudViewModel } from "../common/tags-data";
import { type DashboardData, excerptOf, readDashboard, showExcerptsLater } from "./dashboard-data";
import { mountDashboardStatusTiles } from "./dashboard-status-tiles";
import { continueWorkingParts, greetingFor, tagChipName } from "./dashboard-texts";
import { bindDashboardTipButton } from "./dashboard-tips";
import { buildDashboardRowDesign2, noteIcon, openNote } from "./note-rows";
import { emptyWiki } from "./page-parts";
import { bindShowMore, type OpenableList, showMoreButton } from "./show-more";

/**
 * The card lists this many entries, while its count covers the whole inbox.
 */
const SHOWN_ENTRIES = 3;
const SHOWN_TAGS = 5;

/** Kept, so that a page drawn again shows the inbox at once. */
let incoming: unknown[] = [];

/**
 * Draws in two steps. What can be read at once goes onto the page first, with the inbox as the
 * last drawing left it; then excerpts and the fresh inbox are requested and filled in when they
 * come. Neither is awaited, so a slow answer doesn't hold up the page. An empty wiki has no rows
 * and no rail to fill, so it stops after starting the request that the sidebar needs.
 */
export async function renderHomeDesign2(): Promise<void> {
  // Taken at the start, so that late answers can tell whether this drawing is still the one on
  // display.
  const isCurrent = currentRender();
  setBreadcrumb(t("home.breadcrumb"));
  setActiveNav();
  const data = readDashboard();
  const isEmpty = data.model.notes.length === 0;
  const page = element("div", { class: "dashboard-view-d2" });
  page.append(isEmpty ? emptyPage() : fullPage(data));
  replaceContent(page);
  // Must follow replaceContent: the button is looked up by its id in the document, where the new
  // page's button isn't found any earlier.
  bindDashboardTipButton(data.tipContext);
  if (!isEmpty) mountDashboardStatusTiles();

  // The sidebar's count of the inbox comes with its entries, in an empty wiki too.
  const inbox = features.navigation.loadIncomingWithSidebarCount().catch(() => []);
  if (isEmpty) return;
  showExcerptsLater(page, isCurrent, ".d2-dash-excerpt");
  void showLateInbox(page, inbox, isCurrent);
}

/**
 * Exchanges the inbox card for one with fresh entries, if this drawing is still current.
 */
async function showLateInbox(
  page: HTMLElement,
  inbox: Promise<unknown[]>,
  isCurrent: () => boolean,
): Promise<void> {
  // A failed request arrives here as an empty list, because the caller has already caught it; the
  // card then shows an empty inbox.
  const entries = await inbox;
  // Stands before the assignment, so an outdated answer changes neither the card nor the kept
  // entries. If a first drawing answers with 1 entry after a second one has answered with 2, the 2
  // remain.
  if (!isCurrent()) return;
  incoming = entries;
  const shown = page.querySelector("#d2DashIncomingCard");
  const card = incomingCard(incoming);
  // An equal card stays where it is and keeps the focus if one of its buttons has it. Otherwise
  // the whole card is replaced, as the new buttons bring their own listeners.
  if (!shown?.isEqualNode(card)) shown?.replaceWith(card);
}

/**
 * Both lists come from the same notes, so both get the same total. They differ in order, in the
 * form of the date and in the mark on the newest note.
 */
function fullPage(data: DashboardData): HTMLElement {
  const { model } = data;
  const total = element("span", { class: "d2-dash-section-count" }, String(model.notes.length));
  const order = element("span", { class: "d2-dash-section-sort" }, t("home.sortedByTitle"));
  const main = mainColumn(titleRow(data), t("app.dash.showTip"));
  main.append(
    element(
      "div",
      { class: "d2-dash-body" },
      noteArea({
        name: "recent",
        heading: [t("home.recentSection"), rule()],
        first: model.recent,
        rest: model.recentRest,
        total: model.notes.length,
        dateLabel: formatRelativeTime,
        highlightsFirst: true,
      }),
      noteArea({
        name: "all",
        heading: [t("home.allSection"), total, rule(), order],
        first: model.allFirst,
        rest: model.allRest,
        total: model.notes.length,
        dateLabel: formatAbsoluteDate,
      }),
    ),
  );
  // `incoming` is still the list of an earlier drawing here, or empty at the first one;
  // showLateInbox corrects the card.
  return element("div", { class: "d2-dash-layout" }, main, homeRail(model, incoming));
}

/**
 * Keeps the header with its tip button but has neither a title nor a rail.
 */
function emptyPage(): HTMLElement {
  const main = mainColumn("", t("home.tipBtnTitle"));
  main.append(emptyWiki());
  return main;
}

/**
 * Makes the header and leaves the body to the caller. The tip button does nothing yet:
 * bindDashboardTipButton finds it by its id once the page is in the document, so the id has to
 * stay the same there and here. It shows only a drawing, which is why its name is given as title
 * and label.
 */
function mainColumn(title: HTMLElement | "", tipName: string): HTMLElement {
  const tip = element("button", {
    type: "button",
    class: "d2-dash-icon-btn",
    id: "dashboardTipBtn",
    title: tipName,
    "aria-label": tipName,
  });
  tip.innerHTML = renderIconHtml("projects/lightbulb");
  return element(
    "div",
    { class: "d2-dash-main" },
    element(
      "header",
      { class: "home-header-row" },
      element("div", { class: "home-header-text" }, title),
      element("div", { class: "dashboard-header-actions" }, tip),
    ),
  );
}

function titleRow(data: DashboardData): HTMLElement {
  const { config, model } = data;
  const heading = element("h2", { class: "home-heading" });
  // greetingFor returns escaped markup; set as plain text, a name with "<" would show as "&lt;".
  heading.innerHTML = greetingFor(readSetting(config, "wikiName"));
  // The recent notes start with the newest, so the first is the one to continue with. If there is
  // none, the button is left out.
  const [lastEdited] = model.recent;
  return element(
    "div",
    { class: "d2-dash-title-row" },
    heading,
    ...(lastEdited ? [continueButton(lastEdited)] : []),
    figures(data),
  );
}

/** A bookmark at the note that was edited last. */
function continueButton(note: NoteNode): HTMLElement {
  const { prefix, title } = continueWorkingParts(note);
  // Makes a tag of the prefix: "Weiterarbeiten:" becomes "WEITERARBEITEN". Only a colon at the end
  // goes, and the trim after it removes a blank that stood before the colon.
  const tag = prefix.replace(/:$/, "").trim().toLocaleUpperCase();
  // The character behind the triangle asks for its plain text form, as some systems would draw a
  // coloured emoji.
  const button = element(
    "button",
    {
      type: "button",
      class: "d2-dash-continue-btn",
      id: "btnContinueWorkingD2",
      title: t("home.continueWorkingTitle"),
    },
    element("span", { class: "d2-continue-tag" }, `▶\uFE0E ${tag}`),
    element("strong", { class: "d2-continue-title" }, title),
    element("span", { class: "d2-continue-arrow", "aria-hidden": "true" }, "→"),
  );
  button.addEventListener("click", () => openNote(note));
  return button;
}

function figures({ model, topicCount }: DashboardData): HTMLElement {
  const { notes, stats } = model;
  // The trim drops the blank that an empty `look` leaves in the class. The blank before the word
  // keeps it apart from the number.
  const count = (number: number, word: string, look = "") =>
    element(
      "span",
      { class: `d2-dash-stat ${look}`.trim() },
      element("b", {}, String(number)),
      ` ${word}`,
    );
  // For words that change with the number, such as 1 note and 2 notes. The edits of this week have
  // a single wording and use `count` directly.
  const counted = (number: number, one: string, many: string) =>
    count(number, pluralWord(number, one, many));
  return element(
    "div",
    { class: "d2-dash-stats" },
    counted(notes.length, t("app.noteOne"), t("app.noteMany")),
    count(stats.editedThisWeek, t("home.editedThisWeek"), "is-accent"),
    counted(topicCount, t("home.topicSingular"), t("home.topicPlural")),
    counted(stats.tagCount, t("home.tagSingular"), t("home.tagPlural")),
  );
}

/**
 * One section with a heading and a list, plus a button if notes are left over. `first` is drawn
 * right away, whereas `rest` goes to bindShowMore, which builds its rows through the same
 * function, so early and late rows look alike.
 */
function noteArea({
  name,
  heading: [title = "", ...beside],
  first,
  rest,
  total,
  dateLabel,
  highlightsFirst = false,
}: {
  /** Begins the ids of the area, its list and its button. */
  name: "recent" | "all";
  /**
   * The first item becomes the heading; the others stand beside it.
   */
  heading: (string | HTMLElement)[];
  first: NoteNode[];
  rest: OpenableList<NoteNode>["rest"];
  total: number;
  dateLabel: (date: string) => string;
  highlightsFirst?: boolean;
}): HTMLElement {
  const row = (note: NoteNode, isHighlighted = false) =>
    buildDashboardRowDesign2(
      note,
      excerptOf(note),
      dateLabel(dashboardNoteDate(note)),
      isHighlighted,
    );
  const header = element(
    "header",
    { class: "d2-dash-section-header" },
    element("h2", {}, title),
    ...beside,
  );
  // The mark depends on the place in `first`, so it relies on the newest note standing there at
  // the front.
  const list = element(
    "div",
    { class: "d2-dash-list", id: `${name}ListD2` },
    ...first.map((note, index) => row(note, highlightsFirst && index === 0)),
  );
  // `total` counts all notes, not the remaining ones: 12 notes with 4 drawn get a button, 4 with 4
  // get none.
  if (total > first.length) {
    const more = showMoreButton({ class: "d2-dash-show-more", id: `${name}ShowMoreD2` }, total);
    header.append(more);
    bindShowMore(more, {
      list,
      rest,
      total,
      // Passes on the note alone, so no further argument can end up as `isHighlighted` and mark a
      // later row.
      build: (note) => row(note),
      scroller: els.contentScroll,
    });
  }
  return element("section", { class: "d2-dash-section", id: `${name}SectionD2` }, header, list);
}

const rule = (): HTMLElement =>
  element("span", { class: "d2-dash-section-rule", "aria-hidden": "true" });

/** `incoming` holds the entries of the inbox, newest first. */
function homeRail(model: DashboardViewModel, incoming: readonly unknown[]): HTMLElement {
  // Works with the entries it is handed; the parameter hides the module's variable of the same
  // name.
  return element(
    "aside",
    { class: "d2-dash-rail", id: "d2DashRail" },
    incomingCard(incoming),
    quickAccessCard(model.pinnedAll.slice(0, D2_QUICK_ACCESS_MAX)),
    tagsCard(model.notes),
  );
}

/**
 * Used for the first drawing and again by showLateInbox, which compares the two results. The same
 * entries should therefore give the same elements, ids and texts.
 */
function incomingCard(entries: readonly unknown[]): HTMLElement {
  const toInbox = button("d2-dash-rail-link", () => navigateTo("#incoming"), t("home.processBtn"));
  toInbox.id = "d2DashIncomingLink";
  const count = element(
    "span",
    { class: "d2-dash-section-count", id: "d2DashIncomingCount" },
    entries.length > 0 ? String(entries.length) : "",
  );
  // Only the entries on display are prepared; the count above has already taken the full length.
  const shown = features.inbox.buildIncomingViewModel(entries.slice(0, SHOWN_ENTRIES)).entries;
  const items = shown.map(({ id, title, typeLabel, createdAt }) => {
    const item = button(
      "d2-dash-incoming-item",
      () => navigateTo(incomingRoute(id ?? "")),
      element("span", { class: "d2-dash-incoming-title" }, title),
      element(
        "span",
        { class: "d2-dash-incoming-meta" },
        `${typeLabel} · ${formatRelativeTime(createdAt)}`,
      ),
    );
    item.setAttribute("aria-label", t("app.dash.openIncomingAria", { type: typeLabel, title }));
    return item;
  });
  const none = items.length === 0 && emptyText(t("app.dash.noNewIncoming"));
  // The list element is there with or without entries, so its id can be relied on.
  const list = element("div", { id: "d2DashIncomingList" }, ...(none ? [none] : items));
  const card = railCard("d2-dash-rail-incoming", [t("home.incomingSection"), count, toInbox], list);
  // showLateInbox finds the card by this id, and the new card must carry it too for the next
  // exchange.
  card.id = "d2DashIncomingCard";
  return card;
}

/**
 * Numbers the notes by their place, from 1 upwards, for the slot, the key hint and the label
 * alike.
 */
function quickAccessCard(notes: NoteNode[]): HTMLElement {
  const items = notes.map((note, index) => {
    const slot = String(index + 1);
    const title = noteTitle(note);
    // Number and key hint are hidden from screen readers, which get both facts from the button's
    // label.
    const hidden = { "aria-hidden": "true" };
    const item = button(
      "d2-dash-quick-item",
      () => openNote(note),
      element("span", { class: "d2-dash-quick-slot", ...hidden }, slot),
      noteIcon("d2-dash-quick-icon", note, "pinned"),
      element("span", { class: "d2-dash-quick-title" }, title),
      element(
        "kbd",
        { class: "d2-dash-quick-kbd", ...hidden },
        `${t("shortcuts.ctrlKey")} ${slot}`,
      ),
    );
    item.dataset.relpath = note.relPath;
    item.setAttribute("aria-label", t("app.quickAccessAria", { slot, title }));
    return item;
  });
  return railCard(
    "d2-dash-rail-quick",
    [t("home.quickAccessTitle")],
    items.length > 0
      ? element("div", { id: "d2DashQuickList" }, ...items)
      : emptyText(t("home.noQuickAccessBody")),
  );
}

/**
 * Shows the front of the tag list and sums up what is left in a chip that leads to the page of all
 * tags.
 */
function tagsCard(notes: NoteNode[]): HTMLElement {
  const { tags, totalTagCount } = buildTagCloudViewModel(notes);
  const chips = tags.slice(0, SHOWN_TAGS).map(({ name, count }) => {
    const number = element("span", { class: "d2-dash-tag-count" }, String(count));
    const chip = button("d2-dash-tag-chip", () => navigateTo(tagRoute(name)), `${name} `, number);
    // The bare number in the chip doesn't say what it counts, so the label puts it into words.
    chip.setAttribute("aria-label", tagChipName(name, count));
    return chip;
  });
  // Seven tags with five chips give "+2"; when every tag has its chip the difference is 0 and the
  // extra chip is left out.
  const more = totalTagCount - chips.length;
  if (more > 0) {
    const chip = button("d2-dash-tag-chip", () => navigateTo("#tags"), `+${more}`);
    chip.classList.add("d2-dash-tag-chip-more");
    chip.setAttribute("aria-label", t("app.dash.moreTags", { count: more }));
    chips.push(chip);
  }
  return railCard(
    "d2-dash-rail-tags",
    [t("home.frequentTags")],
    chips.length > 0
      ? element("div", { class: "d2-dash-tag-chips", id: "d2DashTagChips" }, ...chips)
      : emptyText(t("home.noTagsAssigned")),
  );
}

/**
 * Gives the three cards the same frame: the first item of the list becomes the heading, and
 * whatever follows stands beside it.
 */
function railCard(
  className: string,
  [title = "", ...beside]: (string | Node)[],
  content: HTMLElement,
): HTMLElement {
  return element(
    "section",
    { class: `d2-dash-rail-card ${className}` },
    element("header", { class: "d2-dash-section-header" }, element("h2", {}, title), ...beside),
    content,
  );
}

const emptyText = (text: string): HTMLElement =>
  element("p", { class: "d2-dash-rail-empty" }, text);

function button(
  className: string,
  act: () => unknown,
  ...content: (string | Node)[]
): HTMLButtonElement {
  // With the type set, the button wouldn't submit a form around it.
  const made = element("button", { type: "button", class: className }, ...content);
  // The result is dropped, so actions that return a promise and those that return nothing can be
  // passed alike.
  made.addEventListener("click", () => void act());
  return made;
}
