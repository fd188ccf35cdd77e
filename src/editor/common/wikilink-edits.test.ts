/*
 * Runs the wiki link functions on fixed texts and compares their whole results: where links are
 * found, how a rename rewrites them, which targets are newly broken and which titles are alike.
 * The last case compares no results but limits the processor time.
 */
import { expect, test } from "vitest";
import { processorTime } from "../../../tests/processor-time";
import {
  extractWikiLinks,
  findNewBrokenTargets,
  findSimilarTitles,
  rewriteWikiLinksOutsideCode,
} from "./wikilink-edits";

test("links are found with their lines, code left out", () => {
  const code = "```\n[[Nein]]\n```";
  const links = extractWikiLinks(`[[Eins]]\n${code}\n  Siehe   [[ Zwei |dort]] und [[Drei]].`);
  expect(links.map(({ target, label, line }) => [target, label, line])).toEqual([
    ["Eins", undefined, 1],
    ["Zwei", "dort", 5],
    ["Drei", undefined, 5],
  ]);
  expect(links[1]).toMatchObject({
    raw: "[[ Zwei |dort]]",
    snippet: "Siehe [[ Zwei |dort]] und [[Drei]].",
  });
  const long = `[[Eins]]${"x".repeat(200)}`;
  // The line has 8 + 200 = 208 signs; 159 of them and the ellipsis make up the limit of 160.
  expect(extractWikiLinks(long)[0]?.snippet).toBe(`${long.slice(0, 159)}…`);
});

test("renamed titles are written into their links, all at once and literally", () => {
  const text = "[[alt]] [[Alt| siehe hier ]] [[Altbau]] `[[Alt]]` [[Neu]]";
  // The keys are folds, so "alt" also covers "Alt". "$&" would be special in a replacement
  // pattern, and the bar in "Ein|Aus" would end a link's target, so Altbau stays.
  const titles = new Map([
    ["alt", "Neu"],
    ["neu", "$& 5"],
    ["altbau", "Ein|Aus"],
  ]);
  const { text: after, rewritten } = rewriteWikiLinksOutsideCode(text, titles);
  expect(after).toBe("[[Neu]] [[Neu| siehe hier ]] [[Altbau]] `[[Alt]]` [[$& 5]]");
  expect(rewritten.map(({ at, length, before }) => [before, after.slice(at, at + length)])).toEqual(
    [
      ["[[alt]]", "[[Neu]]"],
      ["[[Alt| siehe hier ]]", "[[Neu| siehe hier ]]"],
      ["[[Neu]]", "[[$& 5]]"],
    ],
  );
});

test("only links that are new and lead nowhere are reported, each once", () => {
  const known = new Set(["da"]);
  expect(findNewBrokenTargets("[[Weg]]", "[[weg]] [[Da]] [[Neu A]] [[neu a]]", known)).toEqual([
    "Neu A",
  ]);
});

test("similar titles come in the order of their likeness", () => {
  const titles = ["Ganz anders", "Protokoll Sitzung", "Protokoll", "Protokol", "Mein Protokol 3"];
  const find = (target: string, limit?: number) =>
    findSimilarTitles(
      target,
      titles.map((title) => ({ title })),
      limit,
    ).map(({ title }) => title);
  // One edit scores 1. The other two contain the wanted title and score 4 + 7/15 and 4 + 9/17, so
  // the shorter one leads; "Protokol" itself is left out.
  expect(find("Protokol")).toEqual(["Protokoll", "Mein Protokol 3", "Protokoll Sitzung"]);
  expect(find("Protokollbuch")).toContain("Protokoll");
  expect(find("Sitzung Mai")).toEqual(["Protokoll Sitzung"]);
  expect(find("Protokol", 0)).toEqual([]);
});

test("many links and an endless title take no noticeable time", () => {
  const titles = Array.from({ length: 10_000 }, (_, index) => ({ title: `Notiz ${index}` }));
  const time = processorTime(() => {
    extractWikiLinks("[[a]]\n".repeat(20_000));
    extractWikiLinks("[[a]] ".repeat(20_000));
    findSimilarTitles("x".repeat(20_000), titles);
  });
  expect(time).toBeLessThan(2000);
});
