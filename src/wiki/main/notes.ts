// Creates categories and notes, reads notes and saves them. A save never overwrites text that its
// caller has not seen.
import { statSync } from "node:fs";
import { basename, dirname, extname } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import { NOTE_CONFLICT_MARKER, titleText } from "../common/notes";
import type { FrontMatter, NoteRecord, WrittenNote } from "../common/records";
import { withItsRules } from "./entry-rules";
import { noteBodyVersion, readNoteRaw, unwritableNoteError, writeNoteRaw } from "./note-files";
import {
  getDepth,
  NOTE_EXT,
  resolveNoteSafe,
  resolveWikiEntrySafe,
  sanitizeName,
  toRelPath,
  uniqueDirPath,
  uniquePath,
} from "./wiki-paths";

/** Keys that a new note gets from the wiki and never from its creator. */
const OWN_KEYS = new Set(["title", "tags", "category", "mainCategory", "created", "modified"]);

/**
 * The name is read off the folder that was made, so it can differ from the wish: a second Rezepte
 * is answered as Rezepte 2.
 */
export interface NewCategory {
  relPath: string;
  name: string;
}

export function createMainCategory(projectPath: string, name?: string | null): NewCategory {
  const folder = resolveWikiEntrySafe(projectPath, "", { allowRoot: true });
  return createFolder(projectPath, folder, name || tMain("names.mainCategory"));
}

export function createSubCategory(
  projectPath: string,
  mainCategoryRelPath: string,
  name?: string | null,
): NewCategory {
  const folder = resolveWikiEntrySafe(projectPath, mainCategoryRelPath);
  // createNote accepts only folders at depth 2, so a sub-category made below anything but a main
  // category could never take a note.
  if (!isFolderAtDepth(projectPath, folder, 1)) throw new Error(tMain("err.fs.invalidMain"));
  return createFolder(projectPath, folder, name || tMain("names.subCategory"));
}

/**
 * Works in local time. The title goes in through a function, because $& and the like would be
 * expanded in a replacement string. Unknown names in braces stay as they are.
 */
export function resolveTemplateVariables(text: string, title: string): string {
  const now = new Date();
  const two = (part: number) => String(part).padStart(2, "0");
  const year = String(now.getFullYear());
  // The title comes first: variables in it are replaced as well.
  return text
    .replaceAll("{title}", () => title)
    .replaceAll("{date}", `${two(now.getDate())}.${two(now.getMonth() + 1)}.${year}`)
    .replaceAll("{time}", `${two(now.getHours())}:${two(now.getMinutes())}`)
    .replaceAll("{year}", year);
}

/**
 * Checks the place, settles front matter and text, then picks a free file name and writes. The
 * front matter answered is the one built here, not one read back as after writeNote.
 */
export function createNote(
  projectPath: string,
  subCategoryRelPath: string,
  title?: unknown,
  templateBody?: string | null,
  options?: Record<string, unknown> | null,
): { relPath: string; frontmatter: FrontMatter } {
  const folder = resolveWikiEntrySafe(projectPath, subCategoryRelPath ?? "");
  if (!isFolderAtDepth(projectPath, folder, 2)) throw new Error(tMain("err.fs.noteOnlyInSub"));
  const displayTitle = String(title ?? "").trim() || tMain("names.note");
  const { literalBody, tags, frontmatterPatch } = isRecord(options) ? options : {};
  const extra = isRecord(frontmatterPatch) ? frontmatterPatch : {};
  const now = new Date().toISOString();
  // Extra keys come first, without those that the wiki sets itself, so a patch cannot replace
  // title or dates. Its tags count only when the options hold no list of tags.
  const frontmatter = {
    ...Object.fromEntries(Object.entries(extra).filter(([key]) => !OWN_KEYS.has(key))),
    title: displayTitle,
    tags: cleanTags(Array.isArray(tags) ? tags : extra.tags),
    category: basename(folder),
    mainCategory: basename(dirname(folder)),
    created: now,
    modified: now,
  };
  // A literal text is kept even when it is empty; otherwise an empty template gives way to a
  // heading with the title.
  const body = literalBody
    ? String(templateBody ?? "")
    : templateBody
      ? resolveTemplateVariables(String(templateBody), displayTitle)
      : `# ${displayTitle}\n\n`;
  const path = uniquePath(folder, sanitizeName(displayTitle), NOTE_EXT);
  writeNoteRaw(path, frontmatter, body);
  return { relPath: toRelPath(projectPath, path), frontmatter };
}

