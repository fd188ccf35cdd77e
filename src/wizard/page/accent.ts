// Step 2: the colour that the new wiki's selections and marks take.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import { byId, field, state } from "./page-state";

/** Puts a colour on the page; it shows in the focus and in selected text. */
export type ApplyAccent = (key: string, color: string) => void;

const SWATCH_COLORS = [
  "#C8834A",
  "#4A90D9",
  "#6BAA6B",
  "#A98BC8",
  "#CF8A94",
  "#5FB0A8",
  "#C98BA8",
  "#C4A64E",
  "#8B96A8",
  "#9BAF63",
  "#7E8BD1",
];
/**
 * Six hex digits after the sign, no more and no fewer: "#C8834A" passes, "#C84" does not.
 */
const COLOR = /^#[0-9a-fA-F]{6}$/;

export function buildSwatches(applyAccent: ApplyAccent): void {
  // Swatches and free colour both choose through here, so that the state, the colour on the page
  // and the mark stay together.
  const choose = (swatch: HTMLElement, color: string) => {
    state.customAccentColor = color;
    applyAccent(state.accentKey, color);
    markSwatchActive(swatch);
  };
  const swatches = SWATCH_COLORS.map((color) => {
    const swatch = createSwatch({ "data-hex": color, title: color, "aria-label": color });
    swatch.style.backgroundColor = color;
    swatch.addEventListener("click", () => choose(swatch, color));
    return swatch;
  });
  const custom = createSwatch({ id: "customSwatch" }, "+");
  custom.classList.add("wz-swatch-custom");
  const input = field("customAccentInput");
  custom.addEventListener("click", () => {
    // The input starts from the current colour. Setting a value by script fires no input event, so
    // opening it chooses nothing yet.
    input.value = state.customAccentColor;
    input.click();
  });
  input.addEventListener("input", () => {
    if (!COLOR.test(input.value)) return;
    custom.style.backgroundColor = input.value;
    choose(custom, input.value);
  });
  // The swatches must be in the row before the first choice, since markSwatchActive searches the
  // row and translateCustomSwatch finds its button by id.
  byId("accentSwatchRow").replaceChildren(...swatches, custom);
  const [first] = swatches;
  // The mark goes to the first swatch while the colour comes from the state, so the two starting
  // values have to agree: both are #C8834A.
  if (first) choose(first, state.customAccentColor);
  translateCustomSwatch();
}

export function translateCustomSwatch(): void {
  const label = t("wizard.js.customColour");
  byId("customSwatch").title = label;
  byId("customSwatch").setAttribute("aria-label", label);
}

function createSwatch(attributes: Record<string, string>, ...content: string[]): HTMLElement {
  const look = { type: "button", class: "wz-swatch", "aria-pressed": "false" };
  return element("button", { ...look, ...attributes }, ...content);
}

function markSwatchActive(active: HTMLElement): void {
  for (const swatch of byId("accentSwatchRow").querySelectorAll(".wz-swatch")) {
    // Walks over the whole row, which takes the mark from the previous swatch in the same pass.
    swatch.classList.toggle("active", swatch === active);
    swatch.setAttribute("aria-pressed", String(swatch === active));
  }
}
