// Keeps `category` and `mainCategory` of notes in step with the folders that hold them. Lists prefer
// these fields to the folder names, so a stale one would keep a note under its old category.
import { type Dirent, readdirSync } from "node:fs";
import { join } from "node:path";
import { readNoteRaw, writeNoteRaw } from "./note-files";
import { isNoteName } from "./wiki-paths";

export interface CategoryFields {
  category: string;
  mainCategory: string;
}

type FailureLog = (notePath: string, error: unknown) => void;

/** The fields of a note that lies directly in this folder; both are empty at the top level. */
export function categoryFieldsIn(folderRelPath: string): CategoryFields {
  const names = folderRelPath.split("/");
  return { category: names.at(-1) ?? "", mainCategory: names[0] ?? "" };
}

/** For a category that has come to this place. Never raises. */
export function updateMovedCategory(
  projectPath: string,
  relPath: string,
  logFailure: FailureLog = logNoteFailure,
): void {
  const folder = join(projectPath, relPath);
  const fields = categoryFieldsIn(relPath);
  if (relPath.includes("/")) {
    updateMovedCategoryNoteFields(folder, fields.category, fields.mainCategory);
    return;
  }
  // Notes in a folder below a main category belong to that folder.
  for (const entry of entriesOf(folder)) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) updateMovedCategoryNoteFields(path, entry.name, relPath);
    else if (isNoteFile(entry)) setFields(path, fields, logFailure);
  }
}

/** Gives all notes below a folder, at any depth, the same fields. */
function updateMovedCategoryNoteFields(
  folder: string,
  category: string,
  mainCategory: string,
): void {
  for (const entry of entriesOf(folder)) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) updateMovedCategoryNoteFields(path, category, mainCategory);
    else if (isNoteFile(entry)) setFields(path, { category, mainCategory }, logNoteFailure);
  }
}

/** Leaves `modified` alone: moving a category is no edit of each note in it. */
function setFields(notePath: string, fields: CategoryFields, logFailure: FailureLog): void {
  try {
    const note = readNoteRaw(notePath);
    if (!note.invalidFrontmatter) {
      writeNoteRaw(notePath, { ...note.frontmatter, ...fields }, note.body);
    }
  } catch (error) {
    logFailure(notePath, error);
  }
}

function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

function isNoteFile(entry: Dirent): boolean {
  return entry.isFile() && isNoteName(entry.name);
}

function logNoteFailure(notePath: string, error: unknown): void {
  console.warn(
    `[Vrelka Wiki] Kategorie-Felder nicht angepasst (${notePath}):`,
    error instanceof Error ? error.message : error,
  );
}
