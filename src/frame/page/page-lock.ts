// Takes the whole page out of use while the application is locked, except for the lock screen and
// the window buttons. Hiding alone would not keep keys and screen readers away.
import { restPackSheet } from "../../looks/page/pack-overlay";
import { hideTooltip } from "./tooltip";

const LOCKED_TITLEBAR_PARTS = [
  "titlebarBurgerBtn",
  "titlebarSidebarBtn",
  "titlebarWikiSwitchBtn",
  "d2TitlebarSearchSlot",
  "titlebarSyncStatus",
  "titlebarActionsSlot",
  "titlebarHelpSlot",
  "titlebarLangBtn",
  "titlebarPluginsBtn",
  "titlebarThemeBtn",
  "titlebarSettingsBtn",
];

/** The question about closing the window may be answered above the lock screen. */
const USABLE = "#lockScreen, #appTitlebar, [data-above-lock]";

/** Only what the lock itself has made inert: open dialogs keep a record of their own. */
const appLockInertedElements = new Set<Element>();
let appLockBodyObserver: MutationObserver | null = null;

/** Listeners on the whole document ask: no inert element keeps keys and clicks from them. */
export const isPageLocked = (): boolean => document.body.classList.contains("app-locked");

/** Every locking and unlocking comes through here. */
export function setPageLocked(locked: boolean): void {
  document.body.classList.toggle("app-locked", locked);
  hideTooltip();
  // A pack's sheet could lift notes above the lock screen.
  restPackSheet(locked);
  if (locked) {
    lockPage();
    // Toasts, menus and dialogs that appear during the lock.
    appLockBodyObserver ??= new MutationObserver(lockPage);
    appLockBodyObserver.observe(document.body, { childList: true });
    return;
  }
  appLockBodyObserver?.disconnect();
  appLockBodyObserver = null;
  for (const element of appLockInertedElements) element.removeAttribute("inert");
  appLockInertedElements.clear();
}

export function lockElementInert(element: Element | null): void {
  if (!element || element.hasAttribute("inert")) return;
  element.setAttribute("inert", "");
  appLockInertedElements.add(element);
}

function lockPage(): void {
  for (const child of document.body.children) if (!child.matches(USABLE)) lockElementInert(child);
  for (const id of LOCKED_TITLEBAR_PARTS) lockElementInert(document.getElementById(id));
}
