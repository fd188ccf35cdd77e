// The rules of the sync: which paths take part, and what happens to a file that differs. Nothing here
// touches a disk or a server.
import { posix } from "node:path";
import { tMain } from "../../i18n/main/i18n-main";
import { CONFIG_FILENAME, TRASH_DIRNAME } from "../../wiki/main/project";
import { MANIFEST_FILENAME } from "./sync-manifest";

const TEMPORARY_NAME = /^\..+\.tmp-\d+-\d+-[0-9a-f]+$/s;
/**
 * With one of these a folder is a repository of Git or Mercurial, whose settings can name programs that run
 * as soon as an editor looks at it. Some disks know ".git" by more names.
 */
const OF_REPOSITORY = /(?:^|\/)(?:(?:\.git|git~\d+|\.hg)[. ]*(?:\/|$)|head[. ]*$)/i;

export interface FileComparison {
  localExists: boolean;
  remoteExists: boolean;
  /** The file was the same on both sides once. */
  hasManifestEntry: boolean;
  /** Since then. */
  localChanged: boolean;
  remoteChanged: boolean;
  contentIdentical: boolean;
}

export type Decision =
  | {
      action:
        | "upload"
        | "download"
        /** Both sides hold the same. */
        | "skip"
        /** Neither side has the file any more. */
        | "cleanup"
        | "delete-local"
        | "delete-remote";
    }
  | { action: "conflict"; reason: string };

/** A folder may end with a slash. The configuration holds what belongs to one device alone. */
export function isExcluded(rawPath: string): boolean {
  const path = posix.normalize(String(rawPath).replaceAll("\\", "/"));
  if (TEMPORARY_NAME.test(posix.basename(path)) || OF_REPOSITORY.test(path)) return true;
  // Some disks take names in other letters for the same file.
  const name = path.toLowerCase();
  return (
    name === TRASH_DIRNAME ||
    name.startsWith(`${TRASH_DIRNAME}/`) ||
    name === MANIFEST_FILENAME ||
    name === CONFIG_FILENAME ||
    name.startsWith(`${CONFIG_FILENAME}.`)
  );
}

export function classifyFile(file: FileComparison): Decision {
  const { localExists, remoteExists, hasManifestEntry, localChanged, remoteChanged } = file;
  if (!localExists && !remoteExists) return { action: "cleanup" };
  if (!hasManifestEntry) {
    if (!remoteExists) return { action: "upload" };
    if (!localExists) return { action: "download" };
    return file.contentIdentical ? { action: "skip" } : conflict(tMain("err.syncReason.bothNew"));
  }
  if (!localExists) {
    return remoteChanged
      ? conflict(tMain("err.syncReason.localDeletedRemoteChanged"))
      : { action: "delete-remote" };
  }
  if (!remoteExists) {
    return localChanged
      ? conflict(tMain("err.syncReason.remoteDeletedLocalChanged"))
      : { action: "delete-local" };
  }
  if (localChanged && remoteChanged) {
    return file.contentIdentical
      ? { action: "skip" }
      : conflict(tMain("err.syncReason.bothChanged"));
  }
  if (localChanged) return { action: "upload" };
  return { action: remoteChanged ? "download" : "skip" };
}

function conflict(reason: string): Decision {
  return { action: "conflict", reason };
}
