// Puts a large file in its place as a whole, without holding up other requests: written beside its
// target, brought to the disk, and renamed.
import { open, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { temporaryNameFor } from "./atomic-write";

/** `write` makes the file at the given path. After a failure the target is as it was. */
export async function replaceFile(
  targetPath: string,
  write: (temporaryPath: string) => Promise<void>,
): Promise<void> {
  const temporaryPath = join(dirname(targetPath), temporaryNameFor(basename(targetPath)));
  try {
    await write(temporaryPath);
    await moveIntoPlace(temporaryPath, targetPath);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

export async function moveIntoPlace(temporaryPath: string, targetPath: string): Promise<void> {
  await flushToDisk(temporaryPath);
  await rename(temporaryPath, targetPath);
  // Not every file system can; the file itself is safe.
  await flushToDisk(dirname(targetPath)).catch(() => {});
}

export async function flushToDisk(path: string): Promise<void> {
  const file = await open(path);
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}
