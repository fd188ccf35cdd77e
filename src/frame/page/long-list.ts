// Ten thousand rows take seconds to build and to lay out. So the later ones come in portions: an empty
// block as high as its rows, which becomes the rows when it is scrolled near and stands there again
// when they are far away.

import { type Steps, workInTurns } from "../../basics/common/steps";

/** A list up to this length is built whole. */
export const FIRST_PORTION = 16;
const PORTION = 16;
/** Where somebody has scrolled far, those above the visible ones are not worth the time. */
const MOST_AT_ONCE = 64;
/** A thousand blocks would cost a frame too, so far ones stand for many portions. */
const GROUP = 32 * PORTION;
/** Entries without rows are smaller. */
const CLOUD_PORTION = 50;
/** In pixels from the visible part. */
const NEAR = 600;
const FAR = 4000;

interface Portion {
  /** Stands in for the rows where there are none. */
  place: HTMLElement;
  /** Its rows are the places of smaller portions. */
  isGroup: boolean;
  rows: HTMLElement[];
  build(): HTMLElement[];
}

/** A list that is drawn anew takes rows over, which are none of the old list's business then. */
const portionOf = new WeakMap<HTMLElement, Portion>();

interface RowsArea {
  portion: Portion;
  top: number;
  bottom: number;
}

/**
 * Fills a list that is on the page already, where its first row shows how high the others are and how
 * many of them can be seen.
 */
export function fillLongList<Item>(
  list: HTMLElement,
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  scroller: HTMLElement,
): void {
  const [first, ...others] = items;
  if (first === undefined || items.length <= FIRST_PORTION) {
    list.append(...items.map(build));
    return;
  }
  const row = build(first);
  list.append(row);
  const { top, height: rowHeight } = row.getBoundingClientRect();
  // A list that scrolls by itself is no higher yet than its rows.
  const bottom = list === scroller ? innerHeight : scroller.getBoundingClientRect().bottom;
  const room = bottom - top;
  const fitting = rowHeight > 0 ? Math.ceil(room / rowHeight) : FIRST_PORTION;
  const seen = Math.min(Math.max(fitting, 0), MOST_AT_ONCE);
  list.append(...others.slice(0, seen).map(build));
  list.append(...laterEntries(others.slice(seen), build, { scroller, rowHeight }));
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
    ...laterEntries(items.slice(FIRST_PORTION), build, { scroller: list, rowHeight }, hasRow),
  ]);
}

/** The entries of a list that `scroller` scrolls; every row is as high as `rowHeight`. */
export function longListEntries<Item>(
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  place: { scroller: HTMLElement; rowHeight: number },
): HTMLElement[] {
  const entries = items.slice(0, FIRST_PORTION).map(build);
  return [...entries, ...laterEntries(items.slice(FIRST_PORTION), build, place)];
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
  new IntersectionObserver(grow, { root: scroller, rootMargin: `${NEAR}px 0px` }).observe(end);
}

function laterEntries<Item>(
  items: readonly Item[],
  build: (item: Item) => HTMLElement,
  { scroller, rowHeight }: { scroller: HTMLElement; rowHeight: number },
  hasRow: (item: Item) => boolean = () => false,
): HTMLElement[] {
  if (items.length === 0) return [];
  const waiting = new WeakMap<Element, Portion>();
  const built = new Set<Portion>();
  /** How many pixels lie between a part of the list and the visible part. */
  const distanceOf = ({ top, bottom }: { top: number; bottom: number }) => {
    const visible = scroller.getBoundingClientRect();
    return Math.max(visible.top - bottom, top - visible.bottom, 0);
  };
  const buildRows = (portion: Portion) => {
    portion.rows = portion.build();
    waiting.delete(portion.place);
    if (portion.isGroup) return;
    for (const row of portion.rows) portionOf.set(row, portion);
    built.add(portion);
  };
  function* buildPortions(places: Element[]): Steps<void> {
    for (const place of places) {
      // The list may have been drawn anew, or scrolled on.
      const portion = place.isConnected ? waiting.get(place) : undefined;
      if (!portion || distanceOf(place.getBoundingClientRect()) > NEAR) continue;
      observer.unobserve(place);
      buildRows(portion);
      place.before(...portion.rows);
      if (portion.isGroup) {
        place.remove();
        places.push(...portion.rows);
        continue;
      }
      // Their layout takes longer than building them, and the turn must end in time. The place goes after
      // it: a list that is shorter for a moment would scroll back.
      portion.rows[0]?.getBoundingClientRect();
      place.remove();
      yield;
    }
    const far = [...built].map(placeOfRows).filter((area) => area && distanceOf(area) > FAR);
    for (const area of far) if (area) clear(area);
  }
  const clear = ({ portion, top, bottom }: RowsArea) => {
    const { place, rows } = portion;
    place.style.height = `${bottom - top}px`;
    rows[0]?.before(place);
    for (const row of rows) row.remove();
    built.delete(portion);
    waiting.set(place, portion);
    observer.observe(place);
  };
  const buildNear: IntersectionObserverCallback = (changes) => {
    const near = changes.filter(({ isIntersecting }) => isIntersecting);
    const isSeen = ({ boundingClientRect }: IntersectionObserverEntry) =>
      distanceOf(boundingClientRect) === 0;
    const ordered = [...near.filter(isSeen), ...near.filter((change) => !isSeen(change))];
    workInTurns(buildPortions(ordered.map(({ target }) => target)), () => {});
  };
  const observer = new IntersectionObserver(buildNear, {
    root: scroller,
    rootMargin: `${NEAR}px 0px`,
  });
  const entriesOf = (listed: readonly Item[], size: number): HTMLElement[] => {
    const entries: HTMLElement[] = [];
    for (let start = 0; start < listed.length; start += size) {
      const held = listed.slice(start, start + size);
      const isGroup = held.length > PORTION;
      const place = document.createElement("div");
      const buildEntries = () => (isGroup ? entriesOf(held, PORTION) : held.map(build));
      const portion: Portion = { place, isGroup, rows: [], build: buildEntries };
      if (held.some(hasRow)) {
        buildRows(portion);
        entries.push(...portion.rows);
        continue;
      }
      place.style.height = `${held.length * rowHeight}px`;
      waiting.set(place, portion);
      observer.observe(place);
      entries.push(place);
    }
    return entries;
  };
  return entriesOf(items, GROUP);
}

/** Nothing where rows have to stay: those in use, and those that stand side by side. */
function placeOfRows(portion: Portion): RowsArea | undefined {
  const { rows } = portion;
  const mustStay = (row: HTMLElement) =>
    !row.isConnected || portionOf.get(row) !== portion || row.matches(":focus-within, .dragging");
  if (rows.some(mustStay)) return undefined;
  const [first, second] = rows.slice(0, 2).map((row) => row.getBoundingClientRect());
  const last = rows.at(-1)?.getBoundingClientRect();
  if (!first || !last || second?.top === first.top) return undefined;
  return { portion, top: first.top, bottom: last.bottom };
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
