// Settles one conflict the way the user has chosen, by what both sides hold now. The text that loses
// goes into the wiki's trash.
import { readFileSync, rmSync } from "node:fs";
import type { WebDAVClient } from "webdav";
import { messageOf } from "../../basics/common/errors";
import { atomicCopyFileSync } from "../../basics/main/atomic-write";
import { tMain } from "../../i18n/main/i18n-main";
import { moveFileOrFolderToTrash } from "../../wiki/main/trash";
import { isNoteName } from "../../wiki/main/wiki-paths";
import type { ConflictResolution, ResolutionResult, SyncConflictRequest } from "../common/records";
import {
  assertRemoteWithinLimit,
  downloadVerified,
  makeRemoteFolders,
  type RemoteState,
  readRemoteState,
  removeRemoteFile,
  writeRemoteFile,
} from "./remote-files";
import { requireUnchanged, resolveClash } from "./resolve-clash";
import { rememberSent } from "./sent-texts";
import { archiveDiscardedContentToTrash, retitleSideCopy, sideCopyPath } from "./side-copies";
import { entryOf, explainRefusal } from "./sync-actions";
import { isExcluded } from "./sync-classify";
import { loadManifest, type ManifestEntry, saveManifest } from "./sync-manifest";
import { resolveSyncLocalPath, writeWikiFile } from "./sync-paths";
import type { FollowTexts } from "./sync-run";
import { isFolder, readLocalState } from "./sync-sides";
import {
  currentSyncStatus,
  type SyncSurroundings,
  trackSyncProject,
  updateSyncStatus,
} from "./sync-status";
import { createSecureWebDavClient } from "./webdav-client";

/**
 * What each way of settling works from. `remote` was read once before the choice is carried out;
 * the local file has no field, since each way reads it from the disk anew.
 */
export interface Sides {
  client: WebDAVClient;
  projectPath: string;
  relPath: string;
  /** The server's spelling. */
  remotePath: string;
  /**
   * Null when the server has no such file.
   */
  remote: RemoteState | null;
  onText: ReturnType<FollowTexts>;
}

/**
 * Each returns the entry that the manifest is to hold, or null when the file is gone from both
 * sides.
 */
const RESOLUTIONS = { "keep-local": keepLocal, "keep-remote": keepRemote, "keep-both": keepBoth };

/** Call it while holding the sync lock. */
export async function resolveConflict(
  projectPath: string,
  request: Partial<SyncConflictRequest>,
  {
    getCurrentProject,
    getMainWindow,
    followTexts,
  }: Pick<SyncSurroundings, "getCurrentProject" | "getMainWindow" | "followTexts">,
): Promise<ResolutionResult> {
  const { url, username = "", password = "", allowSelfSigned, relPath = "", resolution } = request;
  const known = currentSyncStatus().conflicts.find((conflict) => conflict.relPath === relPath);
  // A path that is missing on either side passes; only one that names a different wiki stops the
  // call.
  const isOfAnotherWiki = [request.projectPath, known?.projectPath].some(
    (path) => path && path !== projectPath,
  );
  if (isOfAnotherWiki) throw new Error(tMain("err.fs.outsideProject"));
  const isStale = trackSyncProject(getCurrentProject, projectPath);
  if (isExcluded(relPath)) throw new Error(tMain("err.fs.outsideProject"));
  // The result is dropped: the call is here to throw for a path that it doesn't accept, before
  // anything reaches the server.
  resolveSyncLocalPath(projectPath, relPath);
  // It would mean another file than the one that the user sees.
  if (relPath.includes("\\")) throw new Error(tMain("err.sync.invalidPath"));

  const client = createSecureWebDavClient(url, username, password, allowSelfSigned === true);
  // A conflict carries `remoteRelPath` only where the server spells the name differently, so
  // otherwise both sides share `relPath`.
  const remotePath = known?.remoteRelPath ?? relPath;
  let remote: RemoteState | null;
  try {
    remote = await readRemoteState(client, remotePath);
  } catch (error) {
    // Not knowing is no deletion.
    return { ok: false, error: messageOf(error) || tMain("err.sync.remoteStatusFailed") };
  }
  // A plain lookup would also find inherited names: "toString" would yield a function. A missing
  // choice becomes "undefined" and is refused below.
  const resolve = Object.hasOwn(RESOLUTIONS, String(resolution))
    ? RESOLUTIONS[resolution as keyof typeof RESOLUTIONS]
    : undefined;
  if (!resolve) {
    throw new Error(tMain("err.sync.unknownResolution", { resolution: String(resolution) }));
  }
  const onText = followTexts(projectPath);
  const sides = { client, projectPath, relPath, remotePath, remote, onText };
  // The three functions above handle files only, so a folder on either side goes another way.
  const isClash = remote?.isFolder || isFolder(resolveSyncLocalPath(projectPath, relPath));
  const settled = isClash ? resolveClash(sides, resolution as ConflictResolution) : resolve(sides);
  // A failure ends here, before the manifest is touched, so its entry and the listed conflict stay
  // and the user can choose again.
  const entry = await settled.catch((error) => {
    throw new Error(explainRefusal(error) ?? messageOf(error), { cause: error });
  });
  const manifest = loadManifest(projectPath);
  // An "é" can be one code point or an "e" with a combining accent, and these are different
  // strings. Both spellings go, so that no old entry stays beside the new one. Without an entry
  // the file just leaves the manifest.
  manifest.delete(relPath.normalize("NFC"));
  manifest.delete(relPath);
  if (entry) manifest.set(relPath, entry);
  saveManifest(projectPath, manifest);
  if (!isStale()) markResolved(relPath, getMainWindow);
  return { success: true };
}

