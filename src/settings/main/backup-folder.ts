// Which backup folder a page may name: one that the user has chosen, or the one in use.
import { isAbsolute, resolve } from "node:path";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../../wiki/common/records";

export function isAllowedBackupPath(
  backupPath: unknown,
  config: ProjectConfig,
  isAuthorized: (path: string) => boolean,
): backupPath is string {
  if (typeof backupPath !== "string" || backupPath.includes("\0") || !isAbsolute(backupPath)) {
    return false;
  }
  const current = config.backupPath;
  const isUnchanged =
    typeof current === "string" && current !== "" && resolve(current) === resolve(backupPath);
  return isUnchanged || isAuthorized(backupPath);
}

/** Without a folder the wiki has no automatic backups. */
export function requireBackupPath(
  backupPath: unknown,
  config: ProjectConfig,
  isAuthorized: (path: string) => boolean,
): void {
  if (backupPath === null || backupPath === "") return;
  if (!isAllowedBackupPath(backupPath, config, isAuthorized)) {
    throw new Error(tMain("err.wizard.backupUnusable"));
  }
}
