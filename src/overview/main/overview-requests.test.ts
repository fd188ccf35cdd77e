/*
 * Sends requests to a test wiki, each with a number for the state of the wiki. Under the same
 * number the earlier word count comes back even after a file was added; a new number has the texts
 * counted again.
 */
import { expect, test } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { overviewRequests } from "./overview-requests";

test("the texts are looked through once for each state of the wiki", async () => {
  const wiki = createTestWiki({
    "Haus/Brot.md":
      "---\ntags: [a]\n---\n# Brot\n\nEin *Satz* zu [[Mehl]] und [[Alt]].\n\n```\nkein Wort\n```",
    "Haus/Alt.md": "---\narchived: true\n---\nZählt nicht [[Fehlt]]",
    "Haus/Leer.md": "",
  });
  const ask = serveRequests(overviewRequests, { requireOpenWiki: () => wiki.path });
  const found = await ask("overview:findCareIssues", 1);
  expect(found.brokenLinks.map(({ target }) => target)).toEqual(["Mehl"]);
  expect(found.emptyNotes.map(({ title }) => title)).toEqual(["Leer"]);
  // One broken link, plus "Leer" twice: without tags and without text.
  expect(await ask("overview:countCareIssues", 1)).toBe(3);
  // The link in the archived note counts here, unlike its words below.
  expect(await ask("overview:countLinks", 1)).toBe(3);
  // The heading counts, the code block doesn't.
  expect(await ask("overview:countWords", 1)).toBe(7);
  const paths = ["Haus/Leer.md", "Haus/Weg.md", "Haus/Brot.md"];
  expect(await ask("overview:readExcerpts", 1, paths)).toEqual([
    "",
    "",
    "Ein Satz zu Mehl und Alt.",
  ]);

  wiki.write("Haus/Mehl.md", "Zwei Wörter");
  expect(await ask("overview:countWords", 1)).toBe(7);
  expect(await ask("overview:countWords", 2)).toBe(9);
  expect((await ask("overview:findCareIssues", 2)).brokenLinks).toEqual([]);
});
