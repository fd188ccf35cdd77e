// Moves a file or folder to a free place, also onto another file system.
import { cpSync, lstatSync, readdirSync, renameSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { flushEntry, flushFolder, temporaryCopyPath } from "../../basics/main/atomic-write";
import { tMain } from "../../i18n/main/i18n-main";
import { entryExists } from "./wiki-paths";

/**
 * Whatever interrupts it, `target` is absent or complete, and the source goes only after that. So an
 * error with an entry at `target` means that the source could not be removed.
 */
export function renameOrMove(source: string, target: string): void {
  try {
    renameSync(source, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    copyWhole(source, target);
    rmSync(source, { recursive: true });
  }
}

/** Takes a move back. Something else that stands at the old place by now stays there. */
export function moveBack(from: string, oldPath: string): void {
  if (from === oldPath) return;
  if (entryExists(oldPath)) {
    throw Object.assign(new Error(tMain("err.fs.rollbackTaken")), { code: "EEXIST" });
  }
  renameOrMove(from, oldPath);
}

function copyWhole(source: string, target: string): void {
  const copy = temporaryCopyPath(target);
  try {
    cpSync(source, copy, { recursive: true, preserveTimestamps: true, verbatimSymlinks: true });
    flush(copy);
    renameSync(copy, target);
  } catch (error) {
    try {
      rmSync(copy, { recursive: true, force: true });
    } catch {}
    throw error;
  }
  flushFolder(dirname(target));
}

/** The source is deleted next, so the copy must have reached the disk. */
function flush(path: string): void {
  const status = lstatSync(path);
  if (status.isDirectory()) {
    for (const name of readdirSync(path)) flush(join(path, name));
    flushFolder(path);
  } else if (status.isFile()) {
    flushEntry(path);
  }
}
