// Makes one backup of the open wiki at a time. A backup appears under its name only when it is whole and
// has been read back; until then, and after every failure, all older ones stay as they are.

import type { Stats } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { moveIntoPlace } from "../../basics/main/replace-file";
import { tMain } from "../../i18n/main/i18n-main";
import type { OpenProject, ProjectConfig } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import type { BackupOutcome } from "../common/channels";
import { type BackupError, codeOf, stopIfAborted } from "./backup-error";
import { cleanupStaleBackupTemps, requireExistingBackupDestination } from "./backup-folder";
import { backupUserMessage } from "./backup-messages";
import { backupFileNameFor, manualBackupPath, normalizeNow } from "./backup-names";
import { pruneOldBackups, type RotationError } from "./backup-rotation";
import { getBackupFolderState } from "./backup-schedule";
import { ensureBackupScopeId } from "./backup-scope";
import {
  type BackupStatusRecord,
  readProjectBackupStatus,
  writeProjectBackupStatus,
} from "./backup-status-record";
import { rememberValidatedBackup, validateVrelkaWikiBackup } from "./backup-validation";
import { finishOrStop, QUIT_GRACE_MS, type StoppableWork } from "./grace";
import { zipProjectTo } from "./wiki-archive";

export interface BackupContext {
  /** Its configuration learns the wiki's id with the first backup. */
  getCurrentProject(): OpenProject;
  isWikiChanging?: () => boolean;
}

interface BackupOrder extends Pick<BackupContext, "isWikiChanging"> {
  projectPath: string;
  backupPath: string;
  scopeId: string | null;
  force: boolean;
  now: Date;
  signal: AbortSignal;
  /** The application ends: only the new backup itself is still worth a wait. */
  quitting: AbortSignal;
}

let running: (StoppableWork & { quitting: AbortController }) | undefined;

export function isBackupInProgress(): boolean {
  return running !== undefined;
}

/**
 * Makes a backup when one is due, or at once when forced. A failure is answered and remembered; only
 * one of the record itself is raised.
 */
export async function maybeRunAutoBackup(
  context: BackupContext,
  force = false,
  options: { now?: Date } = {},
): Promise<BackupOutcome> {
  if (running) return { started: false, reason: "busy" };
  const { path: projectPath, config } = context.getCurrentProject();
  const backupPath = backupPathOf(config);
  if (!projectPath || !config || !backupPath) return { started: false, reason: "not-configured" };
  const intervalDays = intervalDaysOf(config);
  if (!force && intervalDays <= 0) return { started: false, reason: "disabled" };

  const now = normalizeNow(options.now);
  const scopeId = ensureBackupScopeId(projectPath, config);
  const [stop, quitting] = [new AbortController(), new AbortController()];
  const signals = { signal: stop.signal, quitting: quitting.signal };
  const { isWikiChanging } = context;
  const order = { projectPath, backupPath, scopeId, force, now, isWikiChanging, ...signals };
  // Nothing may wait before this line: a second call in the same turn has to find the first one.
  const operation = makeBackupIfDue(order, intervalDays);
  running = { ended: operation.catch(() => {}), stop, quitting };
  try {
    return await operation;
  } finally {
    running = undefined;
  }
}

/** Gives a running backup its time, then takes back what it has written so far. */
export async function finishBackupBeforeQuit(
  graceMs = QUIT_GRACE_MS,
): Promise<{ hadBackup: boolean; aborted: boolean }> {
  if (!running) return { hadBackup: false, aborted: false };
  running.quitting.abort();
  return { hadBackup: true, aborted: await finishOrStop(running, graceMs) };
}

export function backupPathOf(config: ProjectConfig | null): string | null {
  const path = config?.backupPath;
  return typeof path === "string" && path !== "" ? path : null;
}

/** Zero or less switches automatic backups off. */
export function intervalDaysOf(config: ProjectConfig | null): number {
  return readSetting(config, "backupIntervalDays");
}

