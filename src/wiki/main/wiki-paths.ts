// The paths and names of a wiki's entries: a path that a page or another module names never leads out
// of the wiki's folder, and a name that a user types becomes a safe one that is still free.
import { existsSync, lstatSync, statSync } from "node:fs";
import { extname, join, relative, resolve, sep } from "node:path";
import { cutToBytes } from "../../basics/main/text-bytes";
import { tMain } from "../../i18n/main/i18n-main";
import { INCOMING_DIRNAME, INCOMING_MARKER_FILENAME } from "./project";

export const NOTE_EXT = ".md";
/** Leaves room for a number and an extension below the 255 bytes that file systems take. */
export const MAX_NAME_BYTES = 180;
const MAX_FILE_NAME_BYTES = 255;
const FORBIDDEN_CHARACTERS = /[/\\:*?"<>|\p{Cc}\p{Cs}]/gu;
const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)(\..*)?$/is;

export type EntryKind = "note" | "mainCategory" | "subCategory";

/** For the system's own areas of a wiki; whatever a page may name goes through the two below. */
export function resolveSafe(projectPath: string, relPath: string): string {
  const root = resolve(projectPath);
  const target = resolve(root, relPath);
  const inside = root.endsWith(sep) ? root : root + sep;
  if (target !== root && !target.startsWith(inside))
    throw new Error(tMain("err.fs.outsideProject"));

  let partialPath = root;
  for (const name of relative(root, target).split(sep).filter(Boolean)) {
    partialPath = join(partialPath, name);
    const status = lstatSync(partialPath, { throwIfNoEntry: false });
    // The rest of a path that does not exist yet may be about to be created.
    if (!status) break;
    if (status.isSymbolicLink()) throw new Error(tMain("err.fs.symlink"));
  }
  return target;
}

/** A category or note: hidden names are never reachable this way. */
export function resolveWikiEntrySafe(
  projectPath: string,
  relPath: string,
  { allowRoot = false }: { allowRoot?: boolean } = {},
): string {
  if (typeof relPath !== "string" || relPath.includes("\0")) {
    throw new Error(tMain("err.fs.invalidWikiPath"));
  }
  const isRoot = relPath === "." || /^[\\/]*$/.test(relPath);
  if (isRoot && !allowRoot) throw new Error(tMain("err.fs.invalidWikiPath"));
  if (!isRoot && relPath.split(/[\\/]/).some(isHidden))
    throw new Error(tMain("err.fs.internalPath"));
  return resolveSafe(projectPath, relPath);
}

export function resolveNoteSafe(projectPath: string, relPath: string): string {
  const path = resolveWikiEntrySafe(projectPath, relPath);
  if (!isNoteName(path)) throw new Error(tMain("err.fs.notMarkdown"));
  return path;
}

export function toRelPath(projectPath: string, path: string): string {
  return relative(resolve(projectPath), path).split(sep).join("/");
}

/** 0 for the wiki itself, 1 for a main category, 2 for a sub-category. */
export function getDepth(relPath: string): number {
  return relPath.split("/").filter(Boolean).length;
}

export function classifyEntry(projectPath: string, relPath: string): EntryKind {
  const path = resolveWikiEntrySafe(projectPath, relPath);
  const status = statSync(path);
  if (status.isDirectory()) {
    return getDepth(toRelPath(projectPath, path)) === 1 ? "mainCategory" : "subCategory";
  }
  if (status.isFile() && isNoteName(path)) return "note";
  throw new Error(tMain("err.fs.neitherCategoryNorNote"));
}

/** Other tools write the extension in capitals. */
export function isNoteName(name: string): boolean {
  return extname(name).toLowerCase() === NOTE_EXT;
}

export function isHidden(name: string): boolean {
  return name.startsWith(".");
}

/** The inbox; `relPath` is the folder being listed. */
export function isProjectSystemEntry(projectPath: string, name: string, relPath: string): boolean {
  return (
    relPath === "" &&
    name === INCOMING_DIRNAME &&
    existsSync(join(projectPath, INCOMING_DIRNAME, INCOMING_MARKER_FILENAME))
  );
}

/** Never empty. Backups stay extractable on Windows, so its rules for names hold everywhere. */
export function sanitizeName(name: unknown): string {
  const visible = String(name ?? "")
    .trim()
    .replace(FORBIDDEN_CHARACTERS, "")
    .replace(/\s+/g, " ")
    .replace(/^[. ]+/, "");
  const cut = withoutTrailingDots(cutToBytes(withoutTrailingDots(visible), MAX_NAME_BYTES));
  if (DEVICE_NAME.test(cut)) return tMain("names.device", { name: cut });
  return cut || tMain("names.unnamed");
}

/** The first free file name: "Note.md", else "Note 2.md", "Note 3.md". `ignorePath` counts as free. */
export function uniquePath(
  folderPath: string,
  baseName: string,
  extension: string,
  ignorePath?: string,
): string {
  for (let number = 1; ; number += 1) {
    const ending = (number === 1 ? "" : ` ${number}`) + extension;
    const room = MAX_FILE_NAME_BYTES - Buffer.byteLength(ending);
    const path = join(folderPath, cutToBytes(baseName, room) + ending);
    if (path === ignorePath || !entryExists(path)) return path;
  }
}

export function uniqueDirPath(parentPath: string, baseName: string): string {
  return uniquePath(parentPath, baseName, "");
}

/** A broken symbolic link is an entry too: taking its name would replace it. */
export function entryExists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

function withoutTrailingDots(text: string): string {
  return text.replace(/[. ]+$/, "");
}
