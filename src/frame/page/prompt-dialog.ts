// Asks for one line of text.
import { t } from "../../i18n/page/i18n";
import { closeManagedDialogs, dialogButton, openSmallDialog } from "./dialog";
import { isComposing } from "./dialog-focus";
import { element } from "./element";

/**
 * Shared with the category picker through `nextPromptTitleId`. It only counts up, so a prompt
 * opened above another dialog never gets a title id that is still in use, and `aria-labelledby`
 * points to its own title.
 */
let promptTitleSeq = 0;

/** The id of a dialog's title, by which its field is named. */
export function nextPromptTitleId(): string {
  promptTitleSeq += 1;
  return `promptTitle${promptTitleSeq}`;
}

export interface PromptOptions {
  title: string;
  defaultValue?: string;
  okLabel?: string;
  description?: string;
  emptyHint?: string;
  /** `false` opens the prompt above an open dialog instead of replacing it. */
  closeExisting?: boolean;
}

/** Completes with the trimmed text, which is never empty, or with null when the user cancels. */
export function showPromptModal({
  title,
  defaultValue = "",
  okLabel = t("common.ok"),
  description = "",
  emptyHint = t("dialog.emptyHint"),
  closeExisting = true,
}: PromptOptions): Promise<string | null> {
  // The focus isn't handed back by the dialog being replaced, since this prompt takes it at once
  // through `initialFocus`.
  if (closeExisting) closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const titleId = nextPromptTitleId();
  const input = element("input", {
    type: "text",
    class: "prompt-input",
    autocomplete: "off",
    "aria-required": "true",
    "aria-labelledby": titleId,
  });
  // Must be set before the first `syncValidity`, which reads the field to decide whether OK is
  // enabled.
  input.value = defaultValue;
  const hint = element(
    "div",
    { class: "prompt-empty-hint", role: "status", "aria-live": "polite", hidden: true },
    emptyHint,
  );
  const cancel = dialogButton("cancel", t("common.cancel"));
  const ok = dialogButton("ok", okLabel, "primary");
  const actions = element("div", { class: "prompt-actions" }, cancel, ok);

  // Text made only of spaces counts as empty: "  " is trimmed to "" and disables OK. Any real text
  // hides the hint, but it appears only when the caller asks for it.
  const syncValidity = ({ showHint }: { showHint: boolean }) => {
    const isEmpty = input.value.trim() === "";
    ok.disabled = isEmpty;
    input.setAttribute("aria-invalid", String(isEmpty));
    if (!isEmpty) hint.hidden = true;
    else if (showHint) hint.hidden = false;
  };
  // A prompt that opens empty starts with OK disabled but without the hint, since the user has
  // done nothing wrong yet.
  syncValidity({ showHint: false });

  const { answer, answered } = openSmallDialog<string | null>({
    content: [
      element("div", { class: "prompt-title", id: titleId }, title),
      ...(description
        ? [element("p", { class: "dialog-message prompt-description" }, description)]
        : []),
      input,
      hint,
      actions,
    ],
    dismissed: null,
    initialFocus: input,
    primaryAction: ok,
    enterActivatesPrimary: true,
  });

  input.addEventListener("input", () => syncValidity({ showHint: true }));
  // On an empty field OK is disabled and can't answer, so Enter explains why by showing the hint.
  // An Enter that ends the composition of a character is not an attempt to submit.
  input.addEventListener("keydown", (event) => {
    if (event.key === "Enter" && !isComposing(event)) syncValidity({ showHint: true });
  });
  // The sheet lets presses on a disabled button fall through to the bar.
  actions.addEventListener("mousedown", (event) => {
    // The bar receives the press in place of the disabled button, so the pointer's position tells
    // whether OK was meant. Presses on Cancel or between the buttons pass unchanged.
    if (!ok.disabled || !isAbove(ok, event)) return;
    // Without this the browser's own handling of the press could take the focus out of the field
    // again.
    event.preventDefault();
    syncValidity({ showHint: true });
    input.focus();
  });
  cancel.addEventListener("click", () => answer(null));
  // A disabled button gets no click, so the answer holds at least one character after trimming.
  ok.addEventListener("click", () => answer(input.value.trim()));
  return answered;
}

/**
 * Both sides are measured from the viewport, so scrolling doesn't matter. The edges count as
 * inside: for a button from 100 to 180, a press at 180 is on it.
 */
function isAbove(button: HTMLElement, { clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = button.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}
