// The set-up window: alone at the first start, later a modal child of the main window.
import { channelsOf } from "../../bridge/common/member";
import { WIZARD_MEMBERS } from "../../bridge/common/wizard-members";
import { connectWindow } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { reloadAfterCrash, sendFirstUpdateStatus, windowIcons } from "./main-window";
import { secureWindowNavigation } from "./navigation-security";
import { requestQuit } from "./quit";
import { liveWindow, type Shell } from "./shell";

const PAGE = "wizard.html";
/** In the page's pixels; the height follows the page. */
export const WIZARD_SIZE = { width: 824, height: 600 };

export function createWizardWindow(shell: Shell, parent?: DesktopWindow): void {
  const { desktop, services } = shell;
  const window = desktop.createWindow({
    page: PAGE,
    preload: `${shell.paths.scripts}/wizard-bridge.js`,
    title: "Vrelka-Wiki",
    bounds: WIZARD_SIZE,
    background: "#1A1B1D",
    icons: windowIcons(shell),
    resizable: false,
    developerTools: shell.dev,
    ...(liveWindow(parent) ? { parent } : {}),
  });
  shell.wizardWindow = window;
  services.attachWindowDiagnostics(window, "wizard");
  connectWindow(window, shell.registry, channelsOf(WIZARD_MEMBERS));
  secureWindowNavigation(desktop, window, PAGE);
  window.on("ready", () => {
    window.center();
    window.show();
    window.focus();
  });
  sendFirstUpdateStatus(shell, window);
  reloadAfterCrash(window);
  window.on("load-failed", ({ mainFrame, aborted, description }) => {
    if (!mainFrame || aborted) return;
    console.error("[Vrelka Wiki] Einrichtungsassistent konnte nicht geladen werden:", description);
    // Its page draws the close button, and it may stand in front of the main window.
    window.destroy();
  });
  if (shell.dev) window.setDeveloperTools(true);
  window.on("closed", () => {
    shell.wizardWindow = undefined;
    shell.pendingWizardInitialFolder = null;
    if (!liveWindow(shell.mainWindow)) requestQuit(shell);
  });
}

export function openWizardForNewWiki(
  shell: Shell,
  folderPath: string,
): { ok: true } | { ok: false; message: string } {
  const open = liveWindow(shell.wizardWindow);
  if (open) {
    open.show();
    open.focus();
    return { ok: false, message: tMain("err.wizard.alreadyOpen") };
  }
  shell.pendingWizardInitialFolder = folderPath;
  createWizardWindow(shell, shell.mainWindow);
  return { ok: true };
}

/** Yields the folder once, so that a reload of the wizard does not use it again. */
export function consumeInitialFolder(shell: Shell): string | null {
  const folder = shell.pendingWizardInitialFolder;
  shell.pendingWizardInitialFolder = null;
  return folder;
}
