/*
 * Compares the whole result for each row, line breaks included. Some rows hold signs that must
 * survive, such as the spaced asterisks of "2 * 3 * 4", so a pattern that takes too much fails
 * here too.
 */
import { expect, it } from "vitest";
import { stripEditorMarkdownFormatting } from "./strip-markdown";

it.each([
  ["## **Fett** und *kursiv* mit [[Ziel|Text]]", "Fett und kursiv mit Text"],
  ["> [!tip] Hinweis\n> > tiefer", "Hinweis\ntiefer"],
  ["- [x] erledigt\n- [ ]\n  1. Punkt\n* Stern", "erledigt\n\n  Punkt\nStern"],
  ["a\n```js\nlet x = `y`;\n```\nb", "a\nlet x = y;\nb"],
  ["![Bild](a.png) und [Link](https://a.b) ~~weg~~ ==da== <U>u</u>", "Bild und Link weg da u"],
  ["[Bank](https://x.org/Bank_(Geld)) ![B](a_(b).png) (c)", "Bank B (c)"],
  ["2 * 3 * 4 = 24, **x** ** 2 ** 3, a == b == c", "2 * 3 * 4 = 24, x ** 2 ** 3, a == b == c"],
  ["__bleibt__", "__bleibt__"],
])("leaves the text of %j", (markdown, text) => {
  expect(stripEditorMarkdownFormatting(markdown)).toBe(text);
});
