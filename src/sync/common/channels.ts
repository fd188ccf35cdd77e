import type { SyncCredentials } from "./records";

export interface SyncRequests {
  "sync:getSettings": () => unknown;
  "sync:saveSettings": (settings: unknown) => unknown;
  "sync:savePassword": (password: string) => unknown;
  "sync:clearPassword": () => unknown;
  "sync:testConnection": (credentials: SyncCredentials) => { success: true };
  "sync:uploadAll": (settings: unknown) => unknown;
  "sync:syncAll": (settings: unknown) => unknown;
  "sync:resolveConflict": (payload: unknown) => unknown;
  "sync:getAutoSyncSettings": () => unknown;
  "sync:saveAutoSyncSettings": (settings: unknown) => unknown;
  "sync:getStatus": () => unknown;
  "sync:getHistory": () => unknown;
}

export interface SyncEvents {
  "sync:statusUpdate": unknown;
}
