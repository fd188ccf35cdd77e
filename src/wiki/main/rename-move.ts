// Gives a note or category another name or another place. Nothing is ever overwritten, and the
// front matter that names a note's place or title follows.

import { readdirSync, statSync } from "node:fs";
import { basename, dirname, extname, sep } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { tMain } from "../../i18n/main/i18n-main";
import type { MovedEntry, MoveUndo } from "../common/batch-records";
import type { FrontMatter } from "../common/records";
import { categoryFieldsIn } from "./category-fields";
import { moveCategory } from "./category-moves";
import { withItsRules } from "./entry-rules";
import { readNoteRaw, writeNoteRaw } from "./note-files";
import { titleInStep } from "./note-values";
import { moveBack, renameOrMove } from "./relocate";
import {
  classifyEntry,
  type EntryKind,
  getDepth,
  isHidden,
  NOTE_EXT,
  resolveWikiEntrySafe,
  sanitizeName,
  toRelPath,
  uniquePath,
} from "./wiki-paths";

export function renameEntry(
  projectPath: string,
  relPath: string,
  newName: string,
): { relPath: string } {
  const kind = classifyEntry(projectPath, relPath);
  const oldPath = resolveWikiEntrySafe(projectPath, relPath);
  const name = sanitizeName(newName);
  const extension = kind === "note" ? NOTE_EXT : "";
  const newPath = placeEntry(projectPath, oldPath, dirname(oldPath), name, extension);
  if (kind === "note") {
    const title = titleAfterRename(newName, name, basename(newPath, NOTE_EXT));
    updateOrMoveBack(projectPath, newPath, oldPath, { title }, "err.fs.renameStuck");
  }
  return { relPath: toRelPath(projectPath, newPath) };
}

/** An empty target is the top level. */
export function moveEntry(projectPath: string, relPath: string, targetRelPath: string): MovedEntry {
  return relocate(projectPath, relPath, targetRelPath, { check: checkPlacement });
}

/**
 * Back to the folder and the name that the entry had. It may return to any folder that held it, also to
 * one that refuses new entries. `titleFor` decides what a taken name means for the title.
 */
export function returnEntry(
  projectPath: string,
  move: MoveUndo,
  titleFor = titleInStep,
): MovedEntry {
  const formerPath = resolveWikiEntrySafe(projectPath, move.oldRelPath);
  const folder = toRelPath(projectPath, dirname(formerPath));
  return relocate(projectPath, move.newRelPath, folder, {
    name: basename(formerPath),
    retitled: move.retitled,
    titleFor,
  });
}

interface Wishes extends Pick<MoveUndo, "retitled"> {
  /** Raises what speaks against the new place. */
  check?: (kind: EntryKind, path: string, targetDepth: number) => void;
  /** Another name than the present one. */
  name?: string;
  titleFor?: typeof titleInStep;
}

