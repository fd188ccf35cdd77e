// The chips above a section: each leads to one of its cards, and the one in view is marked.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import type { SettingsSection } from "./settings-sections";

const SPY_DELAY_MS = 80;
/** A card that begins so far below the upper edge counts as the one in view. */
const SPY_REACH = 140;
const FOCUSED_MS = 1200;

export interface ChipBar {
  show(section: SettingsSection): void;
  /** The cards are there: shows the one whose chip was clicked before. */
  cardsDrawn(): void;
}

export function buildChips(bar: HTMLElement, body: HTMLElement): ChipBar {
  let shown: SettingsSection | null = null;
  let active: number | null = null;
  let isLookDue = false;
  /** The chip that was clicked while the section had no cards yet. */
  let awaited: number | null = null;

  const markActive = (index: number | null) => {
    active = index;
    for (const [position, chip] of [...bar.children].entries()) {
      chip.classList.toggle("is-active", position === index);
    }
  };
  const labels = () => (shown?.subtopics ?? []).map((key) => t(key));
  const showCardOf = (index: number) => {
    const card = cardOf(body, labels()[index] ?? "", index);
    awaited = card ? null : index;
    if (card) showCard(card);
  };

  body.addEventListener(
    "scroll",
    () => {
      if (isLookDue) return;
      isLookDue = true;
      setTimeout(() => {
        isLookDue = false;
        // Another section begins at its top: that is no scrolling.
        if (active === null && body.scrollTop === 0) return;
        const index = cardInView(body, labels());
        if (index !== null && index !== active) markActive(index);
      }, SPY_DELAY_MS);
    },
    { passive: true },
  );

  return {
    show(section) {
      if (section !== shown) active = awaited = null;
      shown = section;
      const wanted = labels();
      // Chips that stay keep the focus.
      if (wanted.join() === [...bar.children].map((chip) => chip.textContent).join()) return;
      bar.hidden = wanted.length === 0;
      bar.replaceChildren(
        ...wanted.map((label, index) => {
          const text = element("span", { class: "vks-subchip-label" }, label);
          const chip = element("button", { type: "button", class: "vks-subchip" }, text);
          chip.addEventListener("click", () => {
            markActive(index);
            showCardOf(index);
          });
          return chip;
        }),
      );
      markActive(active);
    },
    cardsDrawn() {
      if (awaited !== null) showCardOf(awaited);
      awaited = null;
    },
  };
}

/** By its heading, which must be the same: one heading may lie within another one. */
function cardOf(body: HTMLElement, label: string, index: number): HTMLElement | undefined {
  const cards = cardsOf(body);
  return cards.find((card) => headingOf(card) === label) ?? cards[index];
}

function showCard(card: HTMLElement): void {
  if (card instanceof HTMLDetailsElement) card.open = true;
  card.scrollIntoView({ behavior: "smooth", block: "start" });
  card.classList.add("is-focused");
  setTimeout(() => card.classList.remove("is-focused"), FOCUSED_MS);
}

/** Place of its chip. Of two cards side by side the left one counts. */
function cardInView(body: HTMLElement, labels: string[]): number | null {
  const edge = body.getBoundingClientRect().top;
  const cards = cardsOf(body).map((card, index) => ({
    card,
    index,
    offset: card.getBoundingClientRect().top - edge,
  }));
  const [nearest] = cards
    .filter(({ offset }) => offset <= SPY_REACH)
    .sort((one, other) => Math.abs(one.offset) - Math.abs(other.offset));
  if (!nearest) return null;
  // A card may lie within the one that has the chip.
  for (let card: HTMLElement | null | undefined = nearest.card; card; ) {
    const byHeading = labels.indexOf(headingOf(card));
    if (byHeading >= 0) return byHeading;
    card = card.parentElement?.closest<HTMLElement>(CARDS);
  }
  return nearest.index < labels.length ? nearest.index : null;
}

const CARDS = ":is(.vks-group, .vks-state):not([hidden])";
const cardsOf = (body: HTMLElement) => [...body.querySelectorAll<HTMLElement>(CARDS)];
const headingOf = (card: HTMLElement) => card.dataset.accMark ?? "";
