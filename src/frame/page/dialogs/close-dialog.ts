// Asks what closing the window shall do. The back end asks for it and gets the answer.
import { vrelkaAPI } from "../../../bridge/page/api";
import { t } from "../../../i18n/page/i18n";
import { element } from "../element";
import { closeManagedDialogs, dialogButton, openSmallDialog } from "./dialog";

/**
 * The value goes to the back end as it stands. Both ways of cancelling shown here carry `remember:
 * false`, even when the box was ticked, so only a confirmed choice can be remembered.
 */
export interface CloseDialogResult {
  choice: "quit" | "tray" | "cancel";
  remember: boolean;
}

/** Without a tray nothing could bring a hidden window back, so there is nothing to choose. */
export async function showCloseDialog(hasTray: boolean): Promise<void> {
  // Focus isn't given back here, because the dialog opened next takes it. Prompts marked as kept
  // stay open.
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const quit = choiceInput("quit");
  const tray = choiceInput("tray");
  // This has to be set even without a tray: the options are then hidden, `tray.checked` stays
  // false, and confirming answers "quit".
  quit.checked = true;
  const remember = element("input", { type: "checkbox", id: "closeDialogRemember" });
  const cancel = dialogButton("cancel", t("app.cancel"));
  const confirm = dialogButton("ok", t("app.close.quit"), "primary");

  const { dialog, answer, answered } = openSmallDialog<CloseDialogResult>({
    content: [
      element("div", { class: "prompt-title" }, t("app.close.title")),
      element("p", { class: "sync-modal-note", hidden: !hasTray }, t("app.close.question")),
      element(
        "div",
        {
          class: "close-dialog-options",
          role: "radiogroup",
          "aria-label": t("app.close.question"),
          hidden: !hasTray,
        },
        element("label", { class: "close-dialog-option" }, quit, t("app.close.optionQuit")),
        element("label", { class: "close-dialog-option" }, tray, t("app.close.optionTray")),
      ),
      element("label", { class: "close-dialog-remember" }, remember, t("app.close.remember")),
      element("p", { class: "sync-modal-note close-dialog-hint" }, t("app.close.hint")),
      element("div", { class: "prompt-actions" }, cancel, confirm),
    ],
    dismissed: { choice: "cancel", remember: false },
    surfaceClass: "close-dialog",
    initialFocus: hasTray ? quit : confirm,
    // The window can be closed at any time, also while the application is locked.
    aboveLock: true,
  });
  // One listener on the dialog is enough, since `change` bubbles up from the radio buttons. The
  // checkbox fires it too, which just sets the same label again.
  dialog.addEventListener("change", () => {
    confirm.textContent = tray.checked ? t("app.close.minimise") : t("app.close.quit");
  });
  cancel.addEventListener("click", () => answer({ choice: "cancel", remember: false }));
  // Both fields are read at the click, so the last selection counts.
  confirm.addEventListener("click", () =>
    answer({ choice: tray.checked ? "tray" : "quit", remember: remember.checked }),
  );

  const result = await answered;
  // A failed delivery is only logged: the dialog has been answered by then, and the caller's
  // promise still resolves.
  try {
    await vrelkaAPI.resolveCloseDialog(result);
  } catch (error) {
    console.error("Antwort auf die Schließen-Frage kam nicht an:", error);
  }
}

/**
 * The shared `name` makes the two inputs exclude each other.
 */
function choiceInput(value: string): HTMLInputElement {
  return element("input", { type: "radio", name: "closeChoice", value });
}
