/*
 * Checks the renaming and deleting of tags, first as a computation on plain lists, then on the
 * files of a temporary wiki. The second test follows one batch: the snapshot records what the
 * notes looked like, the operation compares every note with its entry before it writes, and the
 * undo takes the operation's own results as input. Notes and entries are altered between these
 * steps to provoke skips and a failure.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { TagOperation } from "../common/batch-records";
import { readNoteRaw } from "./note-files";
import {
  applyTagOperation,
  collectNotesByTags,
  computeTagsAfterOperation,
  undoTagBatch,
} from "./tag-operations";
import { createTestWiki, note, type TestWiki } from "./test-wiki";

const rename = (from: string, to: string): TagOperation => ({ type: "rename", from, to });

function tagsOf(wiki: TestWiki, relPath: string): unknown {
  return readNoteRaw(join(wiki.path, relPath)).frontmatter.tags;
}

test("each tag stays once, at its first place", () => {
  // In the first case the mapping gives x, b, y, b, and the second b is dropped, so the merged tag
  // stands where a stood.
  const cases: [string[], TagOperation, string[]][] = [
    [["x", "a", "y", "b"], rename("a", "b"), ["x", "b", "y"]],
    [["b", "x", "a"], rename("a", "b"), ["b", "x"]],
    [["fedora", "Fedora"], rename("fedora", "Fedora"), ["Fedora"]],
    [["a", "x", "x", "a"], { type: "delete", tag: "a" }, ["x"]],
  ];
  for (const [tags, operation, expected] of cases) {
    expect(computeTagsAfterOperation(tags, operation)).toEqual(expected);
  }
});

test("a tag changes in all notes but those edited meanwhile, and the undo brings it back", async () => {
  const wiki = createTestWiki({
    "A/S/changed.md": note({ tags: "[a, x]" }),
    "A/S/archived.md": note({ archived: "true", tags: "a" }),
    "A/S/edited.md": note({ tags: "[a]" }),
    "A/S/gone.md": note({ tags: "[a]" }),
    "A/S/same.md": note({ tags: "[b]" }),
    "A/S/other.md": note({ tags: "[A]" }),
  });
  // Tags are compared with their case, so the note with A is not found.
  const snapshot = await collectNotesByTags(wiki.path, ["a", "b"]);
  expect(snapshot.map(({ relPath }) => relPath).sort()).toEqual(
    ["archived", "changed", "edited", "gone", "same"].map((name) => `A/S/${name}.md`),
  );
  // Its tags stay the same, so the note can be skipped only because its body differs from the
  // snapshot.
  const edited = note({ tags: "[a]" }, "Neu\n");
  wiki.write("A/S/edited.md", edited);
  const withMissing = snapshot.map((entry) =>
    entry.relPath === "A/S/gone.md" ? { ...entry, relPath: "../gone.md" } : entry,
  );

  await expect(applyTagOperation(wiki.path, rename("a", " "), snapshot)).rejects.toThrow(
    "Ziel-Tag darf nicht leer sein.",
  );
  // The target is trimmed to b, which leaves same.md unchanged. The path outside the wiki fails
  // without stopping the others.
  const summary = await applyTagOperation(wiki.path, rename("a", " b "), withMissing);
  expect(summary).toMatchObject({ total: 5, changed: 2, skipped: 1, failed: 1, unchanged: 1 });
  expect(wiki.read("A/S/edited.md")).toBe(edited);
  expect(tagsOf(wiki, "A/S/changed.md")).toEqual(["b", "x"]);
  expect(wiki.read("A/S/same.md")).toBe(note({ tags: "[b]" }));

  const undo = summary.results.filter((result) => result.status === "changed");
  // These are no longer the tags that the batch left, so the undo must not overwrite them.
  wiki.write("A/S/archived.md", note({ tags: "[b, neu]" }));
  expect(await undoTagBatch(wiki.path, undo)).toMatchObject({
    total: 2,
    restored: 1,
    skipped: 1,
    failed: 0,
  });
  expect(tagsOf(wiki, "A/S/changed.md")).toEqual(["a", "x"]);
  expect(tagsOf(wiki, "A/S/archived.md")).toEqual(["b", "neu"]);
});
