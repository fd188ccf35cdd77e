// Serves the pages' requests for the sync, and starts the automatic one.
import type { RequestChannel, Result } from "../../bridge/common/contract";
import type { RequestRegistry } from "../../bridge/main/registry";
import { tMain } from "../../i18n/main/i18n-main";
import { requireMainWindow } from "../../shell/main/window-ipc";
import { type AutoSyncOptions, startAutoSync } from "./auto-sync";
import { registerConnectionTest, withSavedPassword } from "./connection-test";
import { resolveConflict } from "./resolve-conflict";
import { runExclusiveSyncMutation } from "./sync-lock";
import type { SyncConnection } from "./sync-run";
import { registerSyncSettings } from "./sync-settings-ipc";
import { currentSyncStatus, readSyncHistory, runSyncWithStatus } from "./sync-status";
import { uploadAll } from "./upload-all";

export interface SyncIpcOptions extends AutoSyncOptions {
  registry: RequestRegistry;
}

export type HandleMain = <C extends RequestChannel>(
  channel: C,
  answer: (argument: unknown) => Result<C> | Promise<Result<C>>,
) => void;

export function registerSyncIpc(options: SyncIpcOptions): void {
  const { registry, getCurrentProject, getMainWindow, passwords } = options;

  const requireProjectPath = () => {
    const { path } = getCurrentProject();
    if (!path) throw new Error(tMain("err.noProject"));
    return path;
  };
  const handleMain: HandleMain = (channel, answer) =>
    registry.handle(channel, (event, argument) => {
      requireMainWindow(event, getMainWindow());
      return answer(argument);
    });
  const connectionFor = async (given: unknown): Promise<SyncConnection> => {
    const projectPath = requireProjectPath();
    const credentials = await withSavedPassword(given, projectPath, passwords);
    const { url = "", username = "", password = "", allowSelfSigned } = credentials;
    return { projectPath, url, username, password, allowSelfSigned: allowSelfSigned === true };
  };

  startAutoSync(options);
  registerConnectionTest(options);
  registerSyncSettings(options, handleMain, requireProjectPath);
  handleMain("sync:getStatus", currentSyncStatus);
  handleMain("sync:getHistory", readSyncHistory);
  handleMain("sync:uploadAll", (given) =>
    runExclusiveSyncMutation(async () => {
      const uploaded = await uploadAll(await connectionFor(given));
      return { success: true, uploaded } as const;
    }),
  );
  handleMain("sync:syncAll", (given) =>
    runExclusiveSyncMutation(async () => runSyncWithStatus(await connectionFor(given), options)),
  );
  handleMain("sync:resolveConflict", (given) =>
    runExclusiveSyncMutation(async () => {
      const projectPath = requireProjectPath();
      const request = await withSavedPassword(given, projectPath, passwords);
      return resolveConflict(projectPath, request, options);
    }),
  );
}
