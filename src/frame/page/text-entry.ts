// Where keys write text.
import { focusElement } from "./dialog-focus";

const TEXT_ENTRY = "input, textarea, select, .cm-editor, [contenteditable='true']";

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
