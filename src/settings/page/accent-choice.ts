// The accent colour of the design that is on: eleven palettes and a colour of one's own. Each design
// keeps its own accent.
import { escapeHtml } from "../../basics/common/escape-html";
import { wikiSetting } from "../../frame/page/live-config";
import { activeAccentDesign, resolveAccentForActiveDesign } from "../../frame/page/wiki-look";
import { t } from "../../i18n/page/i18n";
import { ACCENT_SWATCH_ORDER, type AccentChoice, accentColors } from "../../looks/common/accents";
import * as looks from "../../looks/page/theme";
import { row, textInput } from "./settings-controls";
import { ICONS } from "./settings-icons";
import type { UpdateSetting } from "./settings-section";
import { accentLabel } from "./settings-texts";
import { find, mark, onFieldChange } from "./settings-wiring";

/**
 * Six digits in either case, with the `#`. The short form with three digits doesn't count.
 */
const HEX_PATTERN = /^#[0-9a-f]{6}$/i;

/**
 * Draws the swatches, a hidden colour input that the custom swatch opens, and the hex field. The
 * field has a value only while a custom colour is on; with a palette it stays empty and shows its
 * placeholder.
 */
export function accentRow(): string {
  const [key, color] = resolveAccentForActiveDesign();
  const hexField = textInput({
    id: "stHexInput",
    value: key === "custom" ? (color ?? "") : "",
    placeholder: "#RRGGBB",
    className: "is-mono",
    attrs: `maxlength="7" aria-label="${escapeHtml(t("settingsWin.appearance.customColourAria"))}"`,
  });
  return row(
    t("settingsWin.appearance.accentLabel"),
    t("settingsWin.appearance.accentNote"),
    `${accentSwatchesHtml([key, color])}
    <input type="color" class="vks-hidden-color" id="stCustomColorInput" aria-hidden="true" tabindex="-1">
    <div class="vks-hex-row">${hexField}<span>${escapeHtml(t("settingsWin.appearance.customValue"))}</span></div>`,
  );
}

/**
 * Expects the markup of `accentRow` inside `el` and does nothing if one of the three controls is
 * missing.
 */
