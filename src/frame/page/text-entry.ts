// Where keys write text.

const TEXT_ENTRY = "input, textarea, select, .cm-editor, [contenteditable='true']";

export function isTextEntry(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && target.closest(TEXT_ENTRY) !== null;
}

export const isTextEntryFocused = (): boolean => isTextEntry(document.activeElement);
