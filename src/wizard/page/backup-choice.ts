// Step 2: the folder for the new wiki's backups.
import { byId, onClick, state, wizardApi } from "./page-state";
import { renderPath } from "./path-line";

export function wireBackupChoice(): void {
  onClick("btnChangeBackup", async () => {
    const path = await wizardApi.selectBackupFolder();
    if (path) showBackupFolder(path);
  });
}

/** The user may have chosen another folder before the answer comes. */
export async function loadDefaultBackupPath(): Promise<void> {
  const path = await wizardApi.getDefaultBackupPath().catch(() => null);
  if (path && state.backupPath === null) showBackupFolder(path);
}

function showBackupFolder(path: string): void {
  state.backupPath = path;
  delete byId("backupPathLabel").dataset.dflt;
  renderPath(byId("backupPathLabel"), path);
}
