// Applies what a user may choose of the look, apart from the design: everything becomes a custom
// property, class or attribute that the style sheets follow. Nothing is stored here.

import type { ProjectConfig } from "../../wiki/common/records";
import { readSetting, WIKI_SETTINGS } from "../../wiki/common/settings";
import { type AccentChoice, accentColors } from "../common/accents";
import {
  EDITOR_FONT_SIZE_DEFAULT,
  EDITOR_FONT_SIZE_MAX,
  EDITOR_FONT_SIZE_MIN,
  presetOf,
  READING_WIDTH_PRESETS,
  SIDEBAR_DENSITY_PRESETS,
} from "../common/presets";

/**
 * Sets the accent texts for dark and for light ground together, so a change of mode needs no new
 * call for a named or custom accent.
 */
export function applyAccentPalette(...[key, customHex, shades]: AccentChoice): void {
  const accent = accentColors(key, customHex, shades);
  setProperties([
    ["--accent-color", accent.color],
    ["--accent-dim", accent.dim],
    ["--accent-soft", accent.soft],
    ["--accent-contrast-text", accent.contrastText],
    ["--accent-fg-dark", accent.textOnDark],
    ["--accent-fg-light", accent.textOnLight],
  ]);
  // Sent after the properties are set, so a listener that reads them finds the new colours.
  announce("accent-changed", { key, color: accent.color });
}

/** The accent of a design: its own entry, then the design's default, then the wiki's accent. */
export function resolveAccentForDesign(
  config: ProjectConfig | null,
  targetDesign = "classic",
): AccentChoice {
  const own = ownAccent(config, targetDesign);
  // An entry without an accentKey counts as none, and the search goes on. An empty custom colour
  // becomes null.
  if (own?.accentKey) return [own.accentKey, own.customAccentColor || null];
  // Only the value is compared, so a wiki that names the standard accent outright is treated like
  // one that never chose.
  if (targetDesign === "design2" && isDefaultAccentConfig(config)) {
    // Reads the mode from the body, so the theme must be marked first, and the accent resolved
    // again after a change of mode.
    return document.body.classList.contains("theme-light")
      ? ["custom", "#a85260", { dim: "#d8b3b8" }]
      : ["custom", "#cf8a94", { dim: "#6b4149" }];
  }
  return [readSetting(config, "accentKey"), readSetting(config, "customAccentColor") || null];
}

export function isDefaultAccentConfig(config: ProjectConfig | null): boolean {
  return readSetting(config, "accentKey") === WIKI_SETTINGS.accentKey.standard;
}

export function applySidebarDensity(key: unknown): void {
  setProperties(presetOf(SIDEBAR_DENSITY_PRESETS, key).properties);
}

export function applyReadingWidth(enabled: unknown, key: unknown): void {
  // Set whether or not the reading width is on, so the property is right once the class appears.
  setProperties([["--read-width", presetOf(READING_WIDTH_PRESETS, key).width]]);
  document.body.classList.toggle("reading-width", Boolean(enabled));
}

export function applySettingsBlur(enabled: unknown): void {
  // Only an explicit false turns the blur off; undefined or null leaves it on.
  document.body.classList.toggle("settings-blur", enabled !== false);
}

export function applyEditorFontSize(px: unknown): number {
  // NaN and 0 both fall to the default. A negative number is kept here and raised to the minimum
  // below. The size returned is the one in effect, which may differ from the one asked for.
  const wanted = Number(px) || EDITOR_FONT_SIZE_DEFAULT;
  const size = Math.min(EDITOR_FONT_SIZE_MAX, Math.max(EDITOR_FONT_SIZE_MIN, wanted));
  setProperties([["--editor-font-size", `${size}px`]]);
  return size;
}

export function applyThemeMode(mode: unknown): "light" | "dark" {
  // Anything but "light" means dark, also a missing or unknown value.
  const applied = mode === "light" ? "light" : "dark";
  // Marked before the event goes out, so listeners that look at the body, as
  // resolveAccentForDesign does, see the new mode.
  markTheme(applied);
  announce("theme-changed", { mode: applied });
  return applied;
}

/** For the style sheets alone: nobody hears of it. */
export function markTheme(mode: "light" | "dark"): void {
  document.body.classList.toggle("theme-light", mode === "light");
  document.documentElement.dataset.theme = mode;
}

export function isFocusModeAvailable(editorEl: HTMLElement | null | undefined): boolean {
  return Boolean(editorEl?.isConnected);
}

export function setFocusMode(
  active: boolean,
  options: { editorEl?: HTMLElement | null; focusButton?: HTMLElement | null } = {},
): boolean {
  // Focus mode needs an editor that is in the document. Asking for it without one switches it off,
  // and the answer tells callers what really holds.
  const on = active && isFocusModeAvailable(options.editorEl);
  document.body.classList.toggle("focus-mode", on);
  options.focusButton?.classList.toggle("active", on);
  options.focusButton?.setAttribute("aria-pressed", String(on));
  return on;
}

function ownAccent(config: ProjectConfig | null, design: string) {
  const accents = readSetting(config, "designAccents");
  // Only own entries count, so a design called "constructor" doesn't pick up something inherited.
  if (!Object.hasOwn(accents, design)) return null;
  return (accents as Record<string, { accentKey?: string; customAccentColor?: string } | null>)[
    design
  ];
}

function setProperties(properties: readonly (readonly [name: string, value: string])[]): void {
  for (const [name, value] of properties) document.documentElement.style.setProperty(name, value);
}

function announce(event: string, detail: Record<string, unknown>): void {
  document.dispatchEvent(new CustomEvent(`vrelka-wiki:${event}`, { detail }));
}
