/*
 * Checks how tags are read, suggested and completed. The suggestions draw on one list that
 * `countTags` makes from three notes, so their expected order rests on its sorting.
 */
import { expect, it } from "vitest";
import { completeTag, countTags, parseTags, suggestTags } from "./tags";

it("reads each tag once, in the order typed", () => {
  expect(parseTags(" a, b,a,, A ,b")).toEqual(["a", "b", "A"]);
});

const tagged = (...tags: string[]) =>
  ({ type: "note", name: "", relPath: "", frontmatter: { tags } }) as const;
/**
 * Linux counts 2, the others 1 each, in the order they were met.
 */
const KNOWN = countTags([tagged("linkliste", "Linux"), tagged("Linux"), tagged("linux-mint")]);

it.each([
  ["lin", ["Linux", "linkliste", "linux-mint"]],
  ["Linux", ["linux-mint"]],
  ["LINUX, lin", ["linkliste", "linux-mint"]],
  ["lin, ", []],
])("offers for %j the tags in use, the most used first", (typed, offered) => {
  expect(suggestTags(typed, KNOWN, 8).map(({ name }) => name)).toEqual(offered);
});

it("puts the chosen tag in place of the typed letters", () => {
  expect(completeTag("Server,, Lin", "Linux")).toBe("Server, Linux, ");
});
