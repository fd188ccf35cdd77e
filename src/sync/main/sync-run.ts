// One sync of a wiki with a folder of a WebDAV server, in both directions.
import { readFileSync } from "node:fs";
import { isDeepStrictEqual } from "node:util";
import { takeTurns } from "../../basics/main/turns";
import { tMain } from "../../i18n/main/i18n-main";
import type { PathMove } from "../../wiki/main/config-follow-up";
import type { ProjectConfigListener } from "../../wiki/main/project";
import type { MissingDecision, SyncConflict, SyncProgress, SyncResult } from "../common/records";
import { describeDifferences } from "./conflict-difference";
import { findAmong, finishMoves, type Traffic } from "./finish-moves";
import { isMostlyGone, refuseMassDeletion } from "./mass-deletion";
import { findEarlyMoves, findMoves, findPatient } from "./moved-files";
import {
  isOversizedRemote,
  isSameState,
  readRemoteFile,
  recordedState,
  statusOf,
  WriteRefusal,
} from "./remote-files";
import { forgetSent, readSent, wasSent } from "./sent-texts";
import {
  carryOut,
  describeClash,
  describeConflict,
  describeRefusal,
  mayBeRemains,
  type Outcome,
  type SyncPlace,
} from "./sync-actions";
import { classifyFile, type Decision } from "./sync-classify";
import {
  loadManifestWithTarget,
  type ManifestEntry,
  recordProgress,
  type SyncManifest,
  saveManifest,
  syncTargetId,
} from "./sync-manifest";
import { resolveSyncLocalPath } from "./sync-paths";
import {
  addHiddenFiles,
  findClashes,
  type LocalState,
  listServer,
  matchSides,
  readLocalState,
  type SyncFile,
  scanWiki,
} from "./sync-sides";
import { createSecureWebDavClient } from "./webdav-client";
import { watchRefusals } from "./write-refusals";

/**
 * Actions that are missing here, such as "conflict", are counted nowhere, which is why the loop
 * asks whether the action is a key before it adds one.
 */
const COUNTERS = {
  upload: "uploaded",
  download: "downloaded",
  skip: "skipped",
  "delete-local": "deletedLocal",
  "delete-remote": "deletedRemote",
} as const;

const NOWHERE = { local: null, remote: null, entry: null };

export interface SyncConnection {
  projectPath: string;
  url: string;
  username: string;
  password: string;
  allowSelfSigned: boolean;
}

export interface SyncRunOptions {
  missingFiles?: MissingDecision;
  onProgress?: (progress: SyncProgress) => void;
  /** Hears of every file that comes into the wiki or leaves it. */
  onFileChanged?: () => void;
  onProjectConfigLoaded?: ProjectConfigListener | undefined;
  followMoves?: FollowMoves;
  followTexts?: FollowTexts | undefined;
}

/**
 * Hears what another device has moved since the last sync, and what another program has here, before the
 * first file is written: files, then whole folders. The old places may still be there until the sync ends.
 * An error stops the sync.
 */
export type FollowMoves = (projectPath: string, moves: readonly PathMove[]) => void;

/** For one operation. The answer hears each text that comes from the server before it is written. */
export type FollowTexts = (
  projectPath: string,
) => (relPath: string, content: Buffer) => Promise<void>;

