/*
 * Checks the words found for inbox entries of uneven shape: their title, their short description
 * and their rows in the list. Two tables pair an entry with the German text expected for it, so
 * they depend on the language in which t answers during the run.
 */
import { expect, test } from "vitest";
import { buildIncomingViewModel, incomingDisplayTitle } from "./incoming-data";
import { incomingPreview } from "./incoming-preview";

const URL = "https://garten.example/";

// The two long texts sit on either side of the limit: 72 characters stay whole, 73 are cut to 72
// and get an ellipsis.
test.each([
  [{ title: " ", name: "Beet.txt" }, "Beet.txt"],
  [{ title: 5, content: "\n \n  Rosen \r\nschneiden" }, "Rosen"],
  [{ content: "x".repeat(72) }, "x".repeat(72)],
  [{ content: "x".repeat(73) }, `${"x".repeat(72)}…`],
  [{ source: { url: URL } }, URL],
  [null, "Eingang ohne Titel"],
])("the entry %j has the title %j", (entry, title) => {
  expect(incomingDisplayTitle(entry)).toBe(title);
});

// The limit depends on the type: 120 characters for a web page, 180 for an unknown type. For the
// image, sourceUrl wins over url.
test.each([
  [
    { type: " WebPage ", url: URL, content: "Rosen\n  schneiden" },
    `Rosen schneiden · Quelle: ${URL}`,
  ],
  [{ type: "url", url: URL, content: " " }, `Quelle: ${URL}`],
  [{ type: "web", content: "x".repeat(121) }, `${"x".repeat(120)}…`],
  [{ type: "image", fileName: "a.png", sourceUrl: URL, url: "b" }, `Bild: a.png · Quelle: ${URL}`],
  [{ type: "image" }, "Bild-Anhang"],
  [{ type: "file", attachment: { fileName: "a.pdf" } }, "Datei: a.pdf"],
  [{ type: "neu", excerpt: "x".repeat(200) }, `${"x".repeat(180)}…`],
  [undefined, "Noch keine Vorschau verfügbar."],
])("the entry %j is described as %j", (entry, preview) => {
  expect(incomingPreview(entry)).toBe(preview);
});

test("a list shows every entry, also one that says nothing", () => {
  expect(buildIncomingViewModel("no list")).toEqual({ totalCount: 0, entries: [] });
  const { totalCount, entries } = buildIncomingViewModel([null, { id: "a", updatedAt: "2026" }]);
  expect(totalCount).toBe(2);
  expect(entries[0]).toMatchObject({ id: null, typeLabel: "Eingang", createdAt: null });
  expect(entries[1]).toMatchObject({ id: "a", createdAt: "2026" });
});
