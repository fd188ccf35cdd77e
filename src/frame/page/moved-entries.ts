// What follows in the window when entries of the wiki have got another place without its own doing, as
// by a plugin or on another device.
import { getOpenRelPath, retargetOpenNote } from "../../editor/page/open-text";
import {
  entryMutationAffectsOpenNote,
  relocatedOpenNotePath,
  rememberMove,
} from "./entry-mutation";
import { noteRoute, setCurrentRoute, shownNoteRelPath } from "./routes/route";
import { followMovedFolder } from "./sidebar";

interface ChangedPlace {
  relPath: string;
  /** Present when it lay elsewhere. */
  oldRelPath?: string;
}

/** To be called before the page is drawn anew. */
export function followMovedEntries(changed: readonly ChangedPlace[]): void {
  followMovedFolders(changed);
  const placeAfter = (relPath: string) => changed.reduce(placeAfterMove, relPath);
  rememberMove(placeAfter);
  const open = getOpenRelPath();
  if (open !== null) moveOpenNote(open, placeAfter(open));
}

/** The user may have gone to another page, and stays there. */
export function moveOpenNote(open: string, place: string): void {
  const isShown = open === shownNoteRelPath();
  if (place !== open && retargetOpenNote(open, place) && isShown) {
    setCurrentRoute(noteRoute(place), { replace: true });
  }
}

export function followMovedFolders(changed: readonly ChangedPlace[]): void {
  for (const { relPath, oldRelPath } of changed) {
    if (oldRelPath !== undefined) followMovedFolder(oldRelPath, relPath);
  }
}

export function placeAfterMove(open: string, { relPath, oldRelPath }: ChangedPlace): string {
  return oldRelPath !== undefined && entryMutationAffectsOpenNote(oldRelPath, open)
    ? relocatedOpenNotePath(open, oldRelPath, relPath)
    : open;
}
