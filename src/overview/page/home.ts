// Draws the start page of the classic design, which also serves the third design and downloaded ones.

import { escapeHtml } from "../../basics/common/escape-html";
import { element } from "../../frame/page/element";
import { formatAbsoluteDate, formatRelativeTime } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { type MessageKey, pluralWord, t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import { type DashboardIcon, renderDashboardIcon } from "../common/dashboard-icons";
import { type DashboardViewModel, dashboardNoteDate } from "../common/dashboard-view-model";
import { type DashboardData, excerptOf, readDashboard, showExcerptsLater } from "./dashboard-data";
import { mountDashboardStatusTiles } from "./dashboard-status-tiles";
import { dashboardContextLineText, dashboardSubLineText, greetingFor } from "./dashboard-texts";
import { bindDashboardTipButton } from "./dashboard-tips";
import { buildDashboardRow } from "./note-rows";
import { emptyWiki, messageHtml } from "./page-parts";
import { bindShowMore, type OpenableList, showMoreButton } from "./show-more";

/**
 * A figure is a button in the strip. The two texts for zero work as a pair: firstStepHtml() writes
 * nothing if one is missing.
 */
interface Figure {
  id: string;
  count: number;
  icon: DashboardIcon;
  label: string;
  /** How to get the first one, told below the figures where there is none. */
  emptyTitle?: MessageKey;
  emptyHint?: MessageKey;
}

/**
 * Describes one of the two lists of notes. `first` is drawn at once and `rest` supplies what
 * follows it; `total` counts both together.
 */
interface NoteArea {
  /** Begins the ids of the area, its list and its button. */
  name: "recent" | "all";
  title: string;
  first: NoteNode[];
  rest: OpenableList<NoteNode>["rest"];
  total: number;
  buildRow: (note: NoteNode) => HTMLElement;
}

/**
 * Applies to an opened list; a closed one shows its first rows without a limit.
 */
const MOST_VISIBLE_ROWS = 12;

/**
 * Draws the page in one go and leaves excerpts and status tiles to follow. `isCurrent` is taken at
 * the very start, so that late texts can tell whether this drawing is still the shown one.
 */
export async function renderHome(): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("home.breadcrumb"));
  setActiveNav();
  const data = readDashboard();
  // Archived notes are not among these, so a wiki that holds nothing else is drawn as empty too.
  const isEmpty = data.model.notes.length === 0;
  const page = isEmpty ? emptyPage() : fullPage(data);
  replaceContent(page);
  // Both kinds of page carry the button for tips, so it is bound before the empty page returns.
  // The call gets no element and therefore follows replaceContent().
  bindDashboardTipButton(data.tipContext);
  if (isEmpty) return;

  mountDashboardStatusTiles();
  // The rows are built with the excerpts known so far; the selector names the places where missing
  // ones are filled in.
  showExcerptsLater(page, isCurrent, ".dr-excerpt");
}

/**
 * Assembles the page while it is still detached. The listeners search within `page`, so they can
 * be bound before it is shown.
 */
function fullPage(data: DashboardData): HTMLElement {
  const { model } = data;
  const page = pageElement(headerHtml(data), "app.dash.showTip");
  const body = element("div", { class: "dashboard-body" });
  // Has to come before the append below, as setting innerHTML replaces everything in the body.
  body.innerHTML = figuresHtml(data);
  body.append(pinnedArea(model), noteAreas(data));
  page.append(body);
  bindFigures(page);
  page.querySelector("#btnContinueWorking")?.addEventListener("click", () => {
    // Reads from the same model as the line in the header, so the click opens the note that the
    // line names. Without a recent note the click does nothing.
    const [lastEdited] = model.recent;
    if (lastEdited) void navigateTo(noteRoute(lastEdited.relPath));
  });
  return page;
}

/**
 * Keeps the frame with the button for tips, under another name, and has no header text.
 */
function emptyPage(): HTMLElement {
  const page = pageElement("", "home.tipBtnTitle");
  page.append(emptyWiki());
  return page;
}

/**
 * The frame shared by the full and the empty page. `header` is inserted as markup, so callers must
 * hand over finished HTML.
 */
function pageElement(header: string, tipName: "app.dash.showTip" | "home.tipBtnTitle") {
  const page = element("div", { class: "overview-page dashboard-wrap" });
  // Used for both title and aria-label, since the button shows an icon and no text.
  const name = messageHtml(tipName);
  page.innerHTML = `<header class="home-header-row"><div class="home-header-text">${header}</div><div class="dashboard-header-actions"><button type="button" class="dashboard-tip-icon-btn" id="dashboardTipBtn" title="${name}" aria-label="${name}">${renderDashboardIcon("tip")}</button></div></header>`;
  return page;
}

