// The cards of the designs, each with a small drawing of it. A click puts a design on at once.
import { escapeHtml } from "../../editor/common/escape-html";
import { setProjectSetting } from "../../frame/page/filesystem";
import { runWithViewTransition } from "../../frame/page/motion";
import { activeUiDesign } from "../../frame/page/render";
import { state } from "../../frame/page/state";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { resolveUiDesign, UI_DESIGNS, type UiDesign } from "../../looks/common/ui-design";
import * as looks from "../../looks/page/theme";
import { applyUiDesign } from "../../looks/page/ui-design";
import { feedbackLine } from "./settings-controls";
import type { SectionContext } from "./settings-section";
import { find, setFeedback } from "./settings-wiring";

/**
 * Draws one card for each built-in design and puts the clicked one on, saving it in the project's
 * settings. A click goes through chooseDesign, which shows the design first, then saves it, and
 * goes back to the active design if saving fails. latestChoice is shared by all clicks: each step
 * after a wait checks that its own choice is still the latest, and a choice that was overtaken
 * stops without a redraw. The card marked as active is read from the page's body at the moment of
 * drawing.
 */
const CARDS: Record<UiDesign, { label: MessageKey; description: MessageKey; preview: string }> = {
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
};

/** The last click wins, also over one whose change is still on its way, and over a new drawing. */
let latestChoice: { design: UiDesign } | null = null;

export function designGrid(): string {
  const heading = escapeHtml(t("settingsWin.designs.gridHeading"));
  return `<div class="vks-designs-section">
    <div class="vks-designs-header">
      <h2 class="vks-designs-heading">${heading}</h2>
      <span class="vks-designs-subheading">${escapeHtml(t("settingsWin.designs.gridHint"))}</span>
    </div>
    <div class="vks-design-grid" id="stDesignGrid" role="group" aria-label="${heading}">${UI_DESIGNS.map(designCard).join("")}</div>
    ${feedbackLine("stUiDesignFeedback")}
  </div>`;
}

export function wireDesigns(el: HTMLElement, context: SectionContext): void {
  // One listener on the grid serves all cards; closest finds the card even when the click hits a
  // part of its preview or text, and a click between the cards finds none.
  find(el, "stDesignGrid")?.addEventListener("click", async (event) => {
    const card = (event.target as Element).closest<HTMLElement>("[data-design-key]");
    if (!card) return;
    setFeedback(el, "stUiDesignFeedback");
    const outcome = await chooseDesign(
      resolveUiDesign(card.dataset.designKey),
      originOf(event, card),
    );
    if (outcome === "unchanged") return;
    await context.redraw();
    // Said after the redraw because designGrid draws its feedback line without a text.
    if (outcome === "failed") {
      setFeedback(el, "stUiDesignFeedback", t("settingsWin.notSaved"), true);
    }
  });
}

/** "unchanged" also when a later click has taken over. */
async function chooseDesign(
  design: UiDesign,
  origin: { x: number; y: number },
): Promise<"saved" | "failed" | "unchanged"> {
  // Compares with the choice under way before the shown design. With classic on and design2 on its
  // way, a second click on design2 does nothing, while a click on classic counts as a change and
  // takes over.
  if (design === (latestChoice?.design ?? shownDesign())) return "unchanged";
  // A new object for each click serves as its token: the comparisons below are by identity, so two
  // choices of the same design are still told apart.
  const choice = { design };
  latestChoice = choice;
  // Shown before it is saved: what the page then does with the new configuration is no longer seen.
  await runWithViewTransition(() => wear(design), origin);
  // Overtaken during the transition, so this design is not saved; the later click does its own
  // saving.
  if (latestChoice !== choice) return "unchanged";
  let outcome: "saved" | "failed" = "saved";
  try {
    await setProjectSetting("uiDesign", design);
  } catch (error) {
    console.error("[Vrelka Wiki] Design wurde nicht gespeichert:", error);
    outcome = "failed";
  }
  // Checked again because saving also takes time. latestChoice is left alone here, as it now
  // belongs to the later click.
  if (latestChoice !== choice) return "unchanged";
  // With nothing under way, the next click is compared with the shown design again.
  latestChoice = null;
  // Saving failed, so the page must not keep a look that the project doesn't have.
  if (outcome === "failed") wear(activeUiDesign());
  return outcome;
}

/**
 * Design and accent colours change together. The accent is worked out for the design passed in,
 * because the configuration may still name the former one while a choice is being shown.
 */
function wear(design: UiDesign): void {
  applyUiDesign(design);
  looks.applyAccentPalette(...looks.resolveAccentForDesign(state.project.config, design));
}

function shownDesign(): UiDesign {
  return resolveUiDesign(document.body.dataset.uiDesign);
}

/** Keys have no place on the screen. */
function originOf(event: MouseEvent, card: HTMLElement): { x: number; y: number } {
  // The detail of a click event counts the clicks and is 0 when a key set off the button. The
  // centre of the card is used then: left 100 and width 200 give x = 200.
  if (event.detail > 0) return { x: event.clientX, y: event.clientY };
  const { left, top, width, height } = card.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

function designCard(design: UiDesign): string {
  const { preview } = CARDS[design];
  // Decides the class, the badge and aria-pressed together, so what is seen and what is read aloud
  // agree.
  const active = design === shownDesign();
  const label = escapeHtml(t(CARDS[design].label));
  const description = escapeHtml(t(CARDS[design].description));
  const badge = escapeHtml(
    t(active ? "settingsWin.designs.isActive" : "settingsWin.designs.badgeBuiltin"),
  );
  return `<button type="button" class="vks-design-card${active ? " is-active" : ""}" id="stDesign-${design}" data-design-key="${design}" aria-pressed="${active}" aria-label="${label}: ${badge}. ${description}">
    ${preview}
    <span class="vks-dc-info"><b class="vks-dc-title">${label}</b><span class="vks-dc-badge">${badge}</span></span>
    <span class="vks-dc-desc">${description}</span>
  </button>`;
}

/** Three lines of text in each part; the style sheet draws what the design makes of them. */
function stage(name: string, ...parts: string[]): string {
  // stage("d3", "side", "main") gives a span with class d3 holding p-side and p-main, in the order
  // of the arguments.
  const drawn = parts.map((part) => `<span class="p-${part}"><i></i><i></i><i></i></span>`);
  return `<span class="vks-prev-stage ${name}">${drawn.join("")}</span>`;
}