async function keepLocal(sides: Sides): Promise<ManifestEntry | null> {
  const { client, projectPath, relPath, remotePath, remote } = sides;
  // The server's text is in the trash before anything there is replaced or removed. If the
  // download or the archiving fails, the server still has it.
  if (remote) archiveDiscardedContentToTrash(projectPath, relPath, await downloadRemote(sides));
  const localPath = resolveSyncLocalPath(projectPath, relPath);
  const local = readLocalState(localPath);
  // With no file here, keeping this side means deleting the server's.
  if (!local) {
    if (remote) requireUnchanged(await removeRemoteFile(client, remotePath, remote));
    return null;
  }
  const content = readFileSync(localPath);
  await makeRemoteFolders(client, remotePath);
  // Noted before the upload, since the connection may break after the server has taken the text.
  // The next sync can then recognise it as its own.
  rememberSent(projectPath, relPath.normalize("NFC"), content);
  const written = await writeRemoteFile(client, remotePath, content, remote);
  requireUnchanged(written !== null);
  // `local` was read before the upload. If the user writes on meanwhile, the file's time or size
  // differs from this entry, which describes what was sent.
  return entryOf(local, written);
}

async function keepRemote(sides: Sides): Promise<ManifestEntry | null> {
  const { projectPath, relPath, remote } = sides;
  // The download comes first because it waits. From here on nothing does, so the local text that
  // is archived below is the one that gets replaced.
  const content = remote ? await downloadRemote(sides) : null;
  const localPath = resolveSyncLocalPath(projectPath, relPath);
  const localExists = readLocalState(localPath) !== null;
  // Only a file missing on the server gives null. An empty one gives a Buffer of length 0, which
  // is truthy, and is written like any other.
  if (!content) {
    if (localExists) moveFileOrFolderToTrash(projectPath, localPath);
    return null;
  }
  if (localExists) archiveDiscardedContentToTrash(projectPath, relPath, readFileSync(localPath));
  return entryOf(readLocalState(writeWikiFile(projectPath, relPath, content)), remote);
}

/** The next sync sends the copy to the server as a new file. */
async function keepBoth(sides: Sides): Promise<ManifestEntry | null> {
  const { projectPath, relPath, remote } = sides;
  // Asked twice, because the user may delete or move the file while the download is running.
  const exists = () => readLocalState(resolveSyncLocalPath(projectPath, relPath)) !== null;
  if (!remote || !exists()) throw new Error(tMain("err.sync.keepBothNeedsBoth"));
  const content = await downloadRemote(sides);
  if (!exists()) throw new Error(tMain("err.sync.keepBothNeedsBoth"));
  const copy = sideCopyPath(projectPath, relPath, tMain("names.localConflict"));
  const copyPath = resolveSyncLocalPath(projectPath, copy);
  // The local text must have its copy before the server's text takes its place under `relPath`.
  atomicCopyFileSync(resolveSyncLocalPath(projectPath, relPath), copyPath);
  try {
    if (isNoteName(copyPath)) retitleSideCopy(copyPath);
    return entryOf(readLocalState(writeWikiFile(projectPath, relPath, content)), remote);
  } catch (error) {
    // Without this, each failed attempt would leave one more copy in the wiki.
    rmSync(copyPath, { force: true });
    throw error;
  }
}

async function downloadRemote(sides: Sides): Promise<Buffer> {
  const { client, relPath, remotePath, remote, onText } = sides;
  // Comes before the download, so that a file over the limit is refused before its content is
  // fetched.
  await assertRemoteWithinLimit(client, remotePath);
  const content = await downloadVerified(client, remotePath, remote);
  // Awaited here, so the text has been announced before a caller writes or archives it.
  await onText(relPath, content);
  return content;
}

function markResolved(relPath: string, getMainWindow: SyncSurroundings["getMainWindow"]): void {
  const { conflicts, lastSyncAt } = currentSyncStatus();
  // Of two conflicts, settling one leaves the state at "conflicts" with a count of 1; settling the
  // last gives "idle" and 0. An earlier `lastSyncAt` is kept, and the present time is used only if
  // there was none.
  const remaining = conflicts.filter((conflict) => conflict.relPath !== relPath);
  const changes = {
    state: remaining.length > 0 ? "conflicts" : "idle",
    conflictCount: remaining.length,
    conflicts: remaining,
    lastSyncAt: lastSyncAt ?? new Date().toISOString(),
  } as const;
  updateSyncStatus(changes, getMainWindow);
}