/**
 * Greeting, the way back to work and a line of numbers, as markup. The line of numbers is plain
 * text and is escaped here; the greeting and the context line go in as they come.
 */
function headerHtml({ config, model }: DashboardData): string {
  const { notes, recent, stats } = model;
  const subLine = dashboardSubLineText(stats.editedThisWeek, notes.length);
  return [
    `<h2 class="home-heading">${greetingFor(readSetting(config, "wikiName"))}</h2>`,
    `<button type="button" class="home-context-line home-continue-btn" id="btnContinueWorking" title="${messageHtml("home.continueWorkingTitle")}">${dashboardContextLineText(recent[0])}</button>`,
    `<p class="home-sub">${escapeHtml(subLine)}</p>`,
  ].join("");
}

/**
 * Both lists show the same kind of row and differ in the date: recent notes tell how long ago they
 * were changed, the full list gives the day.
 */
function noteAreas({ model }: DashboardData): HTMLElement {
  const icon = renderDashboardIcon("notes");
  const recentRow = (note: NoteNode) =>
    buildDashboardRow(
      note,
      excerptOf(note),
      formatRelativeTime(dashboardNoteDate(note)),
      true,
      icon,
    );
  const row = (note: NoteNode) =>
    buildDashboardRow(
      note,
      excerptOf(note),
      formatAbsoluteDate(dashboardNoteDate(note)),
      false,
      icon,
    );
  return element(
    "div",
    { class: "dashboard-sections" },
    noteArea({
      name: "recent",
      title: t("home.recentSection"),
      first: model.recent,
      rest: model.recentRest,
      total: model.notes.length,
      buildRow: recentRow,
    }),
    noteArea({
      name: "all",
      title: t("home.allSection"),
      first: model.allFirst,
      rest: model.allRest,
      total: model.notes.length,
      buildRow: row,
    }),
  );
}

/**
 * Returns the strip of buttons followed by the hints for figures that are zero. It only makes
 * markup; bindFigures() finds the buttons by their ids afterwards.
 */
function figuresHtml({ model, topicCount }: DashboardData): string {
  const { notes, stats } = model;
  const noteWord = pluralWord(notes.length, t("app.noteOne"), t("app.noteMany"));
  const figures: Figure[] = [
    {
      id: "statChipNotes",
      count: notes.length,
      icon: "notes",
      label: `${noteWord} ${t("home.notesTotal")}`,
    },
    {
      id: "statChipWeek",
      count: stats.editedThisWeek,
      icon: "week",
      label: t("home.editedThisWeek"),
    },
    {
      id: "statChipTopics",
      count: topicCount,
      icon: "topics",
      label: pluralWord(topicCount, t("home.topicSingular"), t("home.topicPlural")),
      emptyTitle: "home.noTopicsTitle",
      emptyHint: "home.noTopicsHint",
    },
    {
      id: "statChipTags",
      count: stats.tagCount,
      icon: "tags",
      label: pluralWord(stats.tagCount, t("home.tagSingular"), t("home.tagPlural")),
      emptyTitle: "home.noTagsTitle",
      emptyHint: "home.noTagsHint",
    },
  ];
  const strip = `<div class="stats-widget">${figures.map(figureHtml).join("")}</div>`;
  // The hints stand below the whole strip and not inside the buttons. With 0 topics and 3 tags,
  // one paragraph follows, the one for topics.
  return strip + figures.map(firstStepHtml).join("");
}

/**
 * Needs the markup of figuresHtml() in `page`. Two figures scroll to a list on this page, the
 * other two lead to another route.
 */