/** Call it while holding the sync lock. What is finished when it breaks off stays finished. */
export async function performSyncAll(
  connection: SyncConnection,
  options: SyncRunOptions = {},
): Promise<SyncResult> {
  const { missingFiles, onProgress, onFileChanged, onProjectConfigLoaded } = options;
  const { followMoves, followTexts } = options;
  const { projectPath, url, username, password, allowSelfSigned } = connection;
  const client = createSecureWebDavClient(url, username, password, allowSelfSigned);
  const target = syncTargetId(url, username);
  // A record without a target keeps its entries, but it can't pass as up to date below, so it is
  // saved again with the target.
  const stored = loadManifestWithTarget(projectPath);
  // What another server held says nothing about this one.
  const known = stored.target && stored.target !== target ? new Map() : stored.entries;
  const server = await listServer(client, projectPath);
  const wiki = await scanWiki(projectPath);
  // Has to run before the sides are matched, because it completes the server's listing in place.
  await addHiddenFiles(server, client, projectPath, wiki.files, known);
  const nextTurn = takeTurns();
  const files = matchSides(wiki.files, server.files, known);
  await nextTurn();
  // "there" is what moved on the server's side, "here" what moved in the wiki. The two names keep
  // this meaning down to the end.
  const there = findMoves("remote", files, await findEarlyMoves(projectPath, files));
  const here = findMoves("local", files);
  // The moves have to be known first: a file that only went elsewhere is no loss. Nothing has been
  // written yet, so a refusal leaves both sides as they were.
  refuseMassDeletion(files, there.files, missingFiles);
  const moves = [...there.files, ...here.files, ...there.folders, ...here.folders];
  if (moves.length > 0) followMoves?.(projectPath, moves);

  const { clashes, others } = findClashes(files);
  const result: SyncResult = {
    success: true,
    uploaded: 0,
    downloaded: 0,
    skipped: 0,
    deletedLocal: 0,
    deletedRemote: 0,
    conflicts: [
      ...describeNames(wiki.misleading, server),
      ...clashes.map(({ file, folder }) => describeClash(file, folder)),
    ],
  };
  await nextTurn();
  // Starts from the entries that belong to a matched file. An entry without a file drops out here.
  const manifest = new Map(files.flatMap(({ key, entry }) => (entry ? [[key, entry]] : [])));
  const isSameSize = stored.entries.size === manifest.size;
  // Tells whether the stored record still holds without a save. With ten stored entries and eight
  // left it does not, even if no file gets carried over.
  let isRecorded = stored.target === target && isSameSize && !stored.isAhead;
  const record = recordProgress(projectPath, manifest, target);
  // The moves made here are handed in so that renamed files do not count as deleted.
  const keepsDeleted = isMostlyGone("local", files, here.files);
  const sent = readSent(projectPath);
  const moved = new Map(there.files.map((move) => [move.oldRelPath, move.newRelPath]));
  const place: SyncPlace = {
    client,
    projectPath,
    madeFolders: new Set(),
    keepsDeleted,
    sent,
    moved,
    movedHere: new Map(here.files.map((move) => [move.oldRelPath, move.newRelPath])),
    findArrived: findAmong(projectPath, there.arrived),
    findArrivedHere: findAmong(projectPath, here.arrived),
    onText: followTexts?.(projectPath),
  };
  // Collected while the files are carried over and used only after the loop, when it is known what
  // really left and arrived.
  const traffic: Traffic = { gone: new Map(), arrived: new Set(), moved: [] };
  const unfinished = new Set<string>();
  // The function is asked later and then sees the current counts. A login that has already changed
  // something on the server is not one that may only read.
  const refusals = watchRefusals(() => result.uploaded + result.deletedRemote > 0);
  const patient = findPatient(files);
  const queue = [
    ...others.filter((file) => !patient.has(file)),
    ...others.filter((file) => patient.has(file)),
  ];
  try {
    // The iterator also reaches files that are pushed during the loop, so the total can grow. With
    // ten files and one put off, that one comes back as done 10 of 11.
    for (const [done, file] of queue.entries()) {
      await nextTurn();
      onProgress?.({ done, total: queue.length });
      if (refusals.comesLater(file.path)) {
        queue.push(file);
        continue;
      }
      const { action, outcome, failure } = await settle(place, file, refusals.isReadOnly());
      if ("conflict" in outcome) {
        // Refused writes are gathered instead of listed at once, because many of them may turn out
        // to be a single message about the login.
        if (failure instanceof WriteRefusal) refusals.add(file.path, outcome.conflict);
        else result.conflicts.push(outcome.conflict);
        // The server may still hold an earlier text from here. The key is remembered so that the
        // next sync can recognise that text as its own.
        if (failure && sent.has(file.key)) unfinished.add(file.key);
        continue;
      }
      // Only a changed entry is recorded, so a file that was skipped with the same entry causes no
      // write.
      if (!isDeepStrictEqual(outcome.entry, file.entry)) {
        record(file.key, outcome.entry);
        isRecorded = false;
      }
      if (action === "delete-local" || action === "download") onFileChanged?.();
      if (action === "delete-local") traffic.gone.set(file.path, outcome.trashed);
      if (outcome.movedTo) {
        traffic.moved.push({ oldRelPath: file.path, newRelPath: outcome.movedTo });
      }
      // Carrying over one file can change another one here. That one is queued again as it is now,
      // and the current file goes behind it if the server still has it.
      const rewritten = files.find(({ path }) => path === outcome.rewritten);
      if (rewritten) {
        onFileChanged?.();
        queue.push(asItIsNow(projectPath, rewritten, manifest));
        // Its text has to reach the new place first.
        if (file.remote) queue.push(file);
      }
      if (action === "download") traffic.arrived.add(file.path);
      if (action in COUNTERS) result[COUNTERS[action as keyof typeof COUNTERS]] += 1;
    }
  } catch (error) {
    // The texts sent are not forgotten on this way out, so the next sync can still compare with
    // them.
    try {
      saveManifest(projectPath, manifest, target);
    } catch {
      // What stopped the sync matters more, and what it had finished is recorded.
    }
    throw error;
  }
  // Saved before the sent texts are forgotten. If saving fails, they are still there for the next
  // sync.
  if (!isRecorded) saveManifest(projectPath, manifest, target);
  forgetSent(projectPath, unfinished);
  const followed = await finishMoves(
    projectPath,
    wiki,
    traffic,
    there.folders,
    onProjectConfigLoaded,
  );
  // Left out when nothing was followed, so "moved" is never an empty list.
  if (followed.length > 0) result.moved = followed;
  // The refusals have to be in the list before the differences are described, since that step
  // works on the whole list.
  result.conflicts.push(...refusals.describe());
  await describeDifferences(client, projectPath, result.conflicts);
  return result;
}

