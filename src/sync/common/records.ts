// What the sync keeps in a wiki's configuration, and what it and the pages tell each other.
import type { ProjectConfig } from "../../wiki/common/records";

/** The record under the key "sync" of a wiki's configuration; a missing key means its default. */
export interface SyncSettings {
  /** Written when the wiki is made; the sync itself does not read it. */
  enabled?: boolean;
  /** Without an address there is no sync. */
  url?: string;
  username?: string;
  allowSelfSignedCertificate?: boolean;
  autoSync?: { enabled: boolean; intervalMinutes: number };
}

export interface SyncCredentials {
  url: string;
  username: string;
  /** Empty text asks for the stored password. */
  password: string;
  allowSelfSigned: boolean;
}

/** A file that a sync left alone on both sides, for the user to decide. */
export interface SyncConflict {
  relPath: string;
  /** In the language of the application. */
  reason: string;
  localExists: boolean;
  remoteExists: boolean;
  localMtime: string | null;
  localSize: number | null;
  remoteLastmod: string | null;
  remoteSize: number | null;
  /** The server's spelling of the path, where it is another one. */
  remoteRelPath?: string;
  /** The folder of the wiki that it belongs to. */
  projectPath?: string;
  /** The first line of each version that the other one lacks. */
  difference?: { local: string; remote: string };
  /** The side that has a folder of this name, where the other one has a file. */
  folder?: "local" | "remote";
  /** The file's name or the server's refusal has to change first. */
  hasNoChoice?: boolean;
}

/** So many of the `count` files that both sides had are missing on the server. */
export interface MissingFiles {
  missing: number;
  count: number;
}

/** What another device has moved or given a new name, and the sync has moved here. */
export interface MovedElsewhere {
  oldRelPath: string;
  relPath: string;
}

/** What becomes of them here: they go into the trash, or back to the server. */
export type MissingDecision = "trash" | "restore";

export interface SyncRequest extends SyncCredentials {
  missingFiles?: MissingDecision;
}

/** Numbers of files. */
export interface SyncProgress {
  done: number;
  total: number;
}

/** Numbers of files. */
export interface SyncResult {
  success: true;
  uploaded: number;
  downloaded: number;
  skipped: number;
  deletedLocal: number;
  deletedRemote: number;
  conflicts: SyncConflict[];
  moved?: MovedElsewhere[];
}

export interface SyncStatus {
  state: "idle" | "syncing" | "conflicts" | "error";
  /** When the last successful sync ended, since the application started or the wiki was opened. */
  lastSyncAt: string | null;
  lastError: string | null;
  conflictCount: number;
  conflicts: SyncConflict[];
  /** The last sync changed files of the wiki. */
  filesChanged?: boolean;
  /** By the last sync. */
  moved?: MovedElsewhere[] | undefined;
  /** Known once a sync takes a while. */
  progress?: SyncProgress | null;
  /** The last sync stopped, since the user has to decide what becomes of them. */
  missingFiles?: MissingFiles | null;
  /** The last sync failed for want of a password that the server takes. */
  needsPassword?: boolean;
}

export interface SyncHistoryEntry {
  timestamp: string;
  durationMs: number | null;
  filesCount: number;
  success: boolean;
  error: string | null;
  /** Number of conflicts. */
  warnings: number;
}

export type ConflictResolution = "keep-local" | "keep-remote" | "keep-both";

export interface SyncConflictRequest extends SyncCredentials {
  relPath: string;
  projectPath?: string;
  resolution: ConflictResolution;
}

/** An `error` tells that the server's state is not known, so that nothing was changed. */
export type ResolutionResult = { success: true } | { ok: false; error: string };

export interface SyncSettingsView {
  url: string;
  username: string;
  allowSelfSigned: boolean;
  hasSavedPassword: boolean;
  /** A new password can be stored. */
  encryptionAvailable: boolean;
  config: ProjectConfig;
}

export interface AutoSyncSettings {
  enabled: boolean;
  intervalMinutes: number;
}
