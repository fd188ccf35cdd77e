// Where the keyboard goes on when the page that had the focus is gone.
import { focusElement, focusedElement } from "./dialog-focus";
import { els } from "./state";

/** From the content area Tab reaches the new page, and the keys scroll it. */
export const focusContent = (): void => focusElement(els.contentScroll);

export function focusContentIfLost(): void {
  if (!focusedElement()) focusContent();
}
