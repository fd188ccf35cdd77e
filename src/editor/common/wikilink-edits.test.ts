import { expect, test } from "vitest";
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
  expect(extractWikiLinks(long)[0]?.snippet).toBe(`${long.slice(0, 159)}…`);
});

test("a renamed title is written into its links, literally, and nothing else changes", () => {
  const text = "[[alt]] [[Alt| siehe hier ]] [[Altbau]] `[[Alt]]`";
  expect(rewriteWikiLinksOutsideCode(text, "Alt", "Neu $& 5")).toEqual({
    text: "[[Neu $& 5]] [[Neu $& 5| siehe hier ]] [[Altbau]] `[[Alt]]`",
    count: 2,
  });
  const unlinkable = rewriteWikiLinksOutsideCode("[[Alt]]", "Alt", "Ein|Aus");
  expect(unlinkable).toEqual({ text: "[[Alt]]", count: 0 });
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
  expect(find("Protokol")).toEqual(["Protokoll", "Mein Protokol 3", "Protokoll Sitzung"]);
  expect(find("Protokollbuch")).toContain("Protokoll");
  expect(find("Sitzung Mai")).toEqual(["Protokoll Sitzung"]);
  expect(find("Protokol", 0)).toEqual([]);
});

test("many links and an endless title take no noticeable time", () => {
  const started = performance.now();
  extractWikiLinks("[[a]]\n".repeat(20_000));
  extractWikiLinks("[[a]] ".repeat(20_000));
  const titles = Array.from({ length: 10_000 }, (_, index) => ({ title: `Notiz ${index}` }));
  findSimilarTitles("x".repeat(20_000), titles);
  expect(performance.now() - started).toBeLessThan(2000);
});
