// Serves the pages' requests for the sync.

import { ownValue } from "../../basics/common/objects";
import {
  type AnswersOf,
  anyValue,
  fromAnyWindow,
  fromMainWindow,
  inWiki,
} from "../../bridge/main/registry";
import type { MissingDecision } from "../common/records";
import { type AutoSyncOptions, autoSyncSoon } from "./auto-sync";
import { testConnection, withSavedPassword } from "./connection-test";
import { openNoteSaved, saveOpenNote } from "./open-note";
import { resolveConflict } from "./resolve-conflict";
import { runExclusiveSyncMutation } from "./sync-lock";
import type { SyncConnection } from "./sync-run";
import { syncSettingsRequests } from "./sync-settings-requests";
import { currentSyncStatus, readSyncHistory, runSyncWithStatus, withProgress } from "./sync-status";
import { uploadAll } from "./upload-all";

export type SyncRequestOptions = AutoSyncOptions;

export function syncRequests(options: SyncRequestOptions): AnswersOf<"sync"> {
  const { getCurrentProject, getMainWindow, passwords } = options;

  // A missing address, name or password becomes an empty string. Only an exact true allows a
  // self-signed certificate: undefined and the text "true" both end as false.
  const connectionFor = async (projectPath: string, given: unknown): Promise<SyncConnection> => {
    const credentials = await withSavedPassword(given, projectPath, passwords);
    const { url = "", username = "", password = "", allowSelfSigned } = credentials;
    return { projectPath, url, username, password, allowSelfSigned: allowSelfSigned === true };
  };

  return {
    ...syncSettingsRequests(options),
    // The set-up window asks too, before there is a wiki.
    "sync:testConnection": fromAnyWindow([anyValue], async (given) => {
      // The path comes from the current project, because a request from any window brings no wiki
      // path along. A failed test rejects, so success is told only after it went through.
      await testConnection(await withSavedPassword(given, getCurrentProject().path, passwords));
      return { success: true };
    }),
    "sync:openNoteSaved": fromMainWindow([], openNoteSaved),
    // The page asks as it opens.
    "sync:getStatus": fromMainWindow([], () => {
      // Nothing is awaited here, so the page gets the status as it stands right after this call.
      autoSyncSoon(options);
      return currentSyncStatus();
    }),
    "sync:getHistory": fromMainWindow([], readSyncHistory),
    "sync:uploadAll": inWiki([anyValue], (projectPath, given) =>
      runExclusiveSyncMutation(async () => {
        const connection = await connectionFor(projectPath, given);
        // The open note is saved before the upload starts, or the server would get its older text.
        // If saving fails, the request ends with nothing uploaded.
        await saveOpenNote(getMainWindow());
        const uploaded = await withProgress(projectPath, options, (onProgress) =>
          uploadAll(connection, onProgress),
        );
        return { success: true, uploaded };
      }),
    ),
    "sync:syncAll": inWiki([anyValue], (projectPath, given) =>
      runExclusiveSyncMutation(async () =>
        runSyncWithStatus(
          await connectionFor(projectPath, given),
          options,
          missingDecisionOf(given),
        ),
      ),
    ),
    "sync:resolveConflict": inWiki([anyValue], (projectPath, given) =>
      runExclusiveSyncMutation(async () => {
        const request = await withSavedPassword(given, projectPath, passwords);
        // Saved inside the exclusive section, so that no other sync mutation comes between saving
        // the note and settling the conflict.
        await saveOpenNote(getMainWindow());
        return resolveConflict(projectPath, request, options);
      }),
    ),
  };
}

/**
 * Lets just the two known decisions through. Another value, such as "delete", or none at all
 * becomes undefined, which the sync takes as no decision made.
 */
function missingDecisionOf(given: unknown): MissingDecision | undefined {
  const decision = ownValue(given, "missingFiles");
  return decision === "trash" || decision === "restore" ? decision : undefined;
}
