// The tray icon keeps the application within reach while its window is hidden. Without one the
// application runs on as usual.
import { existsSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { messageOf } from "../../basics/common/errors";
import type { EventChannel } from "../../bridge/common/contract";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { MenuItem } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { quitCleanly } from "./quit";
import { revealExistingWindow, type Shell } from "./shell";

/**
 * "light" and "dark" name the colour of the symbol itself, not that of the panel behind it.
 */
type TrayIconTheme = "auto" | "light" | "dark";

/** At log-in the panel may come after the application. */
const PANEL_WAIT = 10_000;
const PANEL_POLL = 500;

/**
 * An ordinary start tries once. With --autostart and no tray yet, it keeps trying, and callers
 * wait for that just as long as the window is to stay hidden.
 */
export async function createTray(shell: Shell): Promise<void> {
  const icon = resolveTrayIconPath(shell);
  if (!existsSync(icon)) {
    console.warn(
      `[Vrelka Wiki] Tray-Icon nicht gefunden unter ${icon} — Tray-Symbol wird übersprungen, App startet trotzdem normal weiter.`,
    );
    return;
  }
  shell.desktop.onPrefersDarkChange(() => followDarkMode(shell));
  await placeIcon(shell);
  if (shell.tray || !shell.commandLine.includes("--autostart")) return;
  // Both waits share this end: if the first uses 3 of the 10 seconds, the second has 7 left.
  const end = Date.now() + PANEL_WAIT;
  // Only a start in the tray depends on it, and not once somebody wants to see the window.
  await waitForPanel(shell, end, () => shell.services.startMinimized() && !shell.isAskedFor);
  // Not awaited: the start goes on while the icon may still turn up.
  void waitForPanel(shell, end, () => true);
}

async function waitForPanel(shell: Shell, end: number, isAwaited: () => boolean): Promise<void> {
  // The condition is asked again before each pause, so a wish to see the window ends the wait
  // after the attempt under way.
  while (!shell.tray && Date.now() < end && isAwaited()) {
    await delay(PANEL_POLL);
    await placeIcon(shell);
  }
}

/** Does nothing where no panel shows such icons. */
async function placeIcon(shell: Shell): Promise<void> {
  // An error is caught here, so that it ends neither the start nor the polling; shell.tray then
  // stays unset and the next round tries again.
  try {
    shell.tray = await shell.desktop.createTray({
      icon: resolveTrayIconPath(shell),
      tooltip: tMain("tray.tooltip"),
      menu: trayMenu(shell, shell.services.isBackupInProgress()),
      onActivate: () => revealExistingWindow(shell.mainWindow),
    });
    // A panel may answer late, and what the icon and its menu tell has changed meanwhile.
    followDarkMode(shell);
    refreshTrayMenu(shell);
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Tray-Symbol konnte nicht erstellt werden, wird übersprungen:",
      messageOf(error),
    );
  }
}

export function refreshTrayMenu(
  shell: Shell,
  backup: { inProgress: boolean } = { inProgress: shell.services.isBackupInProgress() },
): void {
  // Until the panel has answered there is no tray, and changes pass by here; placeIcon makes up
  // for them.
  if (!shell.tray || shell.tray.destroyed) return;
  shell.tray.setMenu(trayMenu(shell, backup.inProgress));
}

/**
 * Read from the application state on each call, so there is no second copy to keep in step.
 */
export function getTrayIconTheme(): TrayIconTheme {
  return normalizeTheme(readAppState().trayIconTheme);
}

/**
 * Takes a value of any type; what isn't "light" or "dark" is stored as "auto".
 */
export function setTrayIconTheme(shell: Shell, value: unknown): void {
  try {
    writeAppState({ trayIconTheme: normalizeTheme(value) });
  } catch (error) {
    console.warn(
      "[Vrelka Wiki] Tray-Symbol-Einstellung konnte nicht gespeichert werden:",
      messageOf(error),
    );
  }
  // Comes after the write, because the icon and the menu both read the theme back from the
  // application state.
  updateIcon(shell, "[Vrelka Wiki] Tray-Symbol konnte nicht aktualisiert werden:");
  refreshTrayMenu(shell);
}

