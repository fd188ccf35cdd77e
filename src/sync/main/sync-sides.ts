// What the wiki, the server and the record of the last sync hold, brought together file by file.
import { lstatSync, readdirSync } from "node:fs";
import type { WebDAVClient } from "webdav";
import { messageOf } from "../../shell/main/shell";
import { isRecord } from "../../wiki/main/object-utils";
import { TRASH_DIRNAME } from "../../wiki/main/project";
import { takeTurns } from "../../wiki/main/turns";
import { listRemoteFiles, type RemoteState } from "./remote-files";
import { isExcluded } from "./sync-classify";
import { MANIFEST_FILENAME, type ManifestEntry, type SyncManifest } from "./sync-manifest";
import {
  isImpossible,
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

interface WikiScan {
  files: LocalFiles;
  /** Each stands before the folders inside it. */
  folders: string[];
  /** Files and folders whose names would mean another path. */
  unsafe: string[];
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

/** One unsafe name stops the sync before anything has changed. */
export async function listServer(client: WebDAVClient, projectPath: string): Promise<RemoteFiles> {
  const files: RemoteFiles = new Map();
  const nextTurn = takeTurns();
  for (const { filename, ...state } of await listRemoteFiles(client)) {
    await nextTurn();
    const path = safePathOf(projectPath, filename);
    if (!isExcluded(path)) files.set(path, state);
  }
  return files;
}

/** Links are neither followed nor sent. */
export async function scanWiki(projectPath: string): Promise<WikiScan> {
  const files: LocalFiles = new Map();
  const folders: string[] = [];
  const unsafe: string[] = [];
  const nextTurn = takeTurns();
  const visit = async (folder: string) => {
    const folderPath = folder ? resolveSyncLocalPath(projectPath, folder) : projectPath;
    for (const entry of readdirSync(folderPath, { withFileTypes: true })) {
      await nextTurn();
      const { name } = entry;
      const path = folder ? `${folder}/${name}` : name;
      const isFolder = entry.isDirectory();
      if (name === TRASH_DIRNAME || name === MANIFEST_FILENAME) continue;
      if (isExcluded(isFolder ? `${path}/` : path)) continue;
      if (!isFolder && !entry.isFile()) continue;
      if (name.includes("\\") || /^[a-z]:/i.test(path)) {
        unsafe.push(path);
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
  return { files, folders, unsafe };
}

/** Null when nothing stands there. */
export function readLocalState(path: string): LocalState | null {
  try {
    // This date is rounded as by a program that copies the file; the plain number would be cut off.
    const { mtime, size } = lstatSync(path);
    return { mtime: mtime.toISOString(), size };
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT" || isImpossible(error)) return null;
    throw error;
  }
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

function safePathOf(projectPath: string, filename: string): string {
  try {
    const path = remoteFilenameToRelative(filename);
    resolveSyncLocalPath(projectPath, path);
    return path;
  } catch (error) {
    throw new Error(`${messageOf(error)} (${filename})`, { cause: error });
  }
}
