// The text that somebody is writing, as far as plans of plugins concern it.
import { nameOf } from "../../basics/common/paths";
import { getOpenRelPath, isDirty, saveUntilClean } from "../../editor/page/open-text";
import { writingPause } from "../../frame/page/attention";
import { entryMutationAffectsOpenNote } from "../../frame/page/entry-mutation";
import { withoutEnding } from "../../wiki/common/notes";
import { openNoteTitle } from "./current-note";

/** Waits for a pause, and saves what can be saved: a plan would meet an old text otherwise. */
export async function settleOpenText(): Promise<void> {
  await writingPause();
  await saveUntilClean();
}

/** Whether the note, or one in the folder, holds changes that are not on disk. */
export const isOpenDirty = (relPath: string): boolean => isDirty() && isOpenIn(relPath);

/** Whether it is the open note, or a folder with that note in it. */
export const isOpenIn = (relPath: string): boolean =>
  entryMutationAffectsOpenNote(relPath, getOpenRelPath());

/** Also of a note that the editor keeps behind another page. */
export function nameOpenNote(): string {
  return openNoteTitle() || withoutEnding(nameOf(getOpenRelPath() ?? ""));
}
