// The open modal dialogs of a page, one above the other, with one contract for focus, keys and
// closing. Owners append the overlay to the body first, and close it only through `destroy`.
import { whenHandsRest } from "../attention";
import {
  focusableElements,
  focusElement,
  focusedElement,
  isComposing,
  isTab,
  isTextEntry,
} from "../focus";
import { focusAgain } from "../focus-keeper";
import { isPageLocked } from "../page-lock";
import { refuseCalmClicks } from "./calm-clicks";
import { coverPage, uncoverPage, whenPageUnlocked } from "./dialog-background";
import { normalizeDialogStructure } from "./dialog-structure";

export type CloseReason = "escape" | "backdrop" | "replaced";

export interface ModalDialogOptions {
  /** The layer over the whole window, a child of the body. */
  overlay: HTMLElement;
  /** The visible surface; by default the overlay's first child. */
  dialog?: HTMLElement | null;
  titleElement?: HTMLElement | null;
  descriptionElement?: HTMLElement | null;
  initialFocus?: HTMLElement | null | (() => HTMLElement | null);
  primaryAction?: HTMLElement | null;
  /** Decides whether to close. Without it nothing but the owner closes the dialog. */
  onRequestClose?: ((reason: CloseReason) => void) | null;
  closeOnBackdrop?: boolean;
  closeOnEscape?: boolean;
  enterActivatesPrimary?: boolean;
  /** `false` leaves this Escape to the page's other handlers. */
  canCloseOnEscape?: () => boolean;
  restoreFocus?: boolean;
  /** Dialogs that take the place of others open above this one: its question still waits. */
  isKept?: boolean;
  /** While the application is locked, the dialog stands above the lock screen and can be answered. */
  aboveLock?: boolean;
  /**
   * Nobody has just asked for it: it takes no answer before the hands have rested, so that no key or
   * click that was meant for something else gives one. A pointer that stays where it was approves
   * nothing at first.
   */
  isUnasked?: boolean;
  /**
   * Lets an unasked dialog give way to whoever writes on in the page below before it takes answers.
   * Called after it has closed; the key already goes into the text.
   */
  onGivenWay?: (() => void) | null;
}

export interface ModalDialogController {
  readonly overlay: HTMLElement;
  readonly dialog: HTMLElement;
  destroy(options?: { restoreFocus?: boolean }): void;
  requestClose(reason: CloseReason): void;
}

interface OpenDialog extends ModalDialogController {
  readonly options: ModalDialogOptions;
  /** Gets the focus when the dialog closes. */
  returnFocus: HTMLElement | null;
  /** Given while the dialog takes no answer yet. */
  endRest: (() => void) | null;
  takeCalmClicks?: () => void;
}

/** They let something happen, unless there is nothing else to choose. */
const APPROVING = ":is(.primary, .danger):not(:only-child)";

/** In the order of opening, the topmost last. */
const activeDialogStack: OpenDialog[] = [];
/** Who had the focus before a dialog that has just closed: a dialog opened next gives it back. */
let owedFocus: HTMLElement | null = null;
/** Gets the focus back with the next frame. */
let nextFocus: HTMLElement | null = null;
let dialogId = 0;

export function manageModalDialog(options: ModalDialogOptions): ModalDialogController {
  const { overlay } = options;
  const dialog = options.dialog ?? overlay?.firstElementChild;
  if (!(overlay instanceof HTMLElement) || !(dialog instanceof HTMLElement)) {
    throw new TypeError("manageModalDialog benötigt Overlay und Dialogelement.");
  }
  const existing = findOpen(overlay);
  if (existing) return existing;

  const open: OpenDialog = {
    overlay,
    dialog,
    options,
    returnFocus: focusedElement() ?? owedFocus,
    endRest: null,
    destroy: ({ restoreFocus = options.restoreFocus ?? true } = {}) => close(open, restoreFocus),
    requestClose: (reason) => options.onRequestClose?.(reason),
  };
  owedFocus = null;
  nextFocus = null;
  describe(dialog, options);
  overlay.toggleAttribute("data-above-lock", options.aboveLock ?? false);
  raiseAboveParent(overlay, options);
  coverPage(overlay, options.aboveLock ?? false);
  document.addEventListener("keydown", handleKeydown, true);
  overlay.addEventListener("mousedown", handleBackdrop);
  activeDialogStack.push(open);
  if (options.isUnasked) {
    restBeforeAnswers(open);
    open.takeCalmClicks = refuseCalmClicks(overlay, APPROVING);
  }
  // Not before the key that opened it has done its work, nor as late as the next frame: what is typed
  // meanwhile would go into the page below.
  setTimeout(() => {
    if (options.aboveLock) focusInitially(open);
    else whenPageUnlocked(() => focusInitially(open));
  });
  return open;
}

