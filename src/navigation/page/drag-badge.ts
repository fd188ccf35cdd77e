// What hangs at the pointer while an entry is dragged.
import { element } from "../../frame/page/element";

/**
 * The badge is in the page at once, but has no place until moveDragBadge is called. The caller
 * keeps the element and has to remove it.
 */
export function createDragBadge(title: string, icon = "📄"): HTMLElement {
  const badge = element(
    "div",
    { class: "d4-drag-floating-badge" },
    element("span", { class: "d4-dfb-icon", "aria-hidden": "true" }, icon),
    element("span", { class: "d4-dfb-title" }, title),
  );
  document.body.append(badge);
  return badge;
}

/**
 * Takes viewport coordinates: a pointer at 40, 25 gives left 40px and top 25px.
 */
export function moveDragBadge(badge: HTMLElement, { clientX, clientY }: MouseEvent): void {
  badge.style.left = `${clientX}px`;
  badge.style.top = `${clientY}px`;
}
