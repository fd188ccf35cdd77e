// Where the keyboard goes on when the page that had the focus is gone.
import { focusElement, focusedElement } from "./dialog-focus";
import { els } from "./state";

/** The content area: from there Tab reaches the new page, and the keys scroll it. */
export function focusContent(): void {
  els.contentScroll.tabIndex = -1;
  focusElement(els.contentScroll);
}

export function focusContentIfLost(): void {
  if (!focusedElement()) focusContent();
}
