// Tells what has only moved: it is missing at its old place and stands at a new one.
import { extname } from "node:path";
import { groupBy } from "../../basics/common/objects";
import { nameOf, parentOf } from "../../basics/common/paths";
import { categoryFieldsIn } from "../../wiki/main/category-fields";
import type { PathMove } from "../../wiki/main/config-follow-up";
import { exactTimeOf } from "../../wiki/main/note-values";
import { getSearchDocuments } from "../../wiki/main/search-documents";
import { loadNotes } from "../../wiki/main/wiki-listing";
import { foldersOf, type SyncFile } from "./sync-sides";

export type Side = "local" | "remote";

export interface Moves {
  files: PathMove[];
  /** Those that have moved whole, the inner ones first. */
  folders: PathMove[];
  /** All that is new on this side. */
  arrived: string[];
}

export interface KnownFile<Mark> {
  path: string;
  /** Its size, or its text. */
  mark: Mark;
}

/** What a file keeps when it moves. */
type Sign<Mark> = (path: string, mark: Mark) => string;

/**
 * What has moved on this side since the last sync, by what is known before anything is read: such files
 * have the same name in another folder, or the same size. Those that came `early` are known by their texts.
 */
export function findMoves(
  side: Side,
  files: readonly SyncFile[],
  early: readonly PathMove[] = [],
): Moves {
  const missing = findMissing(side, files);
  const known = new Set(early.map(({ oldRelPath }) => oldRelPath));
  const gone = missing
    .filter(({ path }) => !known.has(path))
    .map(({ path, entry }) => ({ path, mark: entry?.remoteSize ?? 0 }));
  const arrived = files.flatMap(({ path, entry, [side]: state }) =>
    !entry && state ? [{ path, mark: state.size }] : [],
  );
  const moved = pairFiles(gone, arrived, [
    ...lengthsOf(gone).flatMap((length): Sign<number>[] => [
      (path, size) => `${size} ${endOf(path, length)}`,
      (path) => endOf(path, length),
    ]),
    (path, size) => `${size} ${extname(path)}`,
    (path, size) => `${size - sizeOfNames(path)} ${extname(path)}`,
  ]);
  const all = [...early, ...moved];
  return {
    files: all,
    folders: findMovedFolders(side, files, missing, all),
    arrived: arrived.map(({ path }) => path),
  };
}

/**
 * While another device was still sending what it had moved, an earlier sync may have brought some of it: such
 * a note stands here twice, and now goes from its old place.
 */
export async function findEarlyMoves(
  projectPath: string,
  files: readonly SyncFile[],
): Promise<PathMove[]> {
  const missing = new Set(findMissing("remote", files).map(({ path }) => path));
  if (missing.size === 0) return [];
  const since = await loadNotes(projectPath);
  const notes = getSearchDocuments(projectPath, since);
  const staying = groupBy(
    notes.filter(({ relPath }) => !missing.has(relPath)),
    ({ created }) => exactTimeOf(created),
  );
  return notes.flatMap((gone) => {
    const time = missing.has(gone.relPath) && exactTimeOf(gone.created);
    const same = time ? staying.get(time)?.find(({ body }) => body === gone.body) : undefined;
    return same ? [{ oldRelPath: gone.relPath, newRelPath: same.relPath }] : [];
  });
}

export function findMovedTexts(
  gone: readonly KnownFile<string>[],
  arrived: readonly KnownFile<string>[],
): PathMove[] {
  const ends = lengthsOf(gone).map(
    (length): Sign<string> =>
      (path, text) =>
        `${text} ${endOf(path, length)}`,
  );
  return pairFiles(gone, arrived, [...ends, (_path, text) => text]);
}

/**
 * Files missing on the server that can stay here until all others have come, since one of those may be the same
 * note: nobody needs their places, on a disk that knows no letter case either.
 */
