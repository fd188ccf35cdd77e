// Stops a sync that would empty one side, because the other one is not what it was: a folder that is
// not connected, a wrong address, a server that has lost its files.
import { tMain } from "../../i18n/main/i18n-main";
import type { SyncFile } from "./sync-sides";

const MASS_DELETE_MIN_TRACKED = 10;

export function refuseMassDeletion(files: readonly SyncFile[]): void {
  const tracked = files.filter(({ entry }) => entry);
  const goneFromServer = tracked.filter(({ local, remote }) => local && !remote);
  const goneFromWiki = tracked.some(({ local, remote }) => remote && !local);
  const count = tracked.length;
  if (goneFromServer.length > 0 && !files.some(({ remote }) => remote)) {
    throw new Error(tMain("err.sync.remoteEmpty", { count }));
  }
  if (goneFromWiki && !files.some(({ local }) => local)) {
    throw new Error(tMain("err.sync.localEmpty", { count }));
  }
  const vanished = goneFromServer.length - countMoved(goneFromServer, files);
  if (count >= MASS_DELETE_MIN_TRACKED && vanished > count / 2) {
    throw new Error(tMain("err.sync.remoteEmpty", { count }));
  }
}

/** A moved file stands on the server under a new name, with the same size. */
function countMoved(gone: readonly SyncFile[], files: readonly SyncFile[]): number {
  const newSizes = files.flatMap(({ entry, remote }) => (!entry && remote ? [remote.size] : []));
  let moved = 0;
  for (const { entry } of gone) {
    const index = newSizes.indexOf(entry?.remoteSize ?? Number.NaN);
    if (index < 0) continue;
    newSizes.splice(index, 1);
    moved += 1;
  }
  return moved;
}
