// The figures on the start page of the fourth design. Those that need the inbox or the texts of all
// notes show what was known last, until they come.

import { vrelkaAPI } from "../../bridge/page/api";
import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { textsRevision } from "../../frame/page/filesystem";
import { navigateTo } from "../../frame/page/routes/router";
import { pluralWord, t } from "../../i18n/page/i18n";
import { D4_ICONS } from "../common/dashboard-icons";
import type { DashboardData } from "./dashboard-data";
import { calculateKnowledgeHealthScore } from "./knowledge-care-figures";

interface Figure {
  id: string;
  icon: keyof typeof D4_ICONS;
  label: string;
  value: string;
  sub?: string;
  tone?: "accent" | "green" | "warning";
  /** Where it leads. */
  route?: string;
}

/** Null where it can't be told. */
interface LateFigures {
  clips: number | null;
  links: number | null;
  care: { brokenLinks: number; emptyNotes: number } | null;
}

const UNKNOWN = "–";

/** Kept, so that a page drawn again shows them at once. */
let late: LateFigures = { clips: null, links: null, care: null };

export function figureGrid(data: DashboardData): HTMLElement {
  const { model, topicCount } = data;
  const { editedThisWeek, tagCount } = model.stats;
  const figures: Figure[] = [
    {
      id: "d4KpiNotes",
      icon: "document",
      label: t("home.notesTotal"),
      value: String(model.notes.length),
      sub: `${editedThisWeek} ${t("home.editedThisWeek")}`,
    },
    {
      id: "d4KpiTopics",
      icon: "folder",
      label: t("home.topicPlural"),
      value: String(topicCount),
      route: "#stats",
    },
    {
      id: "d4KpiTags",
      icon: "link",
      label: t("home.tagPlural"),
      value: String(tagCount),
      route: "#tags",
    },
    ...lateFigures(model.notes.length),
  ];
  return element("div", { class: "d4-dash-kpi-grid" }, ...figures.map(figureCard));
}

/** Asks for what comes later and puts it in place, unless the page was drawn again meanwhile. */
export async function showLateFigures(
  page: HTMLElement,
  { model }: DashboardData,
  isCurrent: () => boolean,
): Promise<void> {
  const show = (change: Partial<LateFigures>) => {
    if (!isCurrent()) return;
    late = { ...late, ...change };
    for (const figure of lateFigures(model.notes.length)) place(page, figure);
  };
  void features.navigation.loadIncomingWithSidebarCount().then(
    ({ length }) => show({ clips: length }),
    () => show({ clips: 0 }),
  );
  const revision = textsRevision();
  const [links, care] = await Promise.all([
    vrelkaAPI.texts.countLinks(revision).catch(() => null),
    vrelkaAPI.texts.findCareIssues(revision).catch(() => null),
  ]);
  show({
    links,
    care: care && { brokenLinks: care.brokenLinks.length, emptyNotes: care.emptyNotes.length },
  });
}

function lateFigures(notes: number): Figure[] {
  const { clips, links, care } = late;
  return [linksFigure(links, notes), clipsFigure(clips), careFigure(care, notes)];
}

function linksFigure(links: number | null, notes: number): Figure {
  const figure: Figure = {
    id: "d4KpiLinks",
    icon: "link",
    label: t("home.connectionsTitle"),
    value: UNKNOWN,
  };
  if (links === null) return figure;
  const each = (links / notes).toFixed(1);
  return { ...figure, value: String(links), sub: `${each} ${t("home.linksPerNote")}` };
}

function clipsFigure(count: number | null): Figure {
  const figure: Figure = {
    id: "d4KpiIncoming",
    icon: "inbox",
    label: t("home.incomingArea"),
    value: UNKNOWN,
    route: "#incoming",
  };
  if (count === null) return figure;
  figure.value = String(count);
  if (count === 0) return { ...figure, sub: t("home.noNewClips") };
  const clips = pluralWord(count, t("home.clipSingular"), t("home.clipPlural"));
  return { ...figure, sub: t("home.clipsToProcess", { count, clips }), tone: "accent" };
}

function careFigure(care: LateFigures["care"], notes: number): Figure {
  const figure: Figure = {
    id: "d4KpiCare",
    icon: "shieldCheck",
    label: t("knowledgeCareView.title"),
    value: UNKNOWN,
    route: "#knowledge-care",
  };
  if (!care) return figure;
  const count = care.brokenLinks;
  return {
    ...figure,
    value: `${calculateKnowledgeHealthScore(notes, count, care.emptyNotes)}%`,
    sub: brokenLinksText(count),
    tone: count === 0 ? "green" : "warning",
  };
}

function brokenLinksText(count: number): string {
  if (count === 0) return t("home.brokenLinksZero");
  // The text for several doesn't bend to one.
  if (count === 1) return `1 ${t("knowledgeCareView.kpiBrokenLinkSingular")} →`;
  return t("home.brokenLinksCount", { count, links: t("home.linkPlural") });
}

function figureCard({ id, icon, label, value, sub, tone, route }: Figure): HTMLElement {
  const sign = element("span", { class: "d4-kpi-icon-box", "aria-hidden": "true" });
  sign.innerHTML = D4_ICONS[icon];
  const card = element(
    "div",
    { class: "d4-kpi-card", id },
    element("div", { class: "d4-kpi-top" }, element("span", {}, label), sign),
    element("div", { class: `d4-kpi-value ${tone ?? ""}`.trim() }, value),
  );
  if (sub) card.append(element("div", { class: "d4-kpi-sub" }, sub));
  if (route) {
    card.classList.add("interactive");
    card.addEventListener("click", () => void navigateTo(route));
    makeKeyboardActivatable(card);
  }
  return card;
}

/** An unchanged card may be under the pointer. */
function place(page: HTMLElement, figure: Figure): void {
  const shown = page.querySelector<HTMLElement>(`#${figure.id}`);
  const card = figureCard(figure);
  if (!shown?.isEqualNode(card)) shown?.replaceWith(card);
}