function bindFigures(page: HTMLElement): void {
  const onClick = (id: string, act: () => unknown) =>
    page.querySelector(`#${id}`)?.addEventListener("click", act);
  const scrollTo = (id: string) => {
    // Asked at each click, so a changed system setting counts without drawing the page again.
    const behavior = matchMedia("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth";
    page.querySelector(`#${id}`)?.scrollIntoView({ behavior });
  };
  // noteArea() forms this id from the name "all", and recentSection from "recent"; renaming an
  // area would leave the figure without a target.
  onClick("statChipNotes", () => scrollTo("allSection"));
  onClick("statChipWeek", () => scrollTo("recentSection"));
  onClick("statChipTopics", () => navigateTo("#stats"));
  onClick("statChipTags", () => navigateTo("#tags"));
}

const figureHtml = ({ id, count, icon, label }: Figure): string =>
  `<button type="button" class="stat-chip" id="${id}"><span class="stat-num">${count}</span><span class="stat-label">${renderDashboardIcon(icon)}<span class="stat-name">${escapeHtml(label)}</span></span></button>`;

function firstStepHtml({ count, emptyTitle, emptyHint }: Figure): string {
  // Figures without these texts, as notes and the week, get no hint at zero.
  if (count > 0 || !emptyTitle || !emptyHint) return "";
  return `<p class="dashboard-empty-compact stat-empty-hint"><strong>${messageHtml(emptyTitle)}</strong> ${messageHtml(emptyHint)}</p>`;
}

/**
 * Decides by `pinnedAll` whether there is anything to show, and draws the chips of `pinned` first.
 */
function pinnedArea({ pinned, pinnedAll }: DashboardViewModel): HTMLElement {
  if (pinnedAll.length === 0) return noPinnedNotes();
  const strip = element(
    "div",
    { class: "pinned-strip", id: "pinnedStrip" },
    element("h2", { class: "pinned-strip-title" }, t("home.pinnedTitle")),
    ...pinned.map(pinnedChip),
  );
  if (pinnedAll.length > pinned.length) {
    const total = pinnedAll.length;
    const button = showMoreButton({ class: "pinned-show-more", id: "pinnedShowMore" }, total);
    // Continues where `pinned` ends: with 5 of 11 shown, these are the entries from index 5 on.
    // This requires both lists to have the same order.
    const rest = () => pinnedAll.slice(pinned.length);
    strip.append(button);
    // The strip serves as the list, so further chips join the heading and the button in it. It has
    // no scroller and no limit on its height.
    bindShowMore(button, { list: strip, rest, total, build: pinnedChip });
  }
  return strip;
}

function pinnedChip(note: NoteNode): HTMLElement {
  const chip = element("button", {
    type: "button",
    class: "pinned-chip",
    "data-relpath": note.relPath,
  });
  // The icon chosen for the note wins over the common pin.
  const icon = note.icon ? renderIconHtml(note.icon) : renderDashboardIcon("pinned");
  // The title is put into markup below and must be escaped for that.
  const title = escapeHtml(noteTitle(note));
  chip.innerHTML = `<span class="pinned-chip-icon" aria-hidden="true">${icon}</span><span class="pinned-chip-title">${title}</span>`;
  chip.addEventListener("click", () => void navigateTo(noteRoute(note.relPath)));
  return chip;
}

/**
 * Stands in for the strip while nothing is pinned, and tells how to change that.
 */
function noPinnedNotes(): HTMLElement {
  const area = element("section", { class: "dashboard-section pinned-empty-section" });
  area.innerHTML = [
    `<h2 class="dashboard-section-title">${renderDashboardIcon("pinned")}${messageHtml("home.pinnedTitle")}</h2>`,
    `<p class="dashboard-empty-compact"><strong>${messageHtml("home.noFavoritesTitle")}</strong> <span>${messageHtml("home.noFavoritesBody")}</span></p>`,
  ].join("");
  return area;
}

/**
 * Builds heading, list and, where needed, the button for more. The name "all" gives the ids
 * allSection, allList and allShowMore, which the figures rely on for scrolling.
 */
function noteArea({ name, title, first, rest, total, buildRow }: NoteArea): HTMLElement {
  const heading = element("h2", { class: "dashboard-section-title" }, title);
  const header = element("div", { class: "dashboard-section-header" }, heading);
  const list = element(
    "div",
    { class: "dashboard-list", id: `${name}List` },
    ...first.map(buildRow),
  );
  // With 10 first rows, 11 notes get a button and 10 do not.
  if (total > first.length) {
    const button = showMoreButton({ class: "dashboard-show-more", id: `${name}ShowMore` }, total);
    header.append(button);
    bindShowMore(button, {
      list,
      rest,
      total,
      build: buildRow,
      scroller: list,
      // Opened, the list may grow to 12 rows. Closed, the third argument is missing and defaults
      // to the number of rows, so no list counts as long and the limit is lifted again.
      onToggle: (isOpen) =>
        isOpen
          ? fitNoteListHeight(list, total, MOST_VISIBLE_ROWS)
          : fitNoteListHeight(list, first.length),
    });
  }
  return element(
    "section",
    { class: `dashboard-section ${name}`, id: `${name}Section` },
    header,
    list,
  );
}

/** Limits a list with more rows than may be seen at once; it scrolls then. */
function fitNoteListHeight(
  list: HTMLElement | null,
  totalRows: number,
  maxVisibleRows = totalRows,
): void {
  if (!list) return;
  const row = list.querySelector(".dashboard-row");
  // 12 rows still fit without scrolling, the 13th makes the list long. A list without rows has
  // nothing to measure and stays unlimited.
  const isLong = row !== null && totalRows > maxVisibleRows;
  list.classList.toggle("is-scrolling", isLong);
  // Measures a real row, so the list has to be laid out by now, which is why this runs on toggling
  // and not while building. A row of 48px gives 576px for 12 rows. The empty value removes an
  // earlier limit.
  list.style.maxHeight = isLong ? `${row.getBoundingClientRect().height * maxVisibleRows}px` : "";
}
