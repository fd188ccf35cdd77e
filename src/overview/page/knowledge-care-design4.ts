// Knowledge care in the fourth design: a score above the lists.
import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { flattenNotes } from "../../frame/page/filesystem";
import { fillLongList } from "../../frame/page/long-list";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { els, state } from "../../frame/page/state";
import { countLabel, pluralWord, t } from "../../i18n/page/i18n";
import type { D4_ICONS } from "../common/dashboard-icons";
import { activeNotes } from "../common/dashboard-view-model";
import type {
  BrokenLinkEntry,
  CareNoteEntry,
  KnowledgeCareViewModel,
} from "../common/knowledge-care-data";
import { drawKnowledgeCare } from "./knowledge-care";
import { calculateKnowledgeHealthScore } from "./knowledge-care-figures";
import { openNote } from "./note-rows";
import { design4Hero, design4Icon, withDesign4Icon } from "./page-parts";

/**
 * Draws knowledge care as a score banner above three panels for broken links, untagged notes and
 * empty notes. renderKnowledgeCareDesign4 hands drawKnowledgeCare a page for waiting, one for
 * failure and showResult, which turns the found issues into a score and panels. Panels come in two
 * steps: panel builds the frame at once and returns a fill function, which showResult calls from
 * the callback of replaceContent. The refresh button in the hero starts the whole path again. The
 * note tree and the scroll element come from shared page state; the found issues travel as
 * arguments.
 */
type Icon = keyof typeof D4_ICONS;

/**
 * One list with its frame. Entry ties the entries to the row builder that can show them.
 */
interface Panel<Entry> {
  id: string;
  icon: Icon;
  title: string;
  count: string;
  /** Class of the count. */
  tone: "ok" | "danger" | "";
  allGood: string;
  entries: readonly Entry[];
  buildRow: (entry: Entry) => HTMLElement;
}

const PERFECT = 100;
/**
 * Lowest score that still counts as good: 4 broken links give 100 - 20 = 80, a fifth gives 75.
 */
const GOOD = 80;

export function renderKnowledgeCareDesign4(): Promise<void> {
  // `page` must stay one of the classes that buildPage sets on its root, as the page is recognised
  // by it.
  return drawKnowledgeCare({
    page: "d4-kc-view",
    buildWaiting: () => buildPage(notice(t("knowledgeCareView.checking"))),
    // The three lists come from one model, so a failure leaves none of them and the notice names
    // all three checks.
    buildFailure: () =>
      buildPage(
        notice(
          t("knowledgeCareView.linksCheckFailed"),
          t("knowledgeCareView.orgCheckFailed"),
          t("knowledgeCareView.contentCheckFailed"),
        ),
      ),
    showResult,
  });
}

function showResult(model: KnowledgeCareViewModel): void {
  const { brokenLinks, notesWithoutTags, emptyNotes } = model;
  const notes = activeNotes(flattenNotes(state.tree)).length;
  // The number of notes matters only when it is 0: then the score is 100. Otherwise 5 points go
  // for each broken link and 2 for each empty note, with 0 as the floor: 3 broken links and 4
  // empty notes give 100 - 15 - 8 = 77.
  const score = calculateKnowledgeHealthScore(notes, brokenLinks.length, emptyNotes.length);
  const issues = countLabel(
    brokenLinks.length,
    t("knowledgeCareView.issueSingular"),
    t("knowledgeCareView.issuePlural"),
  );
  // panel hides the entry type behind `built` and `fill`, so link and note panels fit in one
  // array.
  const panels = [
    panel({
      id: "d4KcLinksList",
      icon: "link",
      title: t("knowledgeCareView.sectionLinksWikilinks"),
      count: issues,
      tone: brokenLinks.length > 0 ? "danger" : "ok",
      allGood: t("knowledgeCareView.brokenLinksIntact"),
      entries: brokenLinks,
      buildRow: linkRow,
    }),
    notePanel(notesWithoutTags, {
      id: "d4KcTagsList",
      icon: "folder",
      title: t("knowledgeCareView.sectionOrgTags"),
      allGood: t("knowledgeCareView.untaggedAllGood"),
      hint: t("knowledgeCareView.untaggedHint"),
      action: t("knowledgeCareView.assignTagAction"),
    }),
    notePanel(emptyNotes, {
      id: "d4KcContentList",
      icon: "document",
      title: t("knowledgeCareView.sectionContentDocs"),
      allGood: t("knowledgeCareView.emptyDocsAllGood"),
      hint: t("knowledgeCareView.emptyDocHint"),
      action: t("knowledgeCareView.editDocAction"),
    }),
  ];
  const lists = element("div", { class: "d4-kc-sections" }, ...panels.map(({ built }) => built));
  // The lists go in without rows, and the callback adds them. A panel left out of this loop would
  // show its count above an empty list.
  replaceContent(buildPage(careBanner(score, model), lists), () => {
    for (const { fill } of panels) fill();
  });
}

