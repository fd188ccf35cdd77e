// The requests through which the main window reads and changes the open wiki's settings.
import type { RequestChannel, Result } from "../../bridge/common/contract";
import type { RequestRegistry } from "../../bridge/main/registry";
import type { Desktop, DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { createFailureCounter } from "../../shell/main/app-lock";
import { revealExistingWindow } from "../../shell/main/shell";
import { requireMainWindow } from "../../shell/main/window-ipc";
import type { OpenProject, ProjectConfig } from "../../wiki/common/records";
import {
  cloneProjectConfigForRenderer,
  requireProjectConfig,
  updateProjectConfig,
} from "../../wiki/main/project";
import type { AppLockChangeResult, BackupFolderCheck } from "../common/channels";
import { changeAppLockPassword } from "./app-lock-password";
import { isAllowedBackupPath, requireBackupPath } from "./backup-folder";
import { type RestoreBackupToNewFolder, restoreBackup } from "./restore-backup";
import { deepMerge, requireSettingsPatch } from "./settings-patch";

/**
 * Registers the handlers for reading and changing settings, choosing and checking a backup folder
 * and restoring a backup. Each request is first tied to the main window, and those that need a
 * wiki look up its path when they run, so they follow a change of the open wiki. A configuration
 * that was read or written goes to the owner's listener before a copy is returned to the page.
 * Folders picked in a dialog are reported as authorized, which is what later lets a settings
 * change name them as the backup folder.
 */
export interface SettingsIpcOptions {
  registry: RequestRegistry;
  desktop: Desktop;
  getCurrentProject: () => OpenProject;
  getMainWindow: () => DesktopWindow | undefined;
  /** Takes every configuration that was read or written here. */
  onProjectConfigLoaded: (projectPath: string, config: ProjectConfig) => void;
  authorizeDialogPath: (folder: string) => void;
  isAuthorizedDialogPath: (folder: string) => boolean;
  /** Never fails; makes the folder where it is missing. */
  validateBackupDestinationAccess: (
    projectPath: string,
    backupPath: string,
  ) => BackupFolderCheck | Promise<BackupFolderCheck>;
  /** Without it the request to restore a backup has no handler. */
  restoreBackupToNewFolder?: RestoreBackupToNewFolder;
}

export function registerSettingsIpc(options: SettingsIpcOptions): void {
  const { registry, desktop, authorizeDialogPath, isAuthorizedDialogPath } = options;
  // Lives as long as the registration, so wrong passwords add up over separate requests, and a
  // switch to another wiki does not reset them.
  const passwordFailures = createFailureCounter();

  function handle<C extends RequestChannel>(
    channel: C,
    answer: (window: DesktopWindow, argument: unknown) => Result<C> | Promise<Result<C>>,
  ): void {
    // `requireMainWindow` is evaluated before `answer` is called, so a request it rejects reaches
    // none of the handlers. The main window is asked for each time because it may be another one
    // by then.
    registry.handle(channel, (event, argument) =>
      answer(requireMainWindow(event, options.getMainWindow()), argument),
    );
  }

  function requirePath(): string {
    const { path } = options.getCurrentProject();
    if (!path) throw new Error(tMain("err.noProject"));
    return path;
  }

  // The listener gets the configuration itself, the page only the clone made for it. Handlers that
  // answer with a configuration have to go through here, or the listener would miss a change.
  function adopt(path: string, config: ProjectConfig): ProjectConfig {
    options.onProjectConfigLoaded(path, config);
    return cloneProjectConfigForRenderer(config);
  }

  handle("settings:get", () => {
    const path = requirePath();
    return adopt(path, requireProjectConfig(path));
  });
  handle("settings:update", (_window, argument) => {
    const path = requirePath();
    // A patch that is refused here throws before the update begins.
    const patch = requireSettingsPatch(argument);
    const config = updateProjectConfig(path, (draft) => {
      // Has to come before the merge: the check also accepts the folder already in use, and once
      // merged into the draft any new path would count as that one. Patches that do not name
      // `backupPath` skip it.
      if (Object.hasOwn(patch, "backupPath")) {
        requireBackupPath(patch.backupPath, draft, isAuthorizedDialogPath);
      }
      deepMerge(draft, patch);
    });
    return adopt(path, config);
  });
  handle("settings:setAppLockPassword", (_window, request): AppLockChangeResult => {
    const path = requirePath();
    const change = changeAppLockPassword(path, request, passwordFailures);
    // A refusal has changed nothing in the configuration, so the listener is not told.
    if ("reason" in change) return { ok: false, reason: change.reason };
    return { ok: true, removed: change.removed, config: adopt(path, change.config) };
  });
  handle("settings:chooseBackupFolder", async (window) => {
    revealExistingWindow(window);
    const title = tMain("dialog.selectBackupTitle");
    const folder = await desktop.chooseFolder({ parent: window, title });
    if (!folder) return null;
    authorizeDialogPath(folder);
    return folder;
  });
  handle(
    "settings:validateBackupFolder",
    async (_window, backupPath): Promise<BackupFolderCheck> => {
      const path = requirePath();
      // Stands before the access check because that one makes a missing folder; a path that is not
      // allowed must not create anything on the disk.
      if (!isAllowedBackupPath(backupPath, requireProjectConfig(path), isAuthorizedDialogPath)) {
        return { valid: false, message: tMain("err.wizard.backupUnusable") };
      }
      const check = await options.validateBackupDestinationAccess(path, backupPath);
      // Links may have been resolved, and this is the path that the page saves next.
      if (check.valid) authorizeDialogPath(check.path);
      return check;
    },
  );
  const { restoreBackupToNewFolder } = options;
  if (!restoreBackupToNewFolder) return;
  handle("settings:restoreBackup", async (window) => {
    const path = requirePath();
    revealExistingWindow(window);
    const project = { path, config: requireProjectConfig(path) };
    const result = await restoreBackup({ desktop, window, project, restoreBackupToNewFolder });
    // Only a finished restore authorizes its new folder; a canceled or failed one has no path to
    // offer.
    if (result.ok) authorizeDialogPath(result.path);
    return result;
  });
}
