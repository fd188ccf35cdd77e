// Brings everything that the page shows into another language, without a reload. The translation
// engine fills the static texts; here is what depends on the state of the page.
import { vrelkaAPI } from "../../bridge/page/api";
import type { PageLanguagePack } from "../../i18n/common/language-pack";
import { getLanguage, getSupportedLanguages, registerLanguagePacks } from "../../i18n/page/i18n";
import { repaintBackupStatus } from "./backup-status";
import { relabelUpdateStatus } from "./dialogs/update-toast";
import { features } from "./features";
import { updateWikiSettings } from "./live-config";
import { keyNames } from "./menus/key-names";
import {
  refreshIncomingSidebarCount,
  renderCurrentRouteAfterDataChange,
  updateTrashBadge,
} from "./refresh";
import { updateBurgerButtonLabel } from "./sidebar";
import { els, state } from "./state";
import { relabelStatusBar } from "./status-bar";
import { setTitlebarMaximizeState, showWikiName, updateThemeButtonTitle } from "./title-bar";

/** Runs right after the engine, which has just written over some of these texts. */
export function updateDynamicI18nTexts(): void {
  showWikiName();
  updateBurgerButtonLabel();
  setTitlebarMaximizeState();
  updateThemeButtonTitle();
  els.titlebarLangCode.textContent = getLanguage().toUpperCase();
  const searchKeys = document.querySelector(".search-hint");
  if (searchKeys) searchKeys.textContent = keyNames("Mod+K", " ");
  features.navigation.updateSelectionUi();
  features.search.relabelSearch();
  // At the start its status may have come before the language.
  features.sync.updateTitlebarSync();
  features.sync.relabelSync();
  if (state.tree.length > 0) features.navigation.renderNavTree();
}

/** Draws the statuses and the shown view again; text that can't be saved stays on its old view. */
export function refreshLanguageDependentUi(): void {
  relabelStatusBar();
  repaintBackupStatus();
  relabelUpdateStatus();
  void features.plugins.refreshPluginUi();
  void renderCurrentRouteAfterDataChange();
  void refreshIncomingSidebarCount();
  void updateTrashBadge();
}

/** Called once, when the page loads. */
export function followLanguagePacks(): void {
  vrelkaAPI.i18n.onPacksChanged((packs) => {
    const { removedActive } = registerLanguagePacks(packs as PageLanguagePack[]);
    const { isPack } = getSupportedLanguages().find(({ code }) => code === getLanguage()) ?? {};
    // Every change of a plugin comes here, and a page in German or English is the same as before.
    if (!removedActive && !isPack) return;
    updateDynamicI18nTexts();
    refreshLanguageDependentUi();
    if (removedActive) void storeGerman();
  });
}

async function storeGerman(): Promise<void> {
  try {
    await vrelkaAPI.i18n.setLanguage("de");
    await updateWikiSettings({ language: "de" });
  } catch (error) {
    console.error("Sprache konnte nicht zurückgesetzt werden:", error);
  }
}
