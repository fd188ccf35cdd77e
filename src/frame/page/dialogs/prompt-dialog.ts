// Small dialogs that ask for one text, or for one entry of a list.
import { t } from "../../../i18n/page/i18n";
import { element } from "../element";
import { isComposing } from "../focus";
import { closeManagedDialogs, dialogButton, openSmallDialog } from "./dialog";
import { createSearchList, MOST_WITHOUT_SEARCH } from "./search-list";

interface PromptOptions {
  title: string;
  defaultValue?: string;
  okLabel?: string;
  description?: string;
  emptyHint?: string;
  /** `false` opens the prompt above an open dialog instead of replacing it. */
  closeExisting?: boolean;
}

export interface PickerEntry {
  /** The answer when this entry is chosen. */
  relPath: string;
  label: string;
}

/**
 * Shared by all prompts of the page, so two that are open at once never have the same title id.
 * The first one is promptTitle1.
 */
let promptTitleSeq = 0;

/** The id of a dialog's title, by which its field is named. */
function nextPromptTitleId(): string {
  promptTitleSeq += 1;
  return `promptTitle${promptTitleSeq}`;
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
  // The focus is not sent back to the page in between, as the new prompt takes it right away. A
  // replaced prompt completes with null, its dismissed answer.
  if (closeExisting) closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const titleId = nextPromptTitleId();
  const input = element("input", {
    type: "text",
    class: "prompt-input",
    autocomplete: "off",
    "aria-required": "true",
    "aria-labelledby": titleId,
  });
  input.value = defaultValue;
  const hint = element(
    "div",
    { class: "prompt-empty-hint", role: "status", "aria-live": "polite", hidden: true },
    emptyHint,
  );
  const cancel = dialogButton("cancel", t("common.cancel"));
  const ok = dialogButton("ok", okLabel, "primary");
  const actions = element("div", { class: "prompt-actions" }, cancel, ok);

  // Keeps the button, aria-invalid and the hint in step with the field. Text of spaces alone
  // counts as empty. The hint goes as soon as there is text, but comes up only when the caller
  // asks for it.
  const syncValidity = ({ showHint }: { showHint: boolean }) => {
    const isEmpty = input.value.trim() === "";
    ok.disabled = isEmpty;
    input.setAttribute("aria-invalid", String(isEmpty));
    if (!isEmpty) hint.hidden = true;
    else if (showHint) hint.hidden = false;
  };
  // Must follow the setting of the default value. An empty prompt starts with OK disabled but
  // without the hint, since the user has not tried anything yet.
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
  input.addEventListener("keydown", (event) => {
    // Enter in an empty field cannot confirm, so it brings up the hint instead. An Enter that
    // belongs to an input method's composition is left out.
    if (event.key === "Enter" && !isComposing(event)) syncValidity({ showHint: true });
  });
  // The sheet lets presses on a disabled button fall through to the bar.
  actions.addEventListener("mousedown", (event) => {
    // The bar hears presses anywhere on it, so the pointer's position decides whether the disabled
    // button was meant.
    if (!ok.disabled || !isAbove(ok, event)) return;
    // Stops the browser from moving the focus away because of the press.
    event.preventDefault();
    syncValidity({ showHint: true });
    input.focus();
  });
  cancel.addEventListener("click", () => answer(null));
  // A disabled button fires no click for the user, and OK is disabled while the trimmed text is
  // empty. This is what keeps the answer from being empty: "  abc " gives "abc".
  ok.addEventListener("click", () => answer(input.value.trim()));
  return answered;
}

function isAbove(button: HTMLElement, { clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = button.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}

/** Completes with the chosen entry's `relPath`, or with null when the user cancels. */
export function showCategoryPickerModal(
  entries: readonly PickerEntry[],
  title: string = t("dialog.chooseCategory"),
  preselectRelPath: string | null = null,
): Promise<string | null> {
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const titleId = nextPromptTitleId();
  // Without a match, as with the default null, this is undefined and the field gets no
  // preselection.
  const preselected = entries.find(({ relPath }) => relPath === preselectRelPath);
  const { controls, chosen } =
    entries.length > MOST_WITHOUT_SEARCH
      ? searchField(entries, preselected, titleId)
      : choiceField(entries, preselected, titleId);
  const cancel = dialogButton("cancel", t("common.cancel"));
  const next = dialogButton("ok", t("dialog.next"), "primary");

  const { answer, answered } = openSmallDialog<string | null>({
    content: [
      element("div", { class: "prompt-title", id: titleId }, title),
      ...controls,
      element("div", { class: "prompt-actions" }, cancel, next),
    ],
    dismissed: null,
    initialFocus: controls[0],
    primaryAction: next,
    enterActivatesPrimary: true,
  });
  cancel.addEventListener("click", () => answer(null));
  next.addEventListener("click", () => {
    const relPath = chosen();
    // With nothing chosen the dialog simply stays open.
    if (relPath !== undefined) answer(relPath);
  });
  return answered;
}

/**
 * Both kinds of field give back the same shape, so the picker need not know which one it shows.
 * The tuple type guarantees a first control, which receives the initial focus.
 */
type Field = (
  entries: readonly PickerEntry[],
  preselected: PickerEntry | undefined,
  titleId: string,
) => { controls: [HTMLElement, ...HTMLElement[]]; chosen: () => string | undefined };

const choiceField: Field = (entries, preselected, titleId) => {
  const list = element(
    "select",
    { class: "prompt-input", "aria-labelledby": titleId },
    ...entries.map(({ relPath, label }) => element("option", { value: relPath }, label)),
  );
  // Looking up by identity works because the preselected entry was taken from this same array.
  // Without one, the browser selects the first option by itself.
  if (preselected) list.selectedIndex = entries.indexOf(preselected);
  return { controls: [list], chosen: () => list.value };
};

const searchField: Field = (entries, preselected, titleId) => {
  const { input, list, chosen } = createSearchList(entries, preselected, titleId);
  // The input comes first, so typing can start at once. Where no entry is chosen, the result is
  // undefined and the picker does not answer.
  return { controls: [input, list], chosen: () => chosen()?.relPath };
};
