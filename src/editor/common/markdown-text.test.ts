import { expect, test } from "vitest";
import { countText } from "./markdown-text";

test("words are counted without their marks, and at once in a text full of brackets", () => {
  expect(countText("# Ein **Titel**\n\n[[Ziel]] und [ein Link](https://a.b)").words).toBe(6);
  const start = performance.now();
  expect(countText("[".repeat(120_000)).words).toBe(1);
  expect(performance.now() - start).toBeLessThan(4000);
});
