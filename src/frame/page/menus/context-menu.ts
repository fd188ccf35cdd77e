// The menus of the page: at most one is open, and all have the same keys, roles and ways to close.
// Callers bring the content, act on clicks in the element they get back, and close it themselves.
import { t } from "../../../i18n/page/i18n";
import { element } from "../element";
import { focusElement, focusedElement, isTab } from "../focus";
import { focusAgain } from "../focus-keeper";
import { normalizeContextMenuSeparators } from "./menu-items";
import { type MenuPoint, positionHtmlContextMenu, setEditorSubmenuExpanded } from "./menu-position";

interface MenuOwner {
  /** Opened the menu; gets the focus back. */
  trigger?: HTMLElement | null;
  /** Accessible name. */
  label?: string;
  /** Runs when the menu closes without one of its entries having been chosen. */
  onDismiss?: (() => void) | null;
}

export interface ContextMenuOptions extends MenuOwner {
  className?: string;
  /** Markup of the content. */
  html?: string;
  /** Without a point the menu opens below its trigger. */
  position?: Partial<MenuPoint> | null;
}

interface OpenMenu {
  menu: HTMLElement;
  trigger: HTMLElement | null;
  onDismiss: (() => void) | null;
  /** Ends the listeners of this menu. */
  listening: AbortController;
}

let activeHtmlContextMenu: OpenMenu | null = null;

export function isContextMenuOpen(): boolean {
  return activeHtmlContextMenu !== null;
}

export function createHtmlContextMenu({
  className = "context-menu",
  html = "",
  trigger = focusedElement(),
  label,
  position = null,
  onDismiss = null,
}: ContextMenuOptions): HTMLElement {
  const menu = element("div", { class: className });
  menu.innerHTML = html;
  document.body.append(menu);
  manageHtmlContextMenu(menu, { trigger, label, onDismiss });
  positionHtmlContextMenu(menu, { ...position, anchorEl: trigger });
  return menu;
}

/** Makes an element that is already in the page the open menu. */
export function manageHtmlContextMenu(
  menu: HTMLElement,
  { trigger = focusedElement(), label = t("app.ctx.default"), onDismiss = null }: MenuOwner = {},
): HTMLElement {
  closeHtmlContextMenu(undefined, { restoreFocus: false });
  const listening = new AbortController();
  activeHtmlContextMenu = { menu, trigger, onDismiss, listening };
  describeMenu(menu, label);
  normalizeContextMenuSeparators(menu);

  const { signal } = listening;
  const closeOnPressOutside = ({ target }: Event) => {
    if (!menu.contains(target as Node)) closeHtmlContextMenu(menu);
  };
  document.addEventListener("pointerdown", closeOnPressOutside, { capture: true, signal });
  // Another window has the keys now.
  window.addEventListener("blur", () => closeHtmlContextMenu(menu), { signal });
  // A dialog that came by itself, which the menu would hide while presses go through to it.
  const closeForDialog = ({ target }: Event) => {
    const isBelow = !menu.contains(target as Node);
    if (isBelow && (target as Element).closest('[aria-modal="true"]')) {
      closeHtmlContextMenu(menu, { restoreFocus: false });
    }
  };
  document.addEventListener("focusin", closeForDialog, { signal });
  menu.addEventListener("keydown", (event) => handleKey(menu, event), { signal });
  requestAnimationFrame(() => {
    // The pointer may have been quicker.
    if (menu.contains(document.activeElement)) return;
    const first = menu.isConnected && usableItems(menu)[0];
    if (first) focusContextMenuItem(first, { byKey: false });
  });
  return menu;
}

/** The reason "action" tells that an entry was chosen; every other close dismisses the menu. */
export function closeHtmlContextMenu(
  menu: HTMLElement | null | undefined = activeHtmlContextMenu?.menu,
  { restoreFocus = true, reason = "dismiss" }: { restoreFocus?: boolean; reason?: string } = {},
): void {
  const open = activeHtmlContextMenu;
  if (!open || open.menu !== menu) return;
  activeHtmlContextMenu = null;
  open.listening.abort();
  open.menu.remove();
  if (restoreFocus) focusAgain(open.trigger);
  if (reason !== "action") open.onDismiss?.();
}

