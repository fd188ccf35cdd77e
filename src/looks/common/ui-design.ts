// The built-in designs of the main window. A downloaded design always runs on "classic".

export const UI_DESIGNS = ["classic", "design2", "design3", "design4"] as const;
export type UiDesign = (typeof UI_DESIGNS)[number];

export function resolveUiDesign(value: unknown): UiDesign {
  return UI_DESIGNS.find((design) => design === value) ?? "classic";
}
