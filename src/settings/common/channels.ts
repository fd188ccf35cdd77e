import type { ProjectConfig } from "../../wiki/common/records";
import type { SettingKey, SettingValues } from "../../wiki/common/settings";

/** Only what changes, nested as deep as the configuration is. It never names `appLock`. */
export type SettingsPatch = {
  [Key in SettingKey]?: SettingValues[Key] extends object
    ? Partial<SettingValues[Key]>
    : SettingValues[Key];
};

export interface AppLockPasswordRequest {
  currentPassword: string;
  /** Blank text removes the protection. */
  newPassword: string;
}

export type AppLockRefusal =
  "RATE_LIMITED" | "CURRENT_PASSWORD_REQUIRED" | "CURRENT_PASSWORD_WRONG" | "NEW_PASSWORD_REQUIRED";

export type AppLockChangeResult =
  { ok: true; removed: boolean; config: ProjectConfig } | { ok: false; reason: AppLockRefusal };

export type BackupFolderCheck =
  | { valid: true; path: string; message: string }
  | { valid: false; message: string; code?: string; details?: string };

export type RestoreResult =
  | { ok: true; path: string; notices: string[] }
  | { ok: false; canceled: true }
  | { ok: false; message: string };

/** Answers that carry a configuration tell of the application lock only whether it is on. */
export interface SettingsRequests {
  "settings:get": () => ProjectConfig;
  "settings:update": (patch: SettingsPatch) => ProjectConfig;
  "settings:setAppLockPassword": (request: AppLockPasswordRequest) => AppLockChangeResult;
  "settings:chooseBackupFolder": () => string | null;
  "settings:validateBackupFolder": (backupPath: string) => BackupFolderCheck;
  "settings:restoreBackup": () => RestoreResult;
}
