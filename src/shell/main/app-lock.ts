// The authoritative lock. Pages can only lock; nothing but a correct password unlocks.
import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import type { MenuItem } from "../../desktop/desktop";
import type { ProjectConfig } from "../../wiki/common/records";
import { isAppLockEnabled } from "../../wiki/common/settings";
import { lostProjectMessage } from "../../wiki/main/known-projects";
import { requireOpenPath, requireProjectConfig } from "../../wiki/main/project";
import type { AppLockVerifyResult } from "../common/channels";
import { lockPauseMs } from "../common/lock-pause";
import { adoptCurrentProjectConfig } from "./open-project";
import { liveWindow, type Shell } from "./shell";
import { refreshTrayMenu } from "./tray";

/**
 * Counted in UTF-16 units. Longer input is turned away before the costly hash is computed.
 */
export const PASSWORD_LIMIT = 1024;

/** They stay so that a password can be pasted into the lock screen's only field. */
const MENU_ROLES_ALLOWED_WHILE_LOCKED = new Set([
  "undo",
  "redo",
  "cut",
  "copy",
  "paste",
  "selectall",
]);

/** Failed attempts and the time until which every further one is refused. */
export interface FailureCounter {
  failures: number;
  /**
   * Milliseconds since the epoch, compared with Date.now(); 0 means that no pause is running.
   */
  blockedUntil: number;
}

export function createFailureCounter(): FailureCounter {
  return { failures: 0, blockedUntil: 0 };
}

/**
 * The count goes up before the pause is worked out: the fifth failure in a row blocks for 1 s, the
 * sixth for 2 s, and from the tenth on it is 30 s.
 */
export function countFailure(counter: FailureCounter): void {
  counter.failures += 1;
  counter.blockedUntil = Date.now() + lockPauseMs(counter.failures);
}

export function resetFailures(counter: FailureCounter): void {
  counter.failures = 0;
  counter.blockedUntil = 0;
}

/** What a wiki's configuration keeps of a password. */
export function createAppLock(password: string) {
  // A fresh salt for every lock, so equal passwords give different hashes.
  const salt = randomBytes(16).toString("hex");
  return { enabled: true, salt, hash: deriveAppLockHash(password, salt).toString("hex") };
}

/**
 * The salt goes in as its hex text, not as decoded bytes. Changing that, the length of 64 or the
 * cost values would make every stored hash useless. The call is synchronous and holds up the
 * process while it runs.
 */
export function deriveAppLockHash(password: string, salt: string): Buffer {
  return scryptSync(password, salt, 64, { N: 16384, r: 8, p: 1 });
}

/**
 * Whatever is wrong with the stored lock ends in false: a missing object or a hash of the wrong
 * type throws and is caught.
 */
export function matchesStoredAppLockPassword(appLock: unknown, entered: unknown): boolean {
  try {
    const { salt, hash } = appLock as { salt: string; hash: string };
    if (typeof salt !== "string") return false;
    // Decoding stops at the first character that isn't hex. A hash of "xyz" becomes an empty
    // buffer, which can't match the 64 derived bytes.
    const stored = Buffer.from(hash, "hex");
    const derived = deriveAppLockHash(typeof entered === "string" ? entered : "", salt);
    // timingSafeEqual throws on buffers of different length, so the lengths are compared first.
    return stored.length === derived.length && timingSafeEqual(stored, derived);
  } catch {
    return false;
  }
}

export function verifyAppLock(
  shell: Shell,
  counter: FailureCounter,
  password: unknown,
): AppLockVerifyResult {
  const path = requireOpenPath(shell.currentProject);
  // Read from disk at each attempt, so the decision rests on the file and not on the copy in
  // memory. If it can't be read, this throws and the lock state stays as it was.
  const config = readLockedWiki(path);
  adoptCurrentProjectConfig(shell, path, config);
  // Comes before the pause and the password: a wiki without a lock opens for any input.
  if (!isAppLockEnabled(config)) {
    resetFailures(counter);
    setMainProcessLockState(shell, false);
    return { ok: true };
  }
  // Refused attempts are neither hashed nor counted, so trying during a pause doesn't lengthen it.
  if (Date.now() < counter.blockedUntil) return { ok: false, rateLimited: true };
  if (typeof password !== "string" || password.length > PASSWORD_LIMIT) return { ok: false };
  if (!matchesStoredAppLockPassword(config.appLock, password)) {
    countFailure(counter);
    return { ok: false };
  }
  resetFailures(counter);
  setMainProcessLockState(shell, false);
  return { ok: true };
}

function readLockedWiki(path: string): ProjectConfig {
  try {
    return requireProjectConfig(path);
  } catch (error) {
    throw new Error(lostProjectMessage(path), { cause: error });
  }
}

export function setMainProcessLockState(shell: Shell, locked: boolean): void {
  const changed = shell.appLocked !== locked;
  shell.appLocked = locked;
  if (changed) {
    applyMenuLockState(shell);
    refreshTrayMenu(shell);
  }
  // Also without a change: developer tools may have been opened since the window was locked.
  if (locked) liveWindow(shell.mainWindow)?.setDeveloperTools(false);
}

/**
 * Takes the configuration in memory. It locks a wiki whose lock is enabled and unlocks any other.
 */
export function syncLockStateFromProjectConfig(shell: Shell): void {
  setMainProcessLockState(shell, isAppLockEnabled(shell.currentProject.config));
}

export function applyMenuLockState(shell: Shell): void {
  if (shell.menu.length === 0) return;
  for (const { submenu = [] } of shell.menu) {
    for (const item of submenu) {
      // The state follows from the lock and the item's role alone. The items are changed in place
      // and then handed to the desktop, which has to be told of the change.
      if (item.type !== "separator") item.enabled = !shell.appLocked || isEditItem(item);
    }
  }
  shell.desktop.setMenu(shell.menu);
}

/**
 * Roles are compared in lower case, so "selectAll" matches the entry "selectall".
 */
function isEditItem({ role }: MenuItem): boolean {
  return role !== undefined && MENU_ROLES_ALLOWED_WHILE_LOCKED.has(role.toLowerCase());
}
