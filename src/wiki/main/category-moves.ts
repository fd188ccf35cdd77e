// Gives a category another place. Its notes name it in their front matter, the settings and the trash
// by its path. All of them follow, and what the end of the application interrupts is finished when
// the wiki opens again. Only one category moves at a time.
import { statSync } from "node:fs";
import { join } from "node:path";
import type { ProjectConfig } from "../common/records";
import { changeNotesBelow } from "./category-fields";
import { syncConfigOnPathMutation } from "./config-follow-up";
import { isRecord } from "./object-utils";
import { updateProjectConfig } from "./project";
import { renameOrMove } from "./relocate";
import { updateTrashPathsOnMove } from "./trash";
import { entryExists, resolveWikiEntrySafe } from "./wiki-paths";

/** Stands in the configuration while a category moves. */
const UNFINISHED = "unfinishedMove";

/** The settings have to follow next, then the notes by `settleCategory`. */
export function moveCategory(projectPath: string, from: string, to: string): void {
  noteMove(projectPath, { from, to });
  try {
    renameOrMove(join(projectPath, from), join(projectPath, to));
  } catch (error) {
    noteMove(projectPath, undefined);
    throw error;
  }
  updateTrashPathsOnMove(projectPath, from, to);
}

/**
 * Brings the notes of a category in step with its place. Answers the configuration as it stands then,
 * and nothing for a note.
 */
export async function settleCategory(
  projectPath: string,
  relPath: string,
): Promise<ProjectConfig | undefined> {
  if (!statSync(join(projectPath, relPath)).isDirectory()) return undefined;
  await changeNotesBelow(projectPath, relPath);
  return noteMove(projectPath, undefined);
}

/** For a wiki that is being opened. Never raises. */
export async function finishCategoryMove(
  projectPath: string,
  config: ProjectConfig,
): Promise<void> {
  const move = config[UNFINISHED];
  if (!isRecord(move)) return;
  const { from, to } = move;
  try {
    // The record can come from outside.
    const exists = (relPath: unknown) =>
      entryExists(resolveWikiEntrySafe(projectPath, String(relPath)));
    if (exists(to) && !exists(from)) {
      updateTrashPathsOnMove(projectPath, String(from), String(to));
      syncConfigOnPathMutation(projectPath, [{ oldRelPath: String(from), newRelPath: String(to) }]);
    }
    if (exists(to)) await settleCategory(projectPath, String(to));
    else noteMove(projectPath, undefined);
  } catch (error) {
    console.warn(
      "[Vrelka Wiki] Angefangene Umbenennung nicht beendet:",
      error instanceof Error ? error.message : error,
    );
  }
}

/** A configuration that can't be written must not keep a category in its place. */
function noteMove(
  projectPath: string,
  move: { from: string; to: string } | undefined,
): ProjectConfig | undefined {
  try {
    return updateProjectConfig(projectPath, (draft) => {
      if (move) draft[UNFINISHED] = move;
      else delete draft[UNFINISHED];
    });
  } catch {
    return undefined;
  }
}
