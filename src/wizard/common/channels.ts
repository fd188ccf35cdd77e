import type { SyncSettings } from "../../sync/common/records";

/** What is known of a folder that may become a wiki. A probe that fails leaves its field empty. */
export interface WizardFolderInspection {
  path: string;
  writable: boolean;
  /** The folder holds a wiki that can be opened. */
  alreadyConfigured: boolean;
  /** Why the wiki in the folder can't be opened. */
  projectConfigError: string | null;
  empty: boolean | null;
  entryCount: number | null;
  freeBytes: number | null;
}

export interface WizardFinishPayload {
  projectPath: string;
  editorConfig: Record<string, unknown>;
  wikiName: string;
  language: string;
  accentKey: string;
  customAccentColor: string;
  appLockEnabled: boolean;
  appLockPassword: string;
  appLockPasswordConfirm: string;
  /** Null asks for the default folder. */
  backupPath: string | null;
  sync: SyncSettings;
  /** Of the server; it goes to the keychain and never into the configuration. */
  password: string;
  rememberPassword: boolean;
}

export interface WizardRequests {
  "wizard:selectProjectFolder": () => WizardFolderInspection | null;
  "wizard:getInitialFolder": () => WizardFolderInspection | null;
  "wizard:selectBackupFolder": () => string | null;
  "wizard:getDefaultBackupPath": () => string;
  "wizard:isEncryptionAvailable": () => boolean;
  "wizard:openExisting": (projectPath: string) => { ok: true };
  "wizard:finish": (payload: WizardFinishPayload) => { ok: true };
  "wizard:minimize": () => undefined;
  "wizard:close": () => undefined;
  "wizard:resizeToContent": (height: number) => undefined;
}
