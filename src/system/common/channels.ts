export interface SystemRequests {
  "app:getUpdateStatus": () => unknown;
  "app:getReleaseNotes": (version: string) => unknown;
  "app:checkForUpdate": () => unknown;
  "app:downloadUpdate": () => unknown;
  "app:installUpdateAndRestart": () => unknown;
  "app:getUpdateSettings": () => unknown;
  "app:setUpdateSetting": (key: string, value: boolean) => unknown;
  "app:getAutoStartSettings": () => unknown;
  "app:setAutoStartSettings": (settings: unknown) => unknown;
  "diagnostics:getSummary": () => unknown;
  "diagnostics:listReports": () => unknown;
  "diagnostics:getReport": (reportId: string) => unknown;
  "diagnostics:markNotified": (reportId: string) => unknown;
  "diagnostics:createManual": () => unknown;
  "diagnostics:reportRendererError": (payload: unknown) => unknown;
}

export interface SystemEvents {
  "update:available": unknown;
  "update:download-progress": unknown;
  "update:downloaded": undefined;
  "update:error": unknown;
  "update:statusChanged": unknown;
}
