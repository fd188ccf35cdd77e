// Sorting where there may be ten thousand items: only the beginning, or in small steps.
import type { Steps } from "./steps";

type Compare<Item> = (one: Item, other: Item) => number;

/** Items that are sorted or merged between two places to rest. */
const STEP = 256;

/** The beginning of the sorted items, without the work of sorting the others. */
export function firstOf<Item>(
  items: Iterable<Item>,
  count: number,
  compare: Compare<Item>,
): Item[] {
  const first: Item[] = [];
  for (const item of items) {
    const last = first[count - 1];
    if (last !== undefined && compare(last, item) <= 0) continue;
    const place = first.findIndex((other) => compare(other, item) > 0);
    first.splice(place < 0 ? first.length : place, 0, item);
    first.length = Math.min(first.length, count);
  }
  return first;
}

/** Answers a new list; items that compare as equal keep their order. */
export function* sortedInSteps<Item>(
  items: readonly Item[],
  compare: Compare<Item>,
): Steps<Item[]> {
  let runs: Item[][] = [];
  for (let start = 0; start < items.length; start += STEP) {
    runs.push(items.slice(start, start + STEP).sort(compare));
    yield;
  }
  while (runs.length > 1) {
    const merged: Item[][] = [];
    for (let place = 0; place < runs.length; place += 2) {
      merged.push(yield* merge(runs[place] ?? [], runs[place + 1] ?? [], compare));
    }
    runs = merged;
  }
  return runs[0] ?? [];
}

function* merge<Item>(
  one: readonly Item[],
  other: readonly Item[],
  compare: Compare<Item>,
): Steps<Item[]> {
  const merged: Item[] = [];
  let at = 0;
  for (const [index, item] of other.entries()) {
    if (index % STEP === STEP - 1) yield;
    for (let next = one[at]; next !== undefined && compare(next, item) <= 0; next = one[at]) {
      merged.push(next);
      at += 1;
    }
    merged.push(item);
  }
  return [...merged, ...one.slice(at)];
}
