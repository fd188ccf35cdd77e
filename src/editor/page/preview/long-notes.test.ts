// Any sync or clip can bring a note that holds the worst by the thousand. Everything that reads it takes
// twice the time for twice the length, not four times.
import { expect, it } from "vitest";
import { processorTime } from "../../../../tests/processor-time";
import { finish } from "../../../basics/common/steps";
import { stripEditorMarkdownFormatting } from "../../../note/common/strip-markdown";
import { updateTaskCheckboxInMarkdown } from "../../common/installment-calc";
import { countText } from "../../common/markdown-text";
import { prepareMarkdown } from "../../common/preview/source-passes";
import { findSourceElements } from "../../common/source-elements";
import { extractWikiLinks } from "../../common/wikilink-edits";
import { markdownSyntax } from "../component/markdown-syntax";
import { convertMarkdown } from "./converter";

/**
 * Characters in the longer of the two notes that each case compares; the shorter one gets half,
 * 100,000.
 */
const LENGTH = 200_000;
/** What a busy machine adds. */
const SLACK_MS = 400;

/**
 * Each reader gets the whole text in one call, and its key is the message of a failed check, so a
 * failure names the slow reader.
 */
const READERS = {
  preview: (text: string) => finish(convertMarkdown(prepareMarkdown(text))),
  elements: findSourceElements,
  words: countText,
  links: extractWikiLinks,
  // No text in `WORST` holds a checkbox, so a match can't cut this search short.
  tick: (text: string) => updateTaskCheckboxInMarkdown(text, 0, true),
  strip: stripEditorMarkdownFormatting,
  editor: (text: string) => markdownSyntax.parser.parse(text),
};

/**
 * Rounds up to whole pieces, so a text may be slightly too long: 200,000 / 9 gives 22,223 times "a
 * <code> ", which is 200,007 characters.
 */
const repeated = (piece: string) => (length: number) =>
  piece.repeat(Math.ceil(length / piece.length));

const WORST: [name: string, write: (length: number) => string][] = [
  ["emphasis", repeated("**a_")],
  [
    "emphasis in emphasis",
    (length) => repeated("*a **b ")(length / 2) + repeated("c** d* ")(length / 2),
  ],
  ["struck text", (length) => repeated("~~a ")(length / 2) + repeated("b~~ ")(length / 2)],
  ["brackets", repeated("[[a|")],
  ["links", (length) => `${repeated("[a](b")(length)})`],
  ["footnotes", repeated('[^1]: b "c\n')],
  ["backticks", repeated("```a\n")],
  [
    "wide tables",
    (length) => ["|a", "|-", "|\n"].map((piece) => repeated(piece)(length / 3)).join("\n"),
  ],
  ["lists in lists", (length) => `${repeated("- ")(length)}a`],
  ["a list item", (length) => `- a\n${repeated("b\n")(length)}`],
  ["quotes", repeated("> - a\nb\n")],
  ["formulas", repeated("|a|\n$$\na\n$$\n")],
  ["underlines", repeated("a\n=\n")],
  ["callouts", repeated("> [!")],
  ["open comments", repeated("<!-- a\n")],
  ["tags", repeated("a <code> ")],
  ["entities", (length) => `http://a${repeated("&a;")(length)}`],
  ["a gap", (length) => `<a${" ".repeat(length)}`],
  ["a long tag", (length) => `<div>\n<${"a".repeat(length)}<b>`],
];

// Linear work doubles from half to whole, quadratic work quadruples; the factor 3 lies between. If
// the half takes 1000 ms, the limit is 3400: 2000 passes, 4000 fails. Below 400 ms for the half,
// the slack hides even quadratic growth, so `LENGTH` must stay large.
it.each(WORST)("reads %s in a time that grows with the length", (_name, write) => {
  const [half, whole] = [LENGTH / 2, LENGTH].map((length) => `${write(length)}\n\n\`a\``);
  for (const [name, read] of Object.entries(READERS)) {
    const time = processorTime(() => read(half ?? ""));
    expect(
      processorTime(() => read(whole ?? "")),
      name,
    ).toBeLessThan(3 * time + SLACK_MS);
  }
});

// Each sentence has three emphases, and the star in "2 * 3" must stay a star. Only the first piece
// of the result is counted, so the whole paragraph of 114,400 characters has to be in it.
it("leaves ordinary emphasis as it is, however long its paragraph", () => {
  const sentence = "Ein **fettes** und ein *schräges* Wort, _so_ 2 * 3. ";
  const [html = ""] = READERS.preview(sentence.repeat(2200));
  expect(html.match(/<(?:strong|em)>/g)).toHaveLength(3 * 2200);
});
