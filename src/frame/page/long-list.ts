// Ten thousand rows take seconds to build and to lay out. So the later ones come in portions: an empty
// block as high as its rows, which becomes the rows when it is scrolled near.

import { type Steps, workInTurns } from "../../basics/common/steps";

/** A list up to this length is built whole. */
export const FIRST_PORTION = 25;
const PORTION = 25;
/** Entries without rows are smaller. */
const CLOUD_PORTION = 50;
const NEAR = "600px 0px";

/** Fills a list that is on the page already, where its first row shows how high the others are. */
export function fillLongList<Item>(
  list: HTMLElement,
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  scroller: HTMLElement,
): void {
  const [first, ...others] = items.slice(0, FIRST_PORTION).map(build);
  if (!first) return;
  list.append(first, ...others);
  if (items.length <= FIRST_PORTION) return;
  const rowHeight = first.getBoundingClientRect().height;
  list.append(...laterEntries(items, build, { scroller, rowHeight }));
}

/**
 * Draws a list that is drawn again and again. Rows that `hasRow` knows stay in the page, and with them
 * the focus and the scrolled place.
 */
export function redrawLongList<Item>(
  list: HTMLElement,
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  hasRow: (item: Item) => boolean,
): void {
  const first = items.slice(0, FIRST_PORTION).map(build);
  // Only on the page does a row tell its height.
  if (first[0] && !first[0].isConnected) list.prepend(first[0]);
  const rowHeight = first[0]?.getBoundingClientRect().height ?? 0;
  placeItems(list, [
    ...first,
    ...laterEntries(items, build, { scroller: list, rowHeight }, hasRow),
  ]);
}

/** The entries of a list that `scroller` scrolls; every row is as high as `rowHeight`. */
export function longListEntries<Item>(
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  place: { scroller: HTMLElement; rowHeight: number },
): HTMLElement[] {
  const entries = items.slice(0, FIRST_PORTION).map(build);
  if (items.length <= FIRST_PORTION) return entries;
  return [...entries, ...laterEntries(items, build, place)];
}

/**
 * Fills a list whose entries stand side by side, as wide as their texts: no empty block can stand in
 * for them. So the list grows whenever its end comes near.
 */
export function fillGrowingList<Item>(
  list: HTMLElement,
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  scroller: HTMLElement,
): void {
  list.append(...items.slice(0, CLOUD_PORTION).map(build));
  if (items.length <= CLOUD_PORTION) return;
  let built = CLOUD_PORTION;
  const end = document.createElement("span");
  list.append(end);
  const grow: IntersectionObserverCallback = (changes, observer) => {
    if (!changes.some(({ isIntersecting }) => isIntersecting)) return;
    end.before(...items.slice(built, built + CLOUD_PORTION).map(build));
    built += CLOUD_PORTION;
    // Observed anew, it tells at once whether the end is still near.
    observer.unobserve(end);
    if (built < items.length) observer.observe(end);
  };
  new IntersectionObserver(grow, { root: scroller, rootMargin: NEAR }).observe(end);
}

function laterEntries<Item>(
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  { scroller, rowHeight }: { scroller: HTMLElement; rowHeight: number },
  hasRow: (item: Item) => boolean = () => false,
): HTMLElement[] {
  if (items.length <= FIRST_PORTION) return [];
  const waiting = new WeakMap<Element, readonly Item[]>();
  function* buildPortions(places: Element[]): Steps<void> {
    for (const place of places) {
      // The list may have been drawn anew.
      const held = place.isConnected ? waiting.get(place) : undefined;
      const [first, ...others] = held?.map(build) ?? [];
      if (!first) continue;
      place.replaceWith(first, ...others);
      // Their layout takes longer than building them, and the turn must end in time.
      first.getBoundingClientRect();
      yield;
    }
  }
  const buildNear: IntersectionObserverCallback = (changes, observer) => {
    const { top, bottom } = scroller.getBoundingClientRect();
    const near = changes.filter(({ isIntersecting }) => isIntersecting);
    const isSeen = ({ boundingClientRect: place }: IntersectionObserverEntry) =>
      place.bottom > top && place.top < bottom;
    const ordered = [...near.filter(isSeen), ...near.filter((change) => !isSeen(change))];
    const places = ordered.map(({ target }) => target);
    for (const place of places) observer.unobserve(place);
    workInTurns(buildPortions(places), () => {});
  };
  const observer = new IntersectionObserver(buildNear, { root: scroller, rootMargin: NEAR });
  const portions: HTMLElement[] = [];
  for (let start = FIRST_PORTION; start < items.length; start += PORTION) {
    const held = items.slice(start, start + PORTION);
    if (held.some(hasRow)) {
      portions.push(...held.map(build));
      continue;
    }
    const portion = document.createElement("div");
    portion.style.height = `${held.length * rowHeight}px`;
    waiting.set(portion, held);
    observer.observe(portion);
    portions.push(portion);
  }
  return portions;
}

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
