// What closing the main window means: ask, hide in the tray or quit.
import { setTimeout as delay } from "node:timers/promises";
import { isRecord } from "../../basics/common/objects";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { quitCleanly } from "./quit";
import { liveWindow, revealExistingWindow, type Shell } from "./shell";

/** How long a page may take to show a sign of life before its window closes without a question. */
const ANSWER_TIME = 3000;

export function getCloseBehavior(): string {
  return (readAppState().closeBehavior as string | undefined) || "ask";
}

/** Anything but the three values changes nothing. */
export function setCloseBehavior(value: unknown): void {
  if (value === "ask" || value === "tray" || value === "quit") {
    writeAppState({ closeBehavior: value });
  }
}

export function handleCloseRequest(shell: Shell): void {
  const behavior = getCloseBehavior();
  if (behavior === "tray") hideInTray(shell);
  else if (behavior === "quit") void quitCleanly(shell);
  else void letPageAsk(shell);
}

export function hasTray(shell: Shell): boolean {
  return shell.tray?.shown === true;
}

/** Carries out the answer of the page's close dialog. */
export function resolveCloseDialog(shell: Shell, payload: unknown): void {
  const { choice, remember } = isRecord(payload) ? payload : {};
  if (choice !== "tray" && choice !== "quit") return;
  if (remember) setCloseBehavior(choice);
  if (choice === "tray") hideInTray(shell);
  else void quitCleanly(shell);
}

/** Without a tray icon a hidden window would be out of reach, so the application ends instead. */
function hideInTray(shell: Shell): void {
  if (hasTray(shell)) liveWindow(shell.mainWindow)?.hide();
  else void quitCleanly(shell);
}

async function letPageAsk(shell: Shell): Promise<void> {
  const window = liveWindow(shell.mainWindow);
  if (!window) return;
  // The panel can close a minimised window, whose question nobody would see.
  revealExistingWindow(window);
  sendEvent(window, "app:show-close-dialog", { hasTray: hasTray(shell) });
  if (!(await hasLivingPage(window))) await quitCleanly(shell);
}

/** A page that crashed, hangs or never loaded can't ask anything. */
async function hasLivingPage(window: DesktopWindow): Promise<boolean> {
  const bridge = window.runScript("typeof vrelkaAPI").catch(() => undefined);
  return (await Promise.race([bridge, delay(ANSWER_TIME)])) === "object";
}