function followDarkMode(shell: Shell): void {
  updateIcon(shell, "[Vrelka Wiki] Tray-Symbol konnte nicht an das Farbschema angepasst werden:");
}

function resolveTrayIconPath(shell: Shell): string {
  const theme = getTrayIconTheme();
  // On a dark desktop "auto" gives the white symbol, on a light one the dark symbol; "light" gives
  // white on either.
  const light = theme === "light" || (theme === "auto" && shell.desktop.prefersDark);
  const symbol = `${shell.paths.icons}/tray-icon-${light ? "white" : "dark"}.png`;
  // The general icon stands in for a missing symbol. It isn't checked here, which is why
  // createTray looks for the file before using it.
  return existsSync(symbol) ? symbol : `${shell.paths.icons}/32x32.png`;
}

function updateIcon(shell: Shell, failure: string): void {
  if (!shell.tray || shell.tray.destroyed) return;
  try {
    shell.tray.setIcon(resolveTrayIconPath(shell));
  } catch (error) {
    console.warn(failure, messageOf(error));
  }
}

function normalizeTheme(value: unknown): TrayIconTheme {
  // A state without this setting gives undefined and so "auto".
  return value === "light" || value === "dark" ? value : "auto";
}

/**
 * Labels, marks and enabled states are fixed when the menu is built, so a change of lock, backup
 * or theme needs refreshTrayMenu. While locked, opening the window, choosing the icon and quitting
 * stay available.
 */
function trayMenu(shell: Shell, backupRunning: boolean): MenuItem[] {
  const unlocked = !shell.appLocked;
  // A menu opened before the application was locked can still deliver a click.
  const whenUnlocked = (action: () => void) => () => {
    // Asks the shell at the time of the click, unlike `unlocked`, which holds the state at
    // building.
    if (!shell.appLocked) action();
  };
  const revealAndSend = (channel: Extract<EventChannel, `menu:${string}`>) =>
    whenUnlocked(() => {
      // The window comes to the front first; without a live main window nothing is sent.
      if (revealExistingWindow(shell.mainWindow)) sendEvent(shell.mainWindow, channel);
    });
  // Read once for the three choices; as it is one of their values, exactly one is marked.
  const theme = getTrayIconTheme();
  const iconChoice = (value: TrayIconTheme, key: string): MenuItem => ({
    type: "radio",
    label: tMain(key),
    checked: theme === value,
    // This builds the menu anew at its end, which moves the mark to the chosen entry.
    click: () => setTrayIconTheme(shell, value),
  });
  return [
    { label: tMain("tray.openWindow"), click: () => revealExistingWindow(shell.mainWindow) },
    {
      label: tMain("tray.openDashboard"),
      enabled: unlocked,
      click: revealAndSend("menu:go-home"),
    },
    {
      label: tMain("tray.checkUpdates"),
      enabled: unlocked,
      click: revealAndSend("menu:check-for-updates"),
    },
    {
      label: tMain(backupRunning ? "tray.backupRunning" : "tray.backupNow"),
      enabled: unlocked && !backupRunning,
      click: whenUnlocked(() => void shell.services.runBackup({ force: true })),
    },
    { type: "separator" },
    {
      label: tMain("tray.iconTheme"),
      submenu: [
        iconChoice("auto", "tray.iconAuto"),
        iconChoice("light", "tray.iconLight"),
        iconChoice("dark", "tray.iconDark"),
      ],
    },
    {
      label: tMain("tray.settings"),
      enabled: unlocked,
      click: revealAndSend("menu:open-settings"),
    },
    { type: "separator" },
    { label: tMain("tray.quit"), click: () => void quitCleanly(shell) },
  ];
}