export function findPatient(files: readonly SyncFile[]): Set<SyncFile> {
  const missing = findMissing("remote", files);
  if (missing.length === 0) return new Set();
  const fold = (path: string) => path.normalize("NFC").toLowerCase();
  const arriving = new Set<string>();
  for (const { path, local, remote } of files) if (remote && !local) arriving.add(fold(path));
  const needed = new Set([...arriving, ...[...arriving].flatMap(foldersOf)]);
  const isInTheWay = (path: string) =>
    needed.has(path) || foldersOf(path).some((folder) => arriving.has(folder));
  return new Set(missing.filter(({ path }) => !isInTheWay(fold(path))));
}

/** On this side alone. */
export function findMissing(side: Side, files: readonly SyncFile[]): SyncFile[] {
  const other = otherSideOf(side);
  return files.filter((file) => file.entry && !file[side] && file[other]);
}

/** Each file is taken once. The surest signs come first. */
function pairFiles<Mark>(
  gone: readonly KnownFile<Mark>[],
  arrived: readonly KnownFile<Mark>[],
  signs: readonly Sign<Mark>[],
): PathMove[] {
  const moves: PathMove[] = [];
  let [missing, found] = [gone, arrived];
  for (const signOf of signs) {
    if (missing.length === 0 || found.length === 0) break;
    const bySign = groupBy(found, ({ path, mark }) => signOf(path, mark));
    missing = missing.filter(({ path, mark }) => {
      const target = bySign.get(signOf(path, mark))?.shift();
      if (target) moves.push({ oldRelPath: path, newRelPath: target.path });
      return !target;
    });
    found = [...bySign.values()].flat();
  }
  return moves;
}

/** Nothing is left of them, and most of what they held stands in a folder that is new. */
function findMovedFolders(
  side: Side,
  files: readonly SyncFile[],
  missing: readonly SyncFile[],
  moves: readonly PathMove[],
): PathMove[] {
  if (moves.length === 0) return [];
  const gone = countByFolder(missing);
  const left = countByFolder(files.filter((file) => file[side]));
  const arrived = new Set(moves.map(({ newRelPath }) => newRelPath));
  const former = countByFolder(
    files.filter((file) => (file.entry || file[otherSideOf(side)]) && !arrived.has(file.path)),
  );
  const keyOf = ({ oldRelPath, newRelPath }: PathMove) => `${oldRelPath}\0${newRelPath}`;
  const folders = new Map<string, PathMove>();
  for (const [key, same] of groupBy(moves.flatMap(foldersAround), keyOf)) {
    const [move] = same;
    if (!move || left.has(move.oldRelPath) || former.has(move.newRelPath)) continue;
    if (same.length * 2 > (gone.get(move.oldRelPath) ?? 0)) folders.set(key, move);
  }
  return [...folders.values()]
    .filter((move) => !foldersAround(move).some((outer) => folders.has(keyOf(outer))))
    .sort((one, other) => foldersOf(other.oldRelPath).length - foldersOf(one.oldRelPath).length);
}

/** From the inside outwards, as far as both places have the same names. */
function foldersAround({ oldRelPath, newRelPath }: PathMove): PathMove[] {
  if (nameOf(oldRelPath) !== nameOf(newRelPath)) return [];
  const folder = { oldRelPath: parentOf(oldRelPath), newRelPath: parentOf(newRelPath) };
  return folder.oldRelPath && folder.newRelPath ? [folder, ...foldersAround(folder)] : [];
}

function countByFolder(files: readonly SyncFile[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { path } of files) {
    for (const folder of foldersOf(path)) counts.set(folder, (counts.get(folder) ?? 0) + 1);
  }
  return counts;
}

/** The more names two paths share at their ends, the surer it is one file. */
function lengthsOf(files: readonly { path: string }[]): number[] {
  const longest = files.reduce((most, { path }) => Math.max(most, path.split("/").length), 0);
  return Array.from({ length: longest }, (_, index) => longest - index);
}

function endOf(path: string, length: number): string {
  return path.split("/").slice(-length).join("/");
}

/** The head of a note repeats its name and its categories. */
function sizeOfNames(path: string): number {
  const { category, mainCategory } = categoryFieldsIn(parentOf(path));
  return Buffer.byteLength(nameOf(path) + category + mainCategory);
}

function otherSideOf(side: Side): Side {
  return side === "local" ? "remote" : "local";
}
