// Puts a newly drawn page into the content area. Pages are drawn again while they are in use, so the
// focus goes to what had it: the element with the same id, or the same note in the same list.
import { els } from "../../frame/page/state";

export function replaceContent(page: HTMLElement): void {
  const focused = focusedPlace();
  els.contentScroll.replaceChildren(page);
  if (focused) page.querySelector<HTMLElement>(focused)?.focus({ preventScroll: true });
}

function focusedPlace(): string | null {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || !els.contentScroll.contains(focused)) return null;
  if (focused.id) return `#${CSS.escape(focused.id)}`;
  const { relpath } = focused.dataset;
  const list = focused.closest("[id]");
  if (relpath === undefined || !list) return null;
  return `#${CSS.escape(list.id)} [data-relpath="${CSS.escape(relpath)}"]`;
}
