// The row of figures on the classic start page. Each leads to what it counts.
import { escapeHtml } from "../../editor/common/escape-html";
import { navigateTo } from "../../frame/page/router";
import { type MessageKey, pluralWord, t } from "../../i18n/page/i18n";
import { type DashboardIcon, renderDashboardIcon } from "../common/dashboard-icons";
import type { DashboardData } from "./dashboard-data";
import { messageHtml } from "./markup";

/**
 * `emptyTitle` and `emptyHint` work as a pair; figureHtml() shows neither if one is missing.
 */
interface Figure {
  id: string;
  count: number;
  icon: DashboardIcon;
  label: string;
  /** How to get the first one, told where there is none. */
  emptyTitle?: MessageKey;
  emptyHint?: MessageKey;
}

/**
 * Returns markup without listeners. bindFigures() finds the buttons again by the ids given here,
 * so an id has to be changed in both places.
 */
export function figuresHtml({ model, topicCount }: DashboardData): string {
  const { notes, stats } = model;
  const noteWord = pluralWord(notes.length, t("category.note"), t("app.noteMany"));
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
  return `<div class="stats-widget">${figures.map(figureHtml).join("")}</div>`;
}

/**
 * Must run once the markup of figuresHtml() is inside `page`. An id that is not found is passed
 * over silently. The search stays within `page`, which therefore need not be in the document yet.
 */
export function bindFigures(page: HTMLElement): void {
  const onClick = (id: string, act: () => unknown) =>
    page.querySelector(`#${id}`)?.addEventListener("click", act);
  const scrollTo = (id: string) => {
    // People who asked their system for less motion get a jump instead of a glide.
    const behavior = matchMedia("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth";
    page.querySelector(`#${id}`)?.scrollIntoView({ behavior });
  };
  // The targets are the section ids that noteArea() forms from its names: "all" gives allSection,
  // "recent" gives recentSection.
  onClick("statChipNotes", () => scrollTo("allSection"));
  onClick("statChipWeek", () => scrollTo("recentSection"));
  onClick("statChipTopics", () => navigateTo("#stats"));
  onClick("statChipTags", () => navigateTo("#tags"));
}

function figureHtml({ id, count, icon, label, emptyTitle, emptyHint }: Figure): string {
  // Needs a zero and both texts. With 0 topics the button gets the hint and the class is-empty; 0
  // notes edited this week stay a plain 0, because that figure has no texts.
  const isEmpty = count === 0 && emptyTitle && emptyHint;
  const hint = isEmpty
    ? `<span class="stat-empty-hint"><strong>${messageHtml(emptyTitle)}</strong> ${messageHtml(emptyHint)}</span>`
    : "";
  // The label is plain text and is escaped here; the icon is already markup.
  return `<button type="button" class="stat-chip${isEmpty ? " is-empty" : ""}" id="${id}"><span class="stat-num">${count}</span><span class="stat-label">${renderDashboardIcon(icon)}${escapeHtml(label)}</span>${hint}</button>`;
}
