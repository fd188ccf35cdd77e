/*
 * Checks the rough plain text that Markdown leaves and the number of words counted in it. The
 * cases pin down what is taken as code and which marks go or stay.
 */
import { expect, test } from "vitest";
import { processorTime } from "../../../tests/processor-time";
import { countText, stripMarkdownSyntax } from "./markdown-text";

test.each([
  [
    "a fence of tildes, or without an end",
    "eins\n\n~~~\n`x\n~~~\nzwei `drei`\n\n```\nvier",
    "eins zwei",
  ],
  ["longer marks around shorter ones", "eins ``a ` b`` zwei", "eins zwei"],
  ["a mark without its partner", "eins ` zwei ``drei``", "eins ` zwei"],
  ["marks in addresses and behind a backslash", "[a](b`c) \\`eins` zwei `drei`", "a \\`eins drei`"],
])("code is what the preview shows as such: %s", (_, markdown, text) => {
  expect(stripMarkdownSyntax(markdown)).toBe(text);
});

test("tasks are read without their boxes", () => {
  expect(stripMarkdownSyntax("- [ ] Hut\n* [x] Schuhe [1]")).toBe("Hut Schuhe [1]");
});

test("words are counted without their marks, and at once in a text full of brackets", () => {
  // Left over are Ein, Titel, Ziel, und, ein and Link.
  expect(countText("# Ein **Titel**\n\n[[Ziel]] und [ein Link](https://a.b)").words).toBe(6);
  // None of the brackets is closed, so they remain as one word, found within the time limit.
  const count = () => expect(countText("[".repeat(120_000)).words).toBe(1);
  expect(processorTime(count)).toBeLessThan(4000);
});
