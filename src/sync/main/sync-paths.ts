// Paths that take part in a sync: what a server, the manifest or a page names never leads out of the
// wiki, and one name in two Unicode forms is one file.
import { existsSync, realpathSync } from "node:fs";
import { dirname, join, posix, resolve, win32 } from "node:path";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import { isWithinFolder } from "../../shell/main/authorized-folders";
import { resolveSafe } from "../../wiki/main/wiki-paths";

/** Every path passes here before it is used. The segments are checked as they were written. */
export function resolveSyncLocalPath(projectPath: string, relPath: unknown): string {
  if (typeof relPath !== "string" || relPath === "" || relPath.includes("\0")) throw invalidPath();
  const path = relPath.replaceAll("\\", "/");
  const segments = path.replace(/\/$/, "").split("/");
  if (segments.some((segment) => ["", ".", ".."].includes(segment))) throw invalidPath();
  if (posix.isAbsolute(path) || win32.isAbsolute(relPath) || /^[a-z]:/i.test(relPath)) {
    throw invalidPath();
  }
  try {
    const target = resolveSafe(projectPath, path);
    if (isWithinFolder(realPathOfExisting(target), realpathSync(projectPath))) return target;
  } catch (error) {
    if (isImpossible(error)) return join(resolve(projectPath), path);
  }
  throw invalidPath();
}

/** The path is checked again on both sides of making its folders: a link may have appeared. */
export function writeWikiFile(projectPath: string, path: string, content: Buffer): string {
  makeFolder(dirname(resolveSyncLocalPath(projectPath, path)));
  const localPath = resolveSyncLocalPath(projectPath, path);
  atomicWriteFileSync(localPath, content);
  return localPath;
}

/** No file can stand there: a file is in the place of a folder, or the disk takes no such name. */
export function isImpossible(error: unknown): boolean {
  return ["ENOTDIR", "ENAMETOOLONG"].includes((error as NodeJS.ErrnoException).code ?? "");
}

/** Files of other programs can have names that mean another path elsewhere. */
export function isMisleading(path: string): boolean {
  return path.includes("\\") || /^[a-z]:/i.test(path);
}

/** A listing marks the server's root with one slash. */
export function remoteFilenameToRelative(filename: unknown): string {
  if (typeof filename !== "string" || filename === "" || filename.startsWith("//")) {
    throw invalidPath();
  }
  const path = filename.replace(/^\//, "");
  if (path.split("/").includes("..")) throw invalidPath();
  return path;
}

/** Two forms that stand side by side on one side stay two files. */
export function syncPathKeys(...sides: readonly Iterable<string>[]): (name: string) => string {
  const ambiguous = new Set<string>();
  for (const names of sides) {
    const seen = new Set<string>();
    for (const name of new Set(names)) {
      const composed = name.normalize("NFC");
      if (seen.has(composed)) ambiguous.add(composed);
      seen.add(composed);
    }
  }
  return (name) => {
    const composed = name.normalize("NFC");
    return ambiguous.has(composed) ? name : composed;
  };
}

function realPathOfExisting(path: string): string {
  if (existsSync(path)) return realpathSync(path);
  if (dirname(path) === path) throw invalidPath();
  return realPathOfExisting(dirname(path));
}

function invalidPath(): Error {
  return new Error(tMain("err.sync.invalidPath"));
}
