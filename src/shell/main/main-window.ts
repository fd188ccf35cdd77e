// The one window in which the user works with the open wiki.

import { messageOf } from "../../basics/common/errors";
import { MAIN_WINDOW_MEMBERS } from "../../bridge/common/main-window-members";
import { channelsOf } from "../../bridge/common/member";
import { connectWindow, sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import { readSetting } from "../../wiki/common/settings";
import { readAppState } from "../../wiki/main/app-state";
import { saveUnsavedText } from "../../wiki/main/unsaved-text";
import { syncLockStateFromProjectConfig } from "./app-lock";
import { handleCloseRequest } from "./close-request";
import { secureWindowNavigation } from "./navigation-security";
import { quitAfterLastWindow } from "./quit";
import { revealExistingWindow, type Shell } from "./shell";
import { applySpellCheck } from "./spell-check";
import {
  DEFAULT_SIZE,
  getRestoredWindowBounds,
  getWindowStartBehavior,
  MINIMUM_SIZE,
  rememberMainWindowState,
} from "./window-bounds";

const PAGE = "main-window.html";
const ICON_SIZES = [16, 32, 48, 64, 128];
/**
 * In milliseconds. Each new change restarts the wait, so dragging the window ends in one write
 * instead of many.
 */
const STATE_SAVE_DELAY = 250;
/** A page that crashes again so soon would only go on crashing. */
const CRASH_PAUSE = 10_000;

/**
 * Creates the window, stores it in the shell and attaches its listeners. Showing it is left to the
 * "ready" listener, which also decides between centring, maximising and staying hidden.
 */
export function createMainWindow(shell: Shell): void {
  // Before the page can show its lock screen, menu and tray must be locked already.
  syncLockStateFromProjectConfig(shell);
  const { desktop, services } = shell;
  const behavior = getWindowStartBehavior();
  // Stays undefined unless the start behavior is "restore"; the window then opens in DEFAULT_SIZE
  // and is centred once ready.
  const bounds = behavior === "restore" ? getRestoredWindowBounds(desktop.screens()) : undefined;
  const light = readSetting(shell.currentProject.config, "themeMode") === "light";
  const window = desktop.createWindow({
    page: PAGE,
    preload: `${shell.paths.scripts}/main-window-bridge.js`,
    title: "Vrelka-Wiki",
    bounds: bounds ?? DEFAULT_SIZE,
    minimumSize: MINIMUM_SIZE,
    background: light ? "#f5f4f2" : "#0a0d12",
    icons: windowIcons(shell),
    resizable: true,
    spellCheck: true,
    developerTools: shell.dev,
    keysForHangingPage: "Ctrl+Alt+Shift+D",
  });
  shell.mainWindow = window;
  services.attachWindowDiagnostics(window, "main");
  connectWindow(window, shell.registry, channelsOf(MAIN_WINDOW_MEMBERS));
  secureWindowNavigation(desktop, window, PAGE);

  // The tray is looked at only if a hidden start was requested, so an ordinary start logs no
  // warning about it.
  const hidden = shouldStartHidden(shell) && canStartHidden(shell);
  window.on("ready", () => {
    // A maximised one as well: that is where it gets its normal size later.
    if (behavior !== "restore") window.center();
    const wasMaximized = readAppState().mainWindowMaximized === true;
    // With "restore" the stored state decides, with "maximized" it is ignored, and any other
    // behavior leaves the window at its normal size.
    if (behavior === "restore" ? wasMaximized : behavior === "maximized") window.maximize();
    // `isAskedFor` is read only now, so a request that came in after the window was created still
    // makes it visible.
    if (hidden && !shell.isAskedFor) {
      window.hide();
    } else {
      window.show();
      window.focus();
    }
  });
  sendFirstUpdateStatus(shell, window);
  reportLoading(shell, window);
  // Runs at every crash, also at one that follows too soon for reloadAfterCrash to load the page
  // again.
  window.on("page-crashed", saveUnsavedText);
  reloadAfterCrash(window);
  window.on("page-hangs", () => {
    // On the lock screen no design is on.
    if (shell.appLocked || !shell.services.leaveDesign()) return;
    // Must come before the restart, which ends the page that hangs.
    saveUnsavedText();
    window.restartPage();
  });
  window.on("developer-tools-opened", () => {
    if (shell.appLocked) window.setDeveloperTools(false);
  });
  // Comes after the listener above, so that tools opened here are closed again if the application
  // is locked.
  if (shell.dev) window.setDeveloperTools(true);
  applySpellCheck(shell);
  followClosing(shell, window);
  followState(shell, window);
}

/** Whether the command line asks for a start in the tray. */
export function shouldStartHidden({ commandLine, services }: Shell): boolean {
  // The first two switches are enough by themselves. `--autostart` also needs the setting: with
  // startMinimized() false, it alone gives a visible window.
  return (
    commandLine.includes("--hidden") ||
    commandLine.includes("--minimized") ||
    (commandLine.includes("--autostart") && services.startMinimized())
  );
}

/**
 * A missing tray counts the same as one that isn't shown: the start becomes a visible one.
 */
function canStartHidden({ tray }: Shell): boolean {
  if (tray?.shown) return true;
  console.warn(
    "[Vrelka Wiki] Verstecktes Starten angefordert, aber kein nutzbares Tray-Symbol vorhanden — das Fenster wird sichtbar geöffnet, damit die App nicht unsichtbar und unerreichbar weiterläuft.",
  );
  return false;
}

export function windowIcons({ paths }: Shell): string[] {
  return ICON_SIZES.map((size) => `${paths.icons}/${size}x${size}.png`);
}

export function sendFirstUpdateStatus(shell: Shell, window: DesktopWindow): void {
  // Unsubscribes itself first, so a later reload of the page doesn't send the status again. `stop`
  // is assigned only when `on` returns, so the listener must not be called during that call.
  const stop = window.on("loaded", () => {
    stop();
    shell.services.sendUpdateStatus(window);
  });
}

/** Without its page a window keeps the last picture of it, and no button works. */
export function reloadAfterCrash(window: DesktopWindow): void {
  // Zero lies so far back that the first crash always leads to a reload.
  let lastCrash = 0;
  window.on("page-crashed", () => {
    if (Date.now() - lastCrash > CRASH_PAUSE) window.reload({ force: true });
    // Set even when no reload happened, so the pause counts from the latest crash. With crashes at
    // 0, 8 and 16 seconds only the first reloads, as the third comes 8 seconds after the second.
    lastCrash = Date.now();
  });
}

function reportLoading(shell: Shell, window: DesktopWindow): void {
  window.on("load-failed", ({ code, description, url }) => {
    console.error(`[Vrelka Wiki] Ladefehler (${code}) ${description} — ${url}`);
  });
  if (shell.dev) {
    window.on("console", (message, source, line) => {
      console.log(`[Renderer] ${message} (${source}:${line})`);
    });
  }
}

function followClosing(shell: Shell, window: DesktopWindow): void {
  window.on("close-request", (request) => {
    // During a quit the window may really close; otherwise the request is stopped and
    // handleCloseRequest takes over.
    if (shell.isQuitting) return;
    request.prevent();
    handleCloseRequest(shell);
  });
  window.on("unload-refused", () => {
    if (!shell.isQuitting) return;
    // The window may be hidden, and the user has to see what holds up the quit.
    revealExistingWindow(window);
    sendEvent(window, "window:unsavedChangesBlockedQuit");
  });
}

function followState(shell: Shell, window: DesktopWindow): void {
  let pendingSave: NodeJS.Timeout | undefined;
  let wasMaximized = window.state.maximized;
  const saveSoon = () => {
    clearTimeout(pendingSave);
    pendingSave = setTimeout(() => {
      // An error thrown in a timer has no caller to catch it, so it ends here as a warning.
      try {
        rememberMainWindowState(shell);
      } catch (error) {
        console.warn("[Vrelka Wiki] Fensterzustand nicht gespeichert:", messageOf(error));
      }
    }, STATE_SAVE_DELAY);
  };
  window.on("bounds", saveSoon);
  window.on("state", ({ maximized }) => {
    // The event can come without a change of this value; the page is told only when it flips.
    if (maximized === wasMaximized) return;
    wasMaximized = maximized;
    sendEvent(window, "window:maximizedChanged", maximized);
    saveSoon();
  });
  window.on("closed", () => {
    // A save still waiting would otherwise run after `shell.mainWindow` has been cleared.
    clearTimeout(pendingSave);
    saveUnsavedText();
    shell.mainWindow = undefined;
    quitAfterLastWindow(shell);
  });
}