function buildPage(...content: HTMLElement[]): HTMLElement {
  const name = t("knowledgeCareView.refreshTooltip");
  const refresh = element("button", {
    type: "button",
    class: "d4-dash-tool-btn",
    id: "d4KcRefreshBtn",
    title: name,
    "aria-label": name,
  });
  // Each page built brings a new button with the same id, so the one clicked may be gone after the
  // draw; hence the lookup by id. The `?.` covers a page that no longer has the button.
  refresh.addEventListener("click", async () => {
    await renderKnowledgeCareDesign4();
    // The result is often the same: the turning sign tells that it is a new one.
    document.getElementById("d4KcRefreshBtn")?.classList.add("is-renewed");
  });
  const hero = design4Hero({
    title: t("knowledgeCareView.title"),
    badge: t("knowledgeCareView.badgeAudit"),
    meta: t("knowledgeCareView.badgeMeta"),
    actions: element(
      "div",
      { class: "d4-dash-header-actions" },
      withDesign4Icon(refresh, "refresh"),
    ),
  });
  return element("div", { class: "d4-dashboard-view d4-kc-view" }, hero, ...content);
}

const notice = (...lines: string[]): HTMLElement =>
  element("div", { class: "d4-dash-panel" }, ...lines.map((line) => element("p", {}, line)));

/**
 * Serves untagged and empty notes. The two texts for the rows are taken off, and the rest goes on
 * to panel unchanged. Panel<never> will do because none of the four picked fields depends on the
 * entry type.
 */
function notePanel(
  entries: readonly CareNoteEntry[],
  {
    hint,
    action,
    ...texts
  }: Pick<Panel<never>, "id" | "icon" | "title" | "allGood"> & { hint: string; action: string },
) {
  const one = t("knowledgeCareView.noteSingular");
  // Found notes get no tone; danger is kept for broken links.
  return panel({
    ...texts,
    count: countLabel(entries.length, one, t("knowledgeCareView.notePlural")),
    tone: entries.length > 0 ? "" : "ok",
    entries,
    buildRow: (entry) => noteRow(entry, hint, action),
  });
}

function panel<Entry>({ id, icon, title, count, tone, allGood, entries, buildRow }: Panel<Entry>): {
  built: HTMLElement;
  fill: () => void;
} {
  const list = element("div", { class: "d4-kc-list", id });
  // The all-good line is put in straight away. fill still runs for such a panel, then with no
  // entries.
  if (entries.length === 0) {
    const sign = design4Icon("shieldCheck", "d4-kc-empty-icon");
    list.append(element("p", { class: "d4-kc-empty" }, sign, allGood));
  }
  const built = element(
    "section",
    { class: "d4-kc-panel", "aria-label": title },
    element(
      "header",
      { class: "d4-dash-panel-header" },
      element(
        "h2",
        { class: "d4-dash-panel-title" },
        design4Icon(icon, "d4-panel-title-icon"),
        title,
      ),
      element("span", { class: `d4-badge-count ${tone}`.trim() }, count),
    ),
    list,
  );
  return { built, fill: () => fillLongList(list, entries, buildRow, els.contentScroll) };
}

/**
 * A target count of 1 adds nothing to the hint; 3 appends a dot and the inNotes text with 3.
 */
function linkRow({ sourceRelPath, sourceTitle, target, targetNoteCount }: BrokenLinkEntry) {
  const wanted =
    targetNoteCount > 1 ? ` · ${t("knowledgeCareView.inNotes", { count: targetNoteCount })}` : "";
  return careRow({
    relPath: sourceRelPath,
    title: sourceTitle,
    mark: element("span", { class: "d4-kc-bad-link" }, `[[${target}]]`),
    hint: t("knowledgeCareView.missingTargetHint") + wanted,
    action: t("knowledgeCareView.openAndRepair"),
  });
}

function noteRow({ relPath, title, category }: CareNoteEntry, hint: string, action: string) {
  // `||` also catches an empty category, which would otherwise leave a blank pill.
  const label = category || t("category.mainCategory");
  const mark = element("span", { class: "d4-dash-cat-pill" }, label);
  return careRow({ relPath, title, mark, hint, action });
}

