// Settles a name that belongs to a file on one side and to a folder on the other. What loses it goes
// into the trash whole; the next sync carries over what stays.
import { existsSync, renameSync } from "node:fs";
import { tMain } from "../../i18n/main/i18n-main";
import { moveFileOrFolderToTrash } from "../../wiki/main/trash";
import type { ConflictResolution } from "../common/records";
import { downloadVerified, listRemoteFiles } from "./remote-files";
import type { Sides } from "./resolve-conflict";
import { sideCopyPath } from "./side-copies";
import { resolveSyncLocalPath, writeWikiFile } from "./sync-paths";

export async function resolveClash(sides: Sides, resolution: ConflictResolution): Promise<null> {
  const { client, projectPath, relPath, remotePath, remote } = sides;
  const localPath = resolveSyncLocalPath(projectPath, relPath);
  const fetchedPath = await fetchRemote(sides, sideCopyPath(relPath, "verworfen"));
  if (resolution === "keep-local") {
    if (fetchedPath) moveFileOrFolderToTrash(projectPath, fetchedPath);
    if (remote) await client.deleteFile(remotePath);
    return null;
  }
  if (existsSync(localPath)) {
    const kept = sideCopyPath(relPath, "lokale Version, Konflikt");
    if (resolution === "keep-both") renameSync(localPath, resolveSyncLocalPath(projectPath, kept));
    else moveFileOrFolderToTrash(projectPath, localPath);
  }
  if (fetchedPath) renameSync(fetchedPath, localPath);
  return null;
}

/** Nothing here has changed when a download fails. Answers null for an empty folder. */
async function fetchRemote(
  { client, projectPath, remotePath, remote }: Sides,
  target: string,
): Promise<string | null> {
  if (!remote) return null;
  const top = `/${remotePath}`;
  const files = remote.isFolder
    ? await listRemoteFiles(client, top)
    : [{ ...remote, filename: top }];
  for (const file of files) {
    if (!file.filename.startsWith(top)) throw new Error(tMain("err.sync.invalidPath"));
    const content = await downloadVerified(client, file.filename, file);
    writeWikiFile(projectPath, target + file.filename.slice(top.length), content);
  }
  return files.length > 0 ? resolveSyncLocalPath(projectPath, target) : null;
}
