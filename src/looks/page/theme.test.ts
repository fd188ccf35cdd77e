// @vitest-environment jsdom
import { beforeEach, expect, test } from "vitest";
import { accentColors, accentTextForLight, getContrastTextColor } from "../common/accents";
import {
  applyEditorFontSize,
  applyReadingWidth,
  applyThemeMode,
  resolveAccentForDesign,
} from "./theme";

// Without the class "theme-light" the page counts as dark, so each test starts in dark mode.
beforeEach(() => {
  document.body.className = "";
});

test("works out shades and legible texts of an accent", () => {
  expect(accentColors("orange")).toMatchObject({ dim: "#ae804a", soft: "rgba(217,160,91,0.08)" });
  // The same colour as "orange", yet a dim shade one step apart: the named accent doesn't get the
  // computed one.
  expect(accentColors("custom", "#D9A05B").dim).toBe("#ae8049");
  // A name found on each object's prototype must count as unknown and give the standard accent.
  expect(accentColors("constructor").color).toBe("#D9A05B");
  expect(["#D9A05B", "#ffffff", "#000000"].map(accentTextForLight)).toEqual([
    "#523c22",
    "#404040",
    "#000000",
  ]);
  expect(accentColors("orange").textOnDark).toBe("#D9A05B");
  expect(accentColors("custom", "#1e3a8a").textOnDark).toBe("#7f8fbc");
  expect(["#D9A05B", "#a85260"].map(getContrastTextColor)).toEqual(["#12151a", "#ffffff"]);
});

test("finds the accent of a design, which can depend on the mode", () => {
  const own = { designAccents: { design2: { accentKey: "ocean" } } };
  expect(resolveAccentForDesign(own, "design2")).toEqual(["ocean", null]);
  // "orange" is the standard accent, so the design's own default steps in, here in its dark
  // variant.
  expect(resolveAccentForDesign({ accentKey: "orange" }, "design2")[1]).toBe("#cf8a94");
  applyThemeMode("light");
  expect(resolveAccentForDesign(null, "design2")[1]).toBe("#a85260");
  expect(resolveAccentForDesign(null)).toEqual(["orange", null]);
});

test("limits sizes and keeps to the standard where a choice is unknown", () => {
  // What gives no number, and 0 as well, becomes 13; 11 and 19 are pulled to the limits 12 and 18.
  expect(["x", 0, undefined, 11, 19, 14.5].map(applyEditorFontSize)).toEqual([
    13, 13, 13, 12, 18, 14.5,
  ]);
  // The width is set even while the reading width is off; only the class follows the switch.
  applyReadingWidth(false, "breit");
  expect(document.documentElement.style.getPropertyValue("--read-width")).toBe("920px");
  applyReadingWidth(true, "toString");
  expect(document.documentElement.style.getPropertyValue("--read-width")).toBe("760px");
  expect(document.body.className).toBe("reading-width");
});
