// Sends a whole wiki to the server, where it replaces what has the same names. Files that only the
// server has stay there.
import { readFileSync } from "node:fs";
import { tMain } from "../../i18n/main/i18n-main";
import { explainFailure } from "./connection-test";
import { resolveSyncLocalPath } from "./sync-paths";
import type { SyncConnection } from "./sync-run";
import { scanWiki } from "./sync-sides";
import { createSecureWebDavClient } from "./webdav-client";

/** Call it while holding the sync lock. Answers the number of files. */
export async function uploadAll(connection: SyncConnection): Promise<number> {
  const { projectPath, url, username, password, allowSelfSigned } = connection;
  const client = createSecureWebDavClient(url, username, password, allowSelfSigned);
  const { files, folders, unsafe } = await scanWiki(projectPath);
  if (unsafe.length > 0) throw new Error(`${tMain("err.sync.invalidPath")} (${unsafe.join(", ")})`);
  // Most of them exist already; a file tells what is wrong with its folder.
  for (const folder of folders) await client.createDirectory(folder).catch(() => {});
  for (const path of files.keys()) {
    const content = readFileSync(resolveSyncLocalPath(projectPath, path));
    await client.putFileContents(path, content).catch((error) => {
      throw explainFailure(error);
    });
  }
  return files.size;
}
