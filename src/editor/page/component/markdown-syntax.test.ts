/*
 * Checks the note parser from two sides: ordinary text gives the same tree as the stock Markdown
 * parser, and huge runs of marks must stay fast and shallow.
 */
import { markdownLanguage } from "@codemirror/lang-markdown";
import { expect, it } from "vitest";
import { processorTime } from "../../../../tests/processor-time";
import { markdownSyntax } from "./markdown-syntax";

it("reads notes as Markdown, quotes in quotes included", () => {
  const text = "# a\n\n> *b*\n> > [[c]] `d`\n> e\nf\n\n- [ ] g\n  > h\n";
  const tree = markdownSyntax.parser.parse(text);
  expect(String(tree)).toBe(String(markdownLanguage.parser.parse(text)));
});

it.each([
  ["comments", "a <!-- ".repeat(30_000)],
  ["links", "[a](".repeat(25_000)],
  ["a gap", `a${" ".repeat(200_000)}b`],
  ["quotes", `${"> ".repeat(5000)}a`],
])("reads %s at once, however many stand in one piece", (_name, text) => {
  let tree = "";
  const read = () => {
    tree = String(markdownSyntax.parser.parse(text));
  };
  expect(processorTime(read)).toBeLessThan(2000);
  // Splitting gives one piece more than there are quotes, so at most 28 of the 5000 may become
  // nodes.
  expect(tree.split("Blockquote(").length).toBeLessThan(30);
});
