// Lays the style sheet of a pack's design over the page. The marks on the body tell which one is on.
import { DESIGN_KEY_PATTERN, type DesignLayout } from "../common/packs";

declare global {
  interface DocumentEventMap {
    "vrelka-wiki:pack-design-changed": CustomEvent<{ key: string | null }>;
  }
}

export interface PackSheet {
  key: string;
  layout: DesignLayout;
  css: string;
}

const STYLE_ID = "packDesignStyle";
/** What a design could use to hide the page as a whole, and the values that leave it as it is. */
const USABLE: Readonly<Record<string, string>> = {
  opacity: "1",
  visibility: "visible",
  filter: "none",
  transform: "none",
  "clip-path": "none",
  "mask-image": "none",
};

let isResting = false;

export function activePackKey(): string | null {
  const key = document.body.dataset.packDesign;
  return key && DESIGN_KEY_PATTERN.test(key) ? key : null;
}

/** Answers false when the sheet can't be had on the page, which then has no pack's design at all. */
export function applyPackOverlay({ key, layout, css }: PackSheet): boolean {
  const former = document.getElementById(STYLE_ID);
  if (activePackKey() === key && former?.textContent === css) return true;
  former?.remove();
  const style = document.createElement("style");
  style.id = STYLE_ID;
  // On paper no design is to be seen.
  style.media = "screen";
  style.textContent = css;
  // As the last one it wins over the sheets of the application.
  document.head.append(style);
  document.body.dataset.packDesign = key;
  document.body.dataset.packLayout = layout;
  if (!isConfined(style.sheet, key) || !isBodyUsable()) {
    clearPackOverlay();
    return false;
  }
  restIfNeeded();
  announce(key);
  return true;
}

export function clearPackOverlay(): void {
  const wasOn = activePackKey() !== null;
  document.getElementById(STYLE_ID)?.remove();
  delete document.body.dataset.packDesign;
  delete document.body.dataset.packLayout;
  if (wasOn) announce(null);
}

/** Takes the sheet out of effect, also one that is applied meanwhile. */
export function restPackSheet(rests: boolean): void {
  isResting = rests;
  restIfNeeded();
}

function restIfNeeded(): void {
  const { sheet } = (document.getElementById(STYLE_ID) as HTMLStyleElement | null) ?? {};
  if (sheet) sheet.disabled = isResting;
}

/**
 * In them stands what no design may change, whatever letters it would like to put in their place. The second
 * kind is what the engine means by "monospace" and "sans-serif".
 */
const OWN_FONT = /^["']?(?:vrelka sans["']?$|-webkit-)/i;

/** Whether the engine reads the sheet as the back end did: all rules lie in the design's own scope. */
function isConfined(sheet: CSSStyleSheet | null, key: string): boolean {
  if (!sheet || bringsOwnFont(sheet)) return false;
  const rules = [...sheet.cssRules].filter(
    (rule) => !(rule instanceof CSSKeyframesRule || rule instanceof CSSFontFaceRule),
  );
  const start = `@scope (body[data-pack-design="${key}"]) to (.vks-scrim`;
  return rules.length <= 1 && rules.every(({ cssText }) => cssText.startsWith(start));
}

function bringsOwnFont({ cssRules }: { cssRules: CSSRuleList }): boolean {
  return [...cssRules].some((rule) =>
    rule instanceof CSSFontFaceRule
      ? OWN_FONT.test(rule.style.getPropertyValue("font-family"))
      : "cssRules" in rule && bringsOwnFont(rule as CSSGroupingRule),
  );
}

function isBodyUsable(): boolean {
  const style = getComputedStyle(document.body);
  const isKept = ([name, value]: [string, string]) =>
    (style.getPropertyValue(name) || value) === value;
  return style.display !== "none" && Object.entries(USABLE).every(isKept);
}

function announce(key: string | null): void {
  document.dispatchEvent(new CustomEvent("vrelka-wiki:pack-design-changed", { detail: { key } }));
}
