// Draws the start page of the fourth design: the way back to work, the figures of the wiki, the notes
// that were changed last and all of them; beside them the pinned ones and the categories.
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { element } from "../../frame/page/element";
import { appDateLocale, formatRelativeTime } from "../../frame/page/format";
import { renderIconHtml } from "../../frame/page/icons";
import { currentRender } from "../../frame/page/render";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { D4_ICONS } from "../common/dashboard-icons";
import { dashboardNoteDate } from "../common/dashboard-view-model";
import {
  type DashboardData,
  excerptOf,
  loadExcerpts,
  loadMissingTexts,
  readDashboard,
} from "./dashboard-data";
import { mountDashboardStatusTiles } from "./dashboard-status-tiles";
import { continueWorkingParts, greetingFor } from "./dashboard-texts";
import { bindDashboardTipButton } from "./dashboard-tips";
import { buildCatRow, categoryBars } from "./home-design4-categories";
import { figureGrid, showLateFigures } from "./home-design4-figures";
import { buildDashboardNoteCardDesign4, buildQuickItem, showExcerpt } from "./home-design4-notes";
import { listPanel } from "./home-design4-panel";
import { messageHtml } from "./markup";
import { openNote } from "./note-entry";
import { replaceContent } from "./replace-content";

const SHOWN_CATEGORIES = 5;

export async function renderHomeDesign4(): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("home.breadcrumb"));
  setActiveNav();
  const data = readDashboard();
  const isEmpty = data.model.notes.length === 0;
  const page = element("div", { class: "d4-dashboard-view" }, hero(data, isEmpty));
  page.append(...(isEmpty ? [emptyWikiPanel()] : [quickActions(data), body(data)]));
  replaceContent(page);
  bindDashboardTipButton(data.tipContext);
  if (isEmpty) return;

  mountDashboardStatusTiles();
  void showLateFigures(page, data, isCurrent);
  void showLateExcerpts(page, data, isCurrent);
}

async function showLateExcerpts(
  page: HTMLElement,
  data: DashboardData,
  isCurrent: () => boolean,
): Promise<void> {
  await loadExcerpts();
  if (!isCurrent()) return;
  await loadMissingTexts([...data.model.recent, ...data.model.allFirst]);
  if (!isCurrent()) return;
  for (const card of page.querySelectorAll<HTMLElement>(".d4-dash-note-card")) {
    showExcerpt(card, excerptOf({ relPath: card.dataset.relpath ?? "" }));
  }
}

function hero({ config }: DashboardData, isEmpty: boolean): HTMLElement {
  const title = element("h2", { class: "d4-dash-title" });
  title.innerHTML = greetingFor(config.wikiName);
  const today = new Date().toLocaleDateString(appDateLocale(), {
    day: "2-digit",
    month: "2-digit",
    year: "numeric",
  });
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

function emptyWikiPanel(): HTMLElement {
  const panel = element("div", { class: "d4-dash-panel" });
  panel.innerHTML = [
    `<h3>${messageHtml("home.emptyWikiTitle")}</h3>`,
    `<p>${messageHtml("home.emptyWikiBody")}</p>`,
    `<button type="button" class="btn primary" id="d4DashEmptyNewNoteBtn" data-action="first-note">${D4_ICONS.plus}${messageHtml("home.firstNoteBtn")}</button>`,
  ].join("");
  return panel;
}

function quickActions({ model }: DashboardData): HTMLElement {
  const bar = element("div", { class: "d4-dash-actions" });
  const [lastEdited] = model.recent;
  if (lastEdited) bar.append(resumeButton(lastEdited));
  bar.append(
    actionButton("d4DashNewNoteBtn", D4_ICONS.plus, {
      text: t("sidebar.addNote"),
      title: t("palette.cmdNewNoteTitle"),
      act: () => els.btnAddNote.click(),
    }),
  );
  const search = actionButton("d4DashSearchBtn", D4_ICONS.search, {
    text: t("common.search"),
    title: t("palette.cmdSearchTitle"),
    act: () => els.navSearch.focus(),
  });
  search.append(element("kbd", {}, `${t("shortcuts.ctrlKey")}+K`));
  bar.append(search);
  return bar;
}

function resumeButton(note: NoteNode): HTMLElement {
  const { prefix, title } = continueWorkingParts(note);
  const button = actionButton("d4DashResumeBtn", D4_ICONS.flash, {
    text: `${prefix} `,
    title: t("home.continueWorkingTitle"),
    act: () => openNote(note),
  });
  button.append(
    element("strong", {}, title.replace(/\.md$/i, "")),
    element("span", { class: "d4-dash-resume-arrow", "aria-hidden": "true" }, "→"),
  );
  return button;
}

function actionButton(
  id: string,
  icon: string,
  { text, title, act }: { text: string; title: string; act: () => void },
): HTMLElement {
  const button = element("button", { type: "button", class: "d4-dash-action", id, title });
  button.innerHTML = icon;
  button.append(element("span", {}, text));
  button.addEventListener("click", act);
  return button;
}

function body(data: DashboardData): HTMLElement {
  const { model } = data;
  const total = model.notes.length;
  const card = (note: NoteNode) => {
    const date = formatRelativeTime(dashboardNoteDate(note));
    return buildDashboardNoteCardDesign4(note, excerptOf(note), date);
  };
  const bars = categoryBars(state.tree);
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
        rest: () => model.recentRest,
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
        rest: () => model.all.slice(model.allCount),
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
        rest: () => bars.slice(SHOWN_CATEGORIES),
        total: bars.length,
        build: (entry) => buildCatRow(entry, largest),
        emptyText: t("home.noCategoriesYet"),
      }),
    ),
  );
}
