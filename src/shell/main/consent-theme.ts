// Turns colours measured in a page into a palette that is safe to ask questions in: no design can
// make a dialog unreadable or bring anything but plain colours, lengths and font names into it.
import { isRecord } from "../../basics/common/objects";
import type { DialogPalette } from "../common/dialog-messages";

/** Channels from 0 to 255, fractions included while colours are mixed. */
export type Color = readonly [red: number, green: number, blue: number];

type BaseColors = Record<"surface" | "text" | "accent" | "border" | "warning", Color>;

type Extras = Partial<
  Record<"onAccent" | "secondaryBg" | "secondaryText", Color> &
    Pick<DialogPalette, "radius" | "buttonRadius" | "font">
>;

/** The application's own colours, for designs that can't be measured or read. */
export const DEFAULTS = {
  light: {
    surface: "#fcfbfa",
    text: "#1c212b",
    accent: "#ad7433",
    border: "#d2cec7",
    warning: "#80510f",
  },
  dark: {
    surface: "#10141b",
    text: "#e5e9f0",
    accent: "#d9a05b",
    border: "#29313f",
    warning: "#e0ab62",
  },
};

const BLACK: Color = [0, 0, 0];
const WHITE: Color = [255, 255, 255];
const DEFAULT_RADIUS = "8px";
const DEFAULT_BUTTON_RADIUS = "6px";
/**
 * In pixels and inclusive: "16px" is kept, "16.5px" gives way to the fallback.
 */
const LARGEST_RADIUS = 16;
/** The dialog page brings the first one along. */
const DEFAULT_FONT = "Inter, system-ui, sans-serif";

/** From here on two colours can be told apart, shapes be seen, and texts be read. */
const VISIBLE = 1.15;
const CLEAR = 3;
const READABLE = 4.5;
const EASY = 7;

export function buildPalette(measured: unknown, light: boolean): DialogPalette {
  const values = isRecord(measured) ? measured : {};
  const defaults = light ? DEFAULTS.light : DEFAULTS.dark;
  const base = baseColors(values, defaults);
  // A border lost in the surface is moved a fifth of the way to the text: on white with black text
  // each channel becomes 204, a contrast of about 1.6.
  if (contrast(base.border, base.surface) < VISIBLE) {
    base.border = mix(base.surface, base.text, 0.2);
  }
  // All or nothing: if the text misses 7:1 on the surface, the empty record and the empty extras
  // drop every measured value, radius and font included.
  if (contrast(base.text, base.surface) < EASY) return finish(baseColors({}, defaults), {});
  return finish(base, {
    onAccent: parseColor(values.onAccent),
    secondaryBg: parseColor(values.secondaryBg),
    secondaryText: parseColor(values.secondaryText),
    radius: safeRadius(values.radius, DEFAULT_RADIUS),
    buttonRadius: safeRadius(values.buttonRadius, DEFAULT_BUTTON_RADIUS),
    font: safeFont(values.font),
  });
}

/** Nothing for translucent colours and for every other notation. */
export function parseColor(value: unknown): Color | undefined {
  const text = String(value ?? "")
    .trim()
    .toLowerCase();
  const [, hex] = /^#([0-9a-f]{3}|[0-9a-f]{6})$/.exec(text) ?? [];
  if (hex) {
    // Doubles each digit of the short form, so "fa3" becomes "ffaa33".
    const digits = hex.length === 3 ? hex.replace(/./g, "$&$&") : hex;
    return toColor([0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16)));
  }
  const [, red, green, blue, opacity, percent] = RGB.exec(text) ?? [];
  // Without a match the groups are undefined and become NaN, which fails the comparison below just
  // as 256 does.
  const channels = [red, green, blue].map(Number);
  if (!channels.every((channel) => channel <= 255)) return undefined;
  // An opacity from 0.95 or 95% counts as solid. The negated comparison also turns away NaN, which
  // "1.2.3" would give.
  if (opacity !== undefined && !(Number(opacity) / (percent ? 100 : 1) >= 0.95)) return undefined;
  return toColor(channels);
}

const RGB =
  /^rgba?\(\s*(\d{1,3})\s*[,\s]\s*(\d{1,3})\s*[,\s]\s*(\d{1,3})\s*(?:[,/]\s*([\d.]+)(%)?\s*)?\)$/;

/** From 1 for equal colours to 21 for black on white. */
export function contrast(one: Color, other: Color): number {
  // Sorted as numbers, so the order of the arguments doesn't matter; the default sort would
  // compare the luminances as strings.
  const [darker, lighter] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return ((lighter ?? 0) + 0.05) / ((darker ?? 0) + 0.05);
}

