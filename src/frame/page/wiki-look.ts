// Puts on the page what the open wiki has chosen of its look, and follows every change of it.
import type { AccentChoice } from "../../looks/common/accents";
import { resolveUiDesign } from "../../looks/common/ui-design";
import { activePackKey } from "../../looks/page/pack-overlay";
import * as looks from "../../looks/page/theme";
import { applyUiDesign } from "../../looks/page/ui-design";
import type { ProjectConfig } from "../../wiki/common/records";
import { startDesign, syncPackDesign } from "./design-choice";
import { features } from "./features";
import { followSettings, onEverySave, onSettingsChange } from "./live-config";
import {
  applyEditorToolbarPlacement,
  applyNoteDatesPlacement,
  applySearchZonePlacement,
  applyTopbarActionsPlacement,
} from "./placements";
import { activeUiDesign, render } from "./routes/render";
import { currentSlug } from "./routes/route";
import { updateBurgerButtonLabel } from "./sidebar";
import { state } from "./state";

type Config = ProjectConfig | null;

/** Design and accent: the lock screen wears them too. */
export async function followDesign(): Promise<void> {
  await startDesign();
  followSettings(["uiDesign"], ({ uiDesign }) => applyUiDesign(resolveUiDesign(uiDesign)));
  followSettings(["accentKey", "customAccentColor", "designAccents", "themeMode", "uiDesign"], () =>
    looks.applyAccentPalette(...resolveAccentForActiveDesign()),
  );
  onEverySave(() => void syncPackDesign());
}

/** What only the unlocked wiki shows. */
export function followSizes(): void {
  const { navigation } = features;
  followSettings(["sidebarDensity"], (settings) =>
    looks.applySidebarDensity(settings.sidebarDensity),
  );
  followSettings(["readingWidthEnabled", "readingWidthKey"], (settings) =>
    looks.applyReadingWidth(settings.readingWidthEnabled, settings.readingWidthKey),
  );
  followSettings(["settingsBlur"], ({ settingsBlur }) => looks.applySettingsBlur(settingsBlur));
  followSettings(["editorFontSize"], (settings) =>
    looks.applyEditorFontSize(settings.editorFontSize),
  );
  followSettings(["sidebarWidth", "uiDesign"], ({ sidebarWidth }) => {
    if (sidebarWidth !== null) navigation.applySidebarWidth(sidebarWidth);
  });
  followSettings(["d4NotesColumnWidth", "uiDesign"], ({ d4NotesColumnWidth }) => {
    if (d4NotesColumnWidth !== null) navigation.applyD4NotesColumnWidth(d4NotesColumnWidth);
  });
  onSettingsChange(["uiDesign"], rearrange);
  // The start page greets by it.
  onSettingsChange(["wikiName"], () => {
    if (currentSlug() === "home") void render();
  });
}

/** The key under which the wiki stores the accent for the design that it shows. */
export function activeAccentDesign(config: Config = state.project.config): string {
  return activePackKey() ?? resolveUiDesign(config?.uiDesign);
}

export function resolveAccentForActiveDesign(config: Config = state.project.config): AccentChoice {
  return looks.resolveAccentForDesign(config, activeAccentDesign(config));
}

function rearrange(): void {
  // An open list hangs below the search field and would stay behind when the field moves.
  features.search.closeSearchDropdown();
  applySearchZonePlacement();
  applyTopbarActionsPlacement();
  updateBurgerButtonLabel();
  applyNoteDatesPlacement();
  applyEditorToolbarPlacement(activeUiDesign());
  // Pages with an editor look the same in every design, and their text is not put at risk.
  if (!/^(note|incoming|incoming-draft)\//.test(currentSlug())) void render();
  else features.navigation.renderD4NotesColumn(null);
}
