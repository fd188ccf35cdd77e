// The line drawings of the settings window, as markup in the colour of the text around them.

const GEAR =
  "M9.671 4.136a2.34 2.34 0 0 1 4.659 0 2.34 2.34 0 0 0 3.319 1.915 2.34 2.34 0 0 1 2.33 4.033 2.34 2.34 0 0 0 0 3.831 2.34 2.34 0 0 1-2.33 4.033 2.34 2.34 0 0 0-3.319 1.915 2.34 2.34 0 0 1-4.659 0 2.34 2.34 0 0 0-3.32-1.915 2.34 2.34 0 0 1-2.33-4.033 2.34 2.34 0 0 0 0-3.831A2.34 2.34 0 0 1 6.35 6.051a2.34 2.34 0 0 0 3.319-1.915M15 12a3 3 0 1 1-6 0 3 3 0 0 1 6 0";
const SUN =
  "M16 12a4 4 0 1 1-8 0 4 4 0 0 1 8 0M12 2v2M12 20v2m-7.07-17.07 1.41 1.41m11.32 11.32 1.41 1.41M2 12h2M20 12h2M6.34 17.66l-1.41 1.41M19.07 4.93l-1.41 1.41";

/**
 * The values are computed while the module loads: `drawing` is hoisted and may stand below, but
 * GEAR and SUN are constants and have to come first. The object has no declared type, so that its
 * exact keys remain for IconName.
 */
export const ICONS = {
  gear: drawing(GEAR, "vks-gear"),
  close: drawing("M18 6 6 18M6 6l12 12"),
  chevron: drawing("m6 9 6 6 6-6"),
  search: drawing("m21 21-4.34-4.34M19 11a8 8 0 1 1-16 0 8 8 0 0 1 16 0"),
  moon: drawing(
    "M20.985 12.486a9 9 0 1 1-9.473-9.472c.405-.022.617.46.402.803a6 6 0 0 0 8.268 8.268c.344-.215.825-.004.803.401",
  ),
  sun: drawing(SUN),
  plus: drawing("M5 12h14M12 5v14"),
  check: drawing("M20 6 9 17l-5-5"),
};

/**
 * Follows the keys of ICONS, so that a choice in `segmented` that asks for an unknown drawing
 * fails the type check.
 */
export type IconName = keyof typeof ICONS;

/**
 * Two entries reuse strings of ICONS, so this has to stay below it.
 */
export const SECTION_ICONS = {
  general: ICONS.gear,
  appearance: ICONS.sun,
  editor: drawing(
    "M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h8a2.4 2.4 0 0 1 1.704.706l3.588 3.588A2.4 2.4 0 0 1 20 8v12a2 2 0 0 1-2 2zM14 2v5a1 1 0 0 0 1 1h5M10 9H8M16 13H8M16 17H8",
  ),
  backup: drawing(
    "M21 5c0 1.66-4.03 3-9 3S3 6.66 3 5s4.03-3 9-3 9 1.34 9 3M3 5v14a9 3 0 0 0 18 0V5M3 12a9 3 0 0 0 18 0",
  ),
  sync: drawing("M17.5 19H9a7 7 0 1 1 6.71-9h1.79a4.5 4.5 0 1 1 0 9"),
  updates: drawing(
    "M3 12a9 9 0 0 1 9-9 9.75 9.75 0 0 1 6.74 2.74L21 8M21 3v5h-5M21 12a9 9 0 0 1-9 9 9.75 9.75 0 0 1-6.74-2.74L3 16M8 16H3v5",
  ),
  webclipper: drawing(
    "m16 6-8.414 8.586a2 2 0 0 0 2.829 2.829l8.414-8.586a4 4 0 1 0-5.657-5.657l-8.379 8.551a6 6 0 1 0 8.485 8.485l8.379-8.551",
  ),
  plugins: drawing("M3 3h7v7H3zM14 3h7v7h-7zM14 14h7v7h-7zM3 14h7v7H3z"),
  security: drawing(
    "M5 11h14a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-7a2 2 0 0 1 2-2M7 11V7a5 5 0 0 1 10 0v4",
  ),
};

/**
 * Both arguments go into the markup as they are, so pass literals and no text from outside.
 */
function drawing(path: string, className = ""): string {
  // Without a class name "icon " is trimmed to "icon"; the gear gets "icon vks-gear".
  // `aria-hidden` takes the drawing from assistive technology, so a button that holds nothing else
  // needs a label of its own.
  return `<svg class="${`icon ${className}`.trim()}" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;
}