function baseColors(values: Record<string, unknown>, defaults: typeof DEFAULTS.dark): BaseColors {
  // Each colour falls back on its own, so a measured surface can meet a default text; the contrast
  // has to be checked afterwards. BLACK only satisfies the type, as every default parses.
  const pick = (name: keyof BaseColors) =>
    parseColor(values[name]) ?? parseColor(defaults[name]) ?? BLACK;
  return {
    surface: pick("surface"),
    text: pick("text"),
    accent: pick("accent"),
    border: pick("border"),
    warning: pick("warning"),
  };
}

/** Nearer to the text, until its buttons and its focus ring can be seen. */
function clearAccent({ accent, surface, text }: BaseColors): Color {
  let clear = accent;
  // Each round mixes from the original accent, so the shares don't compound. An accent that
  // already reaches 3 skips the loop.
  for (let share = 0.05; contrast(clear, surface) < CLEAR && share < 1; share += 0.05) {
    clear = mix(accent, text, share);
  }
  return clear;
}

function finish(base: BaseColors, extras: Extras): DialogPalette {
  const { surface, text, border } = base;
  const accent = clearAccent(base);
  // The two ratios multiply to 21, so the larger is at least about 4.58 and passes READABLE,
  // whatever the accent is.
  const better = contrast(accent, BLACK) >= contrast(accent, WHITE) ? BLACK : WHITE;
  const onAccent = readableOr(extras.onAccent, accent, better);
  const muted = readableOr(mix(text, surface, 0.3), surface, text);

  const mixedFill = mix(surface, text, 0.12);
  let secondaryBg = extras.secondaryBg ?? mixedFill;
  let secondaryText = extras.secondaryText ?? text;
  // Fill and label are replaced as a pair, since one new half could clash with the measured other.
  if (contrast(secondaryText, secondaryBg) < READABLE) {
    secondaryBg = mixedFill;
    secondaryText = text;
  }
  // A fill that melts into the surface gets the muted colour as its border; otherwise the border
  // repeats the fill.
  const isFilled = contrast(secondaryBg, surface) >= VISIBLE;

  return {
    surface: toHex(surface),
    text: toHex(text),
    muted: toHex(muted),
    accent: toHex(accent),
    onAccent: toHex(onAccent),
    border: toHex(border),
    warning: toHex(readableOr(base.warning, surface, text)),
    page: toHex(mix(surface, text, 0.04)),
    secondaryBg: toHex(secondaryBg),
    secondaryText: toHex(secondaryText),
    secondaryBorder: toHex(isFilled ? secondaryBg : muted),
    radius: extras.radius ?? DEFAULT_RADIUS,
    buttonRadius: extras.buttonRadius ?? DEFAULT_BUTTON_RADIUS,
    font: extras.font ?? DEFAULT_FONT,
  };
}

/**
 * The fallback is returned unchecked, so callers must pass one that is readable on this
 * background.
 */
function readableOr(color: Color | undefined, background: Color, fallback: Color): Color {
  return color && contrast(color, background) >= READABLE ? color : fallback;
}

function safeFont(value: unknown): string {
  const font = String(value ?? "").trim();
  // The permitted characters leave out parentheses, colons, semicolons and backslashes, so the
  // value can't end its declaration or call a function.
  const isPlain = /^[A-Za-z0-9 ,"'_-]{1,160}$/.test(font);
  // Finds these letters anywhere, so a name such as "Curly" gets the default font too.
  return isPlain && !/url|expression|import/i.test(font) ? font : DEFAULT_FONT;
}

function safeRadius(value: unknown, fallback: string): string {
  const [, number] = /^(\d{1,2}(?:\.\d+)?)px$/.exec(String(value ?? "").trim()) ?? [];
  const radius = Number(number ?? Number.NaN);
  // NaN from a failed match compares as false and yields the fallback. Going through Number also
  // tidies the value: "08.50px" becomes "8.5px".
  return radius <= LARGEST_RADIUS ? `${radius}px` : fallback;
}

function mix(from: Color, to: Color, amount: number): Color {
  return toColor(from.map((channel, index) => channel + ((to[index] ?? 0) - channel) * amount));
}

function luminance(color: Color): number {
  const [red = 0, green = 0, blue = 0] = color.map((channel) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function toColor([red = 0, green = 0, blue = 0]: number[]): Color {
  return [red, green, blue];
}

function toHex(color: Color): string {
  const digits = color.map((channel) => Math.round(channel).toString(16).padStart(2, "0"));
  return `#${digits.join("")}`;
}
