// What the wiki, the server and the record of the last sync hold, brought together file by file.
import { lstatSync, readdirSync } from "node:fs";
import type { WebDAVClient } from "webdav";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import { takeTurns } from "../../basics/main/turns";
import { TRASH_DIRNAME } from "../../wiki/main/project";
import { isHidden } from "../../wiki/main/wiki-paths";
import { findHiddenFiles } from "./hidden-files";
import { listRemoteFiles, type RemoteFile, type RemoteState } from "./remote-files";
import { isExcluded } from "./sync-classify";
import { MANIFEST_FILENAME, type ManifestEntry, type SyncManifest } from "./sync-manifest";
import {
  isImpossible,
  isMisleading,
  remoteFilenameToRelative,
  resolveSyncLocalPath,
  syncPathKeys,
} from "./sync-paths";

export interface LocalState {
  /** ISO time, to the millisecond. */
  mtime: string;
  size: number;
}

export type LocalFiles = Map<string, LocalState>;
export type RemoteFiles = Map<string, RemoteState>;

export interface WikiScan {
  files: LocalFiles;
  /** Each stands before the folders inside it. */
  folders: string[];
  /** Files and folders whose names would mean another path. */
  misleading: string[];
}

interface ServerScan {
  files: RemoteFiles;
  misleading: string[];
  /** Their places in the wiki can't be reached, as behind a link. */
  blocked: string[];
}

/** One file of the sync. At least one of its three sides is there. */
export interface SyncFile {
  /** Names it in the manifest. */
  key: string;
  /** Its path in the wiki. */
  path: string;
  /** The server's spelling. */
  remotePath: string;
  local: LocalState | null;
  remote: RemoteState | null;
  entry: ManifestEntry | null;
}

/** A name that tries to lead out of the server's folder stops the sync before anything has changed. */
export async function listServer(client: WebDAVClient, projectPath: string): Promise<ServerScan> {
  const scan: ServerScan = { files: new Map(), misleading: [], blocked: [] };
  await takeIn(scan, projectPath, await listRemoteFiles(client));
  return scan;
}

/** Adds files that the server has without listing them. The wiki or its record must know them. */
export async function addHiddenFiles(
  scan: ServerScan,
  client: WebDAVClient,
  projectPath: string,
  wiki: LocalFiles,
  manifest: SyncManifest,
): Promise<void> {
  const isGone = (path: string) =>
    !wiki.has(path) &&
    !isExcluded(path) &&
    path.split("/").some(isHidden) &&
    isReachable(projectPath, path);
  const paths = [...wiki.keys(), ...[...manifest.keys()].filter(isGone)];
  await takeIn(scan, projectPath, await findHiddenFiles(client, scan.files.keys(), paths));
}

async function takeIn(
  scan: ServerScan,
  projectPath: string,
  files: readonly RemoteFile[],
): Promise<void> {
  const nextTurn = takeTurns();
  for (const { filename, ...state } of files) {
    await nextTurn();
    const path = relativePathOf(filename);
    if (isExcluded(path)) continue;
    if (isMisleading(path)) scan.misleading.push(path);
    else if (!isReachable(projectPath, path)) scan.blocked.push(path);
    else scan.files.set(path, state);
  }
}

/** Links are neither followed nor sent. */
export async function scanWiki(projectPath: string): Promise<WikiScan> {
  const files: LocalFiles = new Map();
  const folders: string[] = [];
  const misleading: string[] = [];
  const nextTurn = takeTurns();
  const visit = async (folder: string) => {
    const folderPath = folder ? resolveSyncLocalPath(projectPath, folder) : projectPath;
    const entries = readdirSync(folderPath, { withFileTypes: true });
    // Notes first: a server that refuses all names with a dot in front must not seem to refuse everything.
    entries.sort((one, other) => Number(isHidden(one.name)) - Number(isHidden(other.name)));
    for (const entry of entries) {
      await nextTurn();
      const { name } = entry;
      const path = folder ? `${folder}/${name}` : name;
      const isFolder = entry.isDirectory();
      if (name === TRASH_DIRNAME || name === MANIFEST_FILENAME) continue;
      if (isExcluded(isFolder ? `${path}/` : path)) continue;
      if (!isFolder && !entry.isFile()) continue;
      if (isMisleading(path)) {
        misleading.push(path);
      } else if (isFolder) {
        folders.push(path);
        await visit(path);
      } else {
        const state = readLocalState(`${folderPath}/${name}`);
        if (state) files.set(path, state);
      }
    }
  };
  await visit("");
  return { files, folders, misleading };
}

