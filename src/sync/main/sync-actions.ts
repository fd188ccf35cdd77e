// Carries out what the sync has decided for one file. While it waits for the server the user goes on
// writing: whatever has changed since the sync looked is left alone and becomes a conflict.
import { isUtf8 } from "node:buffer";
import { readFileSync, rmdirSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { WebDAVClient } from "webdav";
import { messageOf } from "../../basics/common/errors";
import { nameOf } from "../../basics/common/paths";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import type { FrontMatter } from "../../wiki/common/records";
import { readNoteRaw, writeNoteRaw } from "../../wiki/main/note-files";
import { frontMatterOf, parseNoteText } from "../../wiki/main/note-text";
import { exactTimeOf } from "../../wiki/main/note-values";
import { moveFileOrFolderToTrash } from "../../wiki/main/trash";
import { isNoteName } from "../../wiki/main/wiki-paths";
import type { SyncConflict } from "../common/records";
import { isContained } from "./conflict-difference";
import { type FindNewNotes, holdSameText, removeEmptyFolder } from "./finish-moves";
import {
  downloadVerified,
  FILE_REFUSALS,
  FileTooBig,
  hasStrongTag,
  isOversizedRemote,
  isSameState,
  makeRemoteFolders,
  type RemoteState,
  readRemoteState,
  removeRemoteFile,
  statusOf,
  WriteRefusal,
  writeRemoteFile,
} from "./remote-files";
import { rememberSent, type SentTexts } from "./sent-texts";
import { archiveDiscardedContentToTrash, trashText } from "./side-copies";
import type { Decision } from "./sync-classify";
import type { ManifestEntry } from "./sync-manifest";
import { resolveSyncLocalPath, writeWikiFile } from "./sync-paths";
import { isFolder, type LocalState, readLocalState, type SyncFile } from "./sync-sides";

const LOCKED = 423;
/** The same from the disk: it takes no such name, something is in the way, or a right is missing. */
const LOCAL_REFUSALS = [
  "EACCES",
  "EEXIST",
  "EINVAL",
  "EISDIR",
  "ENAMETOOLONG",
  "ENOTDIR",
  "ENOTEMPTY",
  "EPERM",
];

export interface SyncPlace {
  client: WebDAVClient;
  projectPath: string;
  /** Folders that the server has for certain. */
  madeFolders: Set<string>;
  /** So much is missing in the wiki that it may be an accident, and the server has the last copy. */
  keepsDeleted: boolean;
  /** From syncs that broke off. */
  sent: SentTexts;
  /** Where another device has moved files, by their old paths. */
  moved: ReadonlyMap<string, string>;
  /** The same for what has moved here. */
  movedHere: ReadonlyMap<string, string>;
  /** Among the notes that are new on the server, and those that are new here, if there are any. */
  findArrived: FindNewNotes | undefined;
  findArrivedHere: FindNewNotes | undefined;
  /** Hears each text that comes from the server before it is written. */
  onText?: ((relPath: string, content: Buffer) => Promise<void>) | undefined;
}

/** What the manifest is to hold for the file from now on, or the conflict that leaves it as it is. */
export type Outcome =
  | {
      entry: ManifestEntry | null;
      /** The name in the trash of a file that has left the wiki, or where else its text stands. */
      trashed?: string;
      movedTo?: string;
      /** A note that has got the text of this one, which the server lacks there. */
      rewritten?: string;
      /** What has become of a conflict. */
      action?: "delete-local" | "delete-remote";
    }
  | { conflict: SyncConflict };

export async function carryOut(
  place: SyncPlace,
  file: SyncFile,
  decision: Decision,
): Promise<Outcome> {
  switch (decision.action) {
    case "upload":
      return upload(place, file);
    case "download":
      return download(place, file);
    case "delete-remote":
      return deleteOnServer(place, file);
    case "delete-local":
      return moveToTrash(place, file);
    case "skip":
      return { entry: entryOf(file.local, file.remote) };
    case "cleanup":
      return { entry: null };
    case "conflict":
      return (
        (await joinMoved(place, file)) ??
        (await joinMovedHere(place, file)) ?? { conflict: describeConflict(file, decision.reason) }
      );
  }
}

/**
 * Another device has moved a note that was written on here: the text follows it. Nothing of either must get
 * lost by that, or it stays a conflict.
 */
async function joinMoved(place: SyncPlace, file: SyncFile): Promise<Outcome | null> {
  if (file.remote || !isNoteName(file.path) || !isLocalUnchanged(place, file)) return null;
  const path = resolveSyncLocalPath(place.projectPath, file.path);
  const content = readFileSync(path);
  const newPath = await findNewPlace(place.findArrived, place.moved, file, content);
  if (!newPath || !isLocalUnchanged(place, file) || !takeIn(place, newPath, content)) return null;
  rmSync(path);
  return { entry: null, movedTo: newPath, rewritten: newPath, action: "delete-local" };
}

/** The other way round. The server's text goes once the server has it at the new place too. */
async function joinMovedHere(
  place: SyncPlace,
  file: SyncFile,
  isRepeated = false,
): Promise<Outcome | null> {
  const { path, remotePath, remote } = file;
  const { client, movedHere, findArrivedHere } = place;
  if (!findArrivedHere) return null;
  if (file.local || !remote || remote.isFolder || isOversizedRemote(remote)) return null;
  if (!isNoteName(path)) return null;
  // The other device may have gone on writing.
  const again = (current: RemoteState | null) =>
    isRepeated ? null : joinMovedHere(place, { ...file, remote: current }, true);
  const { content, current } = await downloadKnown(place, file);
  if (!content) return again(current);
  const newPath = await findNewPlace(findArrivedHere, movedHere, file, content);
  if (!newPath) return null;
  await place.onText?.(newPath, content);
  if (!isLocalUnchanged(place, file)) return null;
  const taken = takeIn(place, newPath, content);
  if (taken === "new") return { entry: file.entry, rewritten: newPath };
  if (taken !== "known") return null;
  if (!(await removeRemoteFile(client, remotePath, remote))) {
    return again(await readRemoteState(client, remotePath));
  }
  return { entry: null, action: "delete-remote" };
}

/**
 * Where a note has moved, by the time when it was made and its text, which is as long there as when both sides
 * were last the same. Copies have the same time, and then only a move that has kept the name is certain.
 */
async function findNewPlace(
  find: FindNewNotes | undefined,
  moved: ReadonlyMap<string, string>,
  { path, entry }: SyncFile,
  content: Buffer,
): Promise<string | undefined> {
  const likely = moved.get(path);
  try {
    const { stored, body } = parseNoteText(String(content));
    const time = exactTimeOf(stored.created);
    const [found, ...others] = (time && (await find?.(time))) || [];
    if (others.length > 0) return likely && nameOf(likely) === nameOf(path) ? likely : undefined;
    const length = Number(entry?.localSize) - content.length + Buffer.byteLength(body);
    return found?.length === length ? found.path : likely;
  } catch {
    return undefined;
  }
}

/** Only what holds all that stands there, and nothing but a name and a category apart from that. */
function takeIn(
  { projectPath }: SyncPlace,
  path: string,
  content: Buffer,
): "new" | "known" | undefined {
  const place = resolveSyncLocalPath(projectPath, path);
  if (!readLocalState(place) || !isUtf8(content)) return undefined;
  try {
    const { frontmatter, body, invalidFrontmatter } = readNoteRaw(place);
    const text = parseNoteText(String(content));
    const isSame =
      !text.error &&
      !invalidFrontmatter &&
      exactTimeOf(frontmatter.created) !== undefined &&
      isDeepStrictEqual(lastingFields(frontMatterOf(text)), lastingFields(frontmatter));
    if (!isSame) return undefined;
    if (text.body === body) return "known";
    if (!isContained(body, text.body)) return undefined;
    writeNoteRaw(place, frontmatter, text.body);
    return "new";
  } catch {
    return undefined;
  }
}

/** What a note keeps when it moves. */
function lastingFields(frontmatter: FrontMatter): FrontMatter {
  const { title, category, mainCategory, modified, ...others } = frontmatter;
  return others;
}

/** An empty file there may be what an upload from here has left that broke off. */
export function mayBeRemains({ sent }: SyncPlace, { key, remote }: SyncFile): boolean {
  return remote?.size === 0 && sent.has(key);
}

/** Null for a failure that the other files would meet too. */
export function explainRefusal(error: unknown): string | null {
  const status = statusOf(error) ?? 0;
  if (error instanceof FileTooBig) return messageOf(error);
  if (status === LOCKED) return tMain("err.syncReason.locked");
  if (error instanceof WriteRefusal || FILE_REFUSALS.includes(status)) {
    const details = messageOf(error).replace(/^Invalid response: /, "");
    return tMain("err.syncReason.serverRefused", { error: details });
  }
  const { code = "", syscall } = error as NodeJS.ErrnoException;
  if (code.startsWith("TRASH_")) {
    return tMain("err.syncReason.trashFailed", { error: messageOf(error) });
  }
  return syscall && LOCAL_REFUSALS.includes(code) ? explainError(error) : null;
}

/** Null for a failure that the other files would meet too. */
export function describeRefusal(
  place: SyncPlace,
  file: SyncFile,
  error: unknown,
): SyncConflict | null {
  const reason = explainRefusal(error);
  if (!reason) return null;
  const { conflict } = changedMeanwhile(place, file, reason);
  const isOnOneSide = !file.entry && !(conflict.localExists && conflict.remoteExists);
  // The next sync simply tries again.
  const hasNoChoice =
    isOnOneSide ||
    statusOf(error) === LOCKED ||
    error instanceof FileTooBig ||
    mayBeRemains(place, file);
  return { ...conflict, ...(hasNoChoice ? { hasNoChoice } : {}) };
}

/** For all the files that it refused, and those that were not even offered any more. */
export function describeReadOnly(count: number): SyncConflict {
  const file = { key: "", path: "", remotePath: "", local: null, remote: null, entry: null };
  const reason = tMain("err.syncReason.readOnly", { count });
  return { ...describeConflict(file, reason), hasNoChoice: true };
}

export function describeClash(file: SyncFile, folder: "local" | "remote"): SyncConflict {
  const reason = tMain(
    folder === "local" ? "err.syncReason.folderHere" : "err.syncReason.folderThere",
  );
  return { ...describeConflict(file, reason), localExists: true, remoteExists: true, folder };
}

export function describeConflict(file: SyncFile, reason: string): SyncConflict {
  const { path, remotePath, local, remote } = file;
  // Each choice would need the server's version.
  const isTooBig = isOversizedRemote(remote);
  return {
    relPath: path,
    reason: isTooBig ? new FileTooBig().message : reason,
    ...(isTooBig ? { hasNoChoice: true } : {}),
    localExists: local !== null,
    remoteExists: remote !== null,
    localMtime: local?.mtime ?? null,
    localSize: local?.size ?? null,
    remoteLastmod: remote?.lastmod ?? null,
    remoteSize: remote?.size ?? null,
    ...(remote && remotePath !== path ? { remoteRelPath: remotePath } : {}),
  };
}

export function entryOf(
  local: LocalState | null,
  remote: RemoteState | null,
): ManifestEntry | null {
  if (!local || !remote) return null;
  return {
    localMtime: local.mtime,
    localSize: local.size,
    remoteEtag: remote.etag,
    remoteSize: remote.size,
    remoteLastmod: remote.lastmod,
  };
}

async function upload(place: SyncPlace, file: SyncFile): Promise<Outcome> {
  const { client, projectPath, madeFolders } = place;
  const { path, remotePath } = file;
  await makeRemoteFolders(client, remotePath, madeFolders);
  const localPath = resolveSyncLocalPath(projectPath, path);
  if (!readLocalState(localPath)) return changedHere(place, file);
  const content = readFileSync(localPath);
  rememberSent(projectPath, file.key, content);
  const written = await writeRemoteFile(client, remotePath, content, file.remote);
  if (written) return { entry: entryOf(file.local, written) };
  const remote = await readRemoteState(client, remotePath);
  if (remote?.isFolder) return { conflict: describeClash(file, "remote") };
  return changedThere(place, { ...file, remote });
}

async function download(place: SyncPlace, file: SyncFile): Promise<Outcome> {
  const { projectPath } = place;
  const { path, remote } = file;
  if (isOversizedRemote(remote)) throw new FileTooBig();
  const { content, current } = await downloadKnown(place, file);
  if (!content) return changedThere(place, { ...file, remote: current });
  await place.onText?.(path, content);
  if (!isLocalUnchanged(place, file)) return changedHere(place, file);
  const localPath = resolveSyncLocalPath(projectPath, path);
  // Such a server may have taken another device's text for the one that was sent from here.
  if (file.local && remote && !hasStrongTag(remote)) {
    const replaced = readFileSync(localPath);
    const isKept =
      isNoteName(path) && isUtf8(replaced)
        ? isContained(String(replaced), String(content))
        : replaced.equals(content);
    if (!isKept) archiveDiscardedContentToTrash(projectPath, path, replaced);
  }
  // Its files may have gone into the trash just before.
  if (isFolder(localPath) && !removeEmptyFolder(localPath)) {
    return { conflict: describeClash(file, "local") };
  }
  writeWikiFile(projectPath, path, content);
  return { entry: entryOf(readLocalState(localPath), remote) };
}

/** Without a content it is no longer the known file, and `current` is what stands there now. */
async function downloadKnown(
  { client }: SyncPlace,
  { remotePath, remote }: SyncFile,
): Promise<{ content?: Buffer; current: RemoteState | null }> {
  try {
    return { content: await downloadVerified(client, remotePath, remote), current: remote };
  } catch (error) {
    const current = await readRemoteState(client, remotePath);
    if (isSameState(current, remote)) throw error;
    return { current };
  }
}

async function deleteOnServer(place: SyncPlace, file: SyncFile): Promise<Outcome> {
  const { remotePath, remote } = file;
  // The user may have taken it out of the trash again.
  if (!isLocalUnchanged(place, file)) return changedHere(place, file);
  if (place.keepsDeleted && remote) {
    if (isOversizedRemote(remote)) throw new FileTooBig();
    const content = await downloadVerified(place.client, remotePath, remote);
    if (!isLocalUnchanged(place, file)) return changedHere(place, file);
    putIntoTrash(place.projectPath, file.path, content);
  }
  if (!remote || (await removeRemoteFile(place.client, remotePath, remote))) return { entry: null };
  return changedThere(place, {
    ...file,
    remote: await readRemoteState(place.client, remotePath),
  });
}

/** Leaves none of the folders that it needs for that. */
function putIntoTrash(projectPath: string, path: string, content: Buffer): void {
  const folder = dirname(resolveSyncLocalPath(projectPath, path));
  const firstMade = makeFolder(folder);
  try {
    trashText(projectPath, path, content);
  } finally {
    if (firstMade) {
      for (let made = folder; made.startsWith(firstMade); made = dirname(made)) rmdirSync(made);
    }
  }
}

async function moveToTrash(place: SyncPlace, file: SyncFile): Promise<Outcome> {
  // A listing may have been incomplete.
  const remote = await readRemoteState(place.client, file.remotePath);
  if (remote && !remote.isFolder) return changedThere(place, { ...file, remote });
  if (!isLocalUnchanged(place, file)) return changedHere(place, file);
  const localPath = resolveSyncLocalPath(place.projectPath, file.path);
  const newPath = place.moved.get(file.path);
  if (newPath && holdSameText(place.projectPath, file.path, newPath)) {
    rmSync(localPath);
    return { entry: null, movedTo: newPath };
  }
  try {
    const { trashRelPath } = moveFileOrFolderToTrash(place.projectPath, localPath);
    return { entry: null, trashed: trashRelPath };
  } catch (error) {
    const reason = tMain("err.syncReason.trashFailed", { error: messageOf(error) });
    return changedMeanwhile(place, file, reason);
  }
}

function isLocalUnchanged({ projectPath }: SyncPlace, { path, local }: SyncFile): boolean {
  const current = readLocalState(resolveSyncLocalPath(projectPath, path));
  if (!current || !local) return current === local;
  return current.mtime === local.mtime && current.size === local.size;
}

function changedHere(place: SyncPlace, file: SyncFile): Outcome {
  return changedMeanwhile(place, file, tMain("err.syncReason.localChangedDuringSync"));
}

function changedThere(place: SyncPlace, file: SyncFile): Outcome {
  return changedMeanwhile(place, file, tMain("err.syncReason.remoteChangedDuringSync"));
}

/** Whether the local file exists is asked now, since it may have gone or come. */
function changedMeanwhile(
  { projectPath }: SyncPlace,
  file: SyncFile,
  reason: string,
): { conflict: SyncConflict } {
  const localExists = readLocalState(resolveSyncLocalPath(projectPath, file.path)) !== null;
  return { conflict: { ...describeConflict(file, reason), localExists } };
}
