/*
 * Checks how a consent dialog gets its colours from the design of a page. parseColor turns colour
 * texts into three channels or undefined, buildPalette makes a complete palette from a design, and
 * contrast measures whether the result can be read. The tests go from a design that is mostly
 * kept, over one with a single corrected colour, to one that is replaced as a whole.
 */
import { expect, test } from "vitest";
import { buildPalette, contrast, DEFAULTS, parseColor } from "./consent-theme";

// Three digits are doubled, so "#Fa0" is ff, aa, 00. An alpha of 96% passes as good as opaque,
// while 0.9 does not. Eight hex digits are refused even when the alpha is ff.
test.each([
  ["#Fa0", [255, 170, 0]],
  [" #10141b ", [16, 20, 27]],
  ["rgb(1, 2, 3)", [1, 2, 3]],
  ["rgba(1 2 3 / 96%)", [1, 2, 3]],
  ["rgba(1, 2, 3, 0.9)", undefined],
  ["rgba(1, 2, 3, 1.2.3)", undefined],
  ["rgb(256, 0, 0)", undefined],
  ["#10141bff", undefined],
  ["tomato", undefined],
  [null, undefined],
])("reads the colour %j as %j", (text, color) => {
  expect(parseColor(text)).toEqual(color);
});

/**
 * Legible on the whole, with three flaws: a border that hardly shows, a text colour equal to the
 * accent beneath it, and very round buttons.
 */
const DESIGN = {
  surface: "rgb(16, 20, 27)",
  text: "#e5e9f0",
  accent: "#7aa8f0",
  border: "rgba(0, 0, 0, 0.1)",
  onAccent: "#7aa8f0",
  radius: "12.5px",
  buttonRadius: "20px",
  font: '"Inter", sans-serif',
};

test("takes over a legible design, apart from what could not be read on it", () => {
  const palette = buildPalette(DESIGN, false);
  expect(palette).toMatchObject({
    surface: "#10141b",
    accent: "#7aa8f0",
    onAccent: "#000000",
    radius: "12.5px",
    buttonRadius: "6px",
    font: '"Inter", sans-serif',
  });
  const hex = (value: string) => parseColor(value) ?? [0, 0, 0];
  // The almost transparent border has to come out as a solid colour that stands out from the
  // surface.
  expect(contrast(hex(palette.border), hex(palette.surface))).toBeGreaterThan(1.15);
  expect(contrast(hex(palette.muted), hex(palette.surface))).toBeGreaterThan(4.5);
  // A font value that could carry further CSS into the dialog must not get through.
  expect(buildPalette({ ...DESIGN, font: "x; url(http://a)" }, false).font).not.toContain("url");
});

test("an accent that can't be seen on the design's ground is darkened, and the rest stays", () => {
  const light = { ...DESIGN, surface: "#fcfbfa", text: "#1c212b", accent: "#d9a05b" };
  const { accent, surface, radius } = buildPalette(light, true);
  expect({ surface, radius }).toEqual({ surface: "#fcfbfa", radius: "12.5px" });
  const [ring, ground] = [accent, surface].map(
    (value) => parseColor(value) ?? ([0, 0, 0] as const),
  );
  expect(contrast(ring as never, ground as never)).toBeGreaterThanOrEqual(3);
});

test("an illegible design, or none, gives the application's own colours", () => {
  for (const light of [true, false]) {
    const own = light ? DEFAULTS.light : DEFAULTS.dark;
    // Grey text on the application's own surface is too faint. The radius of 8px instead of the
    // design's 12.5px shows that nothing of such a design is kept.
    const illegible = { ...DESIGN, surface: own.surface, text: "#808080" };
    expect(buildPalette(illegible, light)).toMatchObject({ ...own, radius: "8px" });
    expect(buildPalette(undefined, light)).toMatchObject({ surface: own.surface });
  }
});
