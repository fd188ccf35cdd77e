// Copies a folder that stays in use, and brings the copy up to date in the end.
import { type BigIntStats, cpSync, lstatSync, readdirSync, rmSync } from "node:fs";
import {
  constants,
  copyFile,
  lstat,
  mkdir,
  readdir,
  readlink,
  rm,
  rmdir,
  symlink,
  utimes,
} from "node:fs/promises";
import { join } from "node:path";
import { makeFolder } from "../../basics/main/make-folder";

export interface FolderCopy {
  /** Carries over what changed since the copying began, in one step: later changes are missing. */
  catchUp(): void;
  /** Removes all that this copy has made, and nothing that somebody else has put there meanwhile. */
  remove(): Promise<void>;
}

/** One at a time takes ten times as long. */
const AT_ONCE = 8;
const OPTIONS = { preserveTimestamps: true, verbatimSymlinks: true };
const FOLDER = "folder";

/** `target` must be an empty folder outside `source`. After a failure it is as it was. */
export async function copyFolder(source: string, target: string): Promise<FolderCopy> {
  /** By path, what tells an entry from its later states. It is taken before the entry is copied. */
  const copied = new Map<string, string>();
  /** In the copy. A folder comes before what it holds. */
  const made = new Set<string>();

  async function copyContent(folder: string): Promise<void> {
    const names = await readdir(join(source, folder));
    while (names.length > 0) {
      const copies = names.splice(0, AT_ONCE).map((name) => tryToCopy(join(folder, name)));
      // After a failure nothing may still be written.
      await Promise.allSettled(copies);
      await Promise.all(copies);
    }
  }

  async function tryToCopy(path: string): Promise<void> {
    try {
      await copyEntry(path);
    } catch (error) {
      // What was deleted in the meantime is no loss; in the end both folders are compared.
      if (entryState(join(source, path)) !== undefined) throw error;
    }
  }

  async function copyEntry(path: string): Promise<void> {
    const [from, to] = [join(source, path), join(target, path)];
    const status = await lstat(from, { bigint: true });
    const state = stateOf(status);
    if (state === undefined) return;
    copied.set(path, state);
    if (state === FOLDER) {
      await mkdir(to, { mode: Number(status.mode) });
      made.add(path);
      await copyContent(path);
    } else if (status.isSymbolicLink()) {
      await symlink(await readlink(from), to);
      made.add(path);
    } else {
      await copyFile(from, to, constants.COPYFILE_EXCL);
      made.add(path);
      await utimes(to, status.atime, status.mtime);
    }
  }

  async function remove(): Promise<void> {
    for (const path of [...made].reverse()) {
      const copy = join(target, path);
      const isFolder = entryState(copy) === FOLDER;
      await (isFolder ? rmdir(copy) : rm(copy, { force: true })).catch(() => {});
    }
  }

  try {
    await copyContent("");
  } catch (error) {
    await remove();
    throw error;
  }
  return {
    remove,
    catchUp() {
      const present = listStates(source);
      // Deletions come first: some file systems take two spellings of a name for the same.
      for (const [path, state] of copied) {
        if (present.get(path) !== state)
          rmSync(join(target, path), { recursive: true, force: true });
      }
      for (const [path, state] of present) {
        if (copied.get(path) === state) continue;
        made.delete(path);
        made.add(path);
        if (state === FOLDER) makeFolder(join(target, path));
        else cpSync(join(source, path), join(target, path), OPTIONS);
      }
    },
  };
}

/** Parents come before what they hold. */
function listStates(root: string): Map<string, string> {
  const states = new Map<string, string>();
  const folders = [""];
  for (const folder of folders) {
    for (const name of readdirSync(join(root, folder))) {
      const path = join(folder, name);
      const state = entryState(join(root, path));
      if (state !== undefined) states.set(path, state);
      if (state === FOLDER) folders.push(path);
    }
  }
  return states;
}

function entryState(path: string): string | undefined {
  const status = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  return status && stateOf(status);
}

/** Nothing for sockets and the like, which can't be copied. */
function stateOf(status: BigIntStats): string | undefined {
  if (status.isDirectory()) return FOLDER;
  if (!status.isFile() && !status.isSymbolicLink()) return undefined;
  return [status.ino, status.size, status.mtimeNs, status.ctimeNs].join(" ");
}
