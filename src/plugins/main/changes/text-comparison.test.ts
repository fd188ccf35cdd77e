/*
 * Checks how two texts are compared for display: which lines count as removed or added, what stays
 * around them and what is held back. Long inputs are built from numbered lines, and shown lines
 * are drawn as marked strings, so a whole result can be compared at once. The number of lines a
 * summary shows is also the start from which `restOfChanges` goes on, so one test checks that the
 * two portions meet without loss or overlap.
 */
import { expect, test } from "vitest";
import type { ComparedLine } from "../../common/records";
import { diffSummary, restOfChanges } from "./text-comparison";

const SIGNS = { same: "  ", removed: "- ", added: "+ ", gap: "~" };
const draw = (lines: readonly ComparedLine[] = []) =>
  lines.map(({ kind, text }) => SIGNS[kind] + text);
const numbered = (count: number, name: (line: number) => string) =>
  Array.from({ length: count }, (_, line) => name(line + 1)).join("\n");

test("each changed place is shown with two lines around it, and nothing else", () => {
  const before = numbered(200, (line) => `Zeile ${line}`);
  // The line break in the pattern keeps "Zeile 1" from matching "Zeile 10". One line becomes two
  // at 190, hence two removed and three added.
  const after = before.replace("Zeile 1\n", "Anfang\n").replace("Zeile 190\n", "Ende\nund mehr\n");
  const { shown, ...summary } = diffSummary(before, after);
  expect(summary).toEqual({
    removed: ["Zeile 1", "Zeile 190"],
    added: ["Anfang", "Ende", "und mehr"],
    removedCount: 2,
    addedCount: 3,
    truncated: false,
    beforeLines: 200,
  });
  expect(shown?.placesLeft).toBe(0);
  expect(draw(shown?.lines)).toEqual([
    "- Zeile 1",
    "+ Anfang",
    "  Zeile 2",
    "  Zeile 3",
    "~",
    "  Zeile 188",
    "  Zeile 189",
    "- Zeile 190",
    "+ Ende",
    "+ und mehr",
    "  Zeile 191",
    "  Zeile 192",
  ]);
});

test.each([
  ["a line among its likes", "x\nx\na\nx\nx\nb\nx", "x\nx\nA\nx\nx\nB\nx", "x x -a +A x x -b +B x"],
  ["a line that has moved", "a\nb\nc\nd", "b\nc\nd\na", "-a b c d +a"],
  ["neighbours", "a\nb\nc", "A\nb\nC", "-a +A b -c +C"],
  ["a new text", "", "a\nb", "- +a +b"],
  ["an appended text", "a\n", "a\n\nb\n", "a + +b"],
])("%s", (_what, before, after, expected) => {
  // Only the first space goes, then the ends are trimmed: "- a" becomes "-a", a kept "  a" becomes
  // "a", and a removed empty line is a bare "-".
  const drawn = draw(diffSummary(before, after).shown?.lines).map((line) => line.replace(" ", ""));
  expect(drawn.map((line) => line.trim()).join(" ")).toBe(expected);
});

test("of a long paragraph, what differs is shown with the words around it", () => {
  const words = (count: number) => "und ".repeat(count);
  const before = `${words(500)}rot ${words(500)}`;
  const { shown } = diffSummary(before, before.replace("rot", "grün"));
  const [removed = "", added = ""] = draw(shown?.lines);
  // A hundred signs are kept on each side, and "und " has four, which makes about 25 words.
  expect(removed).toMatch(/^- … (und ){24,25}rot (und ?){24,25} …$/);
  expect(added).toBe(removed.replace("- ", "+ ").replace("rot", "grün"));
});

test("what a summary leaves out can be seen, to the last place", () => {
  const before = numbered(8000, (line) => (line % 8 ? `Zeile ${line}` : "Milch"));
  const after = before.replaceAll("Milch", "Butter");
  const { shown, removedCount } = diffSummary(before, after);
  expect(removedCount).toBe(1000);
  const lines = shown?.lines ?? [];
  expect(lines.length).toBeLessThanOrEqual(60);
  const rest = restOfChanges(before, after, lines.length);
  const countPlaces = (of: typeof lines) => draw(of).filter((line) => line === "+ Butter").length;
  expect([countPlaces(lines), countPlaces(rest.lines)]).toEqual([8, 992]);
  expect([shown?.placesLeft, rest.placesLeft]).toEqual([992, 0]);
});

test("large texts that hardly have a line in common are compared in good time", () => {
  const one = numbered(150_000, (line) => `${line % 7}`);
  // 7919 and 149,999 share no factor, so each number from 0 to 149,998 occurs once, in scattered
  // order. Only 0 to 6 also occur in the other text.
  const other = numbered(149_999, (line) => `${(line * 7919) % 149_999}`);
  expect(diffSummary(one, other)).toMatchObject({ addedCount: 149_999, truncated: true });
});
