// Makes a wiki of the set-up window's answers. A folder is a wiki once its configuration exists, so that
// one is written last: whatever fails before leaves a folder that can be tried again.
import { existsSync, mkdirSync } from "node:fs";
import { isAbsolute, join, resolve } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import type { BackupFolderCheck } from "../../settings/common/channels";
import type { ProjectConfig } from "../../wiki/common/records";
import {
  defaultBackupPath,
  isDirWritable,
  TRASH_DIRNAME,
  writeProjectConfig,
} from "../../wiki/main/project";
import type { WizardFinishPayload } from "../common/channels";
import {
  buildAppLock,
  buildNewProjectConfig,
  resolveEditorConfig,
  sanitizeSyncConfig,
  syncAddressOf,
  type Unchecked,
} from "./new-wiki-config";

/** What the store of sync passwords answers to a save, and takes back to undo it. */
interface PreviousEntry {
  /**
   * Tells a restore whether there was an entry for the wiki before the save, apart from what
   * `value` holds.
   */
  existed: boolean;
  value: unknown;
}

/**
 * What `createWiki` needs from outside itself: which paths are authorised, the checks of backup
 * folder and address, and the store of passwords. `WizardIpcOptions` extends this, so the handlers
 * pass their own options straight through.
 */
export interface WizardServices {
  /**
   * `requireWikiFolder` takes this member off the object and calls it alone, so an implementation
   * can't rely on `this`.
   */
  isAuthorizedDialogPath(path: unknown): boolean;
  validateBackupDestinationAccess(projectPath: string, backupPath: string): BackupFolderCheck;
  /** Raises what is wrong with an address that would be stored. */
  requireStorableUrl(url: string): void;
  canStoreSecurely(): Promise<boolean>;
  savePasswordForProject(
    projectPath: string,
    password: string,
    binding: { url: string; username: string; allowSelfSigned: boolean },
  ): Promise<PreviousEntry>;
  restorePasswordForProject(projectPath: string, previous: PreviousEntry): void;
}

export interface NewWiki {
  projectPath: string;
  config: ProjectConfig;
  /** The sync's password was to be stored and could not be. */
  isPasswordLost: boolean;
}

type Payload = Unchecked<WizardFinishPayload>;

/** `requireWindow` raises an error once the user has closed the window that asks. */
export async function createWiki(
  payload: unknown,
  services: WizardServices,
  requireWindow: () => void,
): Promise<NewWiki> {
  if (!isRecord(payload)) throw new Error(tMain("err.setting.invalid"));
  const answers: Payload = payload;
  // The answers are checked before the trash folder is made, so a refusal is raised before this
  // function itself creates anything in the folder.
  const projectPath = requireWikiFolder(answers.projectPath, services);
  const appLock = buildAppLock(answers);
  const address = syncAddressOf(answers.sync);
  // An empty address means that no sync was entered, and then there is nothing to check.
  if (address) services.requireStorableUrl(address);
  const backupPath = prepareBackupFolder(projectPath, answers.backupPath, services);
  const trash = join(projectPath, TRASH_DIRNAME);
  // An earlier attempt may have failed after making the trash folder. Without the test,
  // `mkdirSync` would raise an error for the existing folder and block the retry.
  if (!existsSync(trash)) mkdirSync(trash);

  const editor = resolveEditorConfig(answers.editorConfig);
  // The checked values come after the spread, so that they replace the raw `backupPath` of the
  // page. The sync is still missing here: its content depends on whether the password can be
  // stored.
  const config = buildNewProjectConfig({ ...answers, appLock, editor, backupPath });
  return persistWizardConfig(projectPath, config, answers, services, requireWindow);
}

/** An absolute path without tricks, or an error. */
export function requireFolderPath(path: unknown): string {
  if (typeof path !== "string" || path.includes("\0") || !isAbsolute(path)) {
    throw new Error(tMain("err.setting.invalid"));
  }
  // Dots and a trailing slash are folded, so "/a/b/../c/" becomes "/a/c" and later comparisons see
  // one spelling. Symbolic links are not followed.
  return resolve(path);
}

/**
 * Asked twice: before saving, and after writing, where it tells a password that was lost from one
 * that was never meant to be kept.
 */
export function shouldStoreSyncPassword({ sync, rememberPassword, password }: Payload): boolean {
  return syncAddressOf(sync) !== "" && rememberPassword === true && isText(password);
}