/** For a file that has changed here since it was carried over. */
function asItIsNow(projectPath: string, file: SyncFile, manifest: SyncManifest): SyncFile {
  const local = readLocalState(resolveSyncLocalPath(projectPath, file.path));
  const entry = manifest.get(file.key) ?? null;
  // The listing dates from the start of the sync. If the file was uploaded since, the old remote
  // state would make it look changed on the server too, so the entry recorded in this run takes
  // its place.
  return { ...file, local, remote: entry ? recordedState(entry) : file.remote, entry };
}

/**
 * Turns a failure that concerns one file into a conflict, so that the queue goes on. A failure
 * that describeRefusal has no conflict for is thrown again and ends the sync.
 */
async function settle(
  place: SyncPlace,
  file: SyncFile,
  isReadOnly: boolean,
): Promise<{ action: Decision["action"]; outcome: Outcome; failure?: unknown }> {
  try {
    const decision = await decide(place, file);
    const isForServer = decision.action === "upload" || decision.action === "delete-remote";
    // Thrown without asking the server, but handled like a real refusal. Downloads and local
    // deletions still go on.
    if (isReadOnly && isForServer) throw new WriteRefusal();
    const outcome = await carryOut(place, file, decision);
    // What was carried out can differ from what was decided, and the counters have to follow what
    // was done.
    const action = "action" in outcome ? outcome.action : undefined;
    return { action: action ?? decision.action, outcome };
  } catch (failure) {
    const conflict = describeRefusal(place, file, failure);
    if (!conflict) throw failure;
    return { action: "conflict", outcome: { conflict }, failure };
  }
}

