// Makes the first configuration of a new wiki of what the user has entered. The values come from a
// page, so that each is checked and only known keys are taken.

import { isRecord, ownValue } from "../../basics/common/objects";
import { isSupportedLanguage, tMain } from "../../i18n/main/i18n-main";
import { createAppLock, PASSWORD_LIMIT } from "../../shell/main/app-lock";
import type { SyncSettings } from "../../sync/common/records";
import { DEFAULT_SYNC_INTERVAL } from "../../sync/common/sync-intervals";
import type { ProjectConfig } from "../../wiki/common/records";
import { WIKI_SETTINGS } from "../../wiki/common/settings";
import type { WizardFinishPayload } from "../common/channels";

/** A payload as it arrives, with any value behind every name. */
export type Unchecked<T> = { [Key in keyof T]?: unknown };

/**
 * A lock that is off carries no salt or hash, only the flag.
 */
type AppLockConfig = { enabled: false } | ReturnType<typeof createAppLock>;

export const ALLOWED_WIZARD_EDITOR_KEYS = [
  "tabSize",
  "autoSave",
  "fontSize",
  "lineWrap",
  "spellCheck",
  "showLineNumbers",
];

/**
 * Counted after trimming, in UTF-16 units as `slice` does.
 */
const LONGEST_NAME = 200;

/**
 * The passwords are taken as typed, without trimming: three spaces are a password, and "geheim"
 * does not match "geheim " with a space at its end.
 */
export function buildAppLock({
  appLockEnabled,
  appLockPassword,
  appLockPasswordConfirm,
}: Unchecked<WizardFinishPayload>): AppLockConfig {
  // Only a real `true` switches the lock on; a text such as "true" does not.
  if (appLockEnabled !== true) return { enabled: false };
  const password = textOf(appLockPassword);
  const repeated = textOf(appLockPasswordConfirm);
  if (password === "") {
    throw new Error(tMain("err.wizard.passwordMissing"));
  }
  // Both are measured before they are compared and before `createAppLock` works on the password,
  // so an overlong text is refused early.
  if (Math.max(password.length, repeated.length) > PASSWORD_LIMIT) {
    throw new Error(tMain("err.setting.invalid"));
  }
  if (password !== repeated) throw new Error(tMain("err.wizard.passwordMismatch"));
  return createAppLock(password);
}

export function resolveEditorConfig(editorConfig: unknown): Record<string, unknown> {
  const given = Object.entries(isRecord(editorConfig) ? editorConfig : {});
  const allowed = given.filter(([key]) => ALLOWED_WIZARD_EDITOR_KEYS.includes(key));
  const { tabSize, autoSave } = WIKI_SETTINGS.editor.standard;
  // The standard values come first and are overwritten by the user's. With a standard `autoSave`
  // of 30, { tabSize: 4, evil: 1 } becomes { tabSize: 4, autoSave: 30 }. Other allowed keys appear
  // only if they were given.
  return { tabSize, autoSave, ...Object.fromEntries(allowed) };
}

/** The order of the keys is that of the file. */
export function buildNewProjectConfig({
  wikiName,
  language,
  accentKey,
  customAccentColor,
  appLock,
  editor,
  backupPath,
}: Unchecked<Pick<WizardFinishPayload, "wikiName" | "language" | "accentKey">> & {
  customAccentColor?: unknown;
  appLock: AppLockConfig;
  editor: Record<string, unknown>;
  backupPath: string;
}): ProjectConfig {
  const accent = textOf(accentKey);
  const color = textOf(customAccentColor);
  // Spreading `false` adds nothing, so an unsupported language or a malformed colour leaves its
  // key out of the file. The colour "#abc" is dropped for having three digits, while `accentKey`
  // remains "custom".
  return {
    version: "1.0.0",
    created: new Date().toISOString(),
    wikiName: textOf(wikiName).trim().slice(0, LONGEST_NAME),
    uiDesign: "classic",
    accentKey: /^[a-z0-9_-]{1,64}$/i.test(accent) ? accent : "orange",
    appLock,
    editor,
    backupPath,
    ...(isSupportedLanguage(language) && { language }),
    ...(accent === "custom" && /^#[0-9a-f]{6}$/i.test(color) && { customAccentColor: color }),
  };
}

/** Automatic syncs need a stored password. */
export function sanitizeSyncConfig(rawSync: unknown, credentialsStored: boolean): SyncSettings {
  const url = syncAddressOf(rawSync);
  // Without an address the user name and the interval are dropped as well.
  if (!url) return { enabled: false };
  const autoSync = ownValue(rawSync, "autoSync");
  // A missing interval becomes NaN and falls back to the default below, as do 0 and -5. The text
  // "30" counts as 30.
  const minutes = Number(ownValue(autoSync, "intervalMinutes"));
  // `enabled` is false whatever the page sent; only `autoSync` follows the user's wish, and only
  // with a stored password.
  return {
    enabled: false,
    url,
    username: textOf(ownValue(rawSync, "username")),
    autoSync: {
      enabled: Boolean(ownValue(autoSync, "enabled")) && credentialsStored,
      intervalMinutes: Number.isFinite(minutes) && minutes > 0 ? minutes : DEFAULT_SYNC_INTERVAL,
    },
    ...(ownValue(rawSync, "allowSelfSignedCertificate") === true && {
      allowSelfSignedCertificate: true,
    }),
  };
}

/**
 * An empty result means "no sync" to the callers, for any value that isn't an object with a text
 * under `url`.
 */
export function syncAddressOf(rawSync: unknown): string {
  return textOf(ownValue(rawSync, "url")).trim();
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
