// What the sync is doing, as the main window shows it, and the history of its runs.
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import { explainError } from "../../i18n/main/system-errors";
import type { OpenProject } from "../../wiki/common/records";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import type { ProjectConfigListener } from "../../wiki/main/project";
import type {
  MissingDecision,
  SyncConflict,
  SyncHistoryEntry,
  SyncProgress,
  SyncResult,
  SyncStatus,
} from "../common/records";
import { MissingFilesError } from "./mass-deletion";
import { saveOpenNote } from "./open-note";
import { statusOf } from "./remote-files";
import { logAnswer } from "./server-failures";
import { isSyncInProgress } from "./sync-lock";
import {
  type FollowMoves,
  type FollowTexts,
  performSyncAll,
  type SyncConnection,
} from "./sync-run";
import { redactUrlCredentials } from "./webdav-client";

const MAX_SYNC_HISTORY = 20;
const PROGRESS_INTERVAL = 500;
const IDLE: SyncStatus = {
  state: "idle",
  lastSyncAt: null,
  lastError: null,
  conflictCount: 0,
  conflicts: [],
};

export interface SyncSurroundings {
  getCurrentProject: () => OpenProject;
  getMainWindow: () => DesktopWindow | undefined;
  onProjectConfigLoaded?: ProjectConfigListener;
  followMoves: FollowMoves;
  followTexts: FollowTexts;
}

const runtime = {
  status: IDLE,
  /** Rises with every change of the wiki, so that a sync of the old one can't speak for the new. */
  generation: 0,
  /** When the last automatic sync began; 0 makes the next one due at once. */
  lastAutoSyncAt: 0,
};

export function currentSyncStatus(): SyncStatus {
  return runtime.status;
}

export function updateSyncStatus(
  changes: Partial<SyncStatus>,
  getMainWindow: SyncSurroundings["getMainWindow"],
): void {
  // The page follows a move once.
  runtime.status = { ...runtime.status, moved: undefined, ...changes };
  broadcastStatus(getMainWindow);
}

/** Another wiki is being opened. */
export function resetSyncRuntimeStatus(getMainWindow: SyncSurroundings["getMainWindow"]): void {
  runtime.generation += 1;
  runtime.lastAutoSyncAt = 0;
  runtime.status = IDLE;
  broadcastStatus(getMainWindow);
}

/** The open wiki has got another folder: its conflicts can still be decided there. */
export function moveConflicts(
  oldPath: string,
  newPath: string,
  getMainWindow: SyncSurroundings["getMainWindow"],
): void {
  const conflicts = runtime.status.conflicts.map((conflict) =>
    conflict.projectPath === oldPath ? { ...conflict, projectPath: newPath } : conflict,
  );
  updateSyncStatus({ conflicts, filesChanged: false }, getMainWindow);
}

export function lastAutoSyncStart(): number {
  return runtime.lastAutoSyncAt;
}

export function setLastAutoSyncStart(time: number): void {
  runtime.lastAutoSyncAt = time;
}

/** For diagnostics: nothing in it tells what the wiki holds. */
export function getSyncStatusSnapshot(): Pick<
  SyncStatus,
  "state" | "lastSyncAt" | "lastError" | "conflictCount"
> & { inProgress: boolean } {
  const { state, lastSyncAt, lastError, conflictCount } = runtime.status;
  return { state, lastSyncAt, lastError, conflictCount, inProgress: isSyncInProgress() };
}

/** The answered test tells whether the wiki has been left since. */
export function trackSyncProject(
  getCurrentProject: SyncSurroundings["getCurrentProject"],
  projectPath: string,
): () => boolean {
  const { generation } = runtime;
  return () => runtime.generation !== generation || getCurrentProject().path !== projectPath;
}

