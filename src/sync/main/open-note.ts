// Has the page save the open note before a sync, so that what was just typed takes part in it.
import { setTimeout as delay } from "node:timers/promises";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";

/** A page that doesn't answer must not hold up the sync. */
const LONGEST_WAIT = 3000;

let answered: (() => void) | undefined;

export async function saveOpenNote(window: DesktopWindow | undefined): Promise<void> {
  if (!window || window.destroyed) return;
  const saved = new Promise<void>((resolve) => {
    answered = resolve;
  });
  sendEvent(window, "sync:saveOpenNote");
  await Promise.race([saved, delay(LONGEST_WAIT, undefined, { ref: false })]);
}

export function openNoteSaved(): undefined {
  answered?.();
}
