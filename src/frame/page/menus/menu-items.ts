// What stands in a menu: tidies lists of entries and writes their markup.
import { escapeHtml } from "../../../basics/common/escape-html";

/** An entry of a flat menu. */
export type SimpleMenuItem =
  | { separator: true }
  | {
      separator?: false;
      /** Markup; the caller has escaped what it put in. */
      label: string;
      /** A destructive action. */
      danger?: boolean;
      /** Becomes the button's `data-*` attributes. */
      data?: Readonly<Record<string, string | number | boolean>>;
    };

/** An entry of a menu with submenus. */
export interface MenuItemDefinition {
  label?: string;
  /** Markup of a small icon. */
  iconSvg?: string;
  badge?: string;
  /** A key combination, already in the page's language. */
  shortcut?: string;
  disabled?: boolean;
  submenu?: MenuItemInput[];
  separator?: boolean;
  /** Gets the click position that the menu was opened with. */
  action?: (clickPos: unknown) => void;
}

/** Lists may hold empty places, so that entries can be written with a condition. */
export type MenuItemInput = MenuItemDefinition | null | undefined | false;

const SUBMENU_ARROW =
  '<svg class="ectx-arrow" width="13" height="13" viewBox="0 0 24 24" aria-hidden="true"><path d="m9 18 6-6-6-6"/></svg>';

export function renderSimpleContextMenuItems(items: readonly SimpleMenuItem[]): string {
  return items
    .map((item) => {
      if (item.separator) return "<hr>";
      const data = Object.entries(item.data ?? {}).map(
        ([name, value]) => ` data-${name}="${escapeHtml(String(value))}"`,
      );
      const look = item.danger ? ' class="danger"' : "";
      return `<button type="button"${look}${data.join("")}>${item.label}</button>`;
    })
    .join("");
}

/** A new list without empty places and without separators at its ends or beside each other. */
export function normalizeMenuItemDefinitions(
  items: readonly MenuItemInput[],
): MenuItemDefinition[] {
  const tidy: MenuItemDefinition[] = [];
  for (const item of items) {
    const last = tidy.at(-1);
    if (!item || (item.separator && (!last || last.separator))) continue;
    tidy.push(
      item.submenu ? { ...item, submenu: normalizeMenuItemDefinitions(item.submenu) } : item,
    );
  }
  if (tidy.at(-1)?.separator) tidy.pop();
  return tidy;
}

export function renderMenuItemsHtml(items: readonly MenuItemInput[]): string {
  return normalizeMenuItemDefinitions(items).map(renderItem).join("");
}

/** The entry that the indexes lead to, level by level, in tidied lists. */
export function findMenuItemByPath(
  items: readonly MenuItemInput[],
  path: readonly number[],
): MenuItemDefinition | null {
  let level = items;
  let found: MenuItemInput = null;
  for (const index of path) {
    found = level[index];
    if (!found) return null;
    level = found.submenu ?? [];
  }
  return found || null;
}

export function isContextMenuSeparatorElement(element: Element): boolean {
  return element.matches('hr, .ectx-sep, [role="separator"]');
}

/** Removes separators at the ends of a menu and beside each other. */
export function normalizeContextMenuSeparators(container: Element): void {
  let follows = true;
  for (const child of [...container.children]) {
    const isSeparator = isContextMenuSeparatorElement(child);
    if (isSeparator && follows) child.remove();
    else follows = isSeparator;
  }
  const last = container.lastElementChild;
  if (last && isContextMenuSeparatorElement(last)) last.remove();
}

function renderItem(item: MenuItemDefinition, index: number): string {
  if (item.separator) return '<div class="ectx-sep"></div>';
  const { iconSvg, badge, shortcut, submenu } = item;
  const classes = ["ectx-item", submenu && "has-submenu", item.disabled && "disabled"];
  const icon = iconSvg ? `<span class="ectx-icon" aria-hidden="true">${iconSvg}</span>` : "";
  const meta = [
    badge && `<span class="ectx-badge">${escapeHtml(badge)}</span>`,
    shortcut && `<kbd class="ectx-shortcut">${escapeHtml(shortcut)}</kbd>`,
    submenu && SUBMENU_ARROW,
  ].filter(Boolean);
  return [
    `<div class="${classes.filter(Boolean).join(" ")}" data-idx="${index}">`,
    `<span class="ectx-label">${icon}<span class="ectx-text">${escapeHtml(item.label ?? "")}</span></span>`,
    meta.length > 0 ? `<span class="ectx-meta">${meta.join("")}</span>` : "",
    submenu ? `<div class="ectx-submenu">${renderMenuItemsHtml(submenu)}</div>` : "",
    "</div>",
  ].join("");
}
