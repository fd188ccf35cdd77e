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

/** Rules of a design that isn't shown would still be tried on every element that is drawn. */
function useSheetOf(design: UiDesign): void {
  for (const sheet of document.styleSheets) {
    const owner = /(design\d)\.css$/.exec(sheet.href ?? "")?.[1];
    if (owner) sheet.disabled = owner !== design;
  }
}
