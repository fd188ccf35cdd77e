// One sync of a wiki with a folder of a WebDAV server, in both directions.
import { readFileSync } from "node:fs";
import { tMain } from "../../i18n/main/i18n-main";
import { takeTurns } from "../../wiki/main/turns";
import type { SyncResult } from "../common/records";
import { isMostlyGone, refuseMassDeletion } from "./mass-deletion";
import {
  isOversizedRemote,
  isSameState,
  readRemoteFile,
  recordedState,
  statusOf,
} from "./remote-files";
import { carryOut, describeConflict, type SyncPlace } from "./sync-actions";
import { classifyFile, type Decision } from "./sync-classify";
import {
  loadManifestWithTarget,
  type ManifestEntry,
  saveManifest,
  syncTargetId,
} from "./sync-manifest";
import { resolveSyncLocalPath } from "./sync-paths";
import { type LocalState, listServer, matchSides, type SyncFile, scanWiki } from "./sync-sides";
import { createSecureWebDavClient } from "./webdav-client";

/** A sync that breaks off without any warning has to compare again what this time brought. */
const MANIFEST_INTERVAL = 1000;

const COUNTERS = {
  upload: "uploaded",
  download: "downloaded",
  skip: "skipped",
  "delete-local": "deletedLocal",
  "delete-remote": "deletedRemote",
} as const;

export interface SyncConnection {
  projectPath: string;
  url: string;
  username: string;
  password: string;
  allowSelfSigned: boolean;
}

/** Call it while holding the sync lock. What is finished when it breaks off stays finished. */
export async function performSyncAll(connection: SyncConnection): Promise<SyncResult> {
  const { projectPath, url, username, password, allowSelfSigned } = connection;
  const client = createSecureWebDavClient(url, username, password, allowSelfSigned);
  const target = syncTargetId(url, username);
  const stored = loadManifestWithTarget(projectPath);
  // What another server held says nothing about this one.
  const known = stored.target && stored.target !== target ? new Map() : stored.entries;
  const remote = await listServer(client, projectPath);
  const { files: local, unsafe } = await scanWiki(projectPath);
  const files = matchSides(local, remote, known);
  refuseMassDeletion(files);

  const result: SyncResult = {
    success: true,
    uploaded: 0,
    downloaded: 0,
    skipped: 0,
    deletedLocal: 0,
    deletedRemote: 0,
    conflicts: unsafe.map(describeUnsafe),
  };
  const manifest = new Map(files.flatMap(({ key, entry }) => (entry ? [[key, entry]] : [])));
  const keepsDeleted = isMostlyGone("local", files);
  const place: SyncPlace = { client, projectPath, madeFolders: new Set(), keepsDeleted };
  const nextTurn = takeTurns();
  let lastSave = Date.now();
  try {
    for (const file of files) {
      await nextTurn();
      const decision = await decide(place, file);
      const outcome = await carryOut(place, file, decision);
      if ("conflict" in outcome) {
        result.conflicts.push(outcome.conflict);
        continue;
      }
      if (outcome.entry) manifest.set(file.key, outcome.entry);
      else manifest.delete(file.key);
      if (decision.action in COUNTERS)
        result[COUNTERS[decision.action as keyof typeof COUNTERS]] += 1;
      if (Date.now() - lastSave < MANIFEST_INTERVAL) continue;
      saveManifest(projectPath, manifest, target);
      lastSave = Date.now();
    }
  } catch (error) {
    try {
      saveManifest(projectPath, manifest, target);
    } catch {
      // The next sync compares again; what stopped this one matters more.
    }
    throw error;
  }
  saveManifest(projectPath, manifest, target);
  return result;
}

async function decide(place: SyncPlace, file: SyncFile): Promise<Decision> {
  const { local, remote, entry } = file;
  const localChanged = local !== null && entry !== null && isLocalChanged(local, entry);
  const remoteChanged = Boolean(remote && entry && !isSameState(remote, recordedState(entry)));
  const needsComparison = local && remote && (!entry || (localChanged && remoteChanged));
  return classifyFile({
    localExists: local !== null,
    remoteExists: remote !== null,
    hasManifestEntry: entry !== null,
    localChanged,
    remoteChanged,
    contentIdentical: needsComparison ? await hasSameContent(place, file) : false,
  });
}

/** Records of earlier days hold times that were cut off. */
function isLocalChanged(local: LocalState, entry: ManifestEntry): boolean {
  const difference = Math.abs(Date.parse(local.mtime) - Date.parse(entry.localMtime));
  return local.size !== entry.localSize || !(difference <= 1);
}

async function hasSameContent(place: SyncPlace, file: SyncFile): Promise<boolean> {
  const { path, remotePath, local, remote } = file;
  if (isOversizedRemote(remote) || (remote?.size && remote.size !== local?.size)) return false;
  try {
    const content = await readRemoteFile(place.client, remotePath);
    return content.equals(readFileSync(resolveSyncLocalPath(place.projectPath, path)));
  } catch (error) {
    const isGone = statusOf(error) === 404 || (error as NodeJS.ErrnoException).code === "ENOENT";
    if (isGone) return false;
    throw error;
  }
}

function describeUnsafe(path: string): SyncResult["conflicts"][number] {
  const sides = { key: path, path, remotePath: path, local: null, remote: null, entry: null };
  return { ...describeConflict(sides, tMain("err.sync.invalidPath")), localExists: true };
}
