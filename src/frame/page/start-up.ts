// Starts the page on the open wiki. Its look and language come before the lock, so that the lock screen
// looks right; whatever shows the wiki's content comes after it.

import { vrelkaAPI } from "../../bridge/page/api";
import type { PageLanguagePack } from "../../i18n/common/language-pack";
import { initI18n, registerLanguagePacks } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { setProject } from "./app-state";
import { getBackupStatus, onBackupStatusUpdated } from "./backup";
import { applyBackupStatus } from "./backup-status";
import { currentSlug } from "./current-route";
import { applyEditorPreferences, editorConfig } from "./editor-preferences";
import { features } from "./features";
import { onIncomingCreated } from "./incoming";
import { updateDynamicI18nTexts } from "./language";
import {
  applyAccent,
  isStoredNotesColumnWidth,
  isStoredSidebarWidth,
  updateAppBranding,
} from "./live-config";
import { applySearchZonePlacement, applyTopbarActionsPlacement } from "./placements";
import { refreshAll, refreshIncomingSidebarCount } from "./refresh";
import { activeUiDesign, renderActiveIncoming } from "./render";
import {
  applyIncomingSidebarVisibility,
  syncLockWikiButtonVisibility,
  updateBurgerButtonLabel,
} from "./sidebar";
import { wireSidebarContextMenuTriggers } from "./sidebar-context-menu";
import { setViewMode, state, VIEW_MODES, type ViewMode } from "./state";
import { initEllipsisTooltips } from "./tooltip";

declare global {
  interface DocumentEventMap {
    /** The user asks to lock the wiki now. */
    "vrelka-wiki:lock-now": Event;
  }
}

/** Runs once, after every listener of the page is in place. */
export async function init(): Promise<void> {
  setProject(await vrelkaAPI.getCurrentProject());
  features.looks.applyThemeMode(openConfig().themeMode === "light" ? "light" : "dark");
  await startLanguage(openConfig());
  features.looks.applyUiDesign(activeUiDesign());
  applyAccent();
  void features.looks.syncPackDesign(openConfig(), { initial: true });
  applySearchZonePlacement();
  applyTopbarActionsPlacement();
  applyIncomingSidebarVisibility();
  wireLockButton();
  await features.lock.waitForUnlock();

  void features.system.showPendingDiagnosticNotice();
  void features.system.checkForUpdateAndRender();
  applyAppearance(openConfig());
  initEllipsisTooltips();
  wireSidebarContextMenuTriggers();
  restoreSidebar(openConfig());
  setViewMode(firstViewMode(openConfig()));
  followBackupStatus();
  onIncomingCreated(() => {
    void (currentSlug() === "incoming" ? renderActiveIncoming() : refreshIncomingSidebarCount());
  });
  updateAppBranding();
  features.sync.updateTitlebarSync();
  // Draws the current route too. Drawing it here as well would fill the page twice.
  await refreshAll();
}

async function startLanguage(config: ProjectConfig): Promise<void> {
  // The back end needs the language for its menu, tray, dialogs and the spell checker.
  document.addEventListener("vrelka-wiki:language-changed", ({ detail }) => {
    vrelkaAPI.i18n.setLanguage(detail.language).catch(() => {});
  });
  // The packs come first, so that a stored language of a pack is known.
  const packs = await vrelkaAPI.i18n.getPacks().catch(() => []);
  registerLanguagePacks(packs as PageLanguagePack[]);
  initI18n(config.language);
  updateDynamicI18nTexts();
}

function wireLockButton(): void {
  syncLockWikiButtonVisibility();
  document.addEventListener("vrelka-wiki:lock-now", () => {
    void features.lock.waitForUnlock({ force: true });
  });
  const button = document.getElementById("btnLockWiki");
  // After unlocking, the work goes on where it was.
  button?.addEventListener("mousedown", (event) => event.preventDefault());
  button?.addEventListener("click", (event) => {
    event.preventDefault();
    event.stopPropagation();
    document.dispatchEvent(new Event("vrelka-wiki:lock-now"));
  });
}

function applyAppearance(config: ProjectConfig): void {
  features.looks.applySidebarDensity(config.sidebarDensity);
  features.looks.applyReadingWidth(config.readingWidthEnabled, config.readingWidthKey);
  features.looks.applySettingsBlur(config.settingsBlur);
  features.looks.applyEditorFontSize(config.editorFontSize);
  applyEditorPreferences(config);
}

function restoreSidebar(config: ProjectConfig): void {
  const { navigation } = features;
  const { sidebarWidth, d4NotesColumnWidth } = config;
  document.body.classList.toggle("sidebar-collapsed", config.sidebarCollapsed === true);
  updateBurgerButtonLabel();
  // Without a stored width the sheet of the design gives one, also after a change of design.
  if (isStoredSidebarWidth(sidebarWidth)) navigation.applySidebarWidth(sidebarWidth);
  if (isStoredNotesColumnWidth(d4NotesColumnWidth)) {
    navigation.applyD4NotesColumnWidth(d4NotesColumnWidth);
  }
}

export function firstViewMode(config: ProjectConfig): ViewMode {
  const stored = editorConfig(config).defaultViewMode || config.viewMode;
  return VIEW_MODES.find((mode) => mode === stored) ?? "split";
}

/** Nothing waits for the first answer: the newest backup may have to be read for it. */
function followBackupStatus(): void {
  let isNewerKnown = false;
  onBackupStatusUpdated((status) => {
    isNewerKnown = true;
    applyBackupStatus(status);
  });
  getBackupStatus().then(
    (status) => {
      if (!isNewerKnown) applyBackupStatus(status);
    },
    // The window works without it; the status bar then shows no backup.
    () => {},
  );
}

/** Read anew after every wait: other steps may have saved a change meanwhile. */
const openConfig = (): ProjectConfig => state.project.config ?? {};
