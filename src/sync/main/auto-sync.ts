// Synchronises the open wiki by itself, as often as the user has chosen.

import { messageOf } from "../../basics/common/errors";
import { ownValue } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import { type ProjectConfigListener, requireProjectConfig } from "../../wiki/main/project";
import { DEFAULT_SYNC_INTERVAL } from "../common/sync-intervals";
import { bindingOf, type SyncPasswords } from "./password-store";
import { isSyncInProgress, runExclusiveSyncMutation } from "./sync-lock";
import {
  currentSyncStatus,
  lastAutoSyncStart,
  runSyncWithStatus,
  type SyncSurroundings,
  setLastAutoSyncStart,
  updateSyncStatus,
} from "./sync-status";

const TICK = 60_000;
const MOMENT = 1000;
const MINUTE = 60_000;
/** Nobody is there to type a password in, so the status says what is wrong with the stored one. */
const PROBLEMS = {
  none: () => tMain("err.sync.passwordMissing"),
  locked: () => tMain("err.sync.passwordLocked"),
  mismatch: () => tMain("err.sync.passwordAddressChanged"),
};

/** A locked keychain answers only when the user has. */
let isAsking = false;

export interface AutoSyncOptions extends SyncSurroundings {
  onProjectConfigLoaded: ProjectConfigListener;
  passwords: SyncPasswords;
}

export function startAutoSync(options: AutoSyncOptions): void {
  setInterval(() => tick(options), TICK).unref();
}

/** For a page that has just opened: what is due need not wait for the timer, but the first notes come first. */
export function autoSyncSoon(options: AutoSyncOptions): void {
  setTimeout(() => tick(options), MOMENT).unref();
}

function tick(options: AutoSyncOptions): void {
  maybeRunAutoSync(options).catch((error) => {
    console.warn("[Vrelka Wiki] Automatischer Abgleich fehlgeschlagen:", messageOf(error));
  });
}

export async function maybeRunAutoSync(options: AutoSyncOptions): Promise<void> {
  const { getCurrentProject, getMainWindow, onProjectConfigLoaded, passwords } = options;
  const projectPath = getCurrentProject().path;
  if (!projectPath) return;
  const config = requireProjectConfig(projectPath);
  onProjectConfigLoaded(projectPath, config);
  const autoSync = ownValue(ownValue(config, "sync"), "autoSync");
  if (ownValue(autoSync, "enabled") !== true) return;
  if (!isDue(intervalOf(autoSync))) return;
  const binding = bindingOf(config);
  if (!binding.url) return;
  if (isAsking) return;
  isAsking = true;
  // Whoever has left the keychain locked is not asked again every minute.
  const quietly = currentSyncStatus().lastError === PROBLEMS.locked();
  const stored = await passwords.resolveBoundPassword(projectPath, config, quietly).finally(() => {
    isAsking = false;
  });
  if (getCurrentProject().path !== projectPath || isSyncInProgress()) return;
  if ("problem" in stored) {
    const lastError = PROBLEMS[stored.problem]();
    if (currentSyncStatus().lastError === lastError) return;
    const changes = { lastError, filesChanged: false, needsPassword: true };
    updateSyncStatus({ state: "error", ...changes }, getMainWindow);
    return;
  }
  const { password } = stored;
  const run = async () => {
    setLastAutoSyncStart(Date.now());
    // Status and history tell of a failure.
    await runSyncWithStatus({ projectPath, ...binding, password }, options).catch(() => {});
  };
  await runExclusiveSyncMutation(run, { skipIfBusy: true });
}

/** The timer may come a moment early, and the clock may have been set back since. */
function isDue(interval: number): boolean {
  const elapsed = Date.now() - lastAutoSyncStart();
  return elapsed < 0 || elapsed >= interval - TICK / 2;
}

function intervalOf(autoSync: unknown): number {
  const minutes = Number(ownValue(autoSync, "intervalMinutes")) || DEFAULT_SYNC_INTERVAL;
  return Math.max(1, minutes) * MINUTE;
}
