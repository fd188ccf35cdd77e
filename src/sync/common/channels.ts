/*
 * Types the messages between the pages and the sync: requests that get an answer, and events that
 * expect none by themselves, with the records they carry.
 */
import type { ProjectConfig, SavedConfig } from "../../wiki/common/records";
import type {
  AutoSyncSettings,
  ResolutionResult,
  SyncConflictRequest,
  SyncCredentials,
  SyncHistoryEntry,
  SyncRequest,
  SyncResult,
  SyncSettingsView,
  SyncStatus,
} from "./records";

/**
 * The parameters are what a caller sends, the return type what it gets back. Saving the settings
 * takes no password; that has channels of its own.
 */
export interface SyncRequests {
  "sync:getSettings": () => SyncSettingsView;
  "sync:saveSettings": (
    settings: Pick<SyncCredentials, "url" | "username" | "allowSelfSigned">,
  ) => SavedConfig;
  "sync:savePassword": (password: string) => { saved: true };
  "sync:clearPassword": () => { cleared: true };
  "sync:testConnection": (credentials: SyncCredentials) => { success: true };
  "sync:uploadAll": (credentials: SyncCredentials) => { success: true; uploaded: number };
  "sync:syncAll": (request: SyncRequest) => SyncResult;
  "sync:resolveConflict": (request: SyncConflictRequest) => ResolutionResult;
  "sync:getAutoSyncSettings": () => AutoSyncSettings & { config: ProjectConfig };
  "sync:saveAutoSyncSettings": (settings: AutoSyncSettings) => SavedConfig;
  /** The answer to `sync:saveOpenNote`. */
  "sync:openNoteSaved": () => undefined;
  "sync:getStatus": () => SyncStatus;
  "sync:getHistory": () => SyncHistoryEntry[];
}

/**
 * Each value is the event's payload. A status update has the type that sync:getStatus answers
 * with, so one handler can take both.
 */
export interface SyncEvents {
  "sync:statusUpdate": SyncStatus;
  "sync:saveOpenNote": undefined;
}
