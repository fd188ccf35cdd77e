// The cards of the designs, each with a small drawing of it. A click puts a design on at once.
import { escapeHtml } from "../../../basics/common/escape-html";
import { type ChoiceOutcome, changeDesign, packChoice } from "../../../frame/page/design-choice";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { DesignPackRecord } from "../../../looks/common/packs";
import { resolveUiDesign, UI_DESIGNS } from "../../../looks/common/ui-design";
import { activePackKey } from "../../../looks/page/pack-overlay";
import { feedbackLine } from "../settings-controls";
import type { SectionContext } from "../settings-section";
import { find, setFeedback } from "../settings-wiring";

/**
 * Draws the cards of the built-in designs and of those from packs, and hands a clicked one to
 * changeDesign. The key of a card runs through everything: it finds the texts, goes into the
 * markup as data-design-key, and its colon tells on a click whether a pack or a built-in design is
 * meant. designGrid offers a card when its design is built in, its pack is in the list passed in,
 * or it is on right now. After a change the section is drawn again, and then the failure, if there
 * was one, is said.
 */
interface Card {
  label: MessageKey;
  description: MessageKey;
  preview: string;
}

/** By design; those with a colon come from packs and are offered while their pack is on. */
const CARDS: Readonly<Record<string, Card>> = {
  classic: {
    label: "settingsWin.designs.card1Label",
    description: "settingsWin.designs.card1Desc",
    preview: stage("d1", "head", "side", "list", "main"),
  },
  design2: {
    label: "settingsWin.designs.card2Label",
    description: "settingsWin.designs.card2Desc",
    preview: stage("d2", "head", "page", "spine", "page"),
  },
  design3: {
    label: "settingsWin.designs.card3Label",
    description: "settingsWin.designs.card3Desc",
    preview: stage("d3", "side", "main"),
  },
  design4: {
    label: "settingsWin.designs.card4Label",
    description: "settingsWin.designs.card4Desc",
    preview: stage("d4", "rail", "tree", "main"),
  },
  "design-5:design5": {
    label: "settingsWin.designs.card5Label",
    description: "settingsWin.designs.card5Desc",
    preview: stage("d5", "head", "side", "main"),
  },
  "design-6:design6": {
    label: "settingsWin.designs.card6Label",
    description: "settingsWin.designs.card6Desc",
    preview: stage("d6", "head", "main", "main", "main", "main"),
  },
  "design-7:design7": {
    label: "settingsWin.designs.card7Label",
    description: "settingsWin.designs.card7Desc",
    preview: stage("d7", "side", "main"),
  },
  "design-8:design8": {
    label: "settingsWin.designs.card8Label",
    description: "settingsWin.designs.card8Desc",
    preview: stage("d8", "main", "head"),
  },
};

/**
 * Asks for own keys only, so a name that every object inherits, such as "toString", doesn't pass
 * for a card.
 */
export const hasCard = (key: string): boolean => Object.hasOwn(CARDS, key);

export function designGrid(packs: readonly DesignPackRecord[]): string {
  const heading = escapeHtml(t("settingsWin.designs.gridHeading"));
  // A design that is on keeps its card when its pack can't be read any more.
  const offered = [...UI_DESIGNS, ...packs.map(({ key }) => key), shownDesign()];
  // Filtering the keys of CARDS fixes the order of the cards, whatever the order of the packs. It
  // also drops packs without a card and keeps the shown design from appearing twice when it is
  // already in the list.
  const cards = Object.keys(CARDS).filter((key) => offered.includes(key));
  return `<div class="vks-designs-section">
    <div class="vks-designs-header">
      <h2 class="vks-designs-heading">${heading}</h2>
      <span class="vks-designs-subheading">${escapeHtml(t("settingsWin.designs.gridHint"))}</span>
    </div>
    <div class="vks-design-grid" id="stDesignGrid" role="group" aria-label="${heading}">${cards.map(designCard).join("")}</div>
    ${feedbackLine("stUiDesignFeedback")}
  </div>`;
}

