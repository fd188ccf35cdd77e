// Puts a large file in its place as a whole, without holding up other requests: written beside its
// target, brought to the disk, and renamed.
import { open, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { temporaryNameFor, writerOfTempFile } from "./atomic-write";

/** `write` makes the file at the given path. After a failure the target is as it was. */
export async function replaceFile(
  targetPath: string,
  write: (temporaryPath: string) => Promise<void>,
): Promise<void> {
  const folder = dirname(targetPath);
  await removeRemains(folder);
  const temporaryPath = join(folder, temporaryNameFor(basename(targetPath)));
  try {
    await write(temporaryPath);
    await moveIntoPlace(temporaryPath, targetPath);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** What stayed hidden there because the application ended in the middle of its work. */
async function removeRemains(folder: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const writer = writerOfTempFile(name);
    if (writer !== undefined && !isRunning(writer)) await rm(join(folder, name)).catch(() => {});
  }
}

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== "ESRCH";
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
