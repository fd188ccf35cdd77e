/*
 * Reads the style sheets of the built-in designs as text, takes the colours out of their variables
 * and checks that text stands out enough from each surface listed with it. Each row of the table
 * is worked through in dark and in light mode. The ratio comes from the relative luminance of both
 * colours.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";

/**
 * The WCAG minimum for text of normal size at level AA.
 */
const ENOUGH = 4.5;

/** The colours that a design sets in one mode. The light ones replace some of the dark ones. */
function colorsOf(design: string, mode: string): Record<string, string> {
  const sheet = readFileSync(new URL(`../../pages/css/${design}.css`, import.meta.url), "utf8");
  // The line break in front ties the selector to the start of a line. The light block comes
  // second, and `fromEntries` lets the later value of a name win.
  const blocks = [`\nbody[data-ui-design="${design}"]`];
  if (mode === "light") blocks.push(`\nbody.theme-light[data-ui-design="${design}"]`);
  return Object.fromEntries(
    blocks.flatMap((selector) => {
      const block = sheet.slice(sheet.indexOf(selector)).split("\n}")[0] ?? "";
      // `--d2-text: #aabbcc;` gives the name "text". Only six lowercase hex digits match.
      const colors = block.matchAll(/--d\d-([\w-]+): (#[0-9a-f]{6});/g);
      return [...colors].map(([, name = "", color = ""]) => [name, color]);
    }),
  );
}

function contrast(one: string, other: string): number {
  // Sorted upwards, so the order of the arguments doesn't matter. Black and white give 1.05 / 0.05
  // = 21.
  const [dark = 0, light = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) => {
    const channel = Number.parseInt(hex.slice(start, start + 2), 16) / 255;
    // Undoes the sRGB curve: 80 in hex is 0.502 and becomes about 0.216.
    return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const PAGES = ["ground", "surface-1", "surface-2", "surface-3", "preview"];
const BOARDS = ["bg", "topbar", "panel", "sidebar", "elevated"];
const TABLES = ["main", "editor", "panel", "elevated", "preview", "column"].map((of) => `bg-${of}`);

test.each([
  ["design2", ["text", "dim", "muted", "faint"], PAGES],
  ["design2", ["text", "muted"], ["chrome"]],
  ["design2", ["system", "mark", "gutter"], ["surface-1"]],
  ["design3", ["text", "secondary", "muted"], BOARDS],
  ["design3", ["danger", "success"], ["panel"]],
  ["design4", ["text", "text-secondary", "text-muted", "text-dim"], TABLES],
  ["design4", ["danger", "warning", "success", "info"], ["bg-main", "bg-panel"]],
])("in %s %j can be read on %j, dark and light", (design, texts, surfaces) => {
  for (const mode of ["dark", "light"]) {
    const colors = colorsOf(design, mode);
    for (const text of texts) {
      for (const surface of surfaces) {
        // A name that the sheet lacks gives an empty text and so NaN, which fails the comparison
        // instead of slipping through.
        const ratio = contrast(colors[text] ?? "", colors[surface] ?? "");
        expect(ratio, `${mode}: ${text} on ${surface}`).toBeGreaterThanOrEqual(ENOUGH);
      }
    }
  }
});
