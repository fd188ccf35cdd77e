// Small surfaces that float beside what opened them, such as pickers. At most one is open.

import { keepFocusInside } from "../../frame/page/dialogs/dialog-stack";
import { focusedElement, isTab } from "../../frame/page/focus";
import { focusAgain } from "../../frame/page/focus-keeper";
import { rememberDismissal } from "../../frame/page/menus/menu-button";
import { getContextMinTop } from "../../frame/page/menus/menu-position";
import { animateIn, animateOut } from "../../frame/page/motion";

/** What the surface opens below, or its upper left corner in the window. */
export type PopoverPlace = HTMLElement | { left?: number; top?: number };

const GAP = 6;
const MARGIN = 8;

let closeOpen: (() => void) | null = null;

/**
 * Shows the surface until a press outside, Escape or the returned function closes it. A focus inside
 * then goes back to where it was.
 */
export function openPopover(
  surface: HTMLElement,
  place: PopoverPlace,
  onClosed?: () => void,
): () => void {
  closeOpen?.();
  const opener = place instanceof HTMLElement ? place : focusedElement();
  const showState = (isOpen: boolean) => {
    if (opener?.hasAttribute("aria-haspopup")) opener.setAttribute("aria-expanded", `${isOpen}`);
  };
  const listening = new AbortController();
  const end = (remove: () => void) => {
    if (listening.signal.aborted) return;
    listening.abort();
    closeOpen = null;
    showState(false);
    const hadFocus = surface.contains(document.activeElement);
    remove();
    if (hadFocus) focusAgain(opener);
    onClosed?.();
  };
  const close = () =>
    end(() => {
      // The second press of a double click must not choose again while the surface fades.
      for (const type of ["mousedown", "click"]) surface.addEventListener(type, swallow, true);
      animateOut(surface, () => surface.remove());
    });
  closeOpen = () => end(() => surface.remove());

  showState(true);
  document.body.append(surface);
  placePopover(surface, place);
  animateIn(surface);
  const options = { capture: true, signal: listening.signal };
  document.addEventListener(
    "pointerdown",
    ({ target }) => {
      if (surface.contains(target as Node)) return;
      if (opener?.contains(target as Node)) rememberDismissal(opener);
      close();
    },
    options,
  );
  document.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Escape") return;
      event.preventDefault();
      event.stopPropagation();
      close();
    },
    options,
  );
  // A key may have opened a dialog, which the surface would hide.
  document.addEventListener(
    "focusin",
    ({ target }) => (target as Element).closest('[aria-modal="true"]') && close(),
    options,
  );
  surface.addEventListener("keydown", (event) => {
    if (isTab(event)) keepFocusInside(surface, event);
  });
  return close;
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Keeps the surface inside the window, also after it has grown. */
export function placePopover(surface: HTMLElement, place: PopoverPlace): void {
  const { left = 20, top = 20 } = place instanceof HTMLElement ? below(place) : place;
  const { offsetWidth, offsetHeight } = surface;
  const leftmost = Math.min(left, window.innerWidth - offsetWidth - MARGIN);
  const topmost = Math.min(top, window.innerHeight - offsetHeight - MARGIN);
  surface.style.left = `${Math.max(leftmost, 4)}px`;
  surface.style.top = `${Math.max(topmost, getContextMinTop())}px`;
}

function below(anchor: HTMLElement): { left: number; top: number } {
  const { left, bottom } = anchor.getBoundingClientRect();
  return { left, top: bottom + GAP };
}
