// Puts a newly drawn page into the content area. Pages are drawn again while they are in use, so the
// focus goes to what had it: the element with the same id, or the same entry in the same list. When
// that entry has left the list, the one that took its place gets the focus.
import { els } from "../../frame/page/state";

/** What names the entry that a row or one of its controls belongs to. */
const ENTRY_KEYS = ["data-relpath", "data-restore", "data-select", "data-tag"];

/** `fill` adds what can be built only once the page has its place and size. */
export function replaceContent(page: HTMLElement, fill = () => {}): void {
  const findFocused = focusedPlace();
  els.contentScroll.replaceChildren(page);
  fill();
  findFocused?.()?.focus({ preventScroll: true });
}

function focusedPlace(): (() => HTMLElement | null | undefined) | null {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || !els.contentScroll.contains(focused)) return null;
  const { id } = focused;
  if (id) return () => document.getElementById(id);
  const key = ENTRY_KEYS.find((name) => focused.hasAttribute(name));
  const list = focused.closest("[id]");
  if (!key || !list) return null;

  const selector = `#${CSS.escape(list.id)} [${key}]`;
  const places = () => [...document.querySelectorAll<HTMLElement>(selector)];
  const entry = focused.getAttribute(key);
  const index = places().indexOf(focused);
  return () => {
    const now = places();
    const same = now.find((place) => place.getAttribute(key) === entry);
    return same ?? now[index === now.length ? index - 1 : index];
  };
}
