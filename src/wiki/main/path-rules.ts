// What the user has laid down for an entry outside the wiki's folder, by the entry's path, holds for
// every new path as well. It does so before the entry gets there, so that nobody finds it without.
import { messageOf } from "../../basics/common/errors";
import { readTrashIndex, trashDirOf } from "./trash-index";
import { entryExists, resolveSafe } from "./wiki-paths";

/**
 * Lays down for `to` what holds for `from`. Answers what ends it for `from`, and nothing when the entry has
 * no rules.
 */
export type FollowRules = (
  projectPath: string,
  from: string,
  to: string,
) => (() => void) | undefined;

let follow: FollowRules = () => undefined;

export function setPathRules(followRules: FollowRules): void {
  follow = followRules;
}

/** For everything that gives an entry, or a copy of it, another path. */
export function withItsRules(
  projectPath: string,
  from: string,
  to: string,
  move: () => void,
): void {
  const endForFormer = from === to ? undefined : follow(projectPath, from, to);
  move();
  if (!endForFormer || isTaken(projectPath, from)) return;
  try {
    endForFormer();
  } catch (error) {
    console.warn("[Vrelka Wiki] Regeln gelten weiter für den alten Ort:", messageOf(error));
  }
}

/** For a copy that gets its path before it is written. */
export function copyRules(projectPath: string, from: string, to: string): void {
  follow(projectPath, from, to);
}

/** Also by what would come back there from the trash. */
function isTaken(projectPath: string, relPath: string): boolean {
  try {
    if (entryExists(resolveSafe(projectPath, relPath))) return true;
    const trashed = readTrashIndex(trashDirOf(projectPath)).values();
    return [...trashed].some(({ originalRelPath }) => originalRelPath === relPath);
  } catch {
    return true;
  }
}
