// Moves an entry of the wiki to the trash.
import { closeEditor, getOpenRelPath } from "../../editor/page/open-text";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import {
  entryMutationAffectsOpenNote,
  saveOpenNoteFirst,
  showFailure,
} from "../../frame/page/entry-mutation";
import type { DeleteQuestion, EntryType } from "../../frame/page/features";
import { deleteEntry } from "../../frame/page/filesystem";
import { focusContentIfLost } from "../../frame/page/focus";
import { holdShownPage } from "../../frame/page/open-note-batch";
import { refreshAll } from "../../frame/page/refresh";
import { shownNoteRelPath } from "../../frame/page/routes/route";
import { navigateAfterEntryMutation } from "../../frame/page/routes/router";
import { t } from "../../i18n/page/i18n";

/**
 * Asks first, then saves, deletes and refreshes. Refusing the dialog ends it before anything is
 * touched.
 */
export async function performDelete(
  relPath: string,
  type: EntryType,
  question?: DeleteQuestion,
): Promise<void> {
  const noun = t(`category.${type}InText`);
  // Whatever `question` carries replaces the default title and message, because it is spread after
  // them. The label and the danger flag come after the spread and can't be replaced.
  const confirmed = await showConfirmDialog({
    title: t("dialog.deleteToTrashTitle", { noun }),
    message:
      type === "note" ? t("dialog.deleteNoteConfirm") : t("dialog.deleteCategoryConfirm", { noun }),
    ...question,
    confirmLabel: t("contextMenu.trash"),
    danger: true,
  });
  if (!confirmed) return;

  // Functions and not values: which note is open or shown can change during each `await`, so both
  // are asked anew at every use.
  const isOpen = () => entryMutationAffectsOpenNote(relPath, getOpenRelPath());
  const isShown = () => entryMutationAffectsOpenNote(relPath, shownNoteRelPath());
  // Does nothing until the page is held, so `finally` can call it on every path, also after the
  // early return below.
  let freePage = () => {};
  try {
    if (isOpen() && !(await saveOpenNoteFirst())) return;
    if (isShown()) freePage = holdShownPage();
    await deleteEntry(relPath);
    // The user may have gone to another note meanwhile.
    if (isOpen()) closeEditor();
    // For a page that is not concerned the first item is `false`, which `Promise.all` takes as it
    // is; then only the refresh runs.
    await Promise.all([isShown() && navigateAfterEntryMutation("#home"), refreshAll()]);
  } catch (error) {
    const title = t("dialog.deleteFailedTitle", { noun: t(`category.${type}`) });
    await showFailure(title, error, t("dialog.deleteFailedMsg"));
    if (isOpen()) await refreshAll();
  } finally {
    freePage();
    focusContentIfLost();
  }
}
