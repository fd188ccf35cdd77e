// The right-click menu of the editor and the preview, with submenus.
import { t } from "../../../i18n/page/i18n";
import { closeHtmlContextMenu, createHtmlContextMenu } from "./context-menu";
import {
  findMenuItemByPath,
  type MenuItemInput,
  normalizeMenuItemDefinitions,
  renderMenuItemsHtml,
} from "./menu-items";
import { type MenuPoint, setEditorSubmenuExpanded } from "./menu-position";

/** Leaves time to reach a submenu across a corner of its neighbours. */
const SUBMENU_HIDE_DELAY_MS = 150;

/** What the menu needs of a mouse event; opened by a key, it gets a record of the same form. */
export interface MenuRequest extends MenuPoint {
  preventDefault(): void;
  currentTarget: EventTarget | null;
}

/**
 * The list is tidied once and kept for the clicks. Rendering tidies it again, which changes
 * nothing in a tidy list, so each `data-idx` in the markup is also the index of its entry in
 * `definitions`.
 */
export function showEditorRightClickMenu(
  event: MenuRequest,
  items: readonly MenuItemInput[],
  clickPos: unknown,
  trigger?: HTMLElement | null,
): void {
  event.preventDefault();
  const definitions = normalizeMenuItemDefinitions(items);
  const target = event.currentTarget instanceof HTMLElement ? event.currentTarget : undefined;
  const menu = createHtmlContextMenu({
    className: "ectx-menu",
    html: renderMenuItemsHtml(definitions),
    trigger: trigger ?? target,
    label: t("app.ctx.editor"),
    position: event,
  });
  for (const item of menu.querySelectorAll<HTMLElement>(".has-submenu")) showSubmenuOnHover(item);
  // One listener serves every level, since `closest` finds the innermost entry around the click. A
  // disabled entry or one with a submenu does nothing here, and the menu stays open.
  menu.addEventListener("click", (click) => {
    const item = (click.target as Element).closest<HTMLElement>(".ectx-item");
    if (!item || item.matches(".disabled")) return;
    const definition = findMenuItemByPath(definitions, pathOf(item));
    if (!definition || definition.submenu) return;
    click.stopPropagation();
    closeHtmlContextMenu(menu, { reason: "action" });
    definition.action?.(clickPos);
  });
}

/**
 * Climbs from the entry to the top level and puts each index in front. The second entry in the
 * submenu of the fourth yields [3, 1], the order in which `findMenuItemByPath` descends.
 */
function pathOf(item: HTMLElement): number[] {
  const path: number[] = [];
  let level: HTMLElement | null | undefined = item;
  while (level) {
    path.unshift(Number(level.dataset.idx));
    // `closest` also tests the element it starts from, so without the step to the parent the loop
    // would never end.
    level = level.parentElement?.closest<HTMLElement>(".ectx-item");
  }
  return path;
}

function showSubmenuOnHover(item: HTMLElement): void {
  let hiding: ReturnType<typeof setTimeout> | undefined;
  const submenu = item.querySelector(":scope > .ectx-submenu");
  const stay = () => clearTimeout(hiding);
  item.addEventListener("pointerenter", () => {
    stay();
    // Neighbours close at once, as their own delay may still be running and two submenus would
    // overlap.
    for (const sibling of item.parentElement?.querySelectorAll(":scope > .has-submenu") ?? []) {
      if (sibling !== item) setEditorSubmenuExpanded(sibling, false);
    }
    setEditorSubmenuExpanded(item, true);
  });
  item.addEventListener("pointerleave", () => {
    stay();
    hiding = setTimeout(() => {
      // Focus is checked when the delay ends, so a submenu in use by the keyboard stays open after
      // the pointer has left.
      if (!item.contains(document.activeElement)) setEditorSubmenuExpanded(item, false);
    }, SUBMENU_HIDE_DELAY_MS);
  });
  submenu?.addEventListener("pointerenter", stay);
  submenu?.addEventListener("focusin", stay);
}
