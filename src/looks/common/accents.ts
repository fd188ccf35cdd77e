// The accent palettes and the shades that are worked out from a colour.

export interface AccentPalette {
  /** Shown only where the texts have no name for the palette. */
  label: string;
  color: string;
  dim: string;
  soft: string;
}

/** The keys are stored in wikis and never change. */
export const ACCENT_PALETTES: Readonly<Record<string, AccentPalette>> = {
  orange: palette("Vrelka Orange (Standard)", "#D9A05B", "#ae804a"),
  ocean: palette("Ocean Blue", "#5B9BF8", "#497cc6"),
  emerald: palette("Emerald Green", "#7FB08A", "#668d6e"),
  violet: palette("Violet", "#A98BC8", "#876fa0"),
  crimson: palette("Crimson Red", "#CF8A94", "#a66e76"),
  cyan: palette("Cyan", "#63A9A4", "#4f8783"),
  rose: palette("Rose", "#C98BA8", "#a16f86"),
  amber: palette("Amber", "#C4A64E", "#9d853e"),
  slate: palette("Slate", "#8B96A8", "#6f7886"),
  lime: palette("Lime", "#9BAF63", "#7c8c4f"),
  indigo: palette("Indigo", "#7E8BD1", "#656fa7"),
};

export const ACCENT_SWATCH_ORDER = Object.freeze([
  "crimson",
  "orange",
  "emerald",
  "ocean",
  "violet",
  "cyan",
  "rose",
  "amber",
  "slate",
  "lime",
  "indigo",
]);

/** The darkest surface of the light mode on which text stands. */
const LIGHT_SURFACE_DARKEST = [184, 171, 148] as const;
/** The lightest one of the dark mode. */
const DARK_SURFACE_LIGHTEST = [32, 38, 47] as const;
const REQUIRED_CONTRAST = 4.5;

type Channels = readonly [red: number, green: number, blue: number];

export interface AppliedAccent extends Omit<AccentPalette, "label"> {
  contrastText: string;
  textOnDark: string;
  textOnLight: string;
}

/** The colours of an accent choice; an unknown key, or "custom" without a colour, is orange. */
export function accentColors(
  key: unknown,
  customHex?: string | null,
  shades?: { dim?: string; soft?: string } | null,
): AppliedAccent {
  const { color, dim, soft } = accentPalette(key, customHex);
  return {
    color,
    dim: shades?.dim || dim,
    soft: shades?.soft || soft,
    contrastText: getContrastTextColor(color),
    textOnDark: accentTextForDark(color),
    textOnLight: accentTextForLight(color),
  };
}

/** The colour of text that stands on the accent. */
export function getContrastTextColor(hex: string): string {
  const [red, green, blue] = channelsOf(hex);
  const brightness = (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
  return brightness > 0.45 ? "#12151a" : "#ffffff";
}

/** The accent as text on light surfaces, darkened as far as reading it needs. */
export const accentTextForLight = (hex: string): string =>
  legibleText(hex, LIGHT_SURFACE_DARKEST, (channel) => channel * 0.95);

/** The accent as text on dark surfaces, lightened as far as reading it needs. */
export const accentTextForDark = (hex: string): string =>
  legibleText(hex, DARK_SURFACE_LIGHTEST, (channel) => channel + (255 - channel) * 0.05);

function legibleText(hex: string, surface: Channels, step: (channel: number) => number): string {
  let channels = channelsOf(hex);
  if (isLegible(channels, surface)) return hex;
  for (let steps = 0; steps < 40 && !isLegible(channels, surface); steps += 1) {
    const [red, green, blue] = channels;
    channels = [step(red), step(green), step(blue)];
  }
  return toHex(channels);
}

function accentPalette(key: unknown, customHex?: string | null): Omit<AccentPalette, "label"> {
  if (key === "custom" && customHex) {
    const channels = channelsOf(customHex);
    const [red, green, blue] = channels;
    return {
      color: customHex,
      dim: toHex([red * 0.8, green * 0.8, blue * 0.8]),
      soft: softOf(channels),
    };
  }
  const known = typeof key === "string" && Object.hasOwn(ACCENT_PALETTES, key);
  return ACCENT_PALETTES[known ? key : "orange"] as AccentPalette;
}

function palette(label: string, color: string, dim: string): AccentPalette {
  return { label, color, dim, soft: softOf(channelsOf(color)) };
}

function softOf([red, green, blue]: Channels): string {
  return `rgba(${red},${green},${blue},0.08)`;
}

function isLegible(channels: Channels, surface: Channels): boolean {
  const [lighter, darker] = [luminance(channels), luminance(surface)].sort((a, b) => b - a) as [
    number,
    number,
  ];
  return (lighter + 0.05) / (darker + 0.05) >= REQUIRED_CONTRAST;
}

function luminance(channels: Channels): number {
  const [red, green, blue] = channels.map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as unknown as Channels;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function channelsOf(hex: string): Channels {
  return [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16)) as unknown as [
    number,
    number,
    number,
  ];
}

function toHex(channels: Channels): string {
  const digits = channels.map((channel) =>
    Math.min(255, Math.max(0, Math.round(channel)))
      .toString(16)
      .padStart(2, "0"),
  );
  return `#${digits.join("")}`;
}

/** Accent key, colour of the key "custom", shades that replace the derived ones. */
export type AccentChoice = [
  accentKey: string,
  customColor?: string | null,
  shades?: { dim?: string; soft?: string } | null,
];
