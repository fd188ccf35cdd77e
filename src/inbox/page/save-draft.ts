// Saves the shown draft as a note. Its entry leaves the inbox only after the note was confirmed.
import { focusEditor } from "../../editor/page/editor";
import { collectSubCategories } from "../../frame/page/categories";
import { shownDraft } from "../../frame/page/current-route";
import { showMessageDialog } from "../../frame/page/dialog";
import { showFailure } from "../../frame/page/failure-dialog";
import { deleteIncomingEntry } from "../../frame/page/incoming";
import { showCategoryPickerModal } from "../../frame/page/picker-dialog";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { setIncomingNoteDraft, setIncomingProcessing, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { setDraftBusy, showDraftStatus } from "./draft-status";
import { incomingDraftSaveInProgress, type NoteDraft, saveDraftOnce } from "./incoming-drafts";
import { type SavedDraft, writeDraft } from "./write-draft";

/** Answers the note, or null when nothing was saved; the user has been told why. */
export async function saveIncomingNoteDraft(): Promise<SavedDraft | null> {
  const draft = shownDraft() as NoteDraft | null;
  if (!draft || incomingDraftSaveInProgress) return null;
  const category = draft.target ? null : await chooseCategory();
  const isChosen = draft.target !== undefined || category !== null;
  return isChosen && shownDraft() === draft ? saveDraftOnce(() => save(draft, category)) : null;
}

async function chooseCategory(): Promise<string | null> {
  const categories = collectSubCategories(state.tree);
  if (categories.length > 1) return showCategoryPickerModal(categories, t("app.ed.saveNoteIn"));
  if (categories[0]) return categories[0].relPath;
  await showMessageDialog({
    title: t("app.plug.needSubTitle"),
    message: t("app.ed.needSubFirst"),
  });
  return null;
}

async function save(draft: NoteDraft, category: string | null): Promise<SavedDraft | null> {
  const isShown = () => shownDraft() === draft;
  showDraftStatus(t("app.ui.saving"));
  setDraftBusy(true);
  let note: SavedDraft;
  try {
    note = await writeDraft(draft, category);
  } catch (error) {
    console.error("[Vrelka Wiki] Eingang-Entwurf konnte nicht gespeichert werden", error);
    if (isShown()) showDraftStatus(t("app.ed.saveFailedStatus"), "has-error");
    const fallback = t(draft.target ? "app.ed.appendFailed" : "app.ed.newSaveFailed");
    await showFailure(t("app.ed.noteSaveFailedTitle"), error, fallback);
    if (isShown()) {
      setDraftBusy(false);
      focusEditor();
    }
    return null;
  }

  const isRemoved = await removeEntry(draft.incomingId);
  // Another draft may have been opened meanwhile.
  if (state.incomingNoteDraft === draft) setIncomingNoteDraft(null);
  setIncomingProcessing(null);
  try {
    await refreshAll();
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Ansicht konnte nach der Eingang-Verarbeitung nicht vollständig aktualisiert werden",
      error,
    );
  }
  void navigateTo(noteRoute(note.relPath));
  if (!isRemoved) setTimeout(tellOfKeptEntry);
  return note;
}

async function removeEntry(id: string): Promise<boolean> {
  try {
    const { deleted } = await deleteIncomingEntry(id);
    if (!deleted) throw new Error(t("app.ed.inboxRemoveFailed"));
    return true;
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Verarbeiteter Eingang konnte nach erfolgreichem Speichern nicht gelöscht werden",
      error,
    );
    return false;
  }
}

const tellOfKeptEntry = (): Promise<void> =>
  showMessageDialog({ title: t("app.ed.inboxKeptTitle"), message: t("app.ed.inboxKeptBody") });
