import type { AutoStartSettings } from "./autostart";
import type {
  DiagnosticReport,
  DiagnosticReportMeta,
  DiagnosticSummary,
  RendererErrorPayload,
} from "./diagnostics";
import type { LiveReleaseNotes, UpdateSettings, UpdateStart, UpdateStatus } from "./update-status";

export interface SystemRequests {
  "app:getUpdateStatus": () => UpdateStatus;
  /** Null when there are none, or when the user allows no look for updates. */
  "app:getReleaseNotes": (version: string) => LiveReleaseNotes | null;
  /** Never fails: the status tells what came of it. */
  "app:checkForUpdate": () => UpdateStatus;
  "app:downloadUpdate": () => UpdateStart;
  "app:installUpdateAndRestart": () => UpdateStart;
  "app:getUpdateSettings": () => UpdateSettings;
  "app:setUpdateSetting": (key: string, value: boolean) => { saved: boolean };
  "app:getAutoStartSettings": () => AutoStartSettings;
  /** Answers what holds afterwards, read from the system. */
  "app:setAutoStartSettings": (settings: Partial<AutoStartSettings>) => AutoStartSettings;
  "diagnostics:getSummary": () => DiagnosticSummary;
  /** The newest first. */
  "diagnostics:listReports": () => DiagnosticReportMeta[];
  "diagnostics:getReport": (reportId: string) => { report: DiagnosticReport; text: string } | null;
  "diagnostics:markNotified": (reportId: string) => boolean;
  "diagnostics:createManual": () => DiagnosticReportMeta;
  /** Null when the report could not be saved. */
  "diagnostics:reportRendererError": (payload: RendererErrorPayload) => DiagnosticReportMeta | null;
}

/** Pages follow `update:statusChanged`, which tells all that the others tell. */
export interface SystemEvents {
  "update:available": { version: string | null };
  "update:download-progress": { percent: number };
  "update:downloaded": undefined;
  "update:error": { stage: "download" | "install"; message: string | null; details: string | null };
  "update:statusChanged": UpdateStatus;
}
