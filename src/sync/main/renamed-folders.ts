// Another device has moved notes, or given a category a new name: they arrive in a new place, and leave the
// former one. A folder that this empties goes, and icons and places in the order follow.
import { readdirSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { takeTurns } from "../../basics/main/turns";
import { type PathMove, syncConfigOnPathMutation } from "../../wiki/main/config-follow-up";
import { noteBodyVersion, readNoteRaw } from "../../wiki/main/note-files";
import type { ProjectConfigListener } from "../../wiki/main/project";
import { isNoteName } from "../../wiki/main/wiki-paths";
import type { MovedElsewhere } from "../common/records";
import { resolveSyncLocalPath } from "./sync-paths";
import type { WikiScan } from "./sync-sides";

/** By path, the files that a sync has taken out of the wiki, and those that it has brought. */
export interface Traffic {
  /** With the version of a note's text. */
  gone: Map<string, string | null>;
  arrived: Set<string>;
}

/** `before` is what the wiki held when the sync began. Answers what has moved. */
export async function followMoves(
  projectPath: string,
  before: WikiScan,
  traffic: Traffic,
  onProjectConfigLoaded?: ProjectConfigListener,
): Promise<MovedElsewhere[]> {
  const folders = await findRenamedFolders(before, traffic);
  const isInside = (path: string) =>
    folders.some(({ oldRelPath }) => path.startsWith(`${oldRelPath}/`));
  const notes = (await findMovedNotes(projectPath, traffic)).filter(
    ({ oldRelPath }) => !isInside(oldRelPath),
  );
  const emptied = folders.filter(({ oldRelPath }) =>
    removeEmptyFolder(resolveSyncLocalPath(projectPath, oldRelPath)),
  );
  syncConfigOnPathMutation(projectPath, [...emptied, ...notes], onProjectConfigLoaded);
  return [...folders, ...notes].map(({ oldRelPath, newRelPath }) => ({
    oldRelPath,
    relPath: newRelPath,
  }));
}

/** Null for what is no note with a text by which it could be found again. */
export function textVersionOf(projectPath: string, path: string): string | null {
  if (!isNoteName(path)) return null;
  try {
    const { body } = readNoteRaw(resolveSyncLocalPath(projectPath, path));
    return body.trim() ? noteBodyVersion(body) : null;
  } catch {
    return null;
  }
}

/** A new name or category changes a note's head, and its text stays. */
async function findMovedNotes(
  projectPath: string,
  { gone, arrived }: Traffic,
): Promise<PathMove[]> {
  const former = pathsByText(gone);
  if (former.size === 0) return [];
  const texts: [string, string | null][] = [];
  const nextTurn = takeTurns();
  for (const path of arrived) {
    await nextTurn();
    texts.push([path, textVersionOf(projectPath, path)]);
  }
  const current = pathsByText(texts);
  return [...former].flatMap(([text, oldRelPath]) => {
    const newRelPath = current.get(text);
    return oldRelPath && newRelPath ? [{ oldRelPath, newRelPath }] : [];
  });
}

/** Null for a text that several notes have. */
function pathsByText(texts: Iterable<[string, string | null]>): Map<string, string | null> {
  const paths = new Map<string, string | null>();
  for (const [path, text] of texts) if (text) paths.set(text, paths.has(text) ? null : path);
  return paths;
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
    if (![...gone.keys()].some(isInside)) continue;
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
