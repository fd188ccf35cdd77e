// Leads from an entry of the inbox to the draft of a note: a new one, or one that is extended.

import { vrelkaAPI } from "../../bridge/page/api";
import { claimFocus } from "../../frame/page/attention";
import {
  closeManagedDialogs,
  dialogButton,
  openSmallDialog,
  showMessageDialog,
} from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal } from "../../frame/page/dialogs/prompt-dialog";
import { element } from "../../frame/page/element";
import { showFailure } from "../../frame/page/entry-mutation";
import { features } from "../../frame/page/features";
import { currentSlug, incomingDraftRoute, incomingRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import {
  type IncomingProcessing,
  setIncomingNoteDraft,
  setIncomingProcessing,
  state,
} from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { IncomingEntry } from "../common/records";
import { incomingType } from "./incoming-data";
import {
  incomingAppendNoteOptions,
  type NoteDraft,
  prepareIncomingAppendDraft,
  prepareIncomingNoteDraft,
} from "./incoming-drafts";

type Mode = IncomingProcessing["mode"];

/**
 * Serves as the dialog's class and, as a selector, to find one that is still open.
 */
const OVERLAY = "incoming-process-overlay";

/** Asks what is to become of the entry. */
export async function convertEntry(entry: IncomingEntry): Promise<void> {
  // Null after a cancel matches neither branch, so nothing happens. Only images can be appended,
  // and the second branch checks that again instead of relying on the dialog.
  const mode = await showIncomingProcessDialog(entry);
  if (mode === "new-note") await convertToNewNote(entry);
  else if (mode && incomingType(entry) === "image") await appendToNote(entry);
}

/** Reads the entry anew: lists hold only the beginning of long texts, and the note takes its place. */
export async function convertToNewNote({ id }: IncomingEntry): Promise<void> {
  const entryId = String(id ?? "");
  // A failure is passed over here. The same read follows in `openDraft`, which shows the user what
  // went wrong.
  const known = await vrelkaAPI.incoming.get(entryId).catch(() => null);
  // Its page goes on with that.
  if (known?.draft) return void navigateTo(incomingRoute(entryId));
  const choice = await features.note.showTemplatePickerModal({ allowNone: true });
  // The picker has three outcomes: nothing when it is cancelled, an object with `body` for a
  // template, and one without it for a note with no template. The last must not be taken for a
  // cancel.
  if (!choice) return;
  const template = "body" in choice ? choice : null;
  // Read once more, because the entry may have changed while the picker was open.
  await openDraft(async () =>
    prepareIncomingNoteDraft(await vrelkaAPI.incoming.get(entryId), template),
  );
}

async function appendToNote(entry: IncomingEntry): Promise<void> {
  const notes = incomingAppendNoteOptions();
  // An empty picker would offer no way on, so a message explains it instead.
  if (notes.length === 0) {
    await showMessageDialog({
      title: t("incomingView.processNoNotesTitle"),
      message: t("incomingView.processNoNotesMsg"),
    });
    return;
  }
  const slug = currentSlug();
  const relPath = await showCategoryPickerModal(notes, t("incomingView.processPickTarget"));
  // The user may have gone to another page while the picker was open; the choice is then dropped
  // without a message.
  if (relPath && currentSlug() === slug) {
    await openDraft(() => prepareIncomingAppendDraft(entry, relPath));
  }
}

/** A draft that comes too late never takes the place of one that is being edited by then. */
async function openDraft(prepare: () => Promise<NoteDraft>): Promise<void> {
  // Page and claim are both taken before the wait, so that they belong to the moment of the user's
  // choice and not to that of the draft's arrival.
  const slug = currentSlug();
  const claim = claimFocus();
  try {
    const draft = await prepare();
    if (currentSlug() !== slug) return;
    // Must come before the navigation: the route carries only the entry's id, and the draft itself
    // travels through the shared state.
    setIncomingNoteDraft(draft);
    // Not awaited, so a failed navigation is not reported below as a failed draft.
    void navigateTo(incomingDraftRoute(draft.incomingId), { claim });
  } catch (error) {
    console.error("[Vrelka Wiki] Eingang konnte nicht als Notiz-Entwurf vorbereitet werden", error);
    const title = t("incomingView.processDraftErrorTitle");
    // Shown even if the user has moved to another page by then; only a finished draft is dropped
    // silently.
    await showFailure(title, error, t("incomingView.processDraftErrorMsg"));
  }
}

/** Null when the user cancels. The choice is offered again for the same entry. */
function showIncomingProcessDialog(entry: IncomingEntry): Promise<Mode | null> {
  // Leaves only one such dialog open. The focus isn't given back, as the new dialog takes it right
  // away.
  closeManagedDialogs(`.${OVERLAY}`, { restoreFocus: false });
  const incomingId = String(entry.id ?? "");
  const canAppend = incomingType(entry) === "image";
  const last = state.incomingProcessing;
  // After "append-note" was chosen for one image, the dialog for that same image starts with it
  // again, while another image starts with "new-note". Entries that can't be appended ignore the
  // remembered mode.
  const preselected =
    canAppend && last?.incomingId === incomingId ? last.mode : ("new-note" as Mode);

  const option = (mode: Mode, label: string) => {
    // The shared name makes the radio buttons exclude one another.
    const radio = element("input", { type: "radio", name: "incomingProcessMode", value: mode });
    radio.checked = mode === preselected;
    return { radio, label: element("label", { class: "incoming-process-option" }, radio, label) };
  };
  const options = [option("new-note", t("incomingView.processOptionNewNote"))];
  if (canAppend) options.push(option("append-note", t("incomingView.processOptionAppendNote")));
  const title = t("incomingView.processIncomingTitle");
  const group = element(
    "div",
    { class: "incoming-process-options", role: "radiogroup", "aria-label": title },
    ...options.map(({ label }) => label),
  );
  const cancel = dialogButton("cancel", t("common.cancel"));
  const next = dialogButton("ok", t("dialog.next"), "primary");
  // `answered` settles with the value given to `answer`, or with null when the dialog is
  // dismissed.
  const { answer, answered } = openSmallDialog<Mode | null>({
    content: [
      element("div", { class: "prompt-title" }, title),
      group,
      element("div", { class: "prompt-actions" }, cancel, next),
    ],
    dismissed: null,
    className: OVERLAY,
    initialFocus: options.find(({ radio }) => radio.checked)?.radio,
    primaryAction: next,
    enterActivatesPrimary: true,
  });
  cancel.addEventListener("click", () => answer(null));
  next.addEventListener("click", () => {
    // Read from the buttons at the moment of the click. Anything but a checked "append-note" means
    // a new note.
    const appends = options.some(({ radio }) => radio.checked && radio.value === "append-note");
    const mode = appends ? "append-note" : "new-note";
    // Remembered only on this button, so a cancel leaves the earlier choice in place.
    setIncomingProcessing({ incomingId, mode });
    answer(mode);
  });
  return answered;
}
