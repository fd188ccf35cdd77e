/*
 * Runs computeWrap and toggleQuoteLines over tables of small texts, without an editor, since a
 * plain string already fits TextAccess. The helper turns a marked text into offsets, applies the
 * changes that come back and marks the new selection the same way. So one string comparison covers
 * both the text and the selection.
 */
import { describe, expect, it } from "vitest";
import { computeWrap, toggleQuoteLines } from "./wrap-format";

/** Applies a wrap to a text whose selection stands between "‹" and "›". */
function wrap(marked: string, before: string, after = before, placeholder = ""): string {
  const from = marked.indexOf("‹");
  // Minus one because the opening mark in front of it is removed as well: "a ‹›b" gives 2 and 2.
  const to = marked.indexOf("›") - 1;
  const text = marked.replace(/[‹›]/g, "");
  const { changes, selection } = computeWrap(text, from, to, before, after, placeholder);
  // Positions refer to the unchanged text, so the rear change goes first; otherwise the front one
  // would shift it.
  const changed = [...changes]
    .reverse()
    .reduce(
      (result, { from, to, insert }) => result.slice(0, from) + insert + result.slice(to),
      text,
    );
  const { anchor, head } = selection;
  return `${changed.slice(0, anchor)}‹${changed.slice(anchor, head)}›${changed.slice(head)}`;
}

describe("formatting toggles", () => {
  it.each([
    ["nothing selected gets the placeholder", "a ‹›b", "**", "**", "a **‹Text›**b"],
    ["bold around a word", "ein ‹Wort› hier", "**", "**", "ein **‹Wort›** hier"],
    ["bold off, markers selected", "‹**Wort**›", "**", "**", "‹Wort›"],
    ["bold off, markers outside", "a **‹Wort›** b", "**", "**", "a ‹Wort› b"],
    ["italic on bold, markers selected", "‹**Wort**›", "*", "*", "*‹**Wort**›*"],
    ["italic on bold, markers outside", "**‹Wort›**", "*", "*", "***‹Wort›***"],
    ["italic off bold italic", "‹***Wort***›", "*", "*", "‹**Wort**›"],
    ["bold off bold italic, outside", "***‹Wort›***", "**", "**", "*‹Wort›*"],
    ["two bold words are not one", "‹**a** und **b**›", "**", "**", "**‹**a** und **b**›**"],
    ["italic with a lone star inside", "‹*a*b*›", "*", "*", "*‹*a*b*›*"],
    ["underline off", "<u>‹Wort›</u>", "<u>", "</u>", "‹Wort›"],
    ["code inside a double backtick wraps", "``‹a›``", "`", "`", "```‹a›```"],
    ["struck twice inside only wraps", "‹~~a~~ b ~~c~~›", "~~", "~~", "~~‹~~a~~ b ~~c~~›~~"],
    ["code block off", "x\n```\n‹a›\n```\n", "\n```\n", "\n```\n", "x‹a›"],
    ["a link never toggles", "‹[a](u)›", "[", "](u)", "[‹[a](u)›](u)"],
  ])("%s", (_name, marked, before, after, expected) => {
    // The placeholder goes into every row, but only an empty selection lets it through.
    expect(wrap(marked, before, after, "Text")).toBe(expected);
  });

  // One filled line without ">" is enough to quote them all, so "> a" becomes "> > a". Blank lines
  // have no say in that.
  it.each([
    [
      ["a", "b"],
      ["> a", "> b"],
    ],
    [
      ["a", "", "b"],
      ["> a", ">", "> b"],
    ],
    [
      ["> a", ">", "> b"],
      ["a", "", "b"],
    ],
    [
      ["> a", "b"],
      ["> > a", "> b"],
    ],
    [["  "], ["> Text"]],
  ])("quotes %j as %j", (lines, expected) => {
    expect(toggleQuoteLines(lines, "Text")).toEqual(expected);
  });
});
