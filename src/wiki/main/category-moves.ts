// Gives a category another place. Its notes name it in their front matter, the settings and the trash
// by its path. All of them follow, and what the end of the application interrupts is finished when
// the wiki opens again.
import { statSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import type { ProjectConfig } from "../common/records";
import { changeNotesBelow } from "./category-fields";
import { syncConfigOnPathMutation } from "./config-follow-up";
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

/** The settings have to follow next, then the notes by `settleCategory`. */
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
  await changeNotesBelow(projectPath, relPath);
  return forgetMove(projectPath, relPath);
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

const forgetMove = (projectPath: string, to: string) =>
  changeUnfinished(projectPath, (moves) => moves.filter((move) => move.to !== to));

/** A configuration that can't be written must not keep a category in its place. */
function changeUnfinished(
  projectPath: string,
  change: (moves: Move[]) => Move[],
): ProjectConfig | undefined {
  try {
    return updateProjectConfig(projectPath, (draft) => {
      const moves = change(unfinishedIn(draft));
      if (moves.length > 0) draft[UNFINISHED] = moves;
      else delete draft[UNFINISHED];
    });
  } catch {
    return undefined;
  }
}
