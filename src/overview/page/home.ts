// Draws the start page of the classic design, which also serves the third design and downloaded ones.
import { escapeHtml } from "../../editor/common/escape-html";
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { element } from "../../frame/page/element";
import { formatAbsoluteDate, formatRelativeTime } from "../../frame/page/format";
import { currentRender } from "../../frame/page/render";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { renderDashboardIcon } from "../common/dashboard-icons";
import { dashboardNoteDate } from "../common/dashboard-view-model";
import { type DashboardData, excerptOf, readDashboard, showExcerptsLater } from "./dashboard-data";
import { buildDashboardRow } from "./dashboard-row";
import { mountDashboardStatusTiles } from "./dashboard-status-tiles";
import { dashboardContextLineText, dashboardSubLineText, greetingFor } from "./dashboard-texts";
import { bindDashboardTipButton } from "./dashboard-tips";
import { emptyWiki } from "./empty-wiki";
import { bindFigures, figuresHtml } from "./home-figures";
import { noteArea } from "./home-note-list";
import { pinnedArea } from "./home-pinned";
import { messageHtml } from "./markup";
import { replaceContent } from "./replace-content";

export async function renderHome(): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("home.breadcrumb"));
  setActiveNav();
  const data = readDashboard();
  const isEmpty = data.model.notes.length === 0;
  const page = isEmpty ? emptyPage() : fullPage(data);
  replaceContent(page);
  bindDashboardTipButton(data.tipContext);
  if (isEmpty) return;

  mountDashboardStatusTiles();
  void showExcerptsLater(page, isCurrent, ".dr-excerpt");
}

function fullPage(data: DashboardData): HTMLElement {
  const { model } = data;
  const page = pageElement(headerHtml(data), "app.dash.showTip");
  const body = element("div", { class: "dashboard-body" });
  body.innerHTML = figuresHtml(data);
  body.append(pinnedArea(model), noteAreas(data));
  page.append(body);
  bindFigures(page);
  page.querySelector("#btnContinueWorking")?.addEventListener("click", () => {
    const [lastEdited] = model.recent;
    if (lastEdited) void navigateTo(noteRoute(lastEdited.relPath));
  });
  return page;
}

function emptyPage(): HTMLElement {
  const page = pageElement("", "home.tipBtnTitle");
  page.append(emptyWiki());
  return page;
}

function pageElement(header: string, tipName: "app.dash.showTip" | "home.tipBtnTitle") {
  const page = element("div", { class: "overview-page dashboard-wrap" });
  const name = messageHtml(tipName);
  page.innerHTML = `<header class="home-header-row"><div class="home-header-text">${header}</div><div class="dashboard-header-actions"><button type="button" class="dashboard-tip-icon-btn" id="dashboardTipBtn" title="${name}" aria-label="${name}">${renderDashboardIcon("tip")}</button></div></header>`;
  return page;
}

function headerHtml({ config, model }: DashboardData): string {
  const { notes, recent, stats } = model;
  const subLine = dashboardSubLineText(stats.editedThisWeek, notes.length);
  return [
    `<h2 class="home-heading">${greetingFor(config.wikiName)}</h2>`,
    `<button type="button" class="home-context-line home-continue-btn" id="btnContinueWorking" title="${messageHtml("home.continueWorkingTitle")}">${dashboardContextLineText(recent[0])}</button>`,
    `<p class="home-sub">${escapeHtml(subLine)}</p>`,
  ].join("");
}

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
      rest: () => model.recentRest,
      total: model.notes.length,
      buildRow: recentRow,
    }),
    noteArea({
      name: "all",
      title: t("home.allSection"),
      first: model.allFirst,
      rest: () => model.all.slice(model.allCount),
      total: model.notes.length,
      buildRow: row,
    }),
  );
}