export function closeManagedDialog(
  overlay: HTMLElement,
  { restoreFocus = false }: { restoreFocus?: boolean } = {},
): void {
  const open = findOpen(overlay);
  if (!open) {
    overlay.remove();
    return;
  }
  // The owner has to answer whoever waits for the dialog; they would wait forever otherwise.
  try {
    open.requestClose("replaced");
  } catch (error) {
    console.error("Dialog konnte nicht regulär geschlossen werden:", error);
  }
  open.destroy({ restoreFocus });
}

/** Closes every overlay that matches, the topmost first, but for dialogs that are to be kept. */
export function closeManagedDialogs(
  selector: string,
  options: { restoreFocus?: boolean } = {},
): void {
  const level = (overlay: HTMLElement) =>
    activeDialogStack.findIndex((open) => open.overlay === overlay);
  const overlays = [...document.querySelectorAll<HTMLElement>(selector)].filter(
    (overlay) => !findOpen(overlay)?.options.isKept,
  );
  overlays.sort((one, other) => level(other) - level(one));
  for (const overlay of overlays) closeManagedDialog(overlay, options);
}

function findOpen(overlay: HTMLElement): OpenDialog | undefined {
  return activeDialogStack.find((open) => open.overlay === overlay);
}

/** The dialog that answers keys: hidden ones don't, and while locked only one above the lock. */
function topmostDialog(): OpenDialog | undefined {
  const locked = isPageLocked();
  return activeDialogStack.findLast(
    ({ overlay, options }) =>
      (options.aboveLock || !locked) &&
      overlay.isConnected &&
      getComputedStyle(overlay).display !== "none",
  );
}

function describe(dialog: HTMLElement, options: ModalDialogOptions): void {
  dialog.setAttribute("role", "dialog");
  dialog.setAttribute("aria-modal", "true");
  dialog.tabIndex = -1;
  const { title, description } = normalizeDialogStructure(
    dialog,
    options.titleElement,
    options.descriptionElement,
  );
  if (title && !dialog.hasAttribute("aria-label")) {
    dialog.setAttribute("aria-labelledby", ensureId(title, "dialog-title"));
  }
  if (description) {
    dialog.setAttribute("aria-describedby", ensureId(description, "dialog-description"));
  }
}

function ensureId(element: HTMLElement, prefix: string): string {
  if (!element.id) {
    dialogId += 1;
    element.id = `${prefix}-${dialogId}`;
  }
  return element.id;
}

/** The sheets give each kind of overlay its level; one above another dialog may need a higher one. */
function raiseAboveParent(overlay: HTMLElement, { aboveLock = false }: ModalDialogOptions): void {
  const parent = activeDialogStack.findLast(
    (open) => open.overlay.isConnected && (aboveLock || !isPageLocked() || !open.options.aboveLock),
  );
  if (!parent) return;
  const parentLevel = Number.parseInt(getComputedStyle(parent.overlay).zIndex, 10);
  const level = Number.parseInt(getComputedStyle(overlay).zIndex, 10);
  if (!Number.isNaN(parentLevel) && !(level > parentLevel)) {
    overlay.style.zIndex = String(parentLevel + 1);
  }
}

/** The content is out of reach meanwhile, and the focus is on the dialog itself. */
function restBeforeAnswers(open: OpenDialog): void {
  const content = [...open.dialog.children].filter((part) => !part.hasAttribute("inert"));
  for (const part of content) part.setAttribute("inert", "");
  const free = () => {
    open.endRest = null;
    for (const part of content) part.removeAttribute("inert");
  };
  let stop: () => void;
  const rest = () => {
    stop = whenHandsRest(() => {
      // The last key or click on the lock screen must not answer it either.
      if (isPageLocked() && !open.options.aboveLock) return whenPageUnlocked(rest);
      free();
      if ((focusedElement() ?? open.dialog) === open.dialog) focusInitially(open);
    });
  };
  rest();
  open.endRest = () => {
    stop();
    free();
  };
}

function focusInitially(open: OpenDialog): void {
  if (open !== topmostDialog()) return;
  const { dialog, options } = open;
  if (open.endRest) {
    focusElement(dialog);
    return;
  }
  const { initialFocus } = options;
  const wanted = typeof initialFocus === "function" ? initialFocus() : initialFocus;
  const target =
    wanted && !wanted.matches(":disabled") ? wanted : (focusableElements(dialog)[0] ?? dialog);
  focusElement(target);
  if (target instanceof HTMLInputElement && target.type === "text") target.select();
}

