// Places menus inside the window, below the title bar.

const MARGIN = 4;
/** A menu with less room below its anchor may flip above it. */
const ENOUGH_ROOM = 180;
const LEAST_HEIGHT = 160;

export interface MenuPoint {
  clientX: number;
  clientY: number;
}

/** At the point when there is one, else below the anchor, or above it where more room is. */
export function positionHtmlContextMenu(
  menu: HTMLElement,
  {
    clientX,
    clientY,
    anchorEl = null,
    offsetY = 4,
  }: Partial<MenuPoint> & { anchorEl?: Element | null; offsetY?: number },
): void {
  const { innerWidth, innerHeight } = window;
  const minTop = getContextMinTop();
  const point =
    Number.isFinite(clientX) && Number.isFinite(clientY)
      ? { x: clientX as number, y: clientY as number }
      : null;
  const anchor = point ? null : anchorEl?.getBoundingClientRect();
  const wantedTop = point?.y ?? (anchor ? anchor.bottom + offsetY : offsetY);

  // Submenus stick out of their menu, so it can't scroll.
  const scrolls = !menu.querySelector(".ectx-submenu, .has-submenu");
  const limitHeight = (height: number) => {
    if (scrolls) menu.style.maxHeight = `${height}px`;
  };
  menu.style.overflow = scrolls ? "hidden auto" : "visible";
  menu.style.maxHeight = "none";
  limitHeight(innerHeight - minTop - 12);
  menu.style.left = "0";
  menu.style.top = "0";
  const { height } = menu.getBoundingClientRect();

  let top = wantedTop;
  if (point) {
    if (wantedTop + height > innerHeight - 8) top = innerHeight - height - 8;
  } else if (!anchor) {
    top = Math.min(wantedTop, innerHeight - height - MARGIN);
  } else if (wantedTop + height > innerHeight - MARGIN) {
    const roomBelow = innerHeight - wantedTop - MARGIN;
    const roomAbove = anchor.top - offsetY - minTop;
    const staysBelow = roomBelow >= ENOUGH_ROOM || roomBelow >= roomAbove;
    limitHeight(Math.max(LEAST_HEIGHT, staysBelow ? roomBelow : roomAbove));
    if (!staysBelow) top = anchor.top - menu.getBoundingClientRect().height - offsetY;
  }
  // The engine makes a menu wider by its scroll bar only where it stands for sure. With large text the
  // heights of a menu that fits differ by what they are rounded.
  if (scrolls && menu.scrollHeight > menu.clientHeight + 1) menu.style.overflowY = "scroll";
  const { width } = menu.getBoundingClientRect();
  const left = Math.min(point?.x ?? anchor?.left ?? MARGIN, innerWidth - width - MARGIN);
  menu.style.left = `${Math.max(left, MARGIN)}px`;
  menu.style.top = `${Math.max(top, minTop)}px`;
}

/** Shows or hides the submenu of an entry, on the side where it has room. */
export function setEditorSubmenuExpanded(item: Element, expanded: boolean): boolean {
  const submenu = item.querySelector<HTMLElement>(":scope > .ectx-submenu");
  if (!submenu) return false;
  submenu.style.display = expanded ? "block" : "none";
  submenu.setAttribute("aria-hidden", String(!expanded));
  item.setAttribute("aria-expanded", String(expanded));
  if (!expanded) return true;

  const { innerWidth, innerHeight } = window;
  const minTop = getContextMinTop();
  const scrolls = !submenu.querySelector(".ectx-submenu");
  submenu.style.maxHeight = scrolls ? `${innerHeight - minTop - 12}px` : "none";
  submenu.style.overflow = scrolls ? "hidden auto" : "visible";
  Object.assign(submenu.style, { left: "100%", right: "auto", top: "-6px" });
  const entry = item.getBoundingClientRect();
  const { width, height } = submenu.getBoundingClientRect();
  if (entry.right + width > innerWidth) {
    Object.assign(submenu.style, { left: "auto", right: "100%" });
  }
  if (entry.top + height > innerHeight - 8) {
    const top = Math.max(minTop, innerHeight - height - 8);
    submenu.style.top = `${top - entry.top}px`;
  }
  return true;
}

/** Where a menu opens for an element when a key asked for it. */
export function contextMenuPointForElement(element: Element): MenuPoint {
  const { left, bottom } = element.getBoundingClientRect();
  return {
    clientX: Math.min(Math.max(left, 4), window.innerWidth - 8),
    clientY: Math.min(Math.max(bottom + 4, 4), window.innerHeight - 8),
  };
}

/** Menus never cover the title bar. */
export function getContextMinTop(): number {
  const bottom = document.getElementById("appTitlebar")?.getBoundingClientRect().bottom ?? 0;
  return bottom > 0 ? Math.round(bottom + 4) : 8;
}