async function makeBackupIfDue(order: BackupOrder, intervalDays: number): Promise<BackupOutcome> {
  const { projectPath, backupPath, force } = order;
  try {
    if (!force) {
      const { due, latestValidBackup } = await getBackupFolderState(
        backupPath,
        intervalDays,
        order,
      );
      if (!due) {
        const latest = latestValidBackup?.fileName ?? null;
        return { started: false, reason: "not-due", latestValidBackup: latest };
      }
    }
    return await makeBackup(order);
  } catch (error) {
    return rememberFailure(projectPath, error as BackupError);
  }
}

async function makeBackup(order: BackupOrder): Promise<BackupOutcome> {
  const { projectPath, scopeId, force, now } = order;
  // A sleeping drive wakes up here, while other requests go on; the checks after it would hold them up.
  await readdir(order.backupPath).catch(() => {});
  const folder = requireExistingBackupDestination(projectPath, order.backupPath);
  const filePath = force
    ? manualBackupPath(folder, now, scopeId)
    : join(folder, backupFileNameFor(now, scopeId));
  cleanupStaleBackupTemps(folder);
  const file = await writeChecked(order, filePath);
  const cleanupErrors = await rotate(folder, order);
  writeProjectBackupStatus(projectPath, {
    ...successRecord(filePath, file, now),
    ...cleanupRecord(cleanupErrors[0]),
  });
  console.log(`[Vrelka Wiki] Backup erstellt: ${filePath}`);
  return { started: true, success: true, filePath, cleanupWarnings: cleanupErrors.length };
}

async function writeChecked(
  { projectPath, signal, isWikiChanging }: BackupOrder,
  filePath: string,
): Promise<Stats> {
  const temporaryPath = `${filePath}.tmp-${process.pid}`;
  try {
    const options = { signal, isWikiChanging, stagingTarget: true };
    await zipProjectTo(projectPath, temporaryPath, options);
    const validation = await validateVrelkaWikiBackup(temporaryPath, signal);
    stopIfAborted(signal);
    await moveIntoPlace(temporaryPath, filePath);
    return await rememberValidatedBackup(filePath, validation);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** The new backup is safe whatever happens here. */
async function rotate(folder: string, order: BackupOrder): Promise<RotationError[]> {
  const { now, scopeId, quitting: signal } = order;
  try {
    return await pruneOldBackups(folder, undefined, { now, tiered: true, scopeId, signal });
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Backup-Aufbewahrung ist unerwartet fehlgeschlagen:",
      messageOf(error),
    );
    return [{ fileName: null, error }];
  }
}

function successRecord(filePath: string, file: Stats, now: Date): BackupStatusRecord {
  return {
    consecutiveFailures: 0,
    lastSuccessAt: now.toISOString(),
    lastSuccessFileName: basename(filePath),
    lastSuccessFileSize: file.size,
    lastSuccessFileMtimeMs: file.mtimeMs,
    lastSuccessFileCtimeMs: file.ctimeMs,
    lastSuccessFileIno: file.ino || null,
    lastErrorAt: null,
    lastErrorMessage: null,
    lastErrorCode: null,
    lastErrorUserMessage: null,
  };
}

function cleanupRecord(failure: RotationError | undefined): BackupStatusRecord {
  return {
    lastCleanupErrorAt: failure ? new Date().toISOString() : null,
    lastCleanupErrorMessage: failure ? messageOf(failure.error) : null,
    lastCleanupErrorCode: (failure && codeOf(failure.error)) ?? null,
    lastCleanupErrorUserMessage: failure ? tMain("err.backup.cleanupIncomplete") : null,
  };
}

function rememberFailure(projectPath: string, failure: BackupError): BackupOutcome {
  const message = messageOf(failure);
  const code = codeOf(failure) ?? null;
  const userMessage = failure.userMessage ?? backupUserMessage(code);
  const { consecutiveFailures = 0 } = readProjectBackupStatus(projectPath);
  writeProjectBackupStatus(projectPath, {
    consecutiveFailures: consecutiveFailures + 1,
    lastErrorAt: new Date().toISOString(),
    lastErrorMessage: message,
    lastErrorCode: code,
    lastErrorUserMessage: userMessage,
  });
  console.error("[Vrelka Wiki] Backup fehlgeschlagen:", message);
  return { started: true, success: false, error: { message, code, userMessage } };
}
