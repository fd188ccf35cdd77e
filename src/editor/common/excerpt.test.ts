/*
 * Compares whole results of excerptOf and backlinkSnippet with the expected plain text, first for
 * which Markdown stays readable, then for where a cut falls.
 */
import { expect, it } from "vitest";
import { backlinkSnippet, excerptOf } from "./excerpt";

it.each([
  ["# Rosen\n\n## Im **Mai** ==schneiden==", "Im Mai schneiden"],
  ["```js\nlet x;\n```\n\nDie Datei `main.ts` und ~~nichts~~", "Die Datei main.ts und nichts"],
  ["| Was | Wie viel |\n|---|--:|\n| Brot | 2,50 € |", "Was Wie viel Brot 2,50 €"],
  ["<details><summary>Mehr</summary>\n\nText <!-- x --> hier\n\n</details>", "Mehr Text hier"],
  ["Es gilt $a+b$ und $\\frac{1}{2}$ $\\pi$.", "Es gilt a+b und …."],
  ["- [x] [[Ziel|Punkt]]\n- [Bank](https://a.de/b_(c)) ![](attachment:a.png)", "Punkt Bank"],
  ["> [!tip] Merke\n> *So* geht es.[^1]\n\n[^1]: Ebd.", "Merke So geht es. Ebd."],
  ["```kanban\n- [ ] Karte\n```\n&amp; 2 * 3 < 4 B&auml;r &odd;", "& 2 * 3 < 4 Bär &odd;"],
  ["- Einkauf\n  - Milch\n\n<style>\np { color: red }\n</style>", "Einkauf Milch"],
  [`${"~~~\nx\n~~~\n".repeat(500)}Text`, "Text"],
])("shows the text of %j", (markdown, text) => {
  // The title drops out only where it is the first heading, as in the first row. The 500 code
  // blocks of the last row fill 5000 characters, so the first 2000 hold no text and the longer
  // second reading has to find it.
  expect(excerptOf(markdown, 60, "Rosen")).toBe(text);
});

it.each([
  ["Eine Haftpflichtversicherung, die alles zahlt", 32, "Eine Haftpflichtversicherung…"],
  ["Haftpflichtversicherung", 10, "Haftpflich…"],
  [`${"x".repeat(9)}🌹🌹`, 10, `${"x".repeat(9)}…`],
])("ends %j after a word", (markdown, length, text) => {
  // A rose takes two UTF-16 units, so a cut at 10 would halve the first one; it is left out whole.
  expect(excerptOf(markdown, length)).toBe(text);
});

it("shows readable text around a link", () => {
  const body = `${"Wort ".repeat(20)}**see** [[Target|the target]] and [[Other]] ${"Ende ".repeat(20)}`;
  expect(backlinkSnippet(body, "target", 20)).toBe(
    "…Wort Wort Wort see the target and Other Ende…",
  );
  // Only the link's own paragraph is shown, yet the dots tell that the note goes on at both sides.
  expect(backlinkSnippet("```\nx\n```\n\na\n\n[[Target]]\n\nb", "Target")).toBe("…Target…");
  expect(backlinkSnippet("[[Target]]", "Target")).toBe("Target");
  expect(backlinkSnippet("nothing", "Target")).toBe("");
});