function close(open: OpenDialog, restoreFocus: boolean): void {
  const index = activeDialogStack.indexOf(open);
  if (index < 0) return;
  activeDialogStack.splice(index, 1);
  open.endRest?.();
  open.takeCalmClicks?.();
  open.overlay.removeEventListener("mousedown", handleBackdrop);
  // A dialog opened from within this one gives the focus back to where it was before both.
  for (const other of activeDialogStack) {
    if (open.overlay.contains(other.returnFocus)) other.returnFocus = open.returnFocus;
  }
  open.overlay.remove();
  uncoverPage(open.overlay);
  if (!focusedElement()) owedFocus = open.returnFocus;
  if (!restoreFocus) return;
  nextFocus = open.returnFocus;
  requestAnimationFrame(() => giveFocusBack(open.returnFocus));
}

// Whoever writes on before the next frame writes where they were.
document.addEventListener("keydown", () => nextFocus && giveFocusBack(nextFocus), true);

function giveFocusBack(target: HTMLElement | null): void {
  owedFocus = null;
  nextFocus = null;
  if (focusedElement()) return;
  const below = topmostDialog();
  if (!focusAgain(target) && below) focusElement(below.dialog);
}

function handleKeydown(event: KeyboardEvent): void {
  const open = topmostDialog();
  if (!open || isComposing(event) || isInMenuAbove(open, event.target)) return;
  if (open.endRest) refuseAnswer(open, event);
  else if (event.key === "Escape") handleEscape(open, event);
  else if (event.key === "Enter") handleEnter(open, event);
  else if (isTab(event)) keepFocusInside(open.dialog, event);
}

function refuseAnswer(open: OpenDialog, event: KeyboardEvent): void {
  const { dialog, options, returnFocus } = open;
  const isText = event.key.length === 1 && !event.ctrlKey && !event.altKey && !event.metaKey;
  if (options.onGivenWay && isText && returnFocus?.isConnected && isTextEntry(returnFocus)) {
    close(open, false);
    focusElement(returnFocus);
    options.onGivenWay();
  } else if (["Escape", "Enter"].includes(event.key) || isTab(event)) {
    event.preventDefault();
    event.stopPropagation();
    focusElement(dialog);
  }
}

/** A menu opened from within the dialog has its own keys, and ends before the dialog does. */
function isInMenuAbove({ overlay }: OpenDialog, target: EventTarget | null): boolean {
  const menu = target instanceof Element ? target.closest(".context-menu, .ectx-menu") : null;
  return menu !== null && !overlay.contains(menu) && !menu.closest("[inert]");
}

function handleEscape(open: OpenDialog, event: KeyboardEvent): void {
  const { closeOnEscape = true, canCloseOnEscape } = open.options;
  if (!closeOnEscape || canCloseOnEscape?.() === false) return;
  event.preventDefault();
  event.stopPropagation();
  // A key that is held down closes one dialog, not all of them.
  if (!event.repeat) open.requestClose("escape");
}

function handleEnter({ options }: OpenDialog, event: KeyboardEvent): void {
  const { enterActivatesPrimary, primaryAction } = options;
  if (!enterActivatesPrimary || !primaryAction) return;
  const usesEnter =
    'textarea, button, a, summary, [contenteditable]:not([contenteditable="false"])';
  if (event.target instanceof Element && event.target.closest(usesEnter)) return;
  event.preventDefault();
  if (!event.repeat) primaryAction.click();
}

/** For the Tab key: behind the last element comes the first one again. */
export function keepFocusInside(dialog: HTMLElement, event: KeyboardEvent): void {
  const stops = focusableElements(dialog);
  const focused = document.activeElement;
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const isInside = dialog.contains(focused) && (focused !== dialog || !event.shiftKey);
  if (isInside && focused !== edge && stops.length > 0) return;
  event.preventDefault();
  focusElement((event.shiftKey ? stops.at(-1) : stops[0]) ?? dialog, { byKey: true });
}

function handleBackdrop(event: MouseEvent): void {
  const overlay = event.currentTarget as HTMLElement;
  const open = findOpen(overlay);
  if (event.target !== overlay || !open) return;
  // The focus stays in the dialog.
  if (open.dialog !== overlay) event.preventDefault();
  if (open.options.closeOnBackdrop && !open.endRest) open.requestClose("backdrop");
}
