// Another device has moved notes, or given a category a new name: they arrive in a new place, and leave the
// former one. A folder that this empties goes, and icons, places in the order and the trash follow.
import { existsSync, readdirSync, readFileSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { nameOf } from "../../basics/common/paths";
import { takeTurns } from "../../basics/main/turns";
import { type PathMove, syncConfigOnPathMutation } from "../../wiki/main/config-follow-up";
import { noteBodyVersion, readNoteRaw } from "../../wiki/main/note-files";
import { exactTimeOf } from "../../wiki/main/note-values";
import type { ProjectConfigListener } from "../../wiki/main/project";
import { deleteFromTrash, updateTrashPathsOnMove } from "../../wiki/main/trash";
import { trashDirOf } from "../../wiki/main/trash-index";
import { isNoteName } from "../../wiki/main/wiki-paths";
import type { MovedElsewhere } from "../common/records";
import { isContained } from "./conflict-difference";
import { findMovedTexts, type KnownFile } from "./moved-files";
import { digestOf } from "./sync-manifest";
import { resolveSyncLocalPath } from "./sync-paths";
import type { WikiScan } from "./sync-sides";

/** What a sync has changed in the wiki. */
export interface Traffic {
  /** By the former path, the name in the trash of what went there. */
  gone: Map<string, string | undefined>;
  arrived: Set<string>;
  /** Known by their texts. */
  moved: PathMove[];
}

/**
 * `before` is what the wiki held when the sync began, and `renamed` the folders that had another place on
 * the server by then. Answers what has moved; none of it stays in the trash.
 */
export async function finishMoves(
  projectPath: string,
  before: WikiScan,
  { gone, arrived, moved }: Traffic,
  renamed: readonly PathMove[],
  onProjectConfigLoaded?: ProjectConfigListener,
): Promise<MovedElsewhere[]> {
  if (gone.size === 0 || arrived.size + moved.length === 0) return [];
  const trash = trashDirOf(projectPath);
  const placeInTrash = (path: string) => join(trash, gone.get(path) ?? "");
  const placeInWiki = (path: string) => resolveSyncLocalPath(projectPath, path);
  const trashed = [...gone.keys()].filter((path) => gone.get(path) !== undefined);
  for (const { newRelPath } of moved) arrived.delete(newRelPath);
  const returned = findMovedTexts(
    await readTexts(trashed, placeInTrash),
    await readTexts([...arrived], placeInWiki),
  );
  const known = new Set(returned.flatMap((move) => [move.oldRelPath, move.newRelPath]));
  const rewritten = await findRewritten(
    trashed.filter((path) => !known.has(path)).map((path) => [path, placeInTrash(path)]),
    [...arrived].filter((path) => !known.has(path)).map((path) => [path, placeInWiki(path)]),
  );
  const files = [...moved, ...returned, ...rewritten];
  const folders = renamed.filter(({ oldRelPath }) => isWhollyGone(oldRelPath, before, gone));
  const others = files.filter((file) => !folders.some((folder) => isPartOf(file, folder)));
  const emptied = folders.filter(({ oldRelPath }) =>
    removeEmptyFolder(resolveSyncLocalPath(projectPath, oldRelPath)),
  );
  syncConfigOnPathMutation(projectPath, [...others, ...emptied], onProjectConfigLoaded);
  for (const { oldRelPath, newRelPath } of emptied) {
    updateTrashPathsOnMove(projectPath, oldRelPath, newRelPath);
  }
  const copies = [...returned, ...rewritten].flatMap(
    ({ oldRelPath }) => gone.get(oldRelPath) ?? [],
  );
  try {
    deleteFromTrash(projectPath, copies);
  } catch (error) {
    console.warn("[Vrelka Wiki] Verschobenes bleibt auch im Papierkorb:", messageOf(error));
  }
  return [...others, ...folders].map(({ oldRelPath, newRelPath }) => ({
    oldRelPath,
    relPath: newRelPath,
  }));
}

/** Notes that have got more text besides a new place: there, no line of the former one is missing. */
async function findRewritten(
  gone: readonly [path: string, place: string][],
  arrived: readonly [path: string, place: string][],
): Promise<PathMove[]> {
  const former = new Map<string, { path: string; body: string }>();
  const moves: PathMove[] = [];
  const nextTurn = takeTurns();
  for (const [path, place] of gone) {
    await nextTurn();
    const note = readDatedNote(place);
    if (note) former.set(note.time, { path, body: note.body });
  }
  for (const [path, place] of former.size > 0 ? arrived : []) {
    await nextTurn();
    const note = readDatedNote(place);
    const old = note && former.get(note.time);
    if (old && isContained(old.body, note.body)) {
      moves.push({ oldRelPath: old.path, newRelPath: path });
    }
  }
  return moves;
}

function readDatedNote(place: string): { time: string; body: string } | undefined {
  try {
    const { frontmatter, body, damage } = readNoteRaw(place);
    const time = damage ? undefined : exactTimeOf(frontmatter.created);
    return time ? { time, body } : undefined;
  } catch {
    return undefined;
  }
}

interface NewNote {
  path: string;
  /** Of its text, in bytes. Nothing as long as it is not here. */
  length?: number;
}

/** The new notes that were made at this time, and those of which that isn't known yet. */
export type FindNewNotes = (time: string) => Promise<NewNote[]>;

/** Each of them is read once, as soon as it is here. */
export function findAmong(projectPath: string, paths: readonly string[]): FindNewNotes | undefined {
  const unread = new Set(paths.filter(isNoteName));
  if (unread.size === 0) return undefined;
  const known = new Map<string, NewNote[]>();
  return async (time) => {
    const nextTurn = takeTurns();
    for (const path of unread) {
      await nextTurn();
      const place = resolveSyncLocalPath(projectPath, path);
      if (!existsSync(place)) continue;
      unread.delete(path);
      const note = readDatedNote(place);
      if (!note) continue;
      const same = known.get(note.time) ?? [];
      known.set(note.time, [...same, { path, length: Buffer.byteLength(note.body) }]);
    }
    return [...(known.get(time) ?? []), ...[...unread].map((path) => ({ path }))];
  };
}

export function holdSameText(projectPath: string, path: string, otherPath: string): boolean {
  const [text, otherText] = [path, otherPath].map((own) =>
    textOf(own, resolveSyncLocalPath(projectPath, own)),
  );
  return text === otherText;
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

/** An empty category in it is the user's own. */
function isWhollyGone(folder: string, { files, folders }: WikiScan, gone: Traffic["gone"]) {
  const isInside = (path: string) => path.startsWith(`${folder}/`);
  const former = [...files.keys()].filter(isInside);
  return (
    former.every((path) => gone.has(path)) &&
    folders.filter(isInside).every((inner) => former.some((path) => path.startsWith(`${inner}/`)))
  );
}

function isPartOf(file: PathMove, folder: PathMove): boolean {
  const isInside = file.oldRelPath.startsWith(`${folder.oldRelPath}/`);
  return (
    isInside &&
    file.newRelPath === folder.newRelPath + file.oldRelPath.slice(folder.oldRelPath.length)
  );
}

async function readTexts(
  paths: readonly string[],
  placeOf: (path: string) => string,
): Promise<KnownFile<string>[]> {
  const files: KnownFile<string>[] = [];
  const nextTurn = takeTurns();
  for (const path of paths) {
    await nextTurn();
    files.push({ path, mark: textOf(path, placeOf(path)) });
  }
  return files;
}

/** A new name or category changes a note's head, and its text stays. An empty note is known by its name. */
function textOf(path: string, place: string): string {
  try {
    if (!isNoteName(path)) return digestOf(readFileSync(place));
    const { body, damage } = readNoteRaw(place);
    if (damage) return digestOf(readFileSync(place));
    return body.trim() ? noteBodyVersion(body) : nameOf(path);
  } catch {
    // No other file has this path.
    return path;
  }
}
