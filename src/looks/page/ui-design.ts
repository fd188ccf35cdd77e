// Puts the active design on the page; style sheets and views follow the marker. The root has it too,
// because a rule that looked for it in the body would be tried with every change of the page.
import { resolveUiDesign, type UiDesign } from "../../looks/common/ui-design";

export function applyUiDesign(design: unknown): UiDesign {
  const resolved = resolveUiDesign(design);
  const changed = document.body.dataset.uiDesign !== resolved;
  for (const marked of [document.documentElement, document.body])
    marked.dataset.uiDesign = resolved;
  useSheetOf(resolved);
  if (changed) {
    const detail = { design: resolved };
    document.dispatchEvent(new CustomEvent("vrelka-wiki:design-changed", { detail }));
  }
  return resolved;
}

const faces = (family: string, ...weights: number[]) =>
  weights.map((weight) => `${weight} 12px "${family}"`);

/** What each start page is written with, beside the font that all share. */
const FONTS: Record<UiDesign, string[]> = {
  classic: [],
  design2: [
    ...faces("IBM Plex Mono", 400, 500),
    ...faces("Barlow", 600),
    ...faces("Barlow Condensed", 600),
  ],
  design3: faces("D3 IBM Plex Mono", 400, 500, 700),
  design4: faces("IBM Plex Mono", 400, 500, 700),
};

/**
 * Call it as soon as the design is known. While a font is still on its way, the engine looks for another one
 * in the system, anew for every size and weight.
 */
export function loadFontsOf(design: UiDesign): void {
  for (const font of FONTS[design]) void document.fonts.load(font);
}

/** Rules of a design that isn't shown would still be tried on every element that is drawn. */
function useSheetOf(design: UiDesign): void {
  for (const sheet of document.styleSheets) {
    const owner = /(design\d)\.css$/.exec(sheet.href ?? "")?.[1];
    if (owner) sheet.disabled = owner !== design;
  }
}
