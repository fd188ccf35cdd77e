/*
 * Covers lines that change as well as those that already have the wanted form.
 */
import { expect, it } from "vitest";
import { headingTransform, toListItems } from "./line-formats";

// A hash without a space after it is a tag, not a heading mark, so it stays.
it.each([
  ["### Titel", 0, "Titel"],
  ["### Titel", 2, "## Titel"],
  ["Titel", 6, "###### Titel"],
  ["#Schlagwort", 1, "# #Schlagwort"],
])("makes %j a heading of level %i", (line, level, expected) => {
  expect(headingTransform(level)(line)).toBe(expected);
});

// Numbers follow the position in the selection: "d" is fourth and gets 4, whatever number stands
// before it.
it.each([
  ["ul", ["a", "  * b", ""], ["- a", "  * b", "- Neu"]],
  ["ol", ["a", "", "7) c", "d"], ["1. a", "2. Neu", "7) c", "4. d"]],
  ["checklist", ["a", "- b", "* [x] c", " "], ["- [ ] a", "- [ ] b", "* [x] c", "- [ ] Neu"]],
] as const)("makes lines a list of the type %s", (type, lines, expected) => {
  expect(toListItems(lines, type, "Neu")).toEqual(expected);
});
