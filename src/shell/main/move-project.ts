// Moves the open wiki to another folder. The old folder stays as a complete copy.
import { readdirSync, realpathSync } from "node:fs";
import { resolve } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { isRecord, withRenamedKey } from "../../basics/common/objects";
import type { DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import { type AppState, readAppState, writeAppState } from "../../wiki/main/app-state";
import { forgetKnownProject } from "../../wiki/main/known-projects";
import { NOTES_BESIDE } from "../../wiki/main/notes-beside";
import { requireOpenPath } from "../../wiki/main/project";
import { moveUnsavedWiki } from "../../wiki/main/unsaved-text";
import { WAITING_TEXTS } from "../../wiki/main/waiting-texts";
import type { ProjectMoveResult } from "../common/channels";
import { isWithinFolder } from "./authorized-folders";
import { copyFolder } from "./copy-folder";
import { rememberOpenedProject } from "./open-project";
import type { Shell } from "./shell";

/** Without `error` the user has cancelled. */
export async function moveProjectFolder(
  shell: Shell,
  window: DesktopWindow,
): Promise<ProjectMoveResult> {
  const oldPath = requireOpenPath(shell.currentProject);
  if (shell.isMovingWiki) return refuse(tMain("err.move.running"));
  shell.isMovingWiki = true;
  try {
    const newPath = await shell.desktop.chooseFolder({
      parent: window,
      title: tMain("dialog.moveProjectTitle"),
    });
    if (!newPath) return { moved: false };
    const refusal = findRefusal(shell, oldPath, newPath);
    if (refusal) return refuse(refusal);
    return await moveTo(shell, oldPath, newPath);
  } finally {
    shell.isMovingWiki = false;
  }
}

function findRefusal({ services }: Shell, oldPath: string, newPath: string): string | undefined {
  if (services.isSyncInProgress()) return tMain("err.sync.busy");
  if (services.isBackupInProgress()) return tMain("tray.backupRunning");
  if (isWithinFolder(resolve(newPath), resolve(oldPath))) return tMain("err.move.sameLocation");
  try {
    // A link can lead back into the wiki, which would then be copied into itself.
    if (isWithinFolder(realpathSync(newPath), realpathSync(oldPath))) {
      return tMain("err.move.sameLocation");
    }
    return readdirSync(newPath).length > 0 ? tMain("err.move.notEmpty") : undefined;
  } catch (error) {
    return tMain("err.move.readFailed", { error: explainError(error) });
  }
}

async function moveTo(shell: Shell, oldPath: string, newPath: string): Promise<ProjectMoveResult> {
  try {
    await shell.services.runExclusiveSyncMutation(async () => {
      const copy = await copyFolder(oldPath, newPath);
      try {
        // Nothing else runs from here to the switch, so no change can get lost between them.
        copy.catchUp();
        writeAppState(stateAfterMove(readAppState(), oldPath, newPath));
        shell.currentProject = { ...shell.currentProject, path: newPath };
        tellFollowers(shell, oldPath, newPath);
        moveUnsavedWiki(newPath);
      } catch (error) {
        await copy.remove();
        throw error;
      }
    });
  } catch (error) {
    return refuse(tMain("err.fs.copyFailed", { message: explainError(error) }));
  }
  forgetOldLocation(oldPath);
  rememberOpenedProject(newPath, shell.currentProject.config ?? {});
  console.log(`[Vrelka Wiki] Speicherort verschoben: ${oldPath} → ${newPath}`);
  return { moved: true, newPath, oldPath };
}

/**
 * What the state keeps for each wiki follows it; each record has its own form of the path as key. What
 * features keep elsewhere, or also in memory, is left to the `wikiFollowers`.
 */
export function stateAfterMove(state: AppState, oldPath: string, newPath: string): AppState {
  return {
    lastProjectPath: newPath,
    ...rekeyed(state, "pluginAccess", oldPath, newPath),
    ...rekeyed(state, NOTES_BESIDE, oldPath, newPath),
    ...rekeyed(state, WAITING_TEXTS, oldPath, newPath),
    ...rekeyed(state, "backupStatusByProject", resolve(oldPath), resolve(newPath)),
  };
}

function rekeyed(state: AppState, name: string, oldKey: string, newKey: string): AppState {
  const record = state[name];
  return isRecord(record) ? { [name]: withRenamedKey(record, oldKey, newKey) } : {};
}

/** The wiki is at its new place by now, whatever becomes of the rest. */
function tellFollowers({ services }: Shell, oldPath: string, newPath: string): void {
  for (const follow of services.wikiFollowers) {
    try {
      follow(oldPath, newPath);
    } catch (error) {
      console.error(
        "[Vrelka Wiki] Nicht alles ist dem Wiki an den neuen Speicherort gefolgt:",
        messageOf(error),
      );
    }
  }
}

function forgetOldLocation(oldPath: string): void {
  try {
    writeAppState({ knownProjects: forgetKnownProject(readAppState().knownProjects, oldPath) });
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Alter Speicherort konnte nicht aus der Wiki-Liste entfernt werden:",
      messageOf(error),
    );
  }
}

function refuse(error: string): ProjectMoveResult {
  return { moved: false, error };
}
