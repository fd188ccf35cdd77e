/*
 * Checks which links count as lying outside code, how titles are compared, and which notes are
 * listed as linking to a title. The tables pair Markdown texts with the number of links that must
 * remain once code is masked.
 */
import { describe, expect, it } from "vitest";
import {
  bodyLinksToTitle,
  countWikiLinks,
  findNotesLinkingToTitle,
  maskCodeRegions,
  renameBreaksTitleLinks,
} from "./wikilink-refs";

describe("wiki links in note texts", () => {
  // A closing fence may be longer than the opening one but not shorter: four backticks end a block
  // of three, while three tildes leave one of four open.
  it.each([
    ["[[A]] and [[B|shown]]", 2],
    ["```\n[[A]]\n```\n[[B]]", 1],
    ["```\n```\n[[B]]", 1],
    ["```\n[[A]]\n````\n[[B]]", 1],
    ["- a\n\n      [[A]]\n\n`x\n[[B]]`\n\n> [[C]] <!-- [[D]] -->\n>\n>     [[E]]", 1],
    ["~~~~ x\n[[A]]\n~~~\n~~~~\n[[B]]", 1],
    ["``[[A]] ` [[B]]`` [[C]]", 1],
    ["```npm start``` starts [[A]]", 1],
    ["  ```\r\n[[A]]\r\n  ```\r\n[[B]]", 1],
  ])("counts the links of %j outside code", (text, count) => {
    expect(countWikiLinks(text)).toBe(count);
    // Link positions found in the masked text are used to cut the original, so masking must not
    // change the length.
    expect(maskCodeRegions(text)).toHaveLength(text.length);
  });

  it.each([
    ["a line of 20,000 quotes", ">".repeat(20_000)],
    ["a line of 20,000 lists", "- ".repeat(20_000)],
    ["a line of both", "> 1. ".repeat(20_000)],
    [
      "300 levels",
      `${Array.from({ length: 300 }, (_, level) => `${"  ".repeat(level)}- a\n`).join("")}\n`,
    ],
  ])("finds code behind %s", (_name, text) => {
    expect(countWikiLinks(`[[A]]\n\n${text}\`[[B]]\``)).toBe(1);
  });

  it("compares titles without case, outer spaces and the way accents are stored", () => {
    expect(bodyLinksToTitle("see [[ u\u0308BER |x]]", "Über")).toBe(true);
    // A blank title folds to nothing and must match no link.
    expect(bodyLinksToTitle("see [[x]]", " ")).toBe(false);
    expect(renameBreaksTitleLinks("Linux", " linux")).toBe(false);
    expect(renameBreaksTitleLinks("Linux", "Linus")).toBe(true);
  });

  it("lists the notes that link to a title, but not the note itself", () => {
    // "a.md" links to itself and is left out by its path, the empty entry is passed over, and the
    // link in "c.md" is code.
    const documents = [
      { relPath: "a.md", title: "A", body: "[[A]]" },
      null,
      { relPath: "b.md", title: "B.MD", body: "[[a]]" },
      { relPath: "c.md", title: "C", body: "`[[A]]`" },
    ];
    expect(findNotesLinkingToTitle(documents, "a.md", "A")).toEqual([
      { relPath: "b.md", title: "B", body: "[[a]]" },
    ]);
  });
});
