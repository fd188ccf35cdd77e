// Gives a category another place. Its notes name it in their front matter, the settings and the trash
// by its path. All of them follow, and what the end of the application interrupts is finished when
// the wiki opens again.
import { statSync } from "node:fs";
import { join } from "node:path";
import { isDiskFull, messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import type { ProjectConfig } from "../common/records";
import { changeNotesBelow } from "./category-fields";
import { syncConfigOnPathMutation } from "./config-follow-up";
import { migrateConfigPaths } from "./config-paths";
import { updateProjectConfig } from "./project";
import { renameOrMove } from "./relocate";
import { updateTrashPathsOnMove } from "./trash";
import { entryExists, resolveWikiEntrySafe } from "./wiki-paths";

/** Stands in the configuration until the notes name the new place: one move, or a list of them. */
const UNFINISHED = "unfinishedMove";

interface Move {
  from: string;
  to: string;
}

/**
 * The settings have to follow next, then the notes by `settleCategory`. A full disk refuses the move, since none
 * of them could.
 */
export function moveCategory(projectPath: string, from: string, to: string): void {
  changeUnfinished(projectPath, (moves) => [...moves, { from, to }]);
  try {
    renameOrMove(join(projectPath, from), join(projectPath, to));
  } catch (error) {
    forgetMove(projectPath, to);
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
  const isWhole = await changeNotesBelow(projectPath, relPath);
  return isWhole ? forgetMove(projectPath, relPath) : undefined;
}

/** For a wiki that is being opened. Never raises. */
export async function finishCategoryMove(
  projectPath: string,
  config: ProjectConfig,
): Promise<void> {
  for (const { from, to } of unfinishedIn(config)) {
    try {
      // The record can come from outside.
      const exists = (relPath: string) => entryExists(resolveWikiEntrySafe(projectPath, relPath));
      if (exists(to) && !exists(from)) {
        updateTrashPathsOnMove(projectPath, from, to);
        syncConfigOnPathMutation(projectPath, [{ oldRelPath: from, newRelPath: to }]);
      }
      if (exists(to)) await settleCategory(projectPath, to);
      else forgetMove(projectPath, to);
    } catch (error) {
      console.warn("[Vrelka Wiki] Angefangene Umbenennung nicht beendet:", messageOf(error));
    }
  }
}

function unfinishedIn(config: ProjectConfig): Move[] {
  const moves = [config[UNFINISHED]].flat().filter(isRecord);
  return moves.map(({ from, to }) => ({ from: String(from), to: String(to) }));
}

/** What had no space before takes its place now. */
function forgetMove(projectPath: string, place: string): ProjectConfig | undefined {
  try {
    return changeUnfinished(projectPath, (moves, draft) => {
      for (const { from, to } of moves) {
        const hasMoved = to === place && !entryExists(join(projectPath, from));
        if (hasMoved) migrateConfigPaths(draft, from, to);
      }
      return moves.filter(({ to }) => to !== place);
    });
  } catch {
    // The next opening of the wiki finishes it.
    return undefined;
  }
}

/** Settings that can't be written for another reason than space must not keep a category in its place. */
function changeUnfinished(
  projectPath: string,
  change: (moves: Move[], draft: ProjectConfig) => Move[],
): ProjectConfig | undefined {
  try {
    return updateProjectConfig(projectPath, (draft) => {
      const moves = change(unfinishedIn(draft), draft);
      if (moves.length > 0) draft[UNFINISHED] = moves;
      else delete draft[UNFINISHED];
    });
  } catch (error) {
    if (isDiskFull(error)) throw error;
    return undefined;
  }
}
