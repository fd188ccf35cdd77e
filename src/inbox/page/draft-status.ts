// Says in the draft's header and in the status bar whether the draft is saved.
import { setGlobalEditorSaveStatus } from "../../frame/page/status-bar";

export function showDraftStatus(
  text: string,
  look: "is-dirty" | "has-error" | "" = "",
  barText = text,
): void {
  const label = document.getElementById("incomingDraftStatus");
  if (label) {
    // A live region would speak an unchanged text again.
    if (label.textContent !== text) label.textContent = text;
    label.className = `dirty-label ${look}`.trim();
  }
  const statuses = { "is-dirty": "dirty", "has-error": "error", "": "saved" } as const;
  setGlobalEditorSaveStatus(barText, statuses[look]);
}

/** While a draft is being saved nothing can be typed that the note would lack. */
export function setDraftBusy(busy: boolean): void {
  const page = document.getElementById("incomingDraftStatus")?.closest<HTMLElement>(".note-page");
  if (page) page.inert = busy;
  document.getElementById("btnSaveIncomingDraft")?.toggleAttribute("disabled", busy);
}
