// How the main window looks: its design, and the colour, mode and sizes that every design follows.
import { t } from "../../i18n/page/i18n";
import {
  READING_WIDTH_PRESETS,
  SIDEBAR_DENSITY_PRESETS,
  THEME_MODE_PRESETS,
} from "../../looks/common/presets";
import * as looks from "../../looks/page/theme";
import type { ProjectConfig } from "../../wiki/common/records";
import { readSetting, type SettingValues } from "../../wiki/common/settings";
import { accentRow, wireAccent } from "./accent-choice";
import { designGrid, wireDesigns } from "./designs/design-cards";
import { loadPackDesigns, packDesigns, wirePackDesigns } from "./designs/pack-designs";
import { group, pane, row, segmented, toggle } from "./settings-controls";
import type { RenderSection } from "./settings-section";
import { presetLabel } from "./settings-texts";
import { onSegmentChange, onToggle, replaceContent } from "./settings-wiring";

/**
 * Draws the section and then connects its controls. Most of them change the look of the page first
 * and save afterwards, so the user sees the effect without waiting for the write.
 */
export const renderAppearanceSection: RenderSection = async (
  el,
  config,
  updateSetting,
  context,
  lifecycle,
) => {
  const packs = await loadPackDesigns();
  // Loading the packs takes a while, and the user may have gone to another section meanwhile.
  // Drawing now would overwrite what is on the screen.
  if (!lifecycle.isCurrent()) return;
  replaceContent(
    el,
    designGrid(packs.designs) +
      pane(group(t("settingsWin.appearance.groupColour"), accentRow()), modeGroup(config)) +
      packDesigns(el, packs),
  );
  // The wiring looks controls up by their ids, so it has to come after the content is in place.
  // `wireAccent`, for one, silently does nothing when it finds no controls.
  wireDesigns(el, context);
  wirePackDesigns(el, packs, context, lifecycle);
  wireAccent(el, updateSetting);

  // The order matters: the mode is applied and saved before the redraw, which then draws the
  // accent row for the new mode.
  onSegmentChange(el, "stThemeMode", async (themeMode: SettingValues["themeMode"]) => {
    looks.applyThemeMode(themeMode);
    await updateSetting({ themeMode });
    // A design can have another accent in each mode.
    await context.redraw();
  });
  // Nothing else in the section is drawn from the density, so this needs no redraw.
  onSegmentChange(el, "stDensity", (sidebarDensity: SettingValues["sidebarDensity"]) => {
    looks.applySidebarDensity(sidebarDensity);
    return updateSetting({ sidebarDensity });
  });

  // The switch and the width are two controls, but `applyReadingWidth` needs both values each
  // time. They are kept here so that a change of one goes together with the latest state of the
  // other, not with the `config` of this drawing.
  let readingWidthEnabled = readSetting(config, "readingWidthEnabled");
  let readingWidthKey = readSetting(config, "readingWidthKey");
  const showReadingWidth = () => looks.applyReadingWidth(readingWidthEnabled, readingWidthKey);
  onSegmentChange(el, "stReadingWidth", (value: SettingValues["readingWidthKey"]) => {
    readingWidthKey = value;
    showReadingWidth();
    return updateSetting({ readingWidthKey });
  });
  onToggle(el, "stReadingWidthEnabled", async (on) => {
    readingWidthEnabled = on;
    showReadingWidth();
    try {
      // `rethrow` lets a failed save arrive in the catch below, where the page can be put back.
      await updateSetting({ readingWidthEnabled }, { rethrow: true });
    } catch (error) {
      // A toggle has two states, so the one before was `!on`. With a failed switch to on, the
      // variable returns to false and the page loses the limit again.
      readingWidthEnabled = !on;
      showReadingWidth();
      // Passed on, so that `onToggle` learns of the failure as well.
      throw error;
    }
  });
};

/**
 * Gives the controls the ids that the renderer wires up: `stThemeMode`, `stDensity`,
 * `stReadingWidthEnabled` and `stReadingWidth`. An id changed here must be changed there too.
 */
function modeGroup(config: ProjectConfig): string {
  const mode = segmented({
    id: "stThemeMode",
    value: readSetting(config, "themeMode"),
    options: [
      { ...option("themeMode", THEME_MODE_PRESETS, "dark"), icon: "moon" },
      { ...option("themeMode", THEME_MODE_PRESETS, "light"), icon: "sun" },
    ],
  });
  // Density and width list whatever their presets hold, while the two modes are written out above
  // because each has an icon of its own.
  const density = segmented({
    id: "stDensity",
    value: readSetting(config, "sidebarDensity"),
    options: options("density", SIDEBAR_DENSITY_PRESETS),
  });
  // Used twice: as the title of the row and as the label of the toggle in it.
  const widthLabel = t("settingsWin.appearance.readingWidthLabel");
  const limitsWidth = toggle({
    id: "stReadingWidthEnabled",
    on: readSetting(config, "readingWidthEnabled"),
    label: widthLabel,
  });
  const width = segmented({
    id: "stReadingWidth",
    value: readSetting(config, "readingWidthKey"),
    options: options("readingWidth", READING_WIDTH_PRESETS),
  });
  return group(
    t("settingsWin.appearance.groupModeDesign"),
    row(t("settingsWin.appearance.modeLabel"), "", mode) +
      row(t("settingsWin.appearance.sidebarSize"), "", density) +
      row(widthLabel, t("settingsWin.appearance.readingWidthNote"), limitsWidth) +
      row(t("settingsWin.appearance.widthLabel"), "", width),
  );
}

type Presets = Record<string, { label: string }>;

/**
 * The segments follow the order of the keys in the preset object, so reordering the presets
 * reorders the buttons.
 */
function options(kind: string, presets: Presets) {
  return Object.keys(presets).map((key) => option(kind, presets, key));
}

/**
 * The key is what gets stored; the label is only shown. The preset's own label is handed to
 * `presetLabel`, or the key itself where the presets have no such entry.
 */
function option(kind: string, presets: Presets, key: string) {
  return { value: key, label: presetLabel(kind, key, presets[key]?.label ?? key) };
}
