// The requests through which the main window reads and changes the open wiki's settings.
import {
  type AnswersOf,
  anyValue,
  askingWindow,
  fromMainWindow,
  inWiki,
} from "../../bridge/main/registry";
import type { Desktop } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { createFailureCounter } from "../../shell/main/app-lock";
import { revealExistingWindow } from "../../shell/main/shell";
import {
  configAdopter,
  type ProjectConfigListener,
  requireProjectConfig,
  updateProjectConfig,
} from "../../wiki/main/project";
import type { BackupFolderCheck } from "../common/channels";
import { changeAppLockPassword } from "./app-lock-password";
import { isAllowedBackupPath, requireBackupPath } from "./backup-folder";
import { type RestoreBackupToNewFolder, restoreBackup } from "./restore-backup";
import { deepMerge, requireSettingsPatch } from "./settings-patch";

/**
 * Builds the table of answers for the settings channels and leaves their registration to the
 * caller. The wrappers `inWiki` and `fromMainWindow` supply what an answer needs, the wiki's path
 * or the asking window, ahead of or among its arguments. Answers that carry a configuration pass
 * through `adopt`, which is built around the owner's listener. The password counter and the
 * authorization callbacks are shared between answers, so one request can prepare the next:
 * choosing a folder comes before saving it.
 */
export interface SettingsRequestOptions {
  desktop: Desktop;
  /** Takes every configuration that was read or written here. */
  onProjectConfigLoaded: ProjectConfigListener;
  authorizeDialogPath: (folder: string) => void;
  isAuthorizedDialogPath: (folder: string) => boolean;
  /** Never fails; makes the folder where it is missing. */
  validateBackupDestinationAccess: (
    projectPath: string,
    backupPath: string,
  ) => BackupFolderCheck | Promise<BackupFolderCheck>;
  restoreBackupToNewFolder: RestoreBackupToNewFolder;
}

export function settingsRequests(options: SettingsRequestOptions): AnswersOf<"settings"> {
  const { desktop, authorizeDialogPath, isAuthorizedDialogPath } = options;
  // Created once per table, not per request; a counter made inside the answer would start at zero
  // with every try and never block.
  const passwordFailures = createFailureCounter();
  const adopt = configAdopter(options.onProjectConfigLoaded);

  return {
    "settings:get": inWiki([], (path) => adopt(path, requireProjectConfig(path))),
    "settings:update": inWiki([anyValue], (path, given) => {
      // The page's value arrives unchecked through `anyValue`, so this call is what guarantees an
      // object with writable keys before the draft is touched.
      const patch = requireSettingsPatch(given);
      const config = updateProjectConfig(path, (draft) => {
        // Compares with the draft while it still holds the old folder, so the order of check and
        // merge matters. A throw here leaves the callback before anything is merged.
        if (Object.hasOwn(patch, "backupPath")) {
          requireBackupPath(patch.backupPath, draft, isAuthorizedDialogPath);
        }
        deepMerge(draft, patch);
      });
      return adopt(path, config);
    }),
    "settings:setAppLockPassword": inWiki([anyValue], (path, request) => {
      const change = changeAppLockPassword(path, request, passwordFailures);
      if ("reason" in change) return { ok: false, reason: change.reason };
      return { ok: true, removed: change.removed, config: adopt(path, change.config) };
    }),
    "settings:chooseBackupFolder": fromMainWindow([askingWindow], async (window) => {
      revealExistingWindow(window);
      const title = tMain("dialog.selectBackupTitle");
      const folder = await desktop.chooseFolder({ parent: window, title });
      if (!folder) return null;
      // Without this a following `settings:update` with the same folder would be refused, unless
      // it is the one already in use.
      authorizeDialogPath(folder);
      return folder;
    }),
    "settings:validateBackupFolder": inWiki([anyValue], async (path, backupPath) => {
      // Narrows `backupPath` to a string as well, and keeps the access check, which can create
      // folders, away from paths nobody has chosen.
      if (!isAllowedBackupPath(backupPath, requireProjectConfig(path), isAuthorizedDialogPath)) {
        return { valid: false, message: tMain("err.wizard.backupUnusable") };
      }
      const check = await options.validateBackupDestinationAccess(path, backupPath);
      // Links may have been resolved, and this is the path that the page saves next.
      if (check.valid) authorizeDialogPath(check.path);
      return check;
    }),
    "settings:restoreBackup": inWiki([askingWindow], async (path, window) => {
      const { restoreBackupToNewFolder } = options;
      revealExistingWindow(window);
      const project = { path, config: requireProjectConfig(path) };
      const result = await restoreBackup({ desktop, window, project, restoreBackupToNewFolder });
      // The path is the new wiki folder itself, not the parent that the user picked in the dialog.
      if (result.ok) authorizeDialogPath(result.path);
      return result;
    }),
  };
}
