// Stops a sync that would empty one side, because the other one is not what it was: a folder that is
// not connected, a wrong address, a server that has lost its files.
import { tMain } from "../../i18n/main/i18n-main";
import type { SyncFile } from "./sync-sides";

const MASS_DELETE_MIN_TRACKED = 10;

type Side = "local" | "remote";

export function refuseMassDeletion(files: readonly SyncFile[]): void {
  const count = files.filter(({ entry }) => entry).length;
  const isGone = (here: Side, there: Side) =>
    !files.some((file) => file[here]) && files.some((file) => file.entry && file[there]);
  if (isGone("remote", "local") || isMostlyGone("remote", files)) {
    throw new Error(tMain("err.sync.remoteEmpty", { count }));
  }
  if (isGone("local", "remote")) throw new Error(tMain("err.sync.localEmpty", { count }));
}

/** More than half of what was the same on both sides is missing on this one alone. */
export function isMostlyGone(side: Side, files: readonly SyncFile[]): boolean {
  const otherSide = side === "local" ? "remote" : "local";
  const tracked = files.filter(({ entry }) => entry);
  const gone = tracked.filter((file) => !file[side] && file[otherSide]);
  const vanished = gone.length - countMoved(side, gone, files);
  return tracked.length >= MASS_DELETE_MIN_TRACKED && vanished > tracked.length / 2;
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
