/**
 * Gives a list its items in their order and leaves alone what is in place: an element that moves
 * loses the focus and is styled anew.
 */
export function placeItems(list: Element, items: readonly Element[]): void {
  const wanted = new Set(items);
  for (const child of [...list.children]) if (!wanted.has(child)) child.remove();
  let at = list.firstElementChild;
  for (const item of items) {
    if (item === at) at = at.nextElementSibling;
    else list.insertBefore(item, at);
  }
}
