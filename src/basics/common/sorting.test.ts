/*
 * Holds both ways of sorting against the engine's stable `toSorted`, with lengths on either side
 * of one run of 256 items.
 */
import { expect, test } from "vitest";
import { firstOf, sortedInSteps } from "./sorting";
import { finish } from "./steps";

test.each([0, 1, 255, 256, 257, 1000, 5000])("%i items are sorted as by the engine", (length) => {
  // Keys repeat after 97 items; `index` then reveals whether equal ones kept their order.
  const items = Array.from({ length }, (_, index) => ({ index, key: (index * 7919) % 97 }));
  const compare = (one: { key: number }, other: { key: number }) => one.key - other.key;
  const sorted = items.toSorted(compare);
  expect(finish(sortedInSteps(items, compare))).toEqual(sorted);
  expect(firstOf(items, 30, compare)).toEqual(sorted.slice(0, 30));
});
