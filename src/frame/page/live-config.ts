// Adopts a configuration that the back end has saved, and applies at once what it changes in the
// window. Every saved configuration comes through here.

import { t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { setProjectConfig } from "./app-state";
import { currentSlug } from "./current-route";
import { type AccentChoice, features } from "./features";
import {
  applyEditorToolbarPlacement,
  applyNoteDatesPlacement,
  applySearchZonePlacement,
  applyTopbarActionsPlacement,
} from "./placements";
import { activeUiDesign, render } from "./render";
import { updateBurgerButtonLabel } from "./sidebar";
import { state } from "./state";
import { resolveUiDesign, type UiDesign } from "./ui-design";

type Config = ProjectConfig | null;

/** The accent that the page shows. Setting it restyles the whole page, so it is set once. */
let appliedAccent = "";

export function applyPersistedProjectConfig<Given extends ProjectConfig | null | undefined>(
  config: Given,
): Given {
  const { path, config: previous } = state.project;
  if (!path || !config) return config;
  const previousDesign = activeUiDesign();
  setProjectConfig(config);
  const design = activeUiDesign();
  const designChanged = design !== previousDesign;

  updateAppBranding();
  features.sync.updateTitlebarSync();
  applyStoredWidths(config, designChanged ? null : previous);
  if (designChanged) features.looks.applyUiDesign(design);
  applyAccent({ force: designChanged });
  if (designChanged) rearrange(design);
  void features.looks.syncPackDesign(config);
  return config;
}

export function updateAppBranding(wikiName: unknown = state.project.config?.wikiName): void {
  const element = document.getElementById("appTitlebarAppName");
  if (!element) return;
  const name = typeof wikiName === "string" ? wikiName.trim() : "";
  const text = name ? t("app.titlebar.wikiOf", { name }) : "Vrelka-Wiki";
  element.textContent = text;
  document
    .getElementById("titlebarWikiSwitchBtn")
    ?.setAttribute("aria-label", t("app.titlebar.wikiSwitchAria", { name: text }));
}

/** The key under which the wiki stores the accent for the design that it shows. */
export function activeAccentDesign(config: Config = state.project.config): string {
  const design = resolveUiDesign(config?.uiDesign);
  if (design !== "classic") return design;
  const stored = features.looks.readPackConfig(config);
  return features.looks.activePackKey() ?? (stored && !stored.pending ? stored.key : design);
}

export function resolveAccentForActiveDesign(config: Config = state.project.config): AccentChoice {
  return features.looks.resolveAccentForDesign(config, activeAccentDesign(config));
}

export function applyAccent({ force = false } = {}): void {
  const accent = resolveAccentForActiveDesign();
  const key = JSON.stringify(accent);
  if (key === appliedAccent && !force) return;
  appliedAccent = key;
  features.looks.applyAccentPalette(...accent);
}

/** Only widths that differ from `shown`: a save of something else must not disturb a drag. */
function applyStoredWidths(config: ProjectConfig, shown: Config): void {
  const { sidebarWidth, d4NotesColumnWidth } = config;
  if (sidebarWidth !== shown?.sidebarWidth && isStoredSidebarWidth(sidebarWidth)) {
    features.navigation.applySidebarWidth(sidebarWidth);
  }
  if (
    d4NotesColumnWidth !== shown?.d4NotesColumnWidth &&
    isStoredNotesColumnWidth(d4NotesColumnWidth)
  ) {
    features.navigation.applyD4NotesColumnWidth(d4NotesColumnWidth);
  }
}

export const isStoredSidebarWidth = (width: unknown): width is number =>
  typeof width === "number" && width >= 160 && width <= 480;

export const isStoredNotesColumnWidth = (width: unknown): width is number =>
  typeof width === "number" && width >= 180 && width <= 520;

function rearrange(design: UiDesign): void {
  // An open list hangs below the search field and would stay behind when the field moves.
  features.search.closeSearchDropdown();
  applySearchZonePlacement();
  applyTopbarActionsPlacement();
  updateBurgerButtonLabel();
  applyNoteDatesPlacement();
  applyEditorToolbarPlacement(design);
  // Pages with an editor look the same in every design, and their text is not put at risk.
  if (!/^(note|incoming|incoming-draft)\//.test(currentSlug())) void render();
}