export function wireDesigns(el: HTMLElement, context: SectionContext): void {
  find(el, "stDesignGrid")?.addEventListener("click", async (event) => {
    const card = (event.target as Element).closest<HTMLElement>("[data-design-key]");
    const key = card?.dataset.designKey;
    // A click between the cards finds no card, and an empty key names no design; both end here
    // before the old message is cleared.
    if (!card || !key) return;
    setFeedback(el, "stUiDesignFeedback");
    const isPack = key.includes(":");
    // The two kinds exclude each other: "design-5:design5" goes through packChoice, while
    // "design2" is set as uiDesign with pack null, so that no pack stays chosen beside a built-in
    // design.
    const choice = isPack ? packChoice(key) : { uiDesign: resolveUiDesign(key), pack: null };
    const outcome = await changeDesign(choice, { origin: originOf(event, card) });
    // Nothing to draw anew, so the grid stays as it is.
    if (outcome === "unchanged") return;
    await context.redraw();
    // Runs after the redraw, which draws the feedback line empty. On success the text is empty
    // too, so passing true for an error shows no message.
    setFeedback(el, "stUiDesignFeedback", failureText(outcome), true);
  });
}

/** Empty when nothing failed. */
export function failureText(outcome: ChoiceOutcome): string {
  // Each kind of failure has its own words; an outcome not named here, such as a saved choice,
  // falls through to the empty text.
  if (outcome === "too-slow") return t("settingsWin.designs.errSlow");
  if (outcome === "refused") return t("settingsWin.designs.errApply");
  return outcome === "unsaved" ? t("settingsWin.notSaved") : "";
}

function shownDesign(): string {
  // A pack that is on wins over the design named on the body, so its card is the active one and
  // not that of the built-in design.
  return activePackKey() ?? resolveUiDesign(document.body.dataset.uiDesign);
}

/** Keys have no place on the screen. */
function originOf(event: MouseEvent, card: HTMLElement): { x: number; y: number } {
  // A click set off by a key has detail 0 and no useful pointer position, so the centre of the
  // card stands in: top 40 and height 120 give y = 100.
  if (event.detail > 0) return { x: event.clientX, y: event.clientY };
  const { left, top, width, height } = card.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

function designCard(key: string): string {
  // The cast holds because designGrid passes only keys it took from CARDS. Another caller would
  // have to ask hasCard first.
  const card = CARDS[key] as Card;
  const active = key === shownDesign();
  const label = escapeHtml(t(card.label));
  const description = escapeHtml(t(card.description));
  // Where the design comes from shows only on cards that are not on; the active card's badge says
  // that instead.
  const origin = key.includes(":")
    ? "settingsWin.designs.badgePlugin"
    : "settingsWin.designs.badgeBuiltin";
  const badge = escapeHtml(t(active ? "settingsWin.designs.isActive" : origin));
  // For a pack the colon ends up in the id as well. The click handler reads data-design-key and
  // never takes the id apart.
  return `<button type="button" class="vks-design-card${active ? " is-active" : ""}" id="stDesign-${key}" data-design-key="${key}" aria-pressed="${active}" aria-label="${label}: ${badge}. ${description}">
    ${card.preview}
    <span class="vks-dc-info"><b class="vks-dc-title">${label}</b> <span class="vks-dc-badge">${badge}</span></span>
    <span class="vks-dc-desc">${description}</span>
  </button>`;
}

/** Three lines of text in each part; the style sheet draws what the design makes of them. */
function stage(name: string, ...parts: string[]): string {
  // A part may be named more than once: the four "main" of d6 give four equal spans after the
  // head, each with its own three lines.
  const drawn = parts.map((part) => `<span class="p-${part}"><i></i><i></i><i></i></span>`);
  return `<span class="vks-prev-stage ${name}">${drawn.join("")}</span>`;
}
