// Stops a sync that would empty one side, because the other one is not what it was: a folder that is
// not connected, a wrong address, a server that has lost its files.
import { tMain } from "../../i18n/main/i18n-main";
import type { MissingDecision, MissingFiles } from "../common/records";
import type { SyncFile } from "./sync-sides";

const MASS_DELETE_MIN_TRACKED = 10;

type Side = "local" | "remote";

/** The user can decide it: the server still has files, so that it is no wrong or lost folder. */
export class MissingFilesError extends Error {
  constructor(readonly missingFiles: MissingFiles) {
    super(tMain("err.sync.mostlyMissing", { ...missingFiles }));
  }
}

/** With "restore", what is missing on the server counts as new here. */
export function refuseMassDeletion(files: readonly SyncFile[], decision?: MissingDecision): void {
  const count = files.filter(({ entry }) => entry).length;
  const isGone = (here: Side, there: Side) =>
    !files.some((file) => file[here]) && files.some((file) => file.entry && file[there]);
  if (isGone("remote", "local")) throw new Error(tMain("err.sync.remoteEmpty", { count }));
  if (isGone("local", "remote")) throw new Error(tMain("err.sync.localEmpty", { count }));
  if (decision === "restore") {
    for (const file of files) if (file.local && !file.remote) file.entry = null;
  } else if (decision !== "trash" && isMostlyGone("remote", files)) {
    throw new MissingFilesError({ missing: countMissing("remote", files), count });
  }
}

/** More than half of what was the same on both sides is missing on this one alone. */
export function isMostlyGone(side: Side, files: readonly SyncFile[]): boolean {
  const tracked = files.filter(({ entry }) => entry).length;
  return tracked >= MASS_DELETE_MIN_TRACKED && countMissing(side, files) > tracked / 2;
}

function countMissing(side: Side, files: readonly SyncFile[]): number {
  const otherSide = side === "local" ? "remote" : "local";
  const gone = files.filter((file) => file.entry && !file[side] && file[otherSide]);
  return gone.length - countMoved(side, gone, files);
}

/** A moved file stands there under a new name, with the same size. */
function countMoved(side: Side, gone: readonly SyncFile[], files: readonly SyncFile[]): number {
  const newSizes = files.flatMap(({ entry, [side]: state }) =>
    !entry && state ? [state.size] : [],
  );
  let moved = 0;
  for (const { entry } of gone) {
    const index = newSizes.indexOf(entry?.remoteSize ?? Number.NaN);
    if (index < 0) continue;
    newSizes.splice(index, 1);
    moved += 1;
  }
  return moved;
}
