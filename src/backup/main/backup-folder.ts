// Checks the folder that a wiki's backups go to. It never lies in the wiki, and a mount point whose
// drive is missing is not taken for an empty folder.
import {
  existsSync,
  mkdirSync,
  readdirSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { tMain } from "../../i18n/main/i18n-main";
import type { BackupFolderCheck } from "../../settings/common/channels";
import { isWithinFolder } from "../../shell/main/authorized-folders";
import { type BackupError, backupError } from "./backup-error";
import { backupUserMessage } from "./backup-messages";
import { BACKUP_FILENAME_RE, BACKUP_TEMP_FILENAME_RE } from "./backup-names";
import { readProjectBackupStatus } from "./backup-status-record";

/** Shows that a folder has been in use. Only its existence counts, and all wikis share it. */
export const BACKUP_TARGET_MARKER = ".vrelka-wiki-backup-target";

/** For a folder that the user has just chosen: makes it where it is missing, and never fails. */
export function validateBackupDestinationAccess(
  projectPath: string,
  backupPath: unknown,
): BackupFolderCheck {
  try {
    const { backupRoot } = validateBackupDestination(projectPath, requirePath(backupPath));
    makeFolder(backupRoot);
    requireFolder(backupRoot);
    tryToWrite(backupRoot);
    markAsTarget(backupRoot);
    return { valid: true, path: backupRoot, message: tMain("err.backup.folderAvailable") };
  } catch (error) {
    const { code = "BACKUP_PATH_INVALID", message } = error as BackupError;
    return {
      valid: false,
      code,
      message: backupUserMessage(code),
      details: message || tMain("err.backup.PATH_INVALID"),
    };
  }
}

/** For a backup that is about to run. It never makes the folder, which may lie on a missing drive. */
export function requireExistingBackupDestination(projectPath: string, backupPath: unknown): string {
  const { backupRoot } = validateBackupDestination(projectPath, requirePath(backupPath));
  try {
    requireFolder(backupRoot);
  } catch (error) {
    if ((error as BackupError).code !== "ENOENT") throw error;
    throw backupError("BACKUP_PATH_UNAVAILABLE", tMain("err.backup.folderGone"), { cause: error });
  }
  if (isMissingDrive(projectPath, backupRoot)) {
    const userMessage = tMain("err.backup.targetMissing");
    const error = backupError("BACKUP_PATH_UNAVAILABLE", userMessage);
    throw Object.assign(error, { userMessage });
  }
  markAsTarget(backupRoot);
  return backupRoot;
}

/** Whether the folder that was in use is gone, together with all that lies in it. */
export function isMissingBackupFolder(
  projectPath: string | null,
  backupPath: string | null,
): boolean {
  if (!projectPath || !backupPath) return false;
  return !existsSync(backupPath) || isMissingDrive(projectPath, backupPath);
}

/** Answers both folders with every link resolved. */
export function validateBackupDestination(
  projectPath: string,
  backupPath: string,
): { projectRoot: string; backupRoot: string } {
  const projectRoot = canonicalPath(projectPath);
  const backupRoot = canonicalPath(backupPath);
  if (isWithinFolder(backupRoot, projectRoot)) {
    throw backupError("BACKUP_PATH_INSIDE_PROJECT", tMain("err.backup.INSIDE_PROJECT"));
  }
  return { projectRoot, backupRoot };
}

/** The path need not exist: links in the part that does are resolved. */
export function canonicalPath(targetPath: string): string {
  const path = resolve(targetPath);
  if (existsSync(path)) return realpathSync.native(path);
  const parent = dirname(path);
  return parent === path ? path : join(canonicalPath(parent), basename(path));
}

/** Removes what interrupted backups left, and answers what could not be removed. */
export function cleanupStaleBackupTemps(backupPath: string): unknown[] {
  let names: string[];
  try {
    names = readdirSync(backupPath);
  } catch (error) {
    if ((error as BackupError).code === "ENOENT") return [];
    console.error(
      "[Vrelka Wiki] Temporäre Backup-Dateien konnten nicht geprüft werden:",
      messageOf(error),
    );
    return [error];
  }
  const errors: unknown[] = [];
  for (const fileName of names.filter((name) => BACKUP_TEMP_FILENAME_RE.test(name))) {
    try {
      rmSync(join(backupPath, fileName));
    } catch (error) {
      console.error(
        `[Vrelka Wiki] Veraltete Backup-Temp-Datei konnte nicht gelöscht werden (${fileName}):`,
        messageOf(error),
      );
      errors.push(error);
    }
  }
  return errors;
}

function requirePath(backupPath: unknown): string {
  if (typeof backupPath === "string" && backupPath !== "") return backupPath;
  throw backupError("BACKUP_PATH_MISSING", tMain("err.backup.noFolder"));
}

/** One by one: Node's own recursion never ends where a file system has no new folders, as in /proc. */
function makeFolder(path: string): void {
  if (existsSync(path)) return;
  makeFolder(dirname(path));
  mkdirSync(path, { mode: 0o700 });
}

function requireFolder(path: string): void {
  if (!statSync(path).isDirectory()) {
    throw backupError("ENOTDIR", tMain("err.backup.notDirectory"));
  }
}

function tryToWrite(folder: string): void {
  const probe = join(folder, `.vrelka-wiki-write-test-${process.pid}-${Date.now()}`);
  let created = false;
  try {
    writeFileSync(probe, "", { flag: "wx" });
    created = true;
    writeFileSync(probe, "Vrelka-Wiki Schreibtest");
  } finally {
    if (created) quietly(() => rmSync(probe));
  }
}

/** The marker is only an additional safeguard: a folder without it works too. */
function markAsTarget(folder: string): void {
  const text = `${tMain("err.backup.targetMarker")}\n`;
  const marker = join(folder, BACKUP_TARGET_MARKER);
  quietly(() => writeFileSync(marker, text, { flag: "wx", mode: 0o600 }));
}

/** A permanent mount point is an empty folder while its drive is away. */
function isMissingDrive(projectPath: string, folder: string): boolean {
  try {
    const names = readdirSync(folder);
    const wasUsed = names.some(
      (name) => name === BACKUP_TARGET_MARKER || BACKUP_FILENAME_RE.test(name),
    );
    return !wasUsed && Boolean(readProjectBackupStatus(projectPath).lastSuccessAt);
  } catch {
    return false;
  }
}

function quietly(action: () => void): void {
  try {
    action();
  } catch {}
}
