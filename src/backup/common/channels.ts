export interface BackupRequests {
  "app:getBackupStatus": () => unknown;
  "app:runBackupNow": () => unknown;
  "app:openBackupFolder": () => unknown;
  "export:saveHtml": (html: string, suggestedName: string) => unknown;
  "export:saveMarkdown": (markdown: string, suggestedName: string) => unknown;
  "export:notePdf": (suggestedName: string) => unknown;
  "export:projectZip": () => unknown;
}

export interface BackupEvents {
  "backup:statusUpdated": unknown;
}