/** The entries of a menu or submenu that the keys reach. */
export function getContextMenuItems(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(':scope > [role^="menuitem"]')].filter(
    (item) => item.getAttribute("aria-disabled") !== "true" && item.getClientRects().length > 0,
  );
}

/** Makes the item the menu's only tab stop and focuses it. */
export function focusContextMenuItem(item: HTMLElement, { byKey = true } = {}): void {
  const root = item.closest(".context-menu, .ectx-menu");
  for (const other of root?.querySelectorAll<HTMLElement>('[role^="menuitem"][tabindex="0"]') ??
    []) {
    other.tabIndex = -1;
  }
  item.tabIndex = 0;
  focusElement(item, { byKey });
  item.scrollIntoView?.({ block: "nearest" });
}

export function isContextMenuKeyboardEvent({ key, code, shiftKey }: KeyboardEvent): boolean {
  if (["ContextMenu", "Menu", "Apps"].includes(key) || code === "ContextMenu") return true;
  return shiftKey && (key === "F10" || code === "F10");
}

function describeMenu(menu: HTMLElement, label: string): void {
  menu.setAttribute("role", "menu");
  menu.setAttribute("aria-label", label);
  // A press on a heading inside keeps the focus, and with it the keys, in the menu.
  menu.tabIndex = -1;
  for (const button of menu.querySelectorAll<HTMLElement>(":scope > button")) {
    // One of several, of which one holds.
    const isChoice = button.hasAttribute("aria-checked");
    button.setAttribute("role", isChoice ? "menuitemradio" : "menuitem");
    button.tabIndex = -1;
  }
  for (const separator of menu.querySelectorAll(".ectx-sep")) {
    separator.setAttribute("role", "separator");
  }
  for (const submenu of menu.querySelectorAll(".ectx-submenu")) {
    submenu.setAttribute("role", "menu");
    submenu.setAttribute("aria-hidden", "true");
    const name = submenu.parentElement?.querySelector(":scope > .ectx-label")?.textContent?.trim();
    if (name) submenu.setAttribute("aria-label", name);
  }
  for (const item of menu.querySelectorAll<HTMLElement>(".ectx-item")) {
    item.setAttribute("role", "menuitem");
    item.tabIndex = -1;
    if (item.matches(".disabled")) item.setAttribute("aria-disabled", "true");
    if (item.matches(".has-submenu")) {
      item.setAttribute("aria-haspopup", "menu");
      item.setAttribute("aria-expanded", "false");
    }
  }
}

function handleKey(menu: HTMLElement, event: KeyboardEvent): void {
  const focused = focusedElement();
  const submenu = focused?.closest<HTMLElement>(".ectx-submenu") ?? null;
  const items = usableItems(focused?.closest('[role="menu"]') ?? menu);
  const position = Math.max(0, focused ? items.indexOf(focused) : 0);
  const step = { ArrowDown: position + 1, ArrowUp: position - 1, Home: 0, End: -1 }[event.key];
  const item = focused?.matches('[role^="menuitem"]') ? focused : null;

  if (event.key === "Escape" || isTab(event)) {
    if (event.key === "Escape") event.stopPropagation();
    closeHtmlContextMenu(menu);
  } else if (step !== undefined) {
    const next = items.at(step % items.length);
    if (!next) return;
    focusContextMenuItem(next);
  } else if (event.key === "ArrowRight") {
    if (!item || !openSubmenu(item)) return;
  } else if (event.key === "ArrowLeft") {
    const parent = submenu?.parentElement;
    if (!parent) return;
    setEditorSubmenuExpanded(parent, false);
    focusContextMenuItem(parent);
  } else if (event.key === "Enter" || event.key === " ") {
    if (!item) return;
    const isUsable = item.getAttribute("aria-disabled") !== "true" && !event.repeat;
    if (isUsable && !openSubmenu(item)) item.click();
  } else {
    return;
  }
  event.preventDefault();
}

function openSubmenu(item: HTMLElement): boolean {
  if (!setEditorSubmenuExpanded(item, true)) return false;
  const first = getContextMenuItems(item.querySelector(":scope > .ectx-submenu") as Element)[0];
  if (first) focusContextMenuItem(first);
  return true;
}

/** A disabled button can't take the focus; the arrow keys would get stuck on it. */
function usableItems(container: Element): HTMLElement[] {
  return getContextMenuItems(container).filter((item) => !item.matches(":disabled"));
}