export function readNote(projectPath: string, relPath: string): NoteRecord {
  const note = readNoteRaw(resolveNoteSafe(projectPath, relPath));
  return { relPath, ...note, version: noteBodyVersion(note.body) };
}

/**
 * Without a body the stored one stays. A patch sets keys and removes those that it sets to null.
 * `expectedVersion` is the version of the body that the caller knows.
 */
export function writeNote(
  projectPath: string,
  relPath: string,
  body?: string | null,
  frontmatterPatch?: Record<string, unknown> | null,
  expectedVersion?: string | null,
): WrittenNote {
  const path = resolveNoteSafe(projectPath, relPath);
  const current = readNoteRaw(path);
  // Stands before the version check, since a conflict would mislead the caller about a note that
  // cannot be written at all.
  if (current.invalidFrontmatter) throw unwritableNoteError(current);
  // Only a string is compared; with null or undefined the save goes ahead whatever is stored. The
  // body alone counts, so front matter changed in between is no conflict.
  if (typeof expectedVersion === "string" && expectedVersion !== noteBodyVersion(current.body)) {
    const error = new Error(NOTE_CONFLICT_MARKER + tMain("err.fs.noteConflict"));
    throw Object.assign(error, { code: "NOTE_CONFLICT" });
  }
  // A Map takes a key such as __proto__ like any other, and a key that is changed keeps its place
  // in the order.
  const frontmatter = new Map(Object.entries(current.frontmatter));
  for (const [key, value] of Object.entries(frontmatterPatch ?? {})) {
    if (value === null) frontmatter.delete(key);
    else if (value !== undefined) frontmatter.set(key, value);
  }
  // Set after the patch, so a value for modified in the patch never wins.
  frontmatter.set("modified", new Date().toISOString());
  // An empty body is a body and clears the text; only null and undefined keep the stored one.
  writeNoteRaw(path, Object.fromEntries(frontmatter), body ?? current.body);
  return readWritten(projectPath, path);
}

/**
 * For text that its note can't take: writes the note again where it is gone, else another one beside
 * it, whose name and title have a number.
 */
export function writeNoteAnew(
  projectPath: string,
  relPath: string,
  body: string,
  frontmatter: Record<string, unknown>,
): WrittenNote {
  const wanted = resolveNoteSafe(projectPath, relPath);
  makeFolder(dirname(wanted));
  const extension = extname(wanted);
  const name = basename(wanted, extension);
  const path = uniquePath(dirname(wanted), name, extension);
  // When the wanted path is free there is no number, even if its name ends in digits. Otherwise
  // the number is cut from the new name: n.md becomes n 2.md, so the title Rosen becomes Rosen 2.
  const number = path === wanted ? "" : (/ \d+$/.exec(basename(path, extension))?.[0] ?? "");
  const title = titleText(frontmatter.title, name) + number;
  const head = { ...frontmatter, title, modified: new Date().toISOString() };
  const [from, to] = [toRelPath(projectPath, wanted), toRelPath(projectPath, path)];
  withItsRules(projectPath, from, to, () => writeNoteRaw(path, head, body));
  return readWritten(projectPath, path);
}

/**
 * Reads the file again, so the answer describes what is stored and its version can serve as
 * expectedVersion for the next save.
 */
function readWritten(projectPath: string, path: string): WrittenNote {
  const { frontmatter, body } = readNoteRaw(path);
  return { relPath: toRelPath(projectPath, path), frontmatter, version: noteBodyVersion(body) };
}

function createFolder(projectPath: string, parentPath: string, name: string): NewCategory {
  const path = uniqueDirPath(parentPath, sanitizeName(name));
  makeFolder(path);
  return { relPath: toRelPath(projectPath, path), name: basename(path) };
}

/**
 * Depth counts the names below the wiki's root: A is 1, A/B is 2. A missing entry answers false
 * instead of throwing.
 */
function isFolderAtDepth(projectPath: string, path: string, depth: number): boolean {
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
  return isFolder && getDepth(toRelPath(projectPath, path)) === depth;
}

/**
 * Drops what is no text, then trims, then removes blanks and duplicates, keeping the first of
 * each. Anything but a list gives an empty one.
 */
function cleanTags(tags: unknown): string[] {
  const texts = Array.isArray(tags) ? tags.filter((tag) => typeof tag === "string") : [];
  return [...new Set(texts.map((tag) => tag.trim()).filter(Boolean))];
}
