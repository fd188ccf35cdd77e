// Deleting never destroys: entries go into one flat trash folder and back to where they came from.
// The steps of every operation are ordered so that a crash between two of them leaves at most an
// index entry without a file, which the next read drops.
import { existsSync, lstatSync, readdirSync, rmSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { parentOf } from "../../basics/common/paths";
import { makeFolder } from "../../basics/main/make-folder";
import { takeTurns } from "../../basics/main/turns";
import { tMain } from "../../i18n/main/i18n-main";
import { titleText } from "../common/notes";
import type { FrontMatter } from "../common/records";
import type { TrashListItem } from "../common/trash-records";
import { categoryFieldsIn, updateMovedCategory } from "./category-fields";
import { copyRules, withItsRules } from "./entry-rules";
import { type FileState, isUnchanged, readWithState } from "./file-snapshot";
import { readNoteRaw, writeNoteRaw } from "./note-files";
import { titleInStep } from "./note-values";
import { moveBack, renameOrMove } from "./relocate";
import { createTrashError, trashMutationError } from "./trash-errors";
import {
  isSafeTrashName,
  readTrashIndex,
  TRASH_INDEX_FILE,
  type TrashEntry,
  trashDirOf,
  writeTrashIndex,
} from "./trash-index";
import {
  classifyEntry,
  entryExists,
  isNoteName,
  resolveSafe,
  resolveWikiEntrySafe,
  toRelPath,
  uniqueDirPath,
  uniquePath,
} from "./wiki-paths";

export function deleteEntry(projectPath: string, relPath: string): { trashRelPath: string } {
  classifyEntry(projectPath, relPath);
  return moveFileOrFolderToTrash(projectPath, resolveWikiEntrySafe(projectPath, relPath));
}

/** The caller has made sure that the path lies inside the wiki. */
export function moveFileOrFolderToTrash(
  projectPath: string,
  fullPath: string,
): { trashRelPath: string } {
  const trashDir = trashDirOf(projectPath);
  makeFolder(trashDir);
  const index = readTrashIndex(trashDir);
  const type = lstatSync(fullPath).isDirectory() ? "folder" : "note";
  // Names in the index may hold no backslash, though files of this system may.
  const trashPath = freePath(trashDir, basename(fullPath).replaceAll("\\", "_"), type);
  const trashRelPath = basename(trashPath);
  const originalRelPath = toRelPath(projectPath, fullPath);
  const entry = { originalRelPath, type, deletedAt: new Date().toISOString() } as const;
  try {
    writeTrashIndex(trashDir, new Map(index).set(trashRelPath, entry));
  } catch (error) {
    throw trashMutationError(tMain("err.trash.actionTrashed"), error);
  }
  try {
    // Its notes may come back with other heads.
    if (type === "folder") copyRules(projectPath, originalRelPath, originalRelPath);
    renameOrMove(fullPath, trashPath);
  } catch (error) {
    // A complete copy may lie in the trash already, and without its origin it would lock the trash.
    if (!entryExists(trashPath)) {
      try {
        writeTrashIndex(trashDir, index);
      } catch {
        // The surplus entry has no file, so the next read drops it.
      }
    }
    throw error;
  }
  return { trashRelPath };
}

interface ListedEntry {
  item: TrashListItem;
  /** Nothing for what has no title of its own. */
  file?: FileState | undefined;
}

/** What the last listing has read: an entry that did not change need not travel to the page again. */
let listed = new Map<string, ListedEntry>();

/** Newest first. Callers must not change the entries. */
export async function listTrash(projectPath: string): Promise<TrashListItem[]> {
  const trashDir = trashDirOf(projectPath);
  const read: typeof listed = new Map();
  const nextTurn = takeTurns();
  for (const [name, entry] of readTrashIndex(trashDir)) {
    const path = join(trashDir, name);
    const known = listed.get(path);
    read.set(path, known && isSameEntry(path, known, entry) ? known : readForList(path, entry));
    await nextTurn();
  }
  listed = read;
  return Array.from(read.values(), ({ item }) => item).sort((a, b) =>
    a.deletedAt < b.deletedAt ? 1 : -1,
  );
}

/** The name in the trash of what was deleted last at a path, if that was at this time or later. */
export function findInTrash(
  projectPath: string,
  relPath: string,
  since: string,
): string | undefined {
  return [...readTrashIndex(trashDirOf(projectPath))].findLast(
    ([, { originalRelPath, deletedAt }]) => originalRelPath === relPath && deletedAt >= since,
  )?.[0];
}

/** `titleFor` decides what a name that is taken by now means for a note's title. */
export function restoreFromTrash(
  projectPath: string,
  trashRelPath: string,
  titleFor = titleInStep,
): { relPath: string } {
  assertSafeTrashName(trashRelPath);
  const trashDir = trashDirOf(projectPath);
  const index = readTrashIndex(trashDir);
  const entry = index.get(trashRelPath);
  if (!entry) {
    throw createTrashError("TRASH_ENTRY_METADATA_MISSING", tMain("err.trash.metadataMissing"));
  }
  const trashPath = join(trashDir, trashRelPath);
  if (!entryExists(trashPath)) {
    const message = tMain("err.trash.entryGone");
    throw createTrashError("TRASH_ENTRY_MISSING", message);
  }

  const names = entry.originalRelPath.split("/");
  const name = names.pop() ?? trashRelPath;
  // The sync also trashes pictures, whose folder is hidden.
  const folder = resolveSafe(projectPath, names.join("/"));
  makeFolder(folder);
  const target = freePath(folder, name, entry.type);
  const relPath = toRelPath(projectPath, target);
  withItsRules(projectPath, entry.originalRelPath, relPath, () => renameOrMove(trashPath, target));
  index.delete(trashRelPath);
  try {
    writeTrashIndex(trashDir, index);
  } catch (error) {
    throw rollbackTrashMove(target, trashPath, error);
  }

  if (entry.type === "note") updateRestoredNote(target, relPath, name, titleFor);
  else updateMovedCategory(projectPath, relPath);
  return { relPath };
}

/** Names that are not in the trash are passed over. */
export function deleteFromTrash(
  projectPath: string,
  trashRelPaths: string | string[],
): { ok: true; deleted: number } {
  const names = [trashRelPaths].flat();
  const trashDir = trashDirOf(projectPath);
  if (!existsSync(trashDir)) return { ok: true, deleted: 0 };
  for (const name of names) assertSafeTrashName(name);
  const index = readTrashIndex(trashDir);
  let deleted = 0;
  try {
    for (const name of names) {
      if (!index.has(name)) continue;
      rmSync(join(trashDir, name), { recursive: true, force: true });
      index.delete(name);
      deleted += 1;
    }
  } finally {
    if (deleted > 0) writeIndexAfterDeleting(trashDir, index);
  }
  return { ok: true, deleted };
}

/**
 * What has come into the trash since the user saw it, as by a sync, is not among the `seen` names and stays.
 * The index goes last: entries without it would lock the trash.
 */
export function emptyTrash(projectPath: string, seen?: string[]): { ok: true } {
  const trashDir = trashDirOf(projectPath);
  const index = readTrashIndex(trashDir);
  const known = new Set(seen ?? index.keys());
  if ([...index.keys()].some((name) => !known.has(name))) {
    deleteFromTrash(projectPath, [...known]);
    return { ok: true };
  }
  makeFolder(trashDir);
  for (const name of readdirSync(trashDir)) {
    if (name !== TRASH_INDEX_FILE) rmSync(join(trashDir, name), { recursive: true, force: true });
  }
  rmSync(join(trashDir, TRASH_INDEX_FILE), { force: true });
  return { ok: true };
}

/**
 * Entries trashed from inside a category return to where that category lies now. One that had the old path
 * itself was another category, and what was trashed before it belongs to that. Never raises.
 */
export function updateTrashPathsOnMove(
  projectPath: string,
  oldRelPath: string,
  newRelPath: string,
): void {
  const oldPath = normalized(oldRelPath);
  const newPath = normalized(newRelPath);
  if (!oldPath || !newPath || oldPath === newPath) return;
  try {
    const trashDir = trashDirOf(projectPath);
    const index = readTrashIndex(trashDir);
    const replaced = [...index.values()].filter((entry) => entry.originalRelPath === oldPath);
    const isOfFormer = (time: string) => replaced.some(({ deletedAt }) => time < deletedAt);
    let changed = false;
    for (const [name, entry] of index) {
      const { originalRelPath, deletedAt } = entry;
      if (!originalRelPath.replaceAll("\\", "/").startsWith(`${oldPath}/`)) continue;
      if (isOfFormer(deletedAt)) continue;
      const moved = newPath + originalRelPath.slice(oldPath.length);
      index.set(name, { ...entry, originalRelPath: moved });
      changed = true;
    }
    if (changed) writeTrashIndex(trashDir, index);
  } catch {
    // The entries then return to the old place, which is created anew.
  }
}

function freePath(folder: string, name: string, type: "note" | "folder"): string {
  if (type === "folder") return uniqueDirPath(folder, name);
  const extension = extname(name);
  return uniquePath(folder, basename(name, extension), extension);
}

function assertSafeTrashName(name: unknown): void {
  if (!isSafeTrashName(name)) {
    throw createTrashError("TRASH_ENTRY_INVALID", tMain("err.trash.entryInvalid"));
  }
}

function rollbackTrashMove(target: string, trashPath: string, writeError: unknown): Error {
  const action = tMain("err.trash.actionRestored");
  try {
    moveBack(target, trashPath);
  } catch (rollbackError) {
    return trashMutationError(action, writeError, rollbackError);
  }
  return trashMutationError(action, writeError);
}

function writeIndexAfterDeleting(trashDir: string, index: Parameters<typeof writeTrashIndex>[1]) {
  try {
    writeTrashIndex(trashDir, index);
  } catch (error) {
    // What is deleted stays deleted, so this message must not speak of a rollback.
    throw createTrashError("TRASH_INDEX_WRITE_FAILED", tMain("err.trash.indexNotSaved"), error);
  }
}

function isSameEntry(path: string, { item, file }: ListedEntry, entry: TrashEntry): boolean {
  const { type, originalRelPath, deletedAt } = entry;
  return (
    item.type === type &&
    item.originalRelPath === originalRelPath &&
    item.deletedAt === deletedAt &&
    (!file || isUnchanged(path, file))
  );
}

function readForList(path: string, { type, originalRelPath, deletedAt }: TrashEntry): ListedEntry {
  const trashRelPath = basename(path);
  const item = { trashRelPath, type, title: trashRelPath, originalRelPath, deletedAt };
  if (type === "folder" || !isNoteName(trashRelPath)) return { item };
  try {
    const { state, content } = readWithState(path, () => readNoteRaw(path));
    const title = titleText(content.frontmatter.title, trashRelPath);
    return { item: { ...item, title }, file: state };
  } catch {
    return { item };
  }
}

/** Only a note that named its category before gets the fields of its folder. */
function updateRestoredNote(
  path: string,
  relPath: string,
  originalName: string,
  titleFor: typeof titleInStep,
): void {
  if (!isNoteName(path)) return;
  try {
    const note = readNoteRaw(path);
    if (note.invalidFrontmatter) return;
    const changes: FrontMatter = {};
    const fields = categoryFieldsIn(parentOf(relPath));
    const { category, mainCategory } = note.frontmatter;
    const isStale = (value: unknown, current: string) =>
      typeof value === "string" && value !== current;
    if (isStale(category, fields.category) || isStale(mainCategory, fields.mainCategory)) {
      Object.assign(changes, fields);
    }
    const extension = extname(path);
    const { title } = note.frontmatter;
    const newTitle = titleFor(title, basename(originalName, extension), basename(path, extension));
    if (newTitle !== title) changes.title = newTitle;
    if (Object.keys(changes).length > 0) {
      writeNoteRaw(path, { ...note.frontmatter, ...changes }, note.body);
    }
  } catch (error) {
    console.warn(
      `[Vrelka Wiki] Frontmatter nach der Wiederherstellung nicht aktualisiert (${relPath}):`,
      messageOf(error),
    );
  }
}

function normalized(relPath: string): string {
  return relPath.replaceAll("\\", "/").replace(/^\/+|\/+$/g, "");
}