/** One sync, with its status and its line in the history. Call it while holding the sync lock. */
export async function runSyncWithStatus(
  connection: SyncConnection,
  surroundings: SyncSurroundings,
  missingFiles?: MissingDecision,
): Promise<SyncResult> {
  const { projectPath } = connection;
  const { getCurrentProject, getMainWindow, onProjectConfigLoaded } = surroundings;
  const { followMoves, followTexts } = surroundings;
  const isStale = trackSyncProject(getCurrentProject, projectPath);
  const update = (changes: Partial<SyncStatus>) => {
    if (!isStale()) updateSyncStatus(changes, getMainWindow);
  };
  // The window has drawn anew for the last one already.
  update({ state: "syncing", filesChanged: false, missingFiles: null, needsPassword: false });
  const start = Date.now();
  const onProgress = nowAndThen((progress) => update({ progress }));
  let filesChanged = false;
  const onFileChanged = () => {
    filesChanged = true;
  };
  try {
    await saveOpenNote(getMainWindow());
    const result = await performSyncAll(connection, {
      missingFiles,
      onProgress,
      onFileChanged,
      onProjectConfigLoaded,
      followMoves,
      followTexts,
    });
    const conflicts = tagConflicts(result.conflicts, projectPath);
    const { uploaded, downloaded, deletedLocal, deletedRemote } = result;
    const lastSyncAt = new Date().toISOString();
    recordSyncHistory({
      timestamp: lastSyncAt,
      durationMs: Date.now() - start,
      filesCount: uploaded + downloaded + deletedLocal + deletedRemote,
      success: true,
      error: null,
      warnings: conflicts.length,
    });
    update({
      state: conflicts.length > 0 ? "conflicts" : "idle",
      lastSyncAt,
      lastError: null,
      conflictCount: conflicts.length,
      conflicts,
      filesChanged,
      moved: result.moved,
      progress: null,
    });
    return { ...result, conflicts };
  } catch (error) {
    logAnswer(error);
    const lastError = redactUrlCredentials(explainError(error));
    const missing = error instanceof MissingFilesError ? error.missingFiles : null;
    // What came before it broke off is in the wiki all the same.
    update({
      state: "error",
      lastError,
      filesChanged,
      progress: null,
      missingFiles: missing,
      needsPassword: [401, 403].includes(statusOf(error) ?? 0),
    });
    recordSyncHistory({
      timestamp: new Date().toISOString(),
      durationMs: null,
      filesCount: 0,
      success: false,
      error: lastError,
      warnings: 0,
    });
    throw error;
  }
}

/** For other work on many files: while it runs, the page can show how far it is. */
export async function withProgress<Result>(
  projectPath: string,
  { getCurrentProject, getMainWindow }: SyncSurroundings,
  work: (onProgress: (progress: SyncProgress) => void) => Promise<Result>,
): Promise<Result> {
  const isStale = trackSyncProject(getCurrentProject, projectPath);
  const show = (progress: SyncProgress | null) => {
    if (!isStale()) updateSyncStatus({ progress, filesChanged: false }, getMainWindow);
  };
  try {
    return await work(nowAndThen(show));
  } finally {
    show(null);
  }
}

function nowAndThen(show: (progress: SyncProgress) => void): (progress: SyncProgress) => void {
  let last = Date.now();
  return (progress) => {
    if (Date.now() - last < PROGRESS_INTERVAL) return;
    last = Date.now();
    show(progress);
  };
}

export function readSyncHistory(): SyncHistoryEntry[] {
  const { syncHistory } = readAppState();
  return Array.isArray(syncHistory) ? syncHistory : [];
}

function tagConflicts(conflicts: readonly SyncConflict[], projectPath: string): SyncConflict[] {
  return conflicts.map((conflict) => ({ ...conflict, projectPath }));
}

function recordSyncHistory(entry: SyncHistoryEntry): void {
  writeAppState({ syncHistory: [entry, ...readSyncHistory()].slice(0, MAX_SYNC_HISTORY) });
}

function broadcastStatus(getMainWindow: SyncSurroundings["getMainWindow"]): void {
  sendEvent(getMainWindow(), "sync:statusUpdate", runtime.status);
}
