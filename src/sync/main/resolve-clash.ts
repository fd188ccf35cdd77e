// Settles a name that belongs to a file on one side and to a folder on the other. What loses it goes
// into the trash whole; the next sync carries over what stays.
import { existsSync, renameSync, rmSync } from "node:fs";
import { tMain } from "../../i18n/main/i18n-main";
import { moveFileOrFolderToTrash } from "../../wiki/main/trash";
import type { ConflictResolution } from "../common/records";
import {
  downloadVerified,
  isSameState,
  listRemoteFiles,
  type RemoteFile,
  readRemoteState,
} from "./remote-files";
import type { Sides } from "./resolve-conflict";
import { sideCopyPath } from "./side-copies";
import { isExcluded } from "./sync-classify";
import { resolveSyncLocalPath, writeWikiFile } from "./sync-paths";

export async function resolveClash(sides: Sides, resolution: ConflictResolution): Promise<null> {
  const { projectPath, relPath } = sides;
  const copy = sideCopyPath(projectPath, relPath, tMain("names.discarded"));
  const copyPath = resolveSyncLocalPath(projectPath, copy);
  try {
    const files = await listSide(sides);
    const staying = files.find(({ filename }) => isExcluded(filename.slice(1)));
    if (staying && resolution === "keep-local") {
      throw new Error(tMain("err.sync.staysThere", { path: staying.filename.slice(1) }));
    }
    const synchronised = files.filter(({ filename }) => !isExcluded(filename.slice(1)));
    await fetchFiles(sides, synchronised, copy);
    if (resolution === "keep-local") await replaceRemote(sides, files, copyPath);
    else replaceLocal(sides, resolution, copyPath);
    return null;
  } catch (error) {
    // The server still has it.
    rmSync(copyPath, { recursive: true, force: true });
    throw error;
  }
}

export function requireUnchanged(done: boolean): void {
  if (!done) throw new Error(tMain("err.syncReason.remoteChangedDuringSync"));
}

async function replaceRemote(sides: Sides, files: RemoteFile[], copyPath: string): Promise<void> {
  const { client, projectPath, remotePath, remote } = sides;
  if (existsSync(copyPath)) moveFileOrFolderToTrash(projectPath, copyPath);
  if (!remote) return;
  // What another device has written there since is in no trash yet.
  const present = await listSide(sides);
  const isKnown = (file: RemoteFile) =>
    files.some((known) => known.filename === file.filename && isSameState(known, file));
  requireUnchanged(present.every(isKnown));
  // Some servers remove a folder only by the name that ends with a slash.
  await client.deleteFile(remote.isFolder ? `${remotePath}/` : remotePath);
}

function replaceLocal(sides: Sides, resolution: ConflictResolution, copyPath: string): void {
  const { projectPath, relPath } = sides;
  const localPath = resolveSyncLocalPath(projectPath, relPath);
  if (existsSync(localPath)) {
    const kept = sideCopyPath(projectPath, relPath, tMain("names.localConflict"));
    if (resolution === "keep-both") renameSync(localPath, resolveSyncLocalPath(projectPath, kept));
    else moveFileOrFolderToTrash(projectPath, localPath);
  }
  if (existsSync(copyPath)) renameSync(copyPath, localPath);
}

/** All files that the name stands for on the server. */
async function listSide({ client, remotePath, remote }: Sides): Promise<RemoteFile[]> {
  const top = `/${remotePath}`;
  if (!remote) return [];
  if (remote.isFolder) return listRemoteFiles(client, top);
  const present = await readRemoteState(client, remotePath);
  return present ? [{ ...present, filename: top }] : [];
}

async function fetchFiles(
  { client, projectPath, relPath, remotePath, onText }: Sides,
  files: RemoteFile[],
  target: string,
): Promise<void> {
  const top = `/${remotePath}`;
  for (const file of files) {
    if (!file.filename.startsWith(top)) throw new Error(tMain("err.sync.invalidPath"));
    const content = await downloadVerified(client, file.filename, file);
    const inside = file.filename.slice(top.length);
    // It may stay there, or get the place of what loses.
    for (const path of [target, relPath]) await onText(path + inside, content);
    writeWikiFile(projectPath, target + inside, content);
  }
}
