// What closing the main window means: ask, hide in the tray or quit.
import { sendEvent } from "../../bridge/main/window-bridge";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { isRecord } from "../../wiki/main/object-utils";
import { quitCleanly } from "./quit";
import { liveWindow, type Shell } from "./shell";

export function getCloseBehavior(): string {
  return (readAppState().closeBehavior as string | undefined) || "ask";
}

/** Answers whether the value was one of the three and is stored now. */
export function setCloseBehavior(value: unknown): boolean {
  if (value !== "ask" && value !== "tray" && value !== "quit") return false;
  writeAppState({ closeBehavior: value });
  return true;
}

export function handleCloseRequest(shell: Shell): void {
  const behavior = getCloseBehavior();
  if (behavior === "tray") hideInTray(shell);
  else if (behavior === "quit") void quitCleanly(shell);
  else sendEvent(shell.mainWindow, "app:show-close-dialog");
}

/** Carries out the answer of the page's close dialog. */
export function resolveCloseDialog(shell: Shell, payload: unknown): void {
  const { choice, remember } = isRecord(payload) ? payload : {};
  if (choice !== "tray" && choice !== "quit") return;
  if (remember) writeAppState({ closeBehavior: choice });
  if (choice === "tray") hideInTray(shell);
  else void quitCleanly(shell);
}

/** Without a tray icon a hidden window would be out of reach, so the application ends instead. */
function hideInTray(shell: Shell): void {
  if (shell.tray && !shell.tray.destroyed) liveWindow(shell.mainWindow)?.hide();
  else void quitCleanly(shell);
}
