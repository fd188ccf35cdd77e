// What the sync keeps by the path of the open wiki follows it when it gets another folder: the password,
// the notes of a sync that broke off, and the conflicts that are still open.
import type { ShellServices } from "../../shell/main/shell";
import type { SyncPasswords } from "./password-store";
import { moveProgress } from "./sync-manifest";
import { moveConflicts, type SyncSurroundings } from "./sync-status";

export function syncFollowers(
  passwords: SyncPasswords,
  getMainWindow: SyncSurroundings["getMainWindow"],
): ShellServices["wikiFollowers"] {
  return [
    passwords.followWiki,
    moveProgress,
    (oldPath, newPath) => moveConflicts(oldPath, newPath, getMainWindow),
  ];
}
