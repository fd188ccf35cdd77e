// Moves an entry of the wiki to the trash.
import { closeEditor, getOpenRelPath } from "../../editor/page/editor";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import {
  entryMutationAffectsOpenNote,
  saveOpenNoteFirst,
  showFailure,
} from "../../frame/page/entry-mutation";
import type { DeleteQuestion, EntryType } from "../../frame/page/features";
import { deleteEntry } from "../../frame/page/filesystem";
import { focusContentIfLost } from "../../frame/page/focus";
import { refreshAll } from "../../frame/page/refresh";
import { shownNoteRelPath } from "../../frame/page/routes/route";
import { navigateAfterEntryMutation } from "../../frame/page/routes/router";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";

export async function performDelete(
  relPath: string,
  type: EntryType,
  question?: DeleteQuestion,
): Promise<void> {
  const noun = t(`category.${type}`);
  const confirmed = await showConfirmDialog({
    title: t("dialog.deleteToTrashTitle", { noun }),
    message:
      type === "note" ? t("dialog.deleteNoteConfirm") : t("dialog.deleteCategoryConfirm", { noun }),
    ...question,
    confirmLabel: t("contextMenu.trash"),
    danger: true,
  });
  if (!confirmed) return;

  const isOpen = entryMutationAffectsOpenNote(relPath, getOpenRelPath());
  const isShown = entryMutationAffectsOpenNote(relPath, shownNoteRelPath());
  try {
    if (isOpen && !(await saveOpenNoteFirst())) return;
    // Nothing can be typed into a note that is on its way to the trash.
    if (isShown) els.contentScroll.inert = true;
    await deleteEntry(relPath);
    if (isOpen) closeEditor();
    await Promise.all([isShown && navigateAfterEntryMutation("#home"), refreshAll()]);
  } catch (error) {
    const title = t("dialog.deleteFailedTitle", { noun });
    await showFailure(title, error, t("dialog.deleteFailedMsg"));
    if (isOpen) await refreshAll();
  } finally {
    if (isShown) {
      els.contentScroll.inert = false;
      focusContentIfLost();
    }
  }
}
