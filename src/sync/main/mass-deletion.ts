// Stops a sync that would empty one side, because the other one is not what it was: a folder that is
// not connected, a wrong address, a server that has lost its files.
import { nameOf } from "../../basics/common/paths";
import { tMain } from "../../i18n/main/i18n-main";
import type { PathMove } from "../../wiki/main/config-follow-up";
import type { MissingDecision, MissingFiles } from "../common/records";
import { findMissing, type Side } from "./moved-files";
import type { SyncFile } from "./sync-sides";

const MASS_DELETE_MIN_TRACKED = 10;

/** The user can decide it: the server still has files, so that it is no wrong or lost folder. */
export class MissingFilesError extends Error {
  constructor(readonly missingFiles: MissingFiles) {
    super(tMain("err.sync.mostlyMissing", { ...missingFiles }));
  }
}

/** With "restore", what is missing on the server counts as new here. `moved` is what another device has moved. */
export function refuseMassDeletion(
  files: readonly SyncFile[],
  moved: readonly PathMove[],
  decision?: MissingDecision,
): void {
  const count = files.filter(({ entry }) => entry).length;
  const isGone = (here: Side, there: Side) =>
    !files.some((file) => file[here]) && files.some((file) => file.entry && file[there]);
  if (isGone("remote", "local")) throw new Error(tMain("err.sync.remoteEmpty", { count }));
  if (isGone("local", "remote")) throw new Error(tMain("err.sync.localEmpty", { count }));
  if (decision === "restore") {
    // An equal size alone is no proof.
    const renamed = moved.filter((move) => nameOf(move.oldRelPath) === nameOf(move.newRelPath));
    const elsewhere = new Set(renamed.map(({ oldRelPath }) => oldRelPath));
    for (const file of files) {
      if (file.local && !file.remote && !elsewhere.has(file.path)) file.entry = null;
    }
  } else if (decision !== "trash" && isMostlyGone("remote", files, moved)) {
    throw new MissingFilesError({ missing: countMissing("remote", files, moved), count });
  }
}

/** More than half of what was the same on both sides is missing on this one alone. */
export function isMostlyGone(
  side: Side,
  files: readonly SyncFile[],
  moved: readonly PathMove[],
): boolean {
  const tracked = files.filter(({ entry }) => entry).length;
  return tracked >= MASS_DELETE_MIN_TRACKED && countMissing(side, files, moved) > tracked / 2;
}

function countMissing(side: Side, files: readonly SyncFile[], moved: readonly PathMove[]): number {
  return findMissing(side, files).length - moved.length;
}
