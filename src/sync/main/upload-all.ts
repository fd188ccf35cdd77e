// Sends a whole wiki to the server, where it replaces what has the same names. Files that only the
// server has stay there.
import { readFileSync } from "node:fs";
import { tMain } from "../../i18n/main/i18n-main";
import type { SyncProgress } from "../common/records";
import { readRemoteState } from "./remote-files";
import { forgetSent, rememberSent } from "./sent-texts";
import { explainFailure, logAnswer } from "./server-failures";
import { entryOf } from "./sync-actions";
import {
  loadManifestWithTarget,
  recordProgress,
  saveManifest,
  syncTargetId,
} from "./sync-manifest";
import { resolveSyncLocalPath, syncPathKeys } from "./sync-paths";
import type { SyncConnection } from "./sync-run";
import { scanWiki } from "./sync-sides";
import { createSecureWebDavClient } from "./webdav-client";

/** Call it while holding the sync lock. Answers the number of files. */
export async function uploadAll(
  connection: SyncConnection,
  onProgress: (progress: SyncProgress) => void,
): Promise<number> {
  const { projectPath, url, username, password, allowSelfSigned } = connection;
  const client = createSecureWebDavClient(url, username, password, allowSelfSigned);
  const { files, folders, misleading } = await scanWiki(projectPath);
  if (misleading.length > 0) {
    throw new Error(`${misleading.join("\n")}\n${tMain("err.syncReason.misleadingName")}`);
  }
  const target = syncTargetId(url, username);
  const stored = loadManifestWithTarget(projectPath);
  // The record of another server stays as it is.
  const isRecorded = !stored.target || stored.target === target;
  const record = recordProgress(projectPath, stored.entries, target);
  const keyOf = syncPathKeys(files.keys());
  // Most of them exist already; a file tells what is wrong with its folder.
  for (const folder of folders) await client.createDirectory(folder).catch(() => {});
  let done = 0;
  for (const [path, local] of files) {
    onProgress({ done, total: files.size });
    done += 1;
    const content = readFileSync(resolveSyncLocalPath(projectPath, path));
    if (isRecorded) rememberSent(projectPath, keyOf(path), content);
    await client.putFileContents(path, content).catch((error) => {
      logAnswer(error);
      throw new Error(`${path}: ${explainFailure(error).message}`, { cause: error });
    });
    if (!isRecorded) continue;
    const remote = await readRemoteState(client, path);
    if (remote?.size === content.length) record(keyOf(path), entryOf(local, remote));
  }
  if (isRecorded) {
    saveManifest(projectPath, stored.entries, target);
    forgetSent(projectPath);
  }
  return files.size;
}
