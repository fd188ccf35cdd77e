// Another device has given a category a new name: its notes arrive in a new folder, and leave the former
// one empty. That one goes, and its icon and its place in the order follow the notes.
import { readdirSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { takeTurns } from "../../basics/main/turns";
import { type PathMove, syncConfigOnPathMutation } from "../../wiki/main/config-follow-up";
import type { ProjectConfigListener } from "../../wiki/main/project";
import { resolveSyncLocalPath } from "./sync-paths";
import type { WikiScan } from "./sync-sides";

/** Paths of the files that a sync has taken out of the wiki, and of those that it has brought. */
export interface Traffic {
  gone: Set<string>;
  arrived: Set<string>;
}

/** `before` is what the wiki held when the sync began. */
export async function clearRenamedFolders(
  projectPath: string,
  before: WikiScan,
  traffic: Traffic,
  onProjectConfigLoaded?: ProjectConfigListener,
): Promise<void> {
  const renamed = await findRenamedFolders(before, traffic);
  const moves = renamed.filter(({ oldRelPath }) =>
    removeEmptyFolder(resolveSyncLocalPath(projectPath, oldRelPath)),
  );
  syncConfigOnPathMutation(projectPath, moves, onProjectConfigLoaded);
}

/** With the empty folders in it. Answers false when it holds anything else, and then removes nothing. */
export function removeEmptyFolder(path: string): boolean {
  try {
    const entries = readdirSync(path, { recursive: true, withFileTypes: true });
    if (!entries.every((entry) => entry.isDirectory())) return false;
    // Each stands before the folders inside it.
    for (const { parentPath, name } of entries.reverse()) rmdirSync(join(parentPath, name));
    rmdirSync(path);
    return true;
  } catch {
    return false;
  }
}

async function findRenamedFolders(
  { files, folders }: WikiScan,
  { gone, arrived }: Traffic,
): Promise<PathMove[]> {
  const moves: PathMove[] = [];
  if (gone.size === 0 || arrived.size === 0) return moves;
  const existing = new Set(folders);
  const nextTurn = takeTurns();
  for (const folder of folders) {
    await nextTurn();
    const isInside = (path: string) => path.startsWith(`${folder}/`);
    if (moves.some(({ oldRelPath }) => folder.startsWith(`${oldRelPath}/`))) continue;
    if (![...gone].some(isInside)) continue;
    const former = [...files.keys()].filter(isInside);
    // An empty category in it is the user's own.
    const isWhollyGone =
      former.every((path) => gone.has(path)) &&
      folders
        .filter(isInside)
        .every((inner) => former.some((path) => path.startsWith(`${inner}/`)));
    if (!isWhollyGone) continue;
    const names = former.map((path) => path.slice(folder.length));
    const [first = ""] = names;
    const targets = [...arrived]
      .filter((path) => path.endsWith(first))
      .map((path) => path.slice(0, -first.length))
      .filter(
        (target) => !existing.has(target) && names.every((name) => arrived.has(target + name)),
      );
    const [target] = targets;
    if (target && targets.length === 1) moves.push({ oldRelPath: folder, newRelPath: target });
  }
  return moves;
}
