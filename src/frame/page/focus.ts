// Where the focus is, and how it is given to something else.
import { els } from "./state";

export const FOCUSABLE_SELECTOR =
  ':is(button, input, select, textarea, a[href], summary, [contenteditable="true"], [tabindex])' +
  ':not(:disabled, [type="hidden"], [tabindex="-1"])';

/** Where letters are typed. */
export const TEXT_FIELD =
  "textarea, .cm-content, [contenteditable='true'], " +
  "input:not([type='checkbox'], [type='radio'], [type='button'], [type='range'], [type='color'])";

const TEXT_ENTRY = "input, textarea, select, .cm-editor, [contenteditable='true']";

/** The engine has no name for Tab with Shift, only for its place on the keyboard. */
export function isTab({ key, code }: KeyboardEvent): boolean {
  return key === "Tab" || (key === "Unidentified" && code === "Tab");
}

/** The elements that Tab reaches, in the order of the document. */
export function focusableElements(dialog: HTMLElement): HTMLElement[] {
  return [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) =>
      element.getAttribute("aria-hidden") !== "true" &&
      element.getClientRects().length > 0 &&
      !isPassedByRadioGroup(element),
  );
}

/** Tab reaches only the chosen button of a radio group. */
function isPassedByRadioGroup(element: HTMLElement): boolean {
  if (!(element instanceof HTMLInputElement) || element.type !== "radio" || element.checked) {
    return false;
  }
  const group = element
    .closest("[data-dialog-surface]")
    ?.querySelectorAll<HTMLInputElement>('input[type="radio"]:checked');
  return [...(group ?? [])].some((radio) => radio.name === element.name);
}

export function focusedElement(): HTMLElement | null {
  const focused = document.activeElement;
  const isSomewhere = focused instanceof HTMLElement && focused !== document.body;
  return isSomewhere && focused !== document.documentElement ? focused : null;
}

/** `byKey` shows the focus also to those who have used the mouse so far. */
export function focusElement(element: HTMLElement, { byKey = false } = {}): void {
  element.focus({ preventScroll: true, ...(byKey && { focusVisible: true }) });
}

let isReturning = false;

/** To where it was before, say, a dialog that is closed now. */
export function returnFocus(element: HTMLElement, how?: { byKey: boolean }): void {
  isReturning = true;
  focusElement(element, how);
  isReturning = false;
}

/** For fields that offer something to whoever comes to them: nobody has come. */
export const isFocusReturning = (): boolean => isReturning;

/** The key belongs to an input method. WebKit reports its last Enter after the composition's end. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229;
}

/** From the content area Tab reaches the new page, and the keys scroll it. */
export const focusContent = (): void => focusElement(els.contentScroll);

export function focusContentIfLost(): void {
  if (!focusedElement()) focusContent();
}

export function isTextEntry(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && target.closest(TEXT_ENTRY) !== null;
}

/** Fields store what was typed when they are left. This does it now; the field keeps the focus. */
export function storeTypedField(within: HTMLElement = document.body): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement) || !within.contains(field)) return;
  field.blur();
  focusElement(field);
}

export const isTextEntryFocused = (): boolean => isTextEntry(document.activeElement);
