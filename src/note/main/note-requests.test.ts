/*
 * Calls the handlers of `noteRequests` through `serveRequests`, on a wiki of three notes that each
 * test creates anew.
 */
import { expect, test } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { noteRequests } from "./note-requests";

/**
 * Brot links to its own title, and Brotzeit has the link only as code, so neither counts as a
 * linking note. Mehl links to both titles asked for and must still come once.
 */
const wiki = () =>
  createTestWiki({
    "Haus/Brot.md": "Siehe [[Brot]].",
    "Haus/Garten/Mehl.md": "Für [[brot|das Brot]] und [[Teig]].",
    "Haus/Brotzeit.md": "`[[Brot]]`",
  });

test("tells which other notes link to a title, and how", async () => {
  const { path } = wiki();
  const ask = serveRequests(noteRequests, { requireOpenWiki: () => path });
  expect(await ask("note:findLinkingNotes", 1, "Haus/Brot.md", ["Brot", "Teig"])).toEqual([
    {
      relPath: "Haus/Garten/Mehl.md",
      title: "Mehl",
      category: "Haus / Garten",
      snippet: "Für das Brot und Teig.",
    },
  ]);
});

test("suggests the notes that fit a typed title", async () => {
  const { path } = wiki();
  const ask = serveRequests(noteRequests, { requireOpenWiki: () => path });
  const { notes, count } = await ask("note:suggestNotes", 1, "brot", []);
  expect([notes.map(({ title }) => title), count]).toEqual([["Brot", "Brotzeit"], 2]);
});
