// Densities, reading widths and font sizes that can be chosen. The order is that of the settings.

export const SIDEBAR_DENSITY_PRESETS = {
  kompakt: density("Kompakt", [
    "14px 10px 8px",
    "10px",
    "11.5px",
    "4px 7px",
    "7px",
    "11px",
    "5px 7px 4px",
    "6px",
    "11px",
    "26px",
    "24px",
    "23px",
  ]),
  standard: density("Standard", [
    "16px 12px 10px",
    "12px",
    "12.5px",
    "5px 8px",
    "8px",
    "11.5px",
    "6px 8px 5px",
    "7px",
    "12px",
    "28px",
    "26px",
    "25px",
  ]),
  gross: density("Groß", [
    "20px 16px 12px",
    "16px",
    "14px",
    "7px 10px",
    "10px",
    "13px",
    "8px 10px 7px",
    "9px",
    "14px",
    "32px",
    "29px",
    "28px",
  ]),
};

export const READING_WIDTH_PRESETS = {
  schmal: { label: "Schmal", width: "620px" },
  standard: { label: "Standard", width: "760px" },
  breit: { label: "Breit", width: "920px" },
};

export const THEME_MODE_PRESETS = { dark: { label: "Dunkel" }, light: { label: "Hell" } };

export const EDITOR_FONT_SIZE_MIN = 12;
export const EDITOR_FONT_SIZE_MAX = 18;
export const EDITOR_FONT_SIZE_DEFAULT = 13;

/** The preset of a stored key; an unknown one is the standard. */
export function presetOf<T>(presets: Record<string, T> & { standard: T }, key: unknown): T {
  // Object.hasOwn keeps inherited names out: without it, a stored "toString" would find the
  // function of Object.prototype and that would be returned as a preset. Numbers, null and
  // undefined fall through to the standard as well.
  const known = typeof key === "string" && Object.hasOwn(presets, key);
  return (known ? presets[key] : undefined) ?? presets.standard;
}

/**
 * Values and names are paired by position alone, so the lists above must keep the order of
 * `names`. In "kompakt" the third value, "11.5px", thus becomes "--density-nav-font". A list that
 * is too short gives empty strings for the rest, and values beyond the last name are dropped
 * without an error, so a new property needs a value in each density.
 */
function density(label: string, values: string[]) {
  const names = [
    "--density-sidebar-pad",
    "--density-sidebar-pad-x",
    "--density-nav-font",
    "--density-nav-pad",
    "--density-nav-gap",
    "--density-group-font",
    "--density-group-pad",
    "--density-group-gap",
    "--density-icon-size",
    "--tree-row-main",
    "--tree-row-sub",
    "--tree-row-note",
  ];
  return { label, properties: names.map((name, index) => [name, values[index] ?? ""] as const) };
}
