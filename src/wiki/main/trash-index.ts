// The trash folder of a wiki and the index beside its entries that says where each one came from.
// Both must always agree: a trash whose index is damaged refuses every change.
import { lstatSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { atomicWriteFileSync, isAtomicTempFileName } from "../../basics/main/atomic-write";
import { tMain } from "../../i18n/main/i18n-main";
import { TRASH_DIRNAME } from "./project";
import { createTrashError } from "./trash-errors";

export const TRASH_INDEX_FILE = "trash-index.json";

const MAX_NAMES_IN_MESSAGE = 5;

export interface TrashEntry {
  originalRelPath: string;
  type: "note" | "folder";
  deletedAt: string;
}

/** By the entry's name in the trash folder. */
export type TrashIndex = Map<string, TrashEntry>;

export function trashDirOf(projectPath: string): string {
  return join(resolve(projectPath), TRASH_DIRNAME);
}

/** A link in its place could open anything. */
export function requireTrashFolder(projectPath: string): string {
  const folder = trashDirOf(projectPath);
  // lstatSync does not follow links, so a link to a folder is no directory here and is refused. A
  // missing folder raises the error of lstatSync itself.
  if (lstatSync(folder).isDirectory()) return folder;
  throw new Error(tMain("err.fs.symlink"));
}

/** Entries whose file is gone are rests of an interrupted operation and left out. */
export function readTrashIndex(trashDir: string): TrashIndex {
  let text: string;
  try {
    text = readFileSync(join(trashDir, TRASH_INDEX_FILE), "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") {
      throw createTrashError("TRASH_INDEX_UNREADABLE", tMain("err.trash.indexUnreadable"), error);
    }
    // With an empty index hidden files do not count, so a trash that holds nothing else passes for
    // empty. Anything visible has lost its origin and must raise.
    const names = [...trashEntries(trashDir, new Map()).keys()];
    if (names.length > 0) {
      const message = tMain("err.trash.inconsistent", { names: listOf(names) });
      throw createTrashError("TRASH_INDEX_MISSING", message);
    }
    return new Map();
  }
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (error) {
    throw createTrashError("TRASH_INDEX_INVALID", tMain("err.trash.indexCorrupt"), error);
  }
  return assertTrashIndexMatchesDirectory(trashDir, validateTrashIndexSchema(value));
}

export function writeTrashIndex(trashDir: string, index: TrashIndex): void {
  // The rules for reading hold before writing too: an entry that the next read would refuse raises
  // here, while the old index still stands.
  const valid = validateTrashIndexSchema(Object.fromEntries(index));
  // Object.fromEntries makes an own property even of the name __proto__, as JSON.parse does on
  // reading, so an entry of that name is kept.
  const text = JSON.stringify(Object.fromEntries(valid), null, 2);
  atomicWriteFileSync(join(trashDir, TRASH_INDEX_FILE), text);
}

/** What lies in the trash folder, by name. A hidden file counts only when the index knows it. */
export function trashEntries(trashDir: string, index: TrashIndex): Map<string, TrashEntry["type"]> {
  const entries = new Map<string, TrashEntry["type"]>();
  try {
    for (const entry of readdirSync(trashDir, { withFileTypes: true })) {
      const { name } = entry;
      if (name === TRASH_INDEX_FILE || isAtomicTempFileName(name)) continue;
      if (name.startsWith(".") && !index.has(name)) continue;
      // Whatever is not a directory counts as a note, pictures and links included.
      entries.set(name, entry.isDirectory() ? "folder" : "note");
    }
  } catch (error) {
    // A missing folder is an empty trash. Other failures must raise, since with an empty result
    // the comparison would drop the whole index as gone.
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") {
      throw createTrashError("TRASH_INDEX_UNREADABLE", tMain("err.trash.stateUnreadable"), error);
    }
  }
  return entries;
}

/**
 * Callers join the name to the trash folder and then move or delete what lies there, so it has to
 * be one plain name inside that folder, and not the index itself.
 */
export function isSafeTrashName(name: unknown): name is string {
  return (
    typeof name === "string" &&
    !["", ".", "..", TRASH_INDEX_FILE].includes(name) &&
    !/[/\\\0]/.test(name)
  );
}

function assertTrashIndexMatchesDirectory(trashDir: string, index: TrashIndex): TrashIndex {
  const entries = trashEntries(trashDir, index);
  // A name that the index lacks gives undefined, which differs from both types, so one comparison
  // finds unknown entries as well as those of the wrong type.
  const foreign = [...entries].filter(([name, type]) => index.get(name)?.type !== type);
  if (foreign.length > 0) {
    const names = listOf(foreign.map(([name]) => name));
    const message = tMain("err.trash.inconsistent", { names });
    throw createTrashError("TRASH_INDEX_INCONSISTENT", message);
  }
  return new Map([...index].filter(([name]) => entries.has(name)));
}

/**
 * Of seven names five are quoted, and the ellipsis stands for the other two.
 */
function listOf(names: string[]): string {
  const shown = names
    .slice(0, MAX_NAMES_IN_MESSAGE)
    .map((name) => tMain("err.trash.quoted", { name }));
  return shown.join(", ") + (names.length > shown.length ? " …" : "");
}

/**
 * One bad entry refuses the whole index; dropping just that entry would leave its file without an
 * origin.
 */
function validateTrashIndexSchema(value: unknown): TrashIndex {
  if (!isRecord(value)) {
    throw createTrashError("TRASH_INDEX_INVALID", tMain("err.trash.indexFormat"));
  }
  return new Map(
    Object.entries(value).map(([name, entry]) => {
      if (!isSafeTrashName(name) || !isTrashEntry(entry)) {
        throw createTrashError("TRASH_INDEX_INVALID", tMain("err.trash.indexOrigin"));
      }
      // Unknown fields are tolerated but not copied, so they vanish with the next write.
      const { originalRelPath, type, deletedAt } = entry;
      return [name, { originalRelPath, type, deletedAt }];
    }),
  );
}

function isTrashEntry(value: unknown): value is TrashEntry {
  return (
    isRecord(value) &&
    isSafeOriginalRelPath(value.originalRelPath) &&
    (value.type === "note" || value.type === "folder") &&
    typeof value.deletedAt === "string" &&
    !Number.isNaN(Date.parse(value.deletedAt))
  );
}

function isSafeOriginalRelPath(relPath: unknown): relPath is string {
  if (typeof relPath !== "string" || relPath.includes("\0")) return false;
  // Backslashes separate names only in this copy, the stored path keeps them. "A\..\..\x.md"
  // becomes A, .., .., x.md and is refused.
  const path = relPath.replaceAll("\\", "/");
  // An empty name is refused like the dots, which also excludes a leading slash: "/etc/x.md"
  // starts with one.
  return !/^[a-z]:\//i.test(path) && !path.split("/").some((name) => /^\.{0,2}$/.test(name));
}