async function decide(place: SyncPlace, file: SyncFile): Promise<Decision> {
  const { local, remote, entry } = file;
  // A file that is empty on the server may only be remains. The cheap tests come first, because
  // the last one reads from the server. With a text here it is sent again; with none here the
  // remains are deleted.
  if (local?.size !== 0 && mayBeRemains(place, file) && (await isEmptyThere(place, file))) {
    return { action: local ? "upload" : "delete-remote" };
  }
  const localChanged = local !== null && entry !== null && isLocalChanged(local, entry);
  const remoteChanged = Boolean(remote && entry && !isSameState(remote, recordedState(entry)));
  // Content is read only if both sides exist and the record can't settle the matter: there is
  // none, or both sides differ from it. If only one side has changed, "different" stands in
  // unread.
  const needsComparison = local && remote && (!entry || (localChanged && remoteChanged));
  const comparison = needsComparison ? await compareContent(place, file) : "different";
  // The server has nothing that was written elsewhere, so the text from here can replace it
  // without a conflict.
  if (comparison === "sent") return { action: "upload" };
  return classifyFile({
    localExists: local !== null,
    remoteExists: remote !== null,
    hasManifestEntry: entry !== null,
    localChanged,
    remoteChanged,
    contentIdentical: comparison === "same",
  });
}

/** A server that tells no sizes lists every file as an empty one, others list what is only locked. */
async function isEmptyThere({ client }: SyncPlace, { remotePath }: SyncFile): Promise<boolean> {
  try {
    return (await readRemoteFile(client, remotePath)).length === 0;
  } catch (error) {
    if (statusOf(error) === 404) return true;
    throw error;
  }
}

/** Records of earlier days hold times that were cut off. */
function isLocalChanged(local: LocalState, entry: ManifestEntry): boolean {
  const difference = Math.abs(Date.parse(local.mtime) - Date.parse(entry.localMtime));
  // Written as a negation so that a time that can't be parsed counts as changed: NaN <= 1 is
  // false. A difference of one millisecond is still the same file, two are not.
  return local.size !== entry.localSize || !(difference <= 1);
}

/** "sent" means that the server still holds an earlier text from here. */
async function compareContent(
  place: SyncPlace,
  file: SyncFile,
): Promise<"same" | "sent" | "different"> {
  const { key, path, remotePath, local, remote } = file;
  // A remote size of 0 or none proves nothing, so such a file is read. With 12 bytes there and 15
  // here the answer is "different" without a download, unless a text was sent from here before.
  const isOtherSize = remote?.size && remote.size !== local?.size;
  if (isOversizedRemote(remote) || (isOtherSize && !place.sent.has(key))) return "different";
  try {
    const content = await readRemoteFile(place.client, remotePath);
    const here = readFileSync(resolveSyncLocalPath(place.projectPath, path));
    if (content.equals(here)) return "same";
    return wasSent(place.sent, key, content) ? "sent" : "different";
  } catch (error) {
    // Either copy can vanish between the listing and this moment. Then there is nothing to be the
    // same as; other errors go on to settle.
    const isGone = statusOf(error) === 404 || (error as NodeJS.ErrnoException).code === "ENOENT";
    if (isGone) return "different";
    throw error;
  }
}

/** Only another name, or the end of a link, lets such a file take part. */
function describeNames(
  inWiki: readonly string[],
  { misleading, blocked }: { misleading: readonly string[]; blocked: readonly string[] },
): SyncConflict[] {
  // These files take no part in the matching, so the two flags are derived from the lists: a path
  // the wiki does not have must come from the server, and a misleading name can be on both sides.
  const describe = (path: string, reason: string): SyncConflict => ({
    ...describeConflict({ key: path, path, remotePath: path, ...NOWHERE }, reason),
    localExists: inWiki.includes(path),
    remoteExists: !inWiki.includes(path) || misleading.includes(path),
    hasNoChoice: true,
  });
  // The set joins both lists, so a misleading name that exists on both sides is told once.
  return [
    ...[...new Set([...inWiki, ...misleading])].map((path) =>
      describe(path, tMain("err.syncReason.misleadingName")),
    ),
    ...blocked.map((path) => describe(path, tMain("err.syncReason.behindLink"))),
  ];
}
