import type { Steps } from "../../basics/common/steps";

/** The engine lays out at once what it gets at once: a book as a whole would stop the window. */
const BLOCKS_IN_STEP = 20;
/** A new page is laid out anyway, and these blocks with it cost less than a step of their own. */
const FIRST_BLOCKS = 40;

/**
 * Makes the pane show `next`, which holds one element for each block. Equal blocks at the beginning
 * and the end stay as they are: their pictures and lines are not laid out again.
 */
export function* showChangedBlocks(pane: HTMLElement, next: HTMLElement): Steps<void> {
  const known = pane.firstElementChild;
  const hasSameRoot = known?.cloneNode().isEqualNode(next.cloneNode()) === true;
  const shown = known && hasSameRoot ? known : (next.cloneNode() as Element);
  if (shown !== known) pane.replaceChildren(shown);
  const old = Array.from(shown.childNodes);
  const blocks = Array.from(next.childNodes);
  const shorter = Math.min(old.length, blocks.length);
  let start = 0;
  while (start < shorter && isSame(old[start], blocks[start])) start += 1;
  let end = 0;
  while (end < shorter - start && isSame(old.at(-1 - end), blocks.at(-1 - end))) end += 1;

  const following = old[old.length - end] ?? null;
  const outdated = old.slice(start, old.length - end);
  const changed = blocks.slice(start, blocks.length - end);
  if (old.length === 0 && changed.length <= FIRST_BLOCKS) shown.append(...changed.splice(0));
  while (changed.length > 0) {
    const portion = document.createDocumentFragment();
    portion.append(...changed.splice(0, BLOCKS_IN_STEP));
    shown.insertBefore(portion, outdated[0] ?? following);
    // One portion for the other: the text keeps its height, and the reader their place.
    for (const node of outdated.splice(0, BLOCKS_IN_STEP)) node.remove();
    // Makes the engine lay them out now, within the time of this step. The last ones the frame does.
    if (changed.length > 0) void pane.scrollHeight;
    yield;
  }
  for (const node of outdated) node.remove();
  // A click changes a box without changing its markup.
  for (const box of shown.querySelectorAll("input")) box.checked = box.defaultChecked;
}

function isSame(a: Node | undefined, b: Node | undefined): boolean {
  return a?.isEqualNode(b ?? null) ?? false;
}
