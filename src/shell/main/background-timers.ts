// What the application does by itself while it runs: backups when they are due, and one look for an
// update after the start.

import { messageOf } from "../../basics/common/errors";
import { readAppState } from "../../wiki/main/app-state";
import type { Shell } from "./shell";

const FIRST_BACKUP = 5000;
const BACKUP_INTERVAL = 600_000;
const UPDATE_CHECK = 8000;

export function startBackgroundTimers(shell: Shell): void {
  const { services } = shell;
  const backUp = () => {
    // The next turn backs up the new folder.
    if (shell.isMovingWiki) return;
    services.runBackup({ force: false }).catch((error) => {
      console.warn("[Vrelka Wiki] Automatisches Backup fehlgeschlagen:", messageOf(error));
    });
  };
  setTimeout(backUp, FIRST_BACKUP);
  setInterval(backUp, BACKUP_INTERVAL);
  setTimeout(() => {
    if (readAppState().updateCheckOnStart === false) return;
    services.checkForUpdateSilently().catch((error) => {
      console.error(
        "[Vrelka Wiki] Automatischer Update-Check beim Start fehlgeschlagen:",
        messageOf(error),
      );
    });
  }, UPDATE_CHECK);
}
