/*
 * Checks that archiving a batch gives each requested path an outcome in the order of the request,
 * and that notes which are not archived keep their text.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { applyBatchArchive, snapshotNotesForBatch } from "./note-batches";
import { readNoteRaw } from "./note-files";
import { createTestWiki, note } from "./test-wiki";

test("notes are archived together, but for those that are so already or changed meanwhile", async () => {
  const wiki = createTestWiki({
    "A/S/fresh.md": note({ title: "Frisch", color: "blau" }, "Text\n"),
    "A/S/edited.md": note({ title: "Alt" }),
    "A/S/archived.md": note({ archived: "true" }),
    "A/S/broken.md": "---\ntitle: [\n---\nText\n",
  });
  const names = ["fresh", "edited", "archived", "gone", "broken"];
  const paths = names.map((name) => `A/S/${name}.md`);
  const snapshot = await snapshotNotesForBatch(wiki.path, paths);
  // Changed between snapshot and batch, so its fingerprint no longer matches and the note is
  // skipped.
  wiki.write("A/S/edited.md", note({ title: "Neu" }));
  const before = wiki.read("A/S/broken.md");

  const { results, ...counts } = await applyBatchArchive(wiki.path, snapshot);
  // "gone" had no file at either time and is skipped. "broken" is unchanged and so passes the
  // freshness check, but planning a change to its unreadable front matter raises an error, hence
  // "failed".
  expect(results.map(({ status }) => status)).toEqual([
    "changed",
    "skipped",
    "skipped",
    "skipped",
    "failed",
  ]);
  expect(counts).toEqual({ total: 5, changed: 1, skipped: 3, failed: 1 });
  const { frontmatter, body } = readNoteRaw(join(wiki.path, "A/S/fresh.md"));
  expect(frontmatter).toMatchObject({ title: "Frisch", color: "blau", archived: true });
  expect(body).toBe("Text\n");
  expect(wiki.read("A/S/edited.md")).not.toContain("archived");
  expect(wiki.read("A/S/broken.md")).toBe(before);
});