function careRow({
  relPath,
  title,
  mark,
  hint,
  action,
}: {
  relPath: string;
  title: string;
  mark: HTMLElement;
  hint: string;
  action: string;
}): HTMLElement {
  const row = element(
    "div",
    { class: "d4-kc-row", "data-relpath": relPath },
    element(
      "div",
      { class: "d4-kc-row-main" },
      element("div", { class: "d4-kc-row-title" }, title),
      element(
        "div",
        { class: "d4-kc-row-sub" },
        mark,
        element("span", { class: "d4-kc-row-hint" }, hint),
      ),
    ),
    element(
      "div",
      { class: "d4-kc-row-actions" },
      element("span", { class: "d4-kc-action-label" }, action),
    ),
  );
  // The action label is a plain span, as the whole row is the control. A div doesn't react to keys
  // as a button does, hence makeKeyboardActivatable.
  row.addEventListener("click", () => openNote({ relPath }));
  makeKeyboardActivatable(row);
  return row;
}

function careBanner(score: number, model: KnowledgeCareViewModel): HTMLElement {
  const broken = model.brokenLinks.length;
  const untagged = model.notesWithoutTags.length;
  const empty = model.emptyNotes.length;
  const { look, pill, text } = status(score, broken);
  const perfect = score === PERFECT ? " perfect" : "";
  const bar = element("div", { class: `d4-kc-progress-fill${perfect}` });
  bar.style.width = `${score}%`;
  const main = element(
    "div",
    { class: "d4-kc-banner-main" },
    element(
      "div",
      { class: `d4-kc-score-gauge${perfect}` },
      element("span", { class: "d4-kc-score-val" }, `${score}%`),
      element("span", { class: "d4-kc-score-label" }, t("knowledgeCareView.scoreGaugeLabel")),
    ),
    element(
      "div",
      {},
      element("p", { class: "d4-kc-desc d4-kc-score-hint" }, t("knowledgeCareView.scoreHint")),
      withDesign4Icon(element("span", { class: `d4-kc-status-pill ${look}` }, pill), "shieldCheck"),
      element("p", { class: "d4-kc-desc" }, text),
      element("div", { class: "d4-kc-progress-bar", "aria-hidden": "true" }, bar),
    ),
  );
  const links = pluralWord(
    broken,
    t("knowledgeCareView.kpiBrokenLinkSingular"),
    t("knowledgeCareView.kpiBrokenLinkPlural"),
  );
  const tags = pluralWord(
    untagged,
    t("knowledgeCareView.kpiUntaggedSingular"),
    t("knowledgeCareView.kpiUntaggedPlural"),
  );
  const notes = pluralWord(
    empty,
    t("knowledgeCareView.kpiEmptyNoteSingular"),
    t("knowledgeCareView.kpiEmptyNotePlural"),
  );
  const figures = element(
    "div",
    { class: "d4-kc-kpis" },
    figure("link", broken, links, broken > 0 ? "warning" : ""),
    figure("folder", untagged, tags),
    figure("document", empty, notes),
  );
  return element("div", { class: "d4-kc-banner" }, main, figures);
}

/**
 * Goes from the top down, as 100 would also pass the test for 80. The last case doesn't need a
 * broken link: 11 empty notes alone give 100 - 22 = 78.
 */
function status(score: number, broken: number): { look: string; pill: string; text: string } {
  if (score === PERFECT) {
    return {
      look: "ok",
      pill: t("knowledgeCareView.statusExcellentPill"),
      text: t("knowledgeCareView.statusExcellentDesc"),
    };
  }
  if (score >= GOOD) {
    return {
      look: "notice",
      pill: t("knowledgeCareView.statusGoodPill"),
      text: t("knowledgeCareView.statusGoodDesc"),
    };
  }
  return {
    look: "warning",
    pill: actionPill(broken),
    text: t("knowledgeCareView.statusActionDesc"),
  };
}

/** The text itself knows the plural only. */
function actionPill(broken: number): string {
  const pill = t("knowledgeCareView.statusActionPill", { count: broken });
  if (broken !== 1) return pill;
  // The singular is swapped in after the text is made, so this works only while the translated
  // pill holds the plural word letter for letter.
  return pill.replace(
    t("knowledgeCareView.kpiBrokenLinkPlural"),
    t("knowledgeCareView.kpiBrokenLinkSingular"),
  );
}

function figure(icon: keyof typeof D4_ICONS, count: number, word: string, look = ""): HTMLElement {
  const number = element("span", { class: "d4-kc-kpi-num" }, String(count));
  // The word follows the number as a text of its own, so its leading space keeps them apart. trim
  // drops the gap that an empty look leaves.
  const chip = element("div", { class: `d4-kc-kpi-chip ${look}`.trim() }, number, ` ${word}`);
  return withDesign4Icon(chip, icon);
}
