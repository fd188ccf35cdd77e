/*
 * Pins the three tiers of matches, the order within them and the titles left out.
 */
import { expect, test } from "vitest";
import { rankNotes } from "./note-ranking";

/**
 * Titles with a bar or square brackets contain "abc" but must never be offered.
 */
const notes = ["Xabc", "Abc|d", "Abcde", "Abc", "[Abc]", "Über", "Abcd"].map((title) => ({
  relPath: `${title}.md`,
  title,
  category: "",
}));
const ranked = (query: string, recent: string[] = []) =>
  rankNotes(notes, query, recent).map(({ title }) => title);

test("titles that a link can name are offered by how well they fit, then by their last use", () => {
  expect(ranked("ABC")).toEqual(["Abc", "Abcde", "Abcd", "Xabc"]);
  // Recent use does not lift "Xabc" above better matches.
  expect(ranked("abc", ["Xabc.md", "Abcd.md"])).toEqual(["Abc", "Abcd", "Abcde", "Xabc"]);
  expect(ranked("uber")).toEqual([]);
});
