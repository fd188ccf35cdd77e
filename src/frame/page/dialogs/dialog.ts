// Opens the dialogs of a page: the two standard ones, and the small kind that others build on.
import { t } from "../../../i18n/page/i18n";
import { isExpected, whenHandsRest, whenWritingPauses } from "../attention";
import { element } from "../element";
import {
  type ModalDialogController,
  type ModalDialogOptions,
  manageModalDialog,
} from "./dialog-stack";

export {
  type CloseReason,
  closeManagedDialog,
  closeManagedDialogs,
  type ModalDialogController,
  type ModalDialogOptions,
  manageModalDialog,
} from "./dialog-stack";

interface SmallDialogOptions<Answer>
  extends Omit<ModalDialogOptions, "overlay" | "dialog" | "onRequestClose" | "onGivenWay"> {
  content: (Node | string)[];
  /** The answer when the dialog ends without one: by Escape, the backdrop or another dialog. */
  dismissed: Answer;
  /** The answer when it gives way to whoever writes on. Without one, it comes again later. */
  givenWay?: Answer;
  /** Further classes of the overlay. */
  className?: string;
  /** Further classes of the surface. */
  surfaceClass?: string;
  /** Accessible name, where the title doesn't say it. */
  label?: string;
  /** The sheets of design packs end at a `dialog` element with the class that they know. */
  isBeyondPacks?: boolean;
}

export interface SmallDialog<Answer> {
  readonly dialog: HTMLElement;
  /** Settles once, after the dialog has closed. */
  readonly answered: Promise<Answer>;
  answer(value: Answer): void;
}

/** It comes at once, or as soon as nobody is in the middle of writing. */
export function openSmallDialog<Answer>({
  content,
  dismissed,
  givenWay,
  className = "",
  surfaceClass = "",
  label,
  isBeyondPacks = false,
  ...options
}: SmallDialogOptions<Answer>): SmallDialog<Answer> {
  const dialog = element(
    "div",
    { class: `prompt-modal ${surfaceClass}`.trim(), "aria-label": label },
    ...content,
  );
  const overlay = element(
    isBeyondPacks ? "dialog" : "div",
    {
      class: `prompt-overlay ${className}`.trim(),
      open: isBeyondPacks,
      role: isBeyondPacks && "presentation",
    },
    dialog,
  );
  let controller: ModalDialogController | undefined;
  let stopWaiting: (() => void) | undefined;
  let settle: (value: Answer) => void;
  const answered = new Promise<Answer>((resolve) => {
    settle = resolve;
  });
  const answer = (value: Answer) => {
    stopWaiting?.();
    controller?.destroy();
    settle(value);
  };
  const open = () => {
    document.body.append(overlay);
    controller = manageModalDialog({
      ...options,
      // Who was writing until now has not asked for it, nor has who has long gone on to something else.
      isUnasked: options.isUnasked || stopWaiting !== undefined || !isExpected(),
      overlay,
      dialog,
      onRequestClose: () => answer(dismissed),
      onGivenWay: givenWay === undefined ? waitAgain : () => answer(givenWay),
    });
    // The keys scroll it.
    const message = dialog.querySelector<HTMLElement>(".dialog-message");
    if (message && message.scrollHeight > message.clientHeight) message.tabIndex = 0;
  };
  const waitAgain = () => {
    stopWaiting = whenHandsRest(open);
  };
  stopWaiting = whenWritingPauses(open);
  return { dialog, answered, answer };
}

interface DialogTexts {
  title?: string;
  /** Line breaks are shown. */
  message?: string;
  className?: string;
}

export async function showMessageDialog({
  title = t("dialog.notice"),
  message = "",
  buttonLabel = t("common.ok"),
  className = "",
}: DialogTexts & { buttonLabel?: string } = {}): Promise<void> {
  const ok = dialogButton("ok", buttonLabel, "primary");
  const { answer, answered } = openSmallDialog({
    content: [...texts(title, message), element("div", { class: "prompt-actions" }, ok)],
    dismissed: undefined,
    className,
    initialFocus: ok,
    primaryAction: ok,
    enterActivatesPrimary: true,
  });
  ok.addEventListener("click", () => answer(undefined));
  await answered;
}

/** Completes with true only for the confirming button. */
export function showConfirmDialog({
  title = t("dialog.confirm"),
  message = "",
  confirmLabel = t("common.ok"),
  cancelLabel = t("common.cancel"),
  danger = false,
  className = "",
}: DialogTexts & {
  confirmLabel?: string;
  cancelLabel?: string;
  /** The focus starts on the cancelling button, and Enter confirms only on the confirming one. */
  danger?: boolean;
} = {}): Promise<boolean> {
  const cancel = dialogButton("cancel", cancelLabel);
  const confirm = dialogButton("ok", confirmLabel, danger ? "danger" : "primary");
  const actions = element("div", { class: "prompt-actions" }, cancel, confirm);
  const { answer, answered } = openSmallDialog({
    content: [...texts(title, message), actions],
    dismissed: false,
    className,
    initialFocus: danger ? cancel : confirm,
    primaryAction: confirm,
    enterActivatesPrimary: !danger,
  });
  cancel.addEventListener("click", () => answer(false));
  confirm.addEventListener("click", () => answer(true));
  return answered;
}

interface Choice<Value> {
  value: Value;
  label: string;
  look?: "primary" | "danger";
}

/** Completes with the value of the chosen button. Escape and the first focus stand for the first one. */
export function showChoiceDialog<Value extends string>({
  title,
  message,
  choices,
}: Required<Pick<DialogTexts, "title" | "message">> & {
  choices: [Choice<Value>, ...Choice<Value>[]];
}): Promise<Value> {
  const buttons = choices.map(({ value, label, look }) => dialogButton(value, label, look));
  const { answer, answered } = openSmallDialog({
    content: [...texts(title, message), element("div", { class: "prompt-actions" }, ...buttons)],
    dismissed: choices[0].value,
    initialFocus: buttons[0] ?? null,
  });
  choices.forEach(({ value }, place) => {
    buttons[place]?.addEventListener("click", () => answer(value));
  });
  return answered;
}

/** `action` tells the dialog manager whether the button is the cancelling or the primary one. */
export function dialogButton(
  action: string,
  label: string,
  look: "primary" | "danger" | "" = "",
): HTMLButtonElement {
  return element(
    "button",
    { type: "button", class: `btn ${look}`.trim(), "data-action": action },
    label,
  );
}

/** The cross in the upper corner. */
export function dialogCloseX(): HTMLButtonElement {
  const label = t("dialog.close");
  const attributes = { type: "button", class: "modal-close-x", "data-action": "close-x" };
  return element("button", { ...attributes, title: label, "aria-label": label }, "✕");
}

function texts(title: string, message: string): Node[] {
  return [
    element("div", { class: "prompt-title" }, title),
    element("p", { class: "dialog-message" }, message),
  ];
}
