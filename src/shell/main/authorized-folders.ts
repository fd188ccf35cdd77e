// Folder paths that a page may name: those the user chose in a native dialog in this run, the open
// wiki and its backup folder.
import { isAbsolute, relative, resolve, sep } from "node:path";
import type { Shell } from "./shell";

const authorizedDialogPaths = new Set<string>();

export function authorizeDialogPath(folderPath: unknown): void {
  const path = normalizedFolder(folderPath);
  if (path) authorizedDialogPaths.add(path);
}

export function isAuthorizedDialogPath(shell: Shell, folderPath: unknown): boolean {
  const path = normalizedFolder(folderPath);
  if (!path) return false;
  const { path: open, config } = shell.currentProject;
  return (
    authorizedDialogPaths.has(path) ||
    path === normalizedFolder(open) ||
    path === normalizedFolder(config?.backupPath)
  );
}

/** Whether a path is the folder itself or lies somewhere below it. */
export function isWithinFolder(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

function normalizedFolder(folderPath: unknown): string | undefined {
  if (typeof folderPath !== "string" || folderPath.includes("\0")) return undefined;
  return isAbsolute(folderPath) ? resolve(folderPath) : undefined;
}
