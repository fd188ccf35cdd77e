// The accent colour of the design that is on: eleven palettes and a colour of one's own. Each design
// keeps its own accent.
import { escapeHtml } from "../../editor/common/escape-html";
import { features } from "../../frame/page/features";
import { activeAccentDesign, resolveAccentForActiveDesign } from "../../frame/page/live-config";
import { t } from "../../i18n/page/i18n";
import { ACCENT_PALETTES, ACCENT_SWATCH_ORDER } from "../../looks/common/accents";
import { row, textInput } from "./settings-controls";
import { ICONS } from "./settings-icons";
import type { UpdateSetting } from "./settings-section";
import { accentLabel } from "./settings-texts";
import { find, mark, onFieldChange } from "./settings-wiring";

const HEX_PATTERN = /^#[0-9a-f]{6}$/i;
const FIRST_CUSTOM_COLOR = "#CF8A94";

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
    `${accentSwatchesHtml(key)}
    <input type="color" class="vks-hidden-color" id="stCustomColorInput" value="${escapeHtml(color || FIRST_CUSTOM_COLOR)}" aria-hidden="true" tabindex="-1">
    <div class="vks-hex-row">${hexField}<span>${escapeHtml(t("settingsWin.appearance.customValue"))}</span></div>`,
  );
}

export function wireAccent(el: HTMLElement, updateSetting: UpdateSetting): void {
  const { looks } = features;
  const swatches = find(el, "stAccentSwatches");
  const picker = find<HTMLInputElement>(el, "stCustomColorInput");
  const hexField = find<HTMLInputElement>(el, "stHexInput");
  if (!swatches || !picker || !hexField) return;

  const choose = (accentKey: string, customAccentColor: string | null = null) => {
    looks.applyAccentPalette(accentKey, customAccentColor);
    for (const swatch of swatches.querySelectorAll<HTMLElement>("[data-accent]")) {
      mark(swatch, "aria-pressed", swatch.dataset.accent === accentKey);
    }
    hexField.value = customAccentColor ?? "";
    hexField.classList.remove("is-invalid");
    const accent = { accentKey, customAccentColor };
    return updateSetting({ designAccents: { [activeAccentDesign()]: accent } });
  };

  swatches.addEventListener("click", (event) => {
    const swatch = (event.target as Element).closest<HTMLElement>("[data-accent]");
    if (swatch?.dataset.accent === "custom") picker.click();
    else if (swatch?.dataset.accent) void choose(swatch.dataset.accent);
  });
  picker.addEventListener("input", () => {
    looks.applyAccentPalette("custom", picker.value);
    hexField.value = picker.value;
  });
  onFieldChange(el, "stCustomColorInput", () => choose("custom", picker.value));
  hexField.addEventListener("input", () => {
    const text = hexField.value.trim();
    hexField.classList.toggle("is-invalid", text !== "" && !HEX_PATTERN.test(text));
  });
  onFieldChange(el, "stHexInput", () => {
    const color = hexField.value.trim().replace(/^(?!#)(?=.)/, "#");
    if (HEX_PATTERN.test(color)) return choose("custom", color);
    hexField.classList.add("is-invalid");
    return undefined;
  });
}

function accentSwatchesHtml(activeKey: string): string {
  const swatches = ACCENT_SWATCH_ORDER.map((key) =>
    swatchHtml(key, accentLabel(key), key === activeKey, {
      attrs: `style="--swatch: ${ACCENT_PALETTES[key]?.color}"`,
    }),
  );
  const custom = swatchHtml("custom", t("settingsWin.accent.custom"), activeKey === "custom", {
    className: "vks-swatch-custom",
    icon: ICONS.plus,
  });
  return `<div class="vks-swatches" id="stAccentSwatches" role="group">${swatches.join("")}${custom}</div>`;
}

function swatchHtml(
  key: string,
  label: string,
  active: boolean,
  { className = "", attrs = "", icon = "" },
): string {
  const name = escapeHtml(label);
  const classes = `vks-swatch ${className} ${active ? "is-active" : ""}`;
  return `<button type="button" class="${classes}" data-accent="${key}" aria-pressed="${active}" title="${name}" aria-label="${name}" ${attrs}>${icon}</button>`;
}