export function wireAccent(el: HTMLElement, updateSetting: UpdateSetting): void {
  const swatches = find(el, "stAccentSwatches");
  const picker = find<HTMLInputElement>(el, "stCustomColorInput");
  const hexField = find<HTMLInputElement>(el, "stHexInput");
  if (!swatches || !picker || !hexField) return;

  // A preview: the page and the custom swatch take the colour, but nothing is saved and the
  // pressed swatch stays the same. It runs for each colour the user passes over in the picker.
  const tryOn = (accent: AccentChoice) => {
    looks.applyAccentPalette(...accent);
    const own = swatches.querySelector('[data-accent="custom"]');
    own?.setAttribute("style", swatchStyle(accent));
  };
  // Shows an accent as chosen in all controls at once: one pressed swatch, and the hex field
  // filled or emptied and no longer marked as invalid.
  const wear = (accent: AccentChoice) => {
    const [key, color] = accent;
    tryOn(accent);
    for (const swatch of swatches.querySelectorAll<HTMLElement>("[data-accent]")) {
      mark(swatch, "aria-pressed", swatch.dataset.accent === key);
    }
    hexField.value = key === "custom" ? (color ?? "") : "";
    hexField.classList.remove("is-invalid");
  };
  // Names just the design that is on, asked for at the moment of saving, so the accents of the
  // other designs aren't part of the patch.
  const save = (entry: unknown) =>
    updateSetting({ designAccents: { [activeAccentDesign()]: entry } });
  const choose = (accentKey: string, customAccentColor: string | null = null) => {
    wear([accentKey, customAccentColor]);
    return save({ accentKey, customAccentColor });
  };

  // What to go back to when the picker is cancelled: the colour it opened with, the accent that
  // was visible, and the stored entry, which may be null where the accent comes from the design.
  let beforePicking = { color: "", accent: resolveAccentForActiveDesign(), entry: storedEntry() };
  swatches.addEventListener("click", (event) => {
    const swatch = (event.target as Element).closest<HTMLElement>("[data-accent]");
    // A palette is worn and saved at once. A click in the gap between swatches finds none and does
    // nothing. Only the custom swatch goes on to the picker.
    if (swatch?.dataset.accent !== "custom") {
      if (swatch?.dataset.accent) void choose(swatch.dataset.accent);
      return;
    }
    const accent = resolveAccentForActiveDesign();
    // The picker opens at the colour that is on now, even if that comes from a palette.
    picker.value = accentColors(...accent).color;
    // Read back from the input, because a browser may write the colour differently, such as
    // `#AABBCC` as `#aabbcc`. The comparison on change would otherwise see a new colour where
    // there is none. It has to happen before the picker opens.
    beforePicking = { color: picker.value, accent, entry: storedEntry() };
    picker.click();
  });
  picker.addEventListener("input", () => tryOn(["custom", picker.value]));
  onFieldChange(el, "stCustomColorInput", () => {
    // Who cancels gets the first colour again, after every colour that was tried has been saved.
    if (picker.value !== beforePicking.color) return choose("custom", picker.value);
    // The raw entry is saved, not the accent that was visible: with null stored, saving the
    // visible one would pin a colour the design had provided itself.
    wear(beforePicking.accent);
    return save(beforePicking.entry);
  });

  // Only marks the field while the user types; saving waits for the change. An empty field isn't
  // marked.
  hexField.addEventListener("input", () => {
    const text = hexField.value.trim();
    hexField.classList.toggle("is-invalid", text !== "" && !HEX_PATTERN.test(text));
  });
  onFieldChange(el, "stHexInput", () => {
    // Puts the missing `#` in front: `1a2b3c` becomes `#1a2b3c`, while `#1a2b3c` stays. Empty text
    // stays empty, since the lookahead needs a character, and is then refused by the pattern.
    const color = hexField.value.trim().replace(/^(?=[^#])/, "#");
    if (HEX_PATTERN.test(color)) return choose("custom", color);
    // The text stays in the field, so that it can be corrected; nothing is saved.
    hexField.classList.add("is-invalid");
    return undefined;
  });
}

/** What the wiki keeps for the design that is on; null leaves the accent to the design. */
function storedEntry(): unknown {
  return wikiSetting("designAccents")[activeAccentDesign()] ?? null;
}

function accentSwatchesHtml(accent: AccentChoice): string {
  const [activeKey] = accent;
  // Each palette swatch shows its own colours. The custom one is given the whole active accent, so
  // it shows the colour in use even when a palette is on.
  const swatches = ACCENT_SWATCH_ORDER.map((key) =>
    swatchHtml(key, accentLabel(key), key === activeKey, {
      attrs: `style="${swatchStyle([key])}"`,
    }),
  );
  const custom = swatchHtml("custom", t("settingsWin.accent.custom"), activeKey === "custom", {
    className: "vks-swatch-custom",
    attrs: `style="${swatchStyle(accent)}"`,
    icon: ICONS.plus,
  });
  return `<div class="vks-swatches" id="stAccentSwatches" role="group">${swatches.join("")}${custom}</div>`;
}

/** The accent of the page isn't that of the settings under every design. */
function swatchStyle(accent: AccentChoice): string {
  // The second colour is the one for signs on top of the first, such as the plus on the custom
  // swatch.
  const { color, contrastText } = accentColors(...accent);
  return `--swatch: ${color}; --on-swatch: ${contrastText}`;
}

function swatchHtml(
  key: string,
  label: string,
  active: boolean,
  { className = "", attrs = "", icon = "" },
): string {
  // The label is the one part escaped here. `key`, `attrs` and `icon` go into the markup as they
  // are, so a caller has to pass them ready for HTML.
  const name = escapeHtml(label);
  const classes = `vks-swatch ${className} ${active ? "is-active" : ""}`;
  return `<button type="button" class="${classes}" data-accent="${key}" aria-pressed="${active}" title="${name}" aria-label="${name}" ${attrs}>${icon}</button>`;
}
