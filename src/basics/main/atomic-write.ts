// Writes files so that a crash at any moment leaves each one wholly old or wholly new: the content
// goes into a hidden temporary file, to the device, and then takes the target's place in one rename.
import { randomBytes } from "node:crypto";
import {
  closeSync,
  constants,
  copyFileSync,
  fchmodSync,
  fstatSync,
  fsyncSync,
  futimesSync,
  lstatSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { cutToBytes } from "./text-bytes";

const TEMP_NAME = /^\..+\.tmp-(\d+)-\d+-[0-9a-fA-F]+$/s;
/** Stands in a temporary name for an entry on its way to another file system. */
const MOVING = "move";
const PERMISSION_BITS = 0o777;
const ONE_HOUR = 60 * 60 * 1000;
const LONGEST_TIME_STEP = 2000;
/** Less than that may be a matter of rounding. */
const SHORTEST_TIME_STEP = 2;
/** Keeps temporary names short enough for file systems that encrypt names and take only 143 bytes. */
const TARGET_BYTES_IN_TEMP_NAME = 100;

export interface AtomicWriteOptions {
  encoding?: BufferEncoding;
  /** Permission bits of the new file; without them it takes those of the file it replaces. */
  mode?: number;
}

/** The target's folder must exist. */
export function atomicWriteFileSync(
  targetPath: string,
  data: string | Uint8Array,
  options: BufferEncoding | AtomicWriteOptions = {},
): void {
  const settings: AtomicWriteOptions =
    typeof options === "string" ? { encoding: options } : options;
  const replaced = statusOf(targetPath);
  replaceFile(targetPath, (temporaryPath) => {
    const file = writeNewFile(temporaryPath, data, { ...settings, replaced });
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  });
}

/** Answers the open file, whose content has not reached the disk yet. It will take another's place. */
export function writeNewFile(
  path: string,
  data: string | Uint8Array,
  {
    encoding,
    replaced,
    mode = replaced?.mode,
  }: AtomicWriteOptions & { replaced: Stats | undefined },
): number {
  const file = openSync(path, "wx", mode === undefined ? 0o666 : mode & PERMISSION_BITS);
  try {
    writeFileSync(file, data, { encoding });
    // Set again, since the process's file-creation mask may have narrowed it.
    if (mode !== undefined) fchmodSync(file, mode & PERMISSION_BITS);
    if (replaced) setApart(file, replaced);
    return file;
  } catch (error) {
    closeSync(file);
    throw error;
  }
}

/**
 * File systems tell times in steps, those of sticks in steps of 2 s. Whoever knows a file by its time
 * and size, as the sync does, must not take a new text within such a step for the old one.
 */
function setApart(file: number, replaced: Stats): void {
  const { mtimeMs, size } = fstatSync(file);
  const behind = replaced.mtimeMs - mtimeMs;
  const isApart = size !== replaced.size && behind >= LONGEST_TIME_STEP;
  if (behind <= -SHORTEST_TIME_STEP || isApart) return;
  try {
    const time = (replaced.mtimeMs + LONGEST_TIME_STEP) / 1000;
    futimesSync(file, time, time);
  } catch {
    // The text matters more, and some file systems leave the time to their owner.
  }
}

export function atomicCopyFileSync(sourcePath: string, targetPath: string): void {
  replaceFile(targetPath, (temporaryPath) => {
    copyFileSync(sourcePath, temporaryPath, constants.COPYFILE_EXCL);
    flushEntry(temporaryPath);
  });
}

export function isAtomicTempFileName(name: unknown): boolean {
  return typeof name === "string" && TEMP_NAME.test(name);
}

/** The number of the process that writes such a file, or once did. */
export function writerOfTempFile(name: string): number | undefined {
  const writer = TEMP_NAME.exec(name)?.[1];
  return writer === undefined ? undefined : Number(writer);
}

/** Removes what interrupted writes left anywhere below a folder; never fails. */
export function cleanupOrphanedTempFiles(rootDir: string, maxAgeMs = ONE_HOUR): void {
  const latest = Date.now() - maxAgeMs;
  const folders = [rootDir];
  for (const folder of folders) {
    try {
      for (const entry of readdirSync(folder, { withFileTypes: true })) {
        const path = join(folder, entry.name);
        if (isAtomicTempFileName(entry.name)) removeLeftover(path, latest);
        if (entry.isDirectory()) folders.push(path);
      }
    } catch {
      // A folder that cannot be listed is left alone.
    }
  }
}

/** Where a file or folder is copied to before it takes its place at `targetPath` in one rename. */
export function temporaryCopyPath(targetPath: string): string {
  return join(dirname(targetPath), temporaryNameFor(MOVING));
}

/** Returns only once the file's content has reached the disk. */
export function flushEntry(path: string): void {
  const descriptor = openSync(path, "r");
  try {
    fsyncSync(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/** Makes new and changed names in a folder last; not every file system can. */
export function flushFolder(path: string): void {
  try {
    flushEntry(path);
  } catch {
    // The files themselves are safe.
  }
}

function removeLeftover(path: string, latest: number): void {
  try {
    const status = lstatSync(path);
    if (status.mtimeMs > latest) return;
    if (status.isFile()) rmSync(path);
    if (status.isDirectory() && basename(path).startsWith(`.${MOVING}.tmp-`)) {
      // Should another process still be at work on it, this stops it before it removes the original.
      const abandoned = temporaryCopyPath(path);
      renameSync(path, abandoned);
      rmSync(abandoned, { recursive: true });
    }
  } catch {
    // The next clean-up tries again.
  }
}

function replaceFile(targetPath: string, write: (temporaryPath: string) => void): void {
  const folder = dirname(targetPath);
  const temporaryPath = join(folder, temporaryNameFor(basename(targetPath)));
  try {
    write(temporaryPath);
    renameSync(temporaryPath, targetPath);
  } catch (error) {
    try {
      rmSync(temporaryPath, { force: true });
    } catch {
      // The first failure is the one that matters.
    }
    throw error;
  }
  flushFolder(folder);
}

let noteWrites = 0;

/** How often this process has begun to write a note: another number than before, and notes may differ. */
export const countNoteWrites = (): number => noteWrites;

/** For a file that is written beside its target; leftovers of such names are cleared away. */
export function temporaryNameFor(name: string): string {
  if (/\.md$/i.test(name)) noteWrites += 1;
  const share = cutToBytes(name, TARGET_BYTES_IN_TEMP_NAME);
  return `.${share}.tmp-${process.pid}-${Date.now()}-${randomBytes(6).toString("hex")}`;
}

export function statusOf(path: string): Stats | undefined {
  try {
    return statSync(path);
  } catch {
    return undefined;
  }
}
