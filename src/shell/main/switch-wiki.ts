// Opens a wiki, at start or in place of the one that is open.
import { resolve } from "node:path";
import { leavePage } from "../../bridge/main/window-bridge";
import { tMain } from "../../i18n/main/i18n-main";
import type { ProjectConfig } from "../../wiki/common/records";
import { writeAppState } from "../../wiki/main/app-state";
import { cloneProjectConfig } from "../../wiki/main/project";
import { saveUnsavedText } from "../../wiki/main/unsaved-text";
import { syncLockStateFromProjectConfig } from "./app-lock";
import { createMainWindow } from "./main-window";
import { rememberOpenedProject } from "./open-project";
import { liveWindow, type Shell } from "./shell";
import { applySpellCheck } from "./spell-check";

/** Callers have written `lastProjectPath` before; unsaved text of the old wiki is secured by its page. */
export function handleProjectReady(shell: Shell, projectPath: string, config: ProjectConfig): void {
  if (shell.isMovingWiki) {
    writeAppState({ lastProjectPath: shell.currentProject.path });
    throw new Error(tMain("err.move.running"));
  }
  console.log(`[Vrelka Wiki] Projekt bereit: ${projectPath}`);
  const previous = shell.currentProject.path;
  const window = liveWindow(shell.mainWindow);
  if (previous && resolve(previous) !== resolve(projectPath)) {
    leaveOldWiki(shell);
    if (window) leavePage(window);
  }

  shell.currentProject = { path: projectPath, config: cloneProjectConfig(config) };
  rememberOpenedProject(projectPath, config);
  syncLockStateFromProjectConfig(shell);

  if (window) {
    // Forced: otherwise the old wiki's page would stay and write into the new one.
    window.reload({ force: true });
    window.focus();
    applySpellCheck(shell);
  } else {
    createMainWindow(shell);
  }
  // Only now, since closing the wizard without a main window ends the application.
  liveWindow(shell.wizardWindow)?.destroy();
}

function leaveOldWiki(shell: Shell): void {
  for (const leave of [
    // Its page has saved before, but somebody may have typed on since then.
    saveUnsavedText,
    shell.services.cancelPendingPluginWork,
    shell.services.resetSyncRuntimeStatus,
  ]) {
    try {
      leave();
    } catch {
      // The switch goes on: nothing of the old wiki may hold up the new one.
    }
  }
}