function relocate(
  projectPath: string,
  relPath: string,
  targetRelPath: string,
  { check, name, retitled, titleFor = titleInStep }: Wishes,
): MovedEntry {
  const kind = classifyEntry(projectPath, relPath);
  const oldPath = resolveWikiEntrySafe(projectPath, relPath);
  const target = resolveWikiEntrySafe(projectPath, targetRelPath, { allowRoot: true });
  if (!statSync(target, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error(tMain("err.fs.noTargetFolder"));
  }
  const targetFolder = toRelPath(projectPath, target);
  check?.(kind, oldPath, getDepth(targetFolder));
  const wantedName = name ?? basename(oldPath);
  if (dirname(oldPath) === target && wantedName === basename(oldPath)) return { relPath };
  if (kind !== "note" && (target + sep).startsWith(oldPath + sep)) {
    throw new Error(tMain("err.fs.intoItself"));
  }

  if (kind !== "note") {
    return {
      relPath: toRelPath(projectPath, placeEntry(projectPath, oldPath, target, wantedName)),
    };
  }
  const { title } = readNoteRaw(oldPath).frontmatter;
  const extension = extname(wantedName);
  const baseName = basename(wantedName, extension);
  const newPath = placeEntry(projectPath, oldPath, target, baseName, extension);
  const formerTitle = retitled && title === retitled.to ? retitled.from : title;
  const newTitle = titleFor(formerTitle, baseName, basename(newPath, extension));
  const isRetitled = newTitle !== title;
  const fields = {
    ...(dirname(oldPath) !== target && categoryFieldsIn(targetFolder)),
    ...(isRetitled && { title: newTitle }),
  };
  updateOrMoveBack(projectPath, newPath, oldPath, fields, "err.fs.moveStuck");
  const moved = { relPath: toRelPath(projectPath, newPath) };
  return isRetitled ? { ...moved, retitled: { from: title, to: newTitle } } : moved;
}

/** Under the first free name, and answers the new path. Only notes have an extension. */
function placeEntry(
  projectPath: string,
  oldPath: string,
  folder: string,
  name: string,
  extension = "",
): string {
  const move = (oldEntry: string, newEntry: string) => {
    const [from, to] = [toRelPath(projectPath, oldEntry), toRelPath(projectPath, newEntry)];
    withItsRules(projectPath, from, to, () =>
      extension ? renameOrMove(oldEntry, newEntry) : moveCategory(projectPath, from, to),
    );
  };
  const newPath = uniquePath(folder, name, extension, oldPath);
  if (newPath === oldPath) return oldPath;
  move(oldPath, newPath);
  // Where letter case doesn't count, the entry itself may have taken the name until now.
  const freedPath = uniquePath(folder, name, extension, newPath);
  if (freedPath !== newPath) move(newPath, freedPath);
  return freedPath;
}

function checkPlacement(kind: EntryKind, path: string, targetDepth: number): void {
  if (kind === "note" && targetDepth !== 1 && targetDepth !== 2) {
    throw new Error(tMain("err.fs.moveNoteTarget"));
  }
  if (kind === "subCategory" && targetDepth > 1) throw new Error(tMain("err.fs.moveSubTarget"));
  if (kind !== "mainCategory") return;
  if (targetDepth !== 1) throw new Error(tMain("err.fs.moveMainTarget"));
  if (holdsVisibleFolder(path)) throw new Error(tMain("err.fs.moveMainWithFolders"));
}

function holdsVisibleFolder(folder: string): boolean {
  const entries = readdirSync(folder, { withFileTypes: true });
  return entries.some((entry) => entry.isDirectory() && !isHidden(entry.name));
}

/** The title keeps characters that the file name cannot carry, and takes over its number suffix. */
function titleAfterRename(typedName: string, safeName: string, newBaseName: string): string {
  const typedTitle = typedName.replace(/\s+/g, " ").trim();
  if (typedTitle === "" || safeName === tMain("names.unnamed")) return newBaseName;
  return typedTitle + newBaseName.slice(safeName.length);
}

/** Without its new front matter the note must not stay at its new place. */
function updateOrMoveBack(
  projectPath: string,
  newPath: string,
  oldPath: string,
  fields: FrontMatter,
  stuckText: "err.fs.renameStuck" | "err.fs.moveStuck",
): void {
  try {
    const note = readNoteRaw(newPath);
    if (note.invalidFrontmatter) return;
    const frontmatter: FrontMatter = {
      ...note.frontmatter,
      ...fields,
      modified: new Date().toISOString(),
    };
    // The note had none of its own.
    if (frontmatter.title === undefined) delete frontmatter.title;
    writeNoteRaw(newPath, frontmatter, note.body);
  } catch (error) {
    try {
      const [from, to] = [toRelPath(projectPath, newPath), toRelPath(projectPath, oldPath)];
      withItsRules(projectPath, from, to, () => moveBack(newPath, oldPath));
    } catch (rollbackError) {
      const reasons = { message: messageOf(error), rollback: messageOf(rollbackError) };
      const message = tMain(stuckText, reasons);
      throw Object.assign(new Error(message, { cause: error }), {
        code: "ROLLBACK_FAILED",
        rollbackError,
      });
    }
    throw error;
  }
}
