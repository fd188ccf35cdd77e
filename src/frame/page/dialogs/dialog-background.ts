// Works out what of the page can't be used because a dialog lies above it. The application lock
// marks elements too, in a book of its own; while it is on, this module leaves the page to it.
import { afterNextFrame } from "../../../basics/common/steps";
import { isPageLocked } from "../page-lock";

/** The open dialogs, the topmost last, each with the elements that it was opened above. */
const covers = new Map<HTMLElement, { behind: Element[]; aboveLock: boolean }>();
/** What elements had before the first dialog covered them: one picture for all dialogs. */
const uncovered = new Map<Element, { inert: boolean; ariaHidden: string | null }>();
let waitingForUnlock: (() => void)[] = [];
let observer: MutationObserver | undefined;

// The lock screen must always take the password, and the live region must always speak.
const NEVER_COVERED = "#lockScreen, #a11yAnnouncer";

const TITLEBAR = "[data-window-drag]";
const WINDOW_BUTTON = "[data-window-button]";
const CONTROLS = "button, a, input, select, textarea, [tabindex]";
const PRESSES = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

/** Covers what is in the page now. Elements that are added later, such as menus, stay usable. */
export function coverPage(overlay: HTMLElement, aboveLock: boolean): void {
  const behind = [...document.body.children].filter(
    (element) => element !== overlay && !element.matches(NEVER_COVERED),
  );
  covers.set(overlay, { behind, aboveLock });
  observer ??= new MutationObserver(updateBackground);
  observer.observe(document.body, { childList: true, attributeFilter: ["class"] });
  if (aboveLock) observer.observe(overlay, { attributeFilter: ["inert"] });
  passPressesToCoveredTitlebar();
  if (isPageLocked()) updateBackground();
  else {
    // The dialog comes first: to mark the page takes as long as to draw it.
    document.addEventListener("beforeinput", refuseBelow, true);
    afterNextFrame(updateBackground);
  }
}

/** The dialog gets the focus a moment later, and what is typed until then would go into the note. */
function refuseBelow(event: Event): void {
  if (!(event.target as Element).closest('[aria-modal="true"]')) event.preventDefault();
}

export function uncoverPage(overlay: HTMLElement): void {
  covers.delete(overlay);
  updateBackground();
}

/** Calls back at once, or after the lock has given the focus back. */
export function whenPageUnlocked(callback: () => void): void {
  if (isPageLocked()) waitingForUnlock.push(callback);
  else callback();
}

function updateBackground(): void {
  document.removeEventListener("beforeinput", refuseBelow, true);
  for (const overlay of covers.keys()) if (!overlay.isConnected) covers.delete(overlay);
  if (isPageLocked()) {
    freeWhatStandsAboveTheLock();
    return;
  }
  const behind = new Set([...covers.values()].flatMap((cover) => cover.behind));
  const topmost = [...covers.keys()].at(-1);
  if (topmost) behind.delete(topmost);
  for (const element of [...uncovered.keys()]) if (!behind.has(element)) uncover(element);
  for (const element of behind) cover(element);
  for (const callback of waitingForUnlock) requestAnimationFrame(callback);
  waitingForUnlock = [];
  if (covers.size === 0) observer?.disconnect();
}

/** The title bar with the window buttons, and the dialog that may be answered while locked. */
function freeWhatStandsAboveTheLock(): void {
  const titlebar = document.getElementById("appTitlebar");
  if (titlebar) uncover(titlebar);
  const dialog = [...covers].filter(([, { aboveLock }]) => aboveLock).at(-1)?.[0];
  if (!dialog) return;
  uncover(dialog);
  if (dialog.hasAttribute("inert")) dialog.removeAttribute("inert");
}

function cover(element: Element): void {
  if (uncovered.has(element)) return;
  uncovered.set(element, {
    inert: element.hasAttribute("inert"),
    ariaHidden: element.getAttribute("aria-hidden"),
  });
  element.setAttribute("inert", "");
  element.setAttribute("aria-hidden", "true");
}

function uncover(element: Element): void {
  const before = uncovered.get(element);
  if (!before) return;
  uncovered.delete(element);
  element.toggleAttribute("inert", before.inert);
  if (before.ariaHidden === null) element.removeAttribute("aria-hidden");
  else element.setAttribute("aria-hidden", before.ariaHidden);
}

/**
 * The title bar is inert then, and presses there would reach the dialog's veil. They are passed on, so
 * that the window can be moved, minimised, maximised and closed at any time. May be called again.
 */
function passPressesToCoveredTitlebar(): void {
  for (const type of PRESSES) document.addEventListener(type, passOn, true);
}

function passOn(event: MouseEvent): void {
  const titlebar = document.querySelector(TITLEBAR);
  const cover = titlebar?.closest("[inert]");
  if (!titlebar || !cover || !isInside(titlebar.getBoundingClientRect(), event)) return;
  // A click made by a key or by code also claims a place, but hits something else there.
  if (event.target !== document.elementFromPoint(event.clientX, event.clientY)) return;
  event.stopPropagation();
  // Keeps the focus in the dialog. Refusing "pointerdown" would also swallow the press itself.
  if (event.type === "mousedown") event.preventDefault();

  // Inert elements are never hit, so the title bar is live for the time of the question.
  cover.removeAttribute("inert");
  const hit = document.elementsFromPoint(event.clientX, event.clientY);
  cover.setAttribute("inert", "");
  const target = hit.find((element) => titlebar.contains(element));
  const control = target?.closest(CONTROLS);
  if (!target || (control && !control.matches(WINDOW_BUTTON))) return;
  const Kind = event.constructor as typeof MouseEvent;
  target.dispatchEvent(new Kind(event.type, event));
}

function isInside(box: DOMRect, { clientX, clientY }: MouseEvent): boolean {
  return clientX >= box.left && clientX < box.right && clientY >= box.top && clientY < box.bottom;
}
