// Start at log-in, as one operation on the operating system and the stored preference: what one
// refuses, the other does not keep. Every answer is read from the system afterwards.

import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import type { AutoStartSettings } from "../common/autostart";
import { deps } from "./autostart-deps";
import { buildAutostartArgs } from "./autostart-entry";
import {
  isLinuxAutostartEnabled,
  renewLinuxAutostart,
  updateLinuxAutostart,
} from "./autostart-linux";

/** Never raises. */
export function getAutoStartSettings(): AutoStartSettings {
  const { autoStart, startMinimized } = deps.readAppState();
  return {
    openAtLogin:
      deps.platform === "linux"
        ? booleanOr(readQuietly(isLinuxAutostartEnabled), false)
        : booleanOr(
            readQuietly(() => deps.getLoginItem()?.openAtLogin),
            Boolean(autoStart),
          ),
    startMinimized: Boolean(startMinimized),
  };
}

/** A member that is no boolean keeps what holds now. An error carries the settings after it. */
export function setAutoStartSettings(partial: unknown): AutoStartSettings {
  const previous = getAutoStartSettings();
  const wanted = isRecord(partial) ? partial : {};
  const next: AutoStartSettings = {
    openAtLogin: booleanOr(wanted.openAtLogin, previous.openAtLogin),
    startMinimized: booleanOr(wanted.startMinimized, previous.startMinimized),
  };
  try {
    applyToSystem(next);
  } catch (error) {
    throw failure(`Autostart konnte nicht angewendet werden: ${messageOf(error)}`);
  }
  try {
    deps.writeAppState({ autoStart: next.openAtLogin, startMinimized: next.startMinimized });
  } catch (error) {
    rollBack(previous);
    throw failure(`Autostart-Einstellung konnte nicht gespeichert werden: ${messageOf(error)}`);
  }
  return getAutoStartSettings();
}

/** The application or the program that runs it may lie elsewhere since the last start. Never raises. */
export function renewAutostart(): void {
  if (deps.platform !== "linux") return;
  try {
    renewLinuxAutostart(Boolean(deps.readAppState().startMinimized));
  } catch (error) {
    console.warn("[Vrelka Wiki] Autostart-Eintrag nicht erneuert:", messageOf(error));
  }
}

function applyToSystem({ openAtLogin, startMinimized }: AutoStartSettings): void {
  if (deps.platform === "linux") updateLinuxAutostart(openAtLogin, startMinimized);
  else applyLoginItem(openAtLogin, startMinimized);
}

function applyLoginItem(openAtLogin: boolean, startMinimized: boolean): void {
  deps.setLoginItem({
    openAtLogin,
    ...(deps.platform === "win32" && { args: buildAutostartArgs(startMinimized) }),
    ...(deps.platform === "darwin" && { openAsHidden: startMinimized }),
  });
}

function rollBack(previous: AutoStartSettings): void {
  try {
    applyToSystem(previous);
  } catch (error) {
    console.warn(
      "[Vrelka Wiki] Rückrollen des Autostart-BS-Zustands nach Persistenzfehler fehlgeschlagen:",
      messageOf(error),
    );
  }
}

function failure(message: string): Error {
  return Object.assign(new Error(message), { autoStart: getAutoStartSettings() });
}

function booleanOr(value: unknown, fallback: boolean): boolean {
  return typeof value === "boolean" ? value : fallback;
}

function readQuietly(read: () => unknown): unknown {
  try {
    return read();
  } catch {
    return undefined;
  }
}