/** Null when no file stands there. */
export function readLocalState(path: string): LocalState | null {
  try {
    // This date is rounded as by a program that copies the file; the plain number would be cut off.
    const status = lstatSync(path);
    if (status.isDirectory()) return null;
    const { mtime, size } = status;
    return { mtime: mtime.toISOString(), size };
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT" || isImpossible(error)) return null;
    throw error;
  }
}

export function isFolder(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
}

/** Files of the wiki first, then those of the server, then those that only the manifest knows. */
export function matchSides(
  local: LocalFiles,
  remote: RemoteFiles,
  manifest: SyncManifest,
): SyncFile[] {
  const keyOf = syncPathKeys(local.keys(), remote.keys());
  const files = new Map<string, SyncFile>();
  for (const [path, state] of local) {
    const key = keyOf(path);
    files.set(key, { key, path, remotePath: path, local: state, remote: null, entry: null });
  }
  for (const [path, state] of remote) {
    const key = keyOf(path);
    const file = files.get(key);
    if (file) Object.assign(file, { remotePath: path, remote: state });
    else files.set(key, { key, path, remotePath: path, local: null, remote: state, entry: null });
  }
  for (const [name, entry] of manifest) {
    if (!isRecord(entry)) continue;
    const key = keyOf(name);
    const file = files.get(key);
    if (!file) {
      files.set(key, { key, path: key, remotePath: key, local: null, remote: null, entry });
    } else if (!file.entry || name === key) file.entry = entry;
  }
  return [...files.values()];
}

/**
 * Where one side has a file and the other a folder of that name, neither can be carried over. What is
 * about to be deleted is in nobody's way, and stands first where it has to go before its place is taken.
 */
export function findClashes(files: readonly SyncFile[]): {
  clashes: { file: SyncFile; folder: "local" | "remote" }[];
  others: SyncFile[];
} {
  const staying = { local: new Set<string>(), remote: new Set<string>() };
  for (const { key, local, remote, entry } of files) {
    if (local && (remote || !entry)) addFolders(staying.local, key);
    if (remote && (local || !entry)) addFolders(staying.remote, key);
  }
  const clashes = files.flatMap((file) => {
    const { key, local, remote, entry } = file;
    if (local && (remote || !entry) && staying.remote.has(key)) {
      return { file, folder: "remote" as const };
    }
    const isHere = remote && (local || !entry) && staying.local.has(key);
    return isHere ? { file, folder: "local" as const } : [];
  });
  const clashing = new Set(clashes.map(({ file }) => file.key));
  const others = files.filter(
    ({ key }) => !clashing.has(key) && !foldersOf(key).some((folder) => clashing.has(folder)),
  );
  const isInTheWay = ({ key, local, remote }: SyncFile) =>
    !local && remote !== null && staying.local.has(key);
  return {
    clashes,
    others: [...others.filter(isInTheWay), ...others.filter((file) => !isInTheWay(file))],
  };
}

function addFolders(folders: Set<string>, key: string): void {
  for (const folder of foldersOf(key)) folders.add(folder);
}

export function foldersOf(key: string): string[] {
  const names = key.split("/");
  return names.slice(1).map((_name, index) => names.slice(0, index + 1).join("/"));
}

function relativePathOf(filename: string): string {
  try {
    return remoteFilenameToRelative(filename);
  } catch (error) {
    throw new Error(`${messageOf(error)} (${filename})`, { cause: error });
  }
}

function isReachable(projectPath: string, path: string): boolean {
  try {
    resolveSyncLocalPath(projectPath, path);
    return true;
  } catch {
    return false;
  }
}
