// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { EntryType } from "../../frame/page/features";
import { startEntryDrag } from "../../frame/page/state";
import { insertName, isValidDropTarget } from "./drop-rules";

// The two booleans are the expected answers for "A" and for "A/S".
test.each<[EntryType, boolean, boolean]>([
  ["note", true, true],
  ["subCategory", true, false],
  ["mainCategory", true, false],
])("a %s may go to a main category: %s, to a subcategory: %s", (dragged, main, sub) => {
  startEntryDrag("X", dragged);
  expect(isValidDropTarget("A", "mainCategory")).toBe(main);
  expect(isValidDropTarget("A/S", "subCategory")).toBe(sub);
  // Three path segments exceed the two that takesNotes allows, so even a note is refused.
  expect(isValidDropTarget("A/S/T", "subCategory")).toBe(false);
  // An entry is no target for itself.
  expect(isValidDropTarget("X", "mainCategory")).toBe(false);
});

// The dragged name is taken out before the target is looked up: without "a", "c" has index 1,
// which gives "bac". For the unknown "fort" the index is the length 2, the end.
test.each([
  ["c", "a", "before", "cab"],
  ["a", "b", "after", "bac"],
  ["a", "c", "before", "bac"],
  ["neu", "b", "before", "aneubc"],
  ["a", "fort", "before", "bca"],
] as const)("puts %s at %s, %s", (name, target, position, result) => {
  expect(insertName(["a", "b", "c"], name, target, position).join("")).toBe(result);
});
