// Starts the page on the open wiki. Its look and language come before the lock, so that the lock screen
// looks right; whatever shows the wiki's content comes after it.
import { afterNextFrame } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import type { PageLanguagePack } from "../../i18n/common/language-pack";
import { initI18n, registerLanguagePacks } from "../../i18n/page/i18n";
import { applyThemeMode } from "../../looks/page/theme";
import { loadFontsOf } from "../../looks/page/ui-design";
import { isAppLockEnabled } from "../../wiki/common/settings";
import { applyBackupStatus } from "./backup-status";
import { endDesignTrial, saveStartDesign } from "./design-choice";
import { features } from "./features";
import { updateDynamicI18nTexts } from "./language";
import { adoptConfig, followSettings, wikiSetting } from "./live-config";
import { wireSidebarContextMenuTriggers } from "./menus/sidebar-context-menu";
import { tellOfNotesBeside } from "./notes-beside";
import { applySearchZonePlacement, applyTopbarActionsPlacement } from "./placements";
import { refreshAll, refreshIncomingSidebarCount, showPage } from "./refresh";
import { activeUiDesign, renderActiveIncoming } from "./routes/render";
import { currentSlug } from "./routes/route";
import { whenNavigated } from "./routes/router";
import { showIncomingLink, showLockButton, updateBurgerButtonLabel } from "./sidebar";
import { setProject, setViewMode, state, VIEW_MODES, type ViewMode } from "./state";
import { showWikiName } from "./title-bar";
import { followDesign, followSizes } from "./wiki-look";

declare global {
  interface DocumentEventMap {
    /** The user asks to lock the wiki now. */
    "vrelka-wiki:lock-now": Event;
  }
}

/** By then the window needs its buttons, whatever the page still waits for. */
const LONGEST_BLANK_MS = 500;

/** Runs once, after every listener of the page is in place. */
export async function init(): Promise<void> {
  setTimeout(showPage, LONGEST_BLANK_MS);
  // No field takes the focus, and what is typed into it, while it is hidden.
  window.addEventListener("keydown", showPage, { capture: true, once: true });
  // Also where something has failed.
  await start().finally(showPage);
}

async function start(): Promise<void> {
  setProject(await vrelkaAPI.getCurrentProject());
  loadFontsOf(activeUiDesign());
  followSettings(["themeMode"], ({ themeMode }) => applyThemeMode(themeMode));
  await startLanguage();
  await followDesign();
  applySearchZonePlacement();
  applyTopbarActionsPlacement();
  followSettings(["incoming"], ({ incoming }) => showIncomingLink(incoming.showInSidebar));
  wireLockButton();
  if (isAppLockEnabled(state.project.config)) showPage();
  await waitForUnlock();

  await saveStartDesign();
  void features.system.showPendingDiagnosticNotice();
  void features.system.checkForUpdateAndRender();
  followSizes();
  wireSidebarContextMenuTriggers();
  document.body.classList.toggle("sidebar-collapsed", wikiSetting("sidebarCollapsed"));
  updateBurgerButtonLabel();
  setViewMode(firstViewMode());
  followBackupStatus();
  vrelkaAPI.incoming.onCreated(async () => {
    await whenNavigated();
    void (currentSlug() === "incoming" ? renderActiveIncoming() : refreshIncomingSidebarCount());
  });
  followSettings(["wikiName"], showWikiName);
  followSettings(["sync"], () => features.sync.updateTitlebarSync());
  // A note has buttons of plugins, but the start page would wait while the back end looks for them.
  const isHome = currentSlug() === "home";
  if (!isHome) void features.plugins.refreshPluginUi();
  // Draws the current route too. Drawing it here as well would fill the page twice.
  await refreshAll();
  if (isHome) afterNextFrame(() => void features.plugins.refreshPluginUi());
  afterNextFrame(endDesignTrial);
  // What can't be told now is told at the next start.
  tellOfNotesBeside().catch(() => {});
}

/** Whoever has asked for the settings meanwhile got them without what speaks of notes. */
async function waitForUnlock(options?: { force: boolean }): Promise<void> {
  await features.lock.waitForUnlock(options);
  if (!isAppLockEnabled(state.project.config)) return;
  const { config } = await vrelkaAPI.getCurrentProject();
  if (config) adoptConfig(config);
}

async function startLanguage(): Promise<void> {
  // The back end needs the language for its menu, tray, dialogs and the spell checker.
  document.addEventListener("vrelka-wiki:language-changed", ({ detail }) => {
    vrelkaAPI.i18n.setLanguage(detail.language).catch(() => {});
  });
  // The packs come first, so that a stored language of a pack is known.
  const packs = await vrelkaAPI.i18n.getPacks().catch(() => []);
  registerLanguagePacks(packs as PageLanguagePack[]);
  initI18n(wikiSetting("language"));
  updateDynamicI18nTexts();
}

function wireLockButton(): void {
  followSettings(["appLock"], () => showLockButton(isAppLockEnabled(state.project.config)));
  document.addEventListener("vrelka-wiki:lock-now", () => {
    void waitForUnlock({ force: true });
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

function firstViewMode(): ViewMode {
  const stored = wikiSetting("editor").defaultViewMode || wikiSetting("viewMode");
  return VIEW_MODES.find((mode) => mode === stored) ?? "split";
}

/** Nothing waits for the first answer: the newest backup may have to be read for it. */
function followBackupStatus(): void {
  let isNewerKnown = false;
  vrelkaAPI.onBackupStatusUpdated((status) => {
    isNewerKnown = true;
    applyBackupStatus(status);
  });
  vrelkaAPI.getBackupStatus().then(
    (status) => {
      if (!isNewerKnown) applyBackupStatus(status);
    },
    // The window works without it; the status bar then shows no backup.
    () => {},
  );
}
