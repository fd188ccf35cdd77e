// Puts the active design on the page; style sheets and views follow the marker.
import { resolveUiDesign, type UiDesign } from "../../looks/common/ui-design";

export function applyUiDesign(design: unknown): UiDesign {
  const resolved = resolveUiDesign(design);
  const changed = document.body.dataset.uiDesign !== resolved;
  document.body.dataset.uiDesign = resolved;
  if (changed) {
    const detail = { design: resolved };
    document.dispatchEvent(new CustomEvent("vrelka-wiki:design-changed", { detail }));
  }
  return resolved;
}
