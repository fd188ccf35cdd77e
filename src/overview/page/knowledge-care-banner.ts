// The score of knowledge care in the fourth design, in words and in figures.
import { element } from "../../frame/page/element";
import { pluralWord, t } from "../../i18n/page/i18n";
import type { D4_ICONS } from "../common/dashboard-icons";
import type { KnowledgeCareViewModel } from "../common/knowledge-care-data";
import { withDesign4Icon } from "./hero-design4";

/**
 * Builds the banner of knowledge care: a gauge and a bar for the score, with three counted
 * findings beside them. careBanner reads the counts from the model but takes the score as given,
 * and status turns the score and the number of broken links into a class, a pill and a sentence.
 * Nothing is kept between calls: each one builds a new element and leaves placing it to the
 * caller.
 */
const PERFECT = 100;
const GOOD = 80;

/**
 * Expects a score from 0 to 100, because the number goes unchanged into the gauge text and the
 * width of the bar. The bar is hidden from screen readers, as the gauge already gives the same
 * percentage.
 */
export function careBanner(score: number, model: KnowledgeCareViewModel): HTMLElement {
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
 * The test for 100 must come before the one for 80, since 100 passes both. A score of 80 still
 * counts as good; 79 falls through to the action text.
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
  // Reached for a count of 1 only. replace changes the first match and returns the pill as it is
  // when the plural word doesn't occur in it exactly.
  return pill.replace(
    t("knowledgeCareView.kpiBrokenLinkPlural"),
    t("knowledgeCareView.kpiBrokenLinkSingular"),
  );
}

function figure(icon: keyof typeof D4_ICONS, count: number, word: string, look = ""): HTMLElement {
  const number = element("span", { class: "d4-kc-kpi-num" }, String(count));
  const chip = element("div", { class: `d4-kc-kpi-chip ${look}`.trim() }, number, ` ${word}`);
  return withDesign4Icon(chip, icon);
}
