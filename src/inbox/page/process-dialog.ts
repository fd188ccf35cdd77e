// Asks whether an entry becomes a new note or extends one.
import { closeManagedDialogs, dialogButton, openSmallDialog } from "../../frame/page/dialog";
import { element } from "../../frame/page/element";
import { type IncomingProcessing, setIncomingProcessing, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { IncomingEntry } from "../common/records";
import { incomingType } from "./incoming-data";

/**
 * Opens a small dialog with one or two radio buttons and resolves with the mode that was picked.
 * Only an image can extend an existing note, so other entries see a single option. The pick is
 * kept in the page's shared state together with the entry's id, and it is read from there when the
 * dialog opens again.
 */
type Mode = IncomingProcessing["mode"];

const OVERLAY = "incoming-process-overlay";

/** Null when the user cancels. The choice is offered again for the same entry. */
export function showIncomingProcessDialog(entry: IncomingEntry): Promise<Mode | null> {
  // An earlier dialog of this kind goes first, without giving the focus back, since the new one is
  // about to take it.
  closeManagedDialogs(`.${OVERLAY}`, { restoreFocus: false });
  const incomingId = String(entry.id ?? "");
  const canAppend = incomingType(entry) === "image";
  const last = state.incomingProcessing;
  // After "append-note" was chosen for image 7, opening 7 again ticks that option, while image 8
  // starts with "new-note".
  const preselected =
    canAppend && last?.incomingId === incomingId ? last.mode : ("new-note" as Mode);

  const option = (mode: Mode, label: string) => {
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
  // Dismissing the dialog answers null, just as the cancel button does.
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
    // The radio buttons are read at the moment of the click; the preselection no longer matters by
    // then.
    const appends = options.some(({ radio }) => radio.checked && radio.value === "append-note");
    const mode = appends ? "append-note" : "new-note";
    // Stored before the answer goes out, so whoever waits for it finds the state already set.
    // Cancelling leaves the earlier choice as it was.
    setIncomingProcessing({ incomingId, mode });
    answer(mode);
  });
  return answered;
}