function requireWikiFolder(given: unknown, { isAuthorizedDialogPath }: WizardServices): string {
  const path = requireFolderPath(given);
  // Asked before the disk is touched, so an unauthorised path gets the same error whether or not
  // it exists.
  if (!isAuthorizedDialogPath(path)) throw new Error(tMain("err.setting.invalid"));
  if (!isDirWritable(path)) {
    throw new Error(tMain("err.wizard.folderUnusable"));
  }
  return path;
}

function prepareBackupFolder(projectPath: string, given: unknown, services: WizardServices) {
  const standard = resolve(defaultBackupPath());
  // No answer, null and an empty text all mean the default folder.
  const path = given === undefined || given === null || given === "" ? standard : given;
  // This and `path` have to stay constants: only then does TypeScript carry the narrowing to a
  // string over to the `resolve` calls below.
  const isUsable = typeof path === "string" && !path.includes("\0") && isAbsolute(path);
  // The default folder needs no authorisation, because the user does not pick it in a dialog. It
  // is compared in resolved form, so another spelling of it passes too.
  if (!isUsable || (resolve(path) !== standard && !services.isAuthorizedDialogPath(path))) {
    throw new Error(tMain("err.wizard.backupUnusable"));
  }
  const check = services.validateBackupDestinationAccess(projectPath, resolve(path));
  if (!check.valid) throw new Error(check.message || tMain("err.wizard.backupUnusable"));
  return resolve(path);
}

async function persistWizardConfig(
  projectPath: string,
  config: ProjectConfig,
  answers: Payload,
  services: WizardServices,
  requireWindow: () => void,
): Promise<NewWiki> {
  // The password goes first, because the configuration may switch automatic syncs on only if it
  // was stored.
  const previous = await storePassword(projectPath, answers, services);
  try {
    // Saving may have taken a while, and the window may be gone by now. The check stands inside
    // the `try`, so that its error also takes the stored password back.
    requireWindow();
    const sync = sanitizeSyncConfig(answers.sync, previous !== undefined);
    // With `create`, a configuration that already exists makes the write fail, so a second request
    // for the same folder ends in the `catch` instead of replacing the first wiki.
    return {
      projectPath,
      config: writeProjectConfig(projectPath, { ...config, sync }, { create: true }),
      isPasswordLost: !previous && shouldStoreSyncPassword(answers),
    };
  } catch (error) {
    // If the undoing fails as well, it raises an error of its own and the line below is not
    // reached.
    if (previous) undoPassword(projectPath, previous, error, services);
    throw error;
  }
}

/** A wiki is made without a keychain too; its sync then asks for the password. */
async function storePassword(
  projectPath: string,
  answers: Payload,
  services: WizardServices,
): Promise<PreviousEntry | undefined> {
  if (!shouldStoreSyncPassword(answers)) return undefined;
  if (!(await services.canStoreSecurely())) {
    console.warn(
      "[Vrelka Wiki] Kein Schlüsselbund verfügbar — Zugangsdaten werden nicht gespeichert, Auto-Sync bleibt aus.",
    );
    return undefined;
  }
  // The same clean-up as for the configuration, so the password is bound to exactly the address
  // and user name that get written. The `true` affects only the automatic sync, which is not used
  // here.
  const { url = "", username = "", ...sync } = sanitizeSyncConfig(answers.sync, true);
  const allowSelfSigned = sync.allowSelfSignedCertificate === true;
  const binding = { url, username, allowSelfSigned };
  try {
    // The `await` is needed: without it a rejected save would pass by the `catch` and stop the
    // whole set-up.
    return await services.savePasswordForProject(projectPath, String(answers.password), binding);
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Passwort konnte im Wizard nicht gespeichert werden:",
      messageOf(error),
    );
    return undefined;
  }
}

/**
 * Returns quietly when the old entry is back, and the caller then raises the first failure.
 * Otherwise the new error carries both messages, with the first failure as its cause.
 */
function undoPassword(
  projectPath: string,
  previous: PreviousEntry,
  failure: unknown,
  services: WizardServices,
): void {
  try {
    services.restorePasswordForProject(projectPath, previous);
  } catch (rollbackError) {
    const texts = { message: messageOf(failure), rollback: messageOf(rollbackError) };
    const error = new Error(tMain("err.wizard.rollbackFailed", texts), { cause: failure });
    throw Object.assign(error, { rollbackError });
  }
}

function isText(value: unknown): boolean {
  return typeof value === "string" && value !== "";
}
