// Leads from an entry of the inbox to the draft of a note.
import { currentSlug } from "../../frame/page/current-route";
import { showMessageDialog } from "../../frame/page/dialog";
import { showFailure } from "../../frame/page/failure-dialog";
import { features } from "../../frame/page/features";
import { showCategoryPickerModal } from "../../frame/page/picker-dialog";
import { incomingDraftRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { setIncomingNoteDraft } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { IncomingEntry } from "../common/records";
import { incomingType } from "./incoming-data";
import {
  incomingAppendNoteOptions,
  type NoteDraft,
  prepareIncomingAppendDraft,
  prepareIncomingNoteDraft,
} from "./incoming-drafts";
import { showIncomingProcessDialog } from "./process-dialog";

/** Asks what is to become of the entry. */
export async function convertEntry(entry: IncomingEntry): Promise<void> {
  const mode = await showIncomingProcessDialog(entry);
  if (mode === "new-note") await convertToNewNote(entry);
  else if (mode && incomingType(entry) === "image") await appendToNote(entry);
}

export async function convertToNewNote(entry: IncomingEntry): Promise<void> {
  const choice = await features.note.showTemplatePickerModal({ allowNone: true });
  if (!choice) return;
  const template = "body" in choice ? choice : null;
  await openDraft(() => prepareIncomingNoteDraft(entry, template));
}

async function appendToNote(entry: IncomingEntry): Promise<void> {
  const notes = incomingAppendNoteOptions();
  if (notes.length === 0) {
    await showMessageDialog({
      title: t("incomingView.processNoNotesTitle"),
      message: t("incomingView.processNoNotesMsg"),
    });
    return;
  }
  const slug = currentSlug();
  const relPath = await showCategoryPickerModal(notes, t("incomingView.processPickTarget"));
  if (relPath && currentSlug() === slug) {
    await openDraft(() => prepareIncomingAppendDraft(entry, relPath));
  }
}

/** A draft that comes too late never takes the place of one that is being edited by then. */
async function openDraft(prepare: () => Promise<NoteDraft>): Promise<void> {
  const slug = currentSlug();
  try {
    const draft = await prepare();
    if (currentSlug() !== slug) return;
    setIncomingNoteDraft(draft);
    void navigateTo(incomingDraftRoute(draft.incomingId));
  } catch (error) {
    console.error("[Vrelka Wiki] Eingang konnte nicht als Notiz-Entwurf vorbereitet werden", error);
    const title = t("incomingView.processDraftErrorTitle");
    await showFailure(title, error, t("incomingView.processDraftErrorMsg"));
  }
}
