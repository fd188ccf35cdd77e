/**
 * Makes the pane show `next`, which holds one element for each block. Equal blocks at the beginning
 * and the end stay as they are: their pictures and lines are not laid out again.
 */
export function showChangedBlocks(pane: HTMLElement, next: HTMLElement): void {
  const shown = pane.firstElementChild;
  const hasSameRoot = shown?.cloneNode().isEqualNode(next.cloneNode());
  if (!shown || !hasSameRoot) {
    pane.replaceChildren(next);
    return;
  }
  const old = Array.from(shown.childNodes);
  const blocks = Array.from(next.childNodes);
  const shorter = Math.min(old.length, blocks.length);
  let start = 0;
  while (start < shorter && isSame(old[start], blocks[start])) start += 1;
  let end = 0;
  while (end < shorter - start && isSame(old.at(-1 - end), blocks.at(-1 - end))) end += 1;

  const following = old[old.length - end] ?? null;
  for (const node of old.slice(start, old.length - end)) node.remove();
  const changed = document.createDocumentFragment();
  changed.append(...blocks.slice(start, blocks.length - end));
  shown.insertBefore(changed, following);
  // A click changes a box without changing its markup.
  for (const box of shown.querySelectorAll("input")) box.checked = box.defaultChecked;
}

function isSame(a: Node | undefined, b: Node | undefined): boolean {
  return a?.isEqualNode(b ?? null) ?? false;
}
