/*
 * Runs deletion, listing, restoring and emptying on real files, with a wiki of its own for every
 * test. Most checks compare the files before and after an operation, since a refused or failed one
 * must leave entries where they were. Damage is made by writing into the trash folder directly,
 * and a full disk is imitated by replacing a function of node:fs for the length of one call.
 */
import fs, { mkdirSync, rmSync, symlinkSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { basename, dirname, join } from "node:path";
import { expect, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { readNoteRaw } from "./note-files";
import { createTestWiki, note, type TestWiki } from "./test-wiki";
import {
  deleteEntry,
  deleteFromTrash,
  emptyTrash,
  listTrash,
  moveFileOrFolderToTrash,
  restoreFromTrash,
} from "./trash";

const MODIFIED = "2026-01-02T03:04:05.678Z";
const INDEX = ".wiki-trash/trash-index.json";

function frontmatterOf(wiki: TestWiki, relPath: string) {
  return readNoteRaw(join(wiki.path, relPath)).frontmatter;
}

/** Every write of a file whose name matches fails like on a full disk. */
function withFailingWrites<T>(name: RegExp, run: () => T): T {
  const { openSync } = fs;
  fs.openSync = ((path: string, flags: string, mode?: number) => {
    // Opening for reading goes through, so an index that cannot be written can still be read.
    if (flags !== "r" && name.test(path)) throw Object.assign(new Error(), { code: "ENOSPC" });
    return openSync(path, flags, mode);
  }) as typeof openSync;
  // Modules that import openSync by name see the replacement only after this call, and the
  // original only after the one below.
  syncBuiltinESMExports();
  try {
    // The work has to be synchronous: a promise would go on after the original is back.
    return run();
  } finally {
    fs.openSync = openSync;
    syncBuiltinESMExports();
  }
}

test("entries of one name lie side by side in the trash and return to their own places", async () => {
  const wiki = createTestWiki({
    "A/S/Note.md": note({ title: "Eins" }),
    "A/T/Note.md": note({ title: "Zwei" }),
    "A/T/constructor/x.md": "x",
    "__proto__/y.md": "y",
  });
  const before = wiki.files();
  // Two of the names also exist as properties of every plain object, where a careless lookup would
  // find them. A goes last, when the other entries have already left it.
  const paths = ["A/S/Note.md", "A/T/Note.md", "A/T/constructor", "__proto__", "A"];
  const names = paths.map((relPath) => deleteEntry(wiki.path, relPath).trashRelPath);
  expect(names).toEqual(["Note.md", "Note 2.md", "constructor", "__proto__", "A"]);
  expect(await listTrash(wiki.path)).toContainEqual(
    expect.objectContaining({
      trashRelPath: "Note 2.md",
      title: "Zwei",
      type: "note",
      originalRelPath: "A/T/Note.md",
    }),
  );
  // A has to come back first. Restoring a note from inside it would create the folder A anew, and
  // the trashed one would then find its name taken.
  const restored = names.reverse().map((name) => restoreFromTrash(wiki.path, name).relPath);
  expect(restored).toEqual(paths.reverse());
  expect(wiki.files()).toEqual(before);
  expect(await listTrash(wiki.path)).toEqual([]);
});

test("a restored note belongs to its new place, and nothing is overwritten", () => {
  const wiki = createTestWiki({
    "A/S/Note.md": note({
      title: "Alt",
      category: "Früher",
      mainCategory: "A",
      modified: MODIFIED,
    }),
    "A/S/Ohne.md": note({ title: "Ohne" }),
  });
  deleteEntry(wiki.path, "A/S/Note.md");
  deleteEntry(wiki.path, "A/S/Ohne.md");
  // The link leads nowhere, so a check that follows links would take the name for free. It must
  // count as taken.
  symlinkSync("nowhere", join(wiki.path, "A/S/Note.md"));
  expect(restoreFromTrash(wiki.path, "Note.md").relPath).toBe("A/S/Note 2.md");
  expect(frontmatterOf(wiki, "A/S/Note 2.md")).toEqual({
    title: "Alt",
    category: "S",
    mainCategory: "A",
    modified: MODIFIED,
  });
  // This note named no category before, so it gets none now.
  restoreFromTrash(wiki.path, "Ohne.md");
  expect(frontmatterOf(wiki, "A/S/Ohne.md")).toEqual({ title: "Ohne" });
});

test("notes of a restored main category belong to it and to its folders", () => {
  const wiki = createTestWiki({ "A/n.md": "n", "A/S/m.md": "m", "A/S/Tief/o.md": "o" });
  deleteEntry(wiki.path, "A");
  // An empty folder is enough to take the name.
  mkdirSync(join(wiki.path, "A"));
  expect(restoreFromTrash(wiki.path, "A").relPath).toBe("A 2");
  // The category is the folder directly below the main category, so a note in Tief still belongs
  // to S. A note that lies in the main category itself has that one in both fields.
  const fields = (category: string) => ({ category, mainCategory: "A 2" });
  expect(frontmatterOf(wiki, "A 2/n.md")).toEqual(fields("A 2"));
  expect(frontmatterOf(wiki, "A 2/S/m.md")).toEqual(fields("S"));
  expect(frontmatterOf(wiki, "A 2/S/Tief/o.md")).toEqual(fields("S"));
});

test("a note that takes the place of another one in the trash shows its own title", async () => {
  const wiki = createTestWiki();
  // Both titles have the same length, so the size of the file cannot tell the second note from the
  // one that the listing remembers under the same path.
  for (const title of ["Eins", "Zwei"]) {
    wiki.write("A/n.md", note({ title }));
    deleteEntry(wiki.path, "A/n.md");
    expect(await listTrash(wiki.path)).toMatchObject([{ trashRelPath: "n.md", title }]);
    deleteFromTrash(wiki.path, "n.md");
  }
});

test("a damaged trash refuses every operation and keeps everything", async () => {
  const entry = (changes = {}) =>
    JSON.stringify({
      "x.md": { originalRelPath: "A/x.md", type: "note", deletedAt: MODIFIED, ...changes },
    });
  // Undefined stands for no index at all. In the last two cases the index is well formed but
  // disagrees with the folder, where x.md is a file.
  const cases: [string, string | undefined][] = [
    ["TRASH_INDEX_MISSING", undefined],
    ["TRASH_INDEX_INVALID", "{"],
    ["TRASH_INDEX_INVALID", "[]"],
    ["TRASH_INDEX_INVALID", entry({ originalRelPath: "/etc/x.md" })],
    ["TRASH_INDEX_INVALID", entry({ originalRelPath: "A\\..\\..\\x.md" })],
    ["TRASH_INDEX_INVALID", entry({ deletedAt: "gestern" })],
    ["TRASH_INDEX_INCONSISTENT", entry({ type: "folder" })],
    ["TRASH_INDEX_INCONSISTENT", "{}"],
  ];
  for (const [code, index] of cases) {
    const wiki = createTestWiki({ ".wiki-trash/x.md": "x", "A/n.md": "n" });
    if (index !== undefined) wiki.write(INDEX, index);
    const operations = [
      () => deleteEntry(wiki.path, "A/n.md"),
      () => listTrash(wiki.path),
      () => restoreFromTrash(wiki.path, "x.md"),
      () => deleteFromTrash(wiki.path, "x.md"),
      () => emptyTrash(wiki.path),
    ];
    for (const operation of operations) {
      // The async wrapper turns a synchronous throw into a rejection, so one check serves both
      // kinds of operation. The index text names the case when it fails.
      await expect((async () => operation())(), index).rejects.toMatchObject({ code });
    }
    expect(wiki.files()).toEqual([".wiki-trash/x.md", "A/n.md"]);
    // The list of files leaves the index out, so it is compared here: no operation may repair,
    // replace or create it.
    expect(wiki.exists(INDEX) ? wiki.read(INDEX) : undefined).toBe(index);
  }
});

test("a locked trash names what does not belong there", () => {
  const foreign = "trash-index (Konflikt).json";
  const wiki = createTestWiki({ "A/n.md": "n", "A/m.md": "m" });
  // This deletion leaves a valid index, so the next one fails over the foreign file and not over a
  // missing index.
  deleteEntry(wiki.path, "A/m.md");
  wiki.write(`.wiki-trash/${foreign}`, "{}");
  expect(() => deleteEntry(wiki.path, "A/n.md")).toThrow(`„${foreign}“`);
});

test("what desktops and interrupted operations leave in the trash does not lock it", async () => {
  const wiki = createTestWiki({ ".wiki-trash/.directory": "", "A/n.md": "n" });
  expect(await listTrash(wiki.path)).toEqual([]);
  const gone = { originalRelPath: "A/gone.md", type: "note", deletedAt: MODIFIED, extra: 1 };
  wiki.write(INDEX, JSON.stringify({ "gone.md": gone }));
  // The rest of a move that broke off halfway does not count as an entry.
  wiki.write(".wiki-trash/.move.tmp-1-2-ab/half.md", "ha");
  expect(await listTrash(wiki.path)).toEqual([]);
  deleteEntry(wiki.path, "A/n.md");
  // Reading has dropped the entry without a file, and the write that follows makes this lasting.
  expect(Object.keys(JSON.parse(wiki.read(INDEX)))).toEqual(["n.md"]);
  emptyTrash(wiki.path);
  expect(wiki.files()).toEqual([]);
  expect(wiki.exists(".wiki-trash")).toBe(true);
});

test("only entries of the trash are deleted for good", () => {
  const wiki = createTestWiki({ "A/S/n.md": "n", "A/S/m.md": "m", "A/a\\b.md": "b" });
  expect(deleteFromTrash(wiki.path, ["n.md"])).toEqual({ ok: true, deleted: 0 });
  for (const path of ["A/S/n.md", "A/S", "A/a\\b.md"]) deleteEntry(wiki.path, path);
  for (const name of ["../A", "..", ".", "", "trash-index.json", "S/m.md", "S\\m.md", "S\0"]) {
    const refused = expect.objectContaining({ code: "TRASH_ENTRY_INVALID" });
    // S is a valid name and comes first, yet it must survive: all names are checked before
    // anything is removed. The deletion below still finds it.
    expect(() => deleteFromTrash(wiki.path, ["S", name]), name).toThrow(refused);
    expect(() => restoreFromTrash(wiki.path, name), name).toThrow(refused);
  }
  // The second S is passed over because the first has left the index, so the count is 1. The note
  // m.md went with its folder.
  expect(deleteFromTrash(wiki.path, ["S", "S", "other"])).toEqual({ ok: true, deleted: 1 });
  expect(wiki.files()).toEqual([".wiki-trash/a_b.md", ".wiki-trash/n.md"]);
  // The backslash became an underscore for the trash only; the origin in the index still has it.
  expect(restoreFromTrash(wiki.path, "a_b.md").relPath).toBe("A/a\\b.md");
});

test("what came into the trash after it was seen is not emptied with it", async () => {
  const wiki = createTestWiki({ "A/alt.md": "a", "A/neu.md": "n" });
  deleteEntry(wiki.path, "A/alt.md");
  const seen = (await listTrash(wiki.path)).map(({ trashRelPath }) => trashRelPath);
  deleteEntry(wiki.path, "A/neu.md");
  // The index now holds a name that was not seen, so just the seen ones are deleted and the folder
  // is not cleared.
  emptyTrash(wiki.path, seen);
  expect(await listTrash(wiki.path)).toMatchObject([{ title: "neu.md" }]);
});

test("when the index cannot be written, the message says what became of the entry", async () => {
  const wiki = createTestWiki({ "A/n.md": "n", "A/m.md": "m" });
  deleteEntry(wiki.path, "A/n.md");
  const withoutIndex = (run: () => unknown) => () => withFailingWrites(/trash-index/, run);
  const rolledBack = (action: "err.trash.actionTrashed" | "err.trash.actionRestored") =>
    tMain("err.trash.writeFailed", { action: tMain(action) });

  expect(withoutIndex(() => deleteEntry(wiki.path, "A/m.md"))).toThrow(
    rolledBack("err.trash.actionTrashed"),
  );
  expect(withoutIndex(() => restoreFromTrash(wiki.path, "n.md"))).toThrow(
    rolledBack("err.trash.actionRestored"),
  );
  // The first note was not moved at all, because the index is written before the move. The second
  // had left the trash already and was moved back.
  expect(wiki.files()).toEqual([".wiki-trash/n.md", "A/m.md"]);

  expect(withoutIndex(() => deleteFromTrash(wiki.path, "n.md"))).toThrow(
    tMain("err.trash.indexNotSaved"),
  );
  // The old index still names the deleted note, and reading drops it since its file is gone.
  expect(await listTrash(wiki.path)).toEqual([]);
  expect(wiki.files()).toEqual(["A/m.md"]);
});

test("a file that the sync removes goes to the trash whatever its kind, and comes back", async () => {
  for (const relPath of ["A/.hidden.png", ".attachments/Rose.png"]) {
    const wiki = createTestWiki({ [relPath]: "p" });
    const title = basename(relPath);
    moveFileOrFolderToTrash(wiki.path, join(wiki.path, relPath));
    // With its folder gone, restoring has to create it again, even a hidden one.
    rmSync(join(wiki.path, dirname(relPath)), { recursive: true });
    expect(await listTrash(wiki.path)).toMatchObject([{ title, type: "note" }]);
    expect(restoreFromTrash(wiki.path, title).relPath).toBe(relPath);
    expect(wiki.files()).toEqual([relPath]);
  }
});
