// Where a page's lists were scrolled to when the user left it: whoever works through a list opens an
// entry, comes back and goes on.
import { els } from "../state";

type Offsets = [id: string, offset: number][];

const places = new Map<string, Offsets>();

/** Runs while the page that is left still stands there. */
export function rememberPlace(hash: string): void {
  // The start page begins at its top.
  if (hash !== "#home") places.set(hash, scrolledLists());
}

export const leftPlace = (hash: string): Offsets => places.get(hash) ?? [];

/** The content area itself is one of them. */
export function scrolledLists(): Offsets {
  return [els.contentScroll, ...els.contentScroll.querySelectorAll("[id]")]
    .filter(({ scrollTop }) => scrollTop > 0)
    .map(({ id, scrollTop }) => [id, scrollTop]);
}
