// Moves the open note to the trash.
import { closeEditor, saveUntilClean } from "../../editor/page/editor";
import { showConfirmDialog } from "../../frame/page/dialog";
import { showFailure } from "../../frame/page/failure-dialog";
import { deleteEntry } from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { navigateAfterEntryMutation } from "../../frame/page/router";
import { currentOnSaved, currentOnSaveError } from "../../frame/page/save-hooks";
import { t } from "../../i18n/page/i18n";

/**
 * Asks first, then saves the open text, deletes the note and leaves its page, in that order. A
 * refused question or a save that does not come clean ends it with the note untouched in its
 * place.
 */
export async function deleteOpenNote(relPath: string): Promise<void> {
  const confirmed = await showConfirmDialog({
    title: t("dialog.deleteNoteTitle"),
    message: t("dialog.deleteNoteMsg"),
    confirmLabel: t("contextMenu.trash"),
    danger: true,
  });
  if (!confirmed) return;
  try {
    // The trash must hold the text as the user sees it.
    if (!(await saveUntilClean(currentOnSaved, currentOnSaveError))) return;
    // An error from saving or from this call is shown to the user, and the editor stays open.
    await deleteEntry(relPath);
  } catch (error) {
    const title = t("dialog.deleteFailedTitle", { noun: t("category.note") });
    await showFailure(title, error, t("dialog.deleteFailedMsg"));
    return;
  }
  // From here on the note is gone, so these steps stand outside the try: an error in them must not
  // be reported as a failed deletion.
  closeEditor();
  await navigateAfterEntryMutation("#home");
  await refreshAll();
}
