export interface WizardRequests {
  "wizard:selectProjectFolder": () => unknown;
  "wizard:getInitialFolder": () => unknown;
  "wizard:selectBackupFolder": () => unknown;
  "wizard:getDefaultBackupPath": () => unknown;
  "wizard:isEncryptionAvailable": () => unknown;
  "wizard:openExisting": (projectPath: string) => unknown;
  "wizard:finish": (payload: unknown) => unknown;
  "wizard:minimize": () => unknown;
  "wizard:close": () => unknown;
  "wizard:resizeToContent": (height: number) => unknown;
}
