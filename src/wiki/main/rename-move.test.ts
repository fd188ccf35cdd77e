/*
 * Renames, moves, deletes and restores entries in small wikis on the disk, then checks where they
 * lie, what their front matter says and which origin the trash remembers. Each test builds its own
 * wiki; the one change they could share, the patched `fs`, is undone when its test finishes. A
 * single note is checked right after its move, but the category fields of notes inside a moved
 * category are read only once `settleCategory` or `finishCategoryMove` has been awaited.
 */
import fs, { mkdirSync, readdirSync, symlinkSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { basename, dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { finishCategoryMove, settleCategory } from "./category-moves";
import { readNoteRaw } from "./note-files";
import { requireProjectConfig } from "./project";
import { moveEntry, renameEntry } from "./rename-move";
import { createTestWiki, note, type TestWiki } from "./test-wiki";
import { deleteEntry, listTrash, restoreFromTrash } from "./trash";

/**
 * A fixed time in the past shows whether a change rewrote `modified`: renaming a note does, moving
 * the category around it does not.
 */
const MODIFIED = "2026-01-02T03:04:05.678Z";

function frontmatterOf(wiki: TestWiki, relPath: string) {
  return readNoteRaw(join(wiki.path, relPath)).frontmatter;
}

test("a deleted category keeps its name, whatever becomes of a later one that had it too", async () => {
  const wiki = createTestWiki({ "Rezepte/Brot/Sauerteig.md": "alt", "Rezepte/Suppe.md": "alt" });
  const { trashRelPath: before } = deleteEntry(wiki.path, "Rezepte/Suppe.md");
  // Sets the two deletions apart in time, so the category counts as deleted later than the note
  // that came out of it.
  await delay(2);
  const { trashRelPath: former } = deleteEntry(wiki.path, "Rezepte");
  wiki.write("Rezepte/Kuchen/Streusel.md", "neu");
  const { trashRelPath: inside } = deleteEntry(wiki.path, "Rezepte/Kuchen");
  // Concerns only the later `Rezepte`. `inside` was deleted from that one and follows it to
  // `Backen`, while `former` and `before` come from the first and keep the old name.
  renameEntry(wiki.path, "Rezepte", "Backen");
  expect(restoreFromTrash(wiki.path, former)).toEqual({ relPath: "Rezepte" });
  expect(restoreFromTrash(wiki.path, inside)).toEqual({ relPath: "Backen/Kuchen" });
  expect(restoreFromTrash(wiki.path, before)).toEqual({ relPath: "Rezepte/Suppe.md" });
});

test("a renamed note gets a safe free file name and keeps the title as typed", () => {
  // Typed name, resulting file, resulting title. For "Neu" the file `Neu.md` is taken, so it
  // becomes `Neu 2.md`, and the title takes over the suffix " 2". In the first case the title
  // keeps "?" and ":" but has its double blank reduced to one. When nothing usable is left of the
  // typed name, the title is the file's name.
  const cases = [
    ["Was?  Warum: jetzt", "Was Warum jetzt.md", "Was? Warum: jetzt"],
    ["Neu", "Neu 2.md", "Neu 2"],
    ["Verweis", "Verweis 2.md", "Verweis 2"],
    ["Alt", "Alt.md", "Alt"],
    ["   ", "Unbenannt.md", "Unbenannt"],
    ["???", "Unbenannt.md", "Unbenannt"],
  ] as const;
  for (const [typed, file, title] of cases) {
    const wiki = createTestWiki({
      "A/S/Alt.MD": note({ title: "x", modified: MODIFIED, eigenes: "bleibt" }),
      "A/S/Neu.md": "neu",
    });
    // The link leads nowhere, so a check that follows links would call the name free, and the
    // rename would replace the link.
    symlinkSync("nowhere", join(wiki.path, "A/S/Verweis.md"));
    expect(renameEntry(wiki.path, "A/S/Alt.MD", typed).relPath, typed).toBe(`A/S/${file}`);
    // `modified` is the time of the rename and can't be compared exactly; the remaining fields
    // must match in full, so `eigenes` has to survive.
    const { modified, ...others } = frontmatterOf(wiki, `A/S/${file}`);
    expect(others).toEqual({ title, eigenes: "bleibt" });
    expect(modified).not.toBe(MODIFIED);
    expect(wiki.read("A/S/Neu.md")).toBe("neu");
  }
});

/** What Linux does with a folder that ignores letter case. */
function ignoreLetterCase() {
  const { lstatSync, renameSync } = fs;
  // Finds the entry under the spelling that the folder really holds: with `rosen.md` on the disk,
  // `Rosen.md` leads to `rosen.md`. A name without a match stays as asked. Only the last part of
  // the path is treated this way.
  const stored = (path: string) => {
    const name = basename(path).toLowerCase();
    const found = readdirSync(dirname(path)).find((other) => other.toLowerCase() === name);
    return found ? join(dirname(path), found) : path;
  };
  Object.assign(fs, {
    lstatSync: (path: string, options: object) => lstatSync(stored(path), options),
    renameSync(from: string, to: string) {
      // When both spellings mean one entry, the call succeeds but changes nothing. A direct rename
      // from `rosen.md` to `Rosen.md` would therefore leave the old letters, which is why
      // `placeEntry` has to go by way of another name.
      if (stored(from) !== stored(to)) renameSync(stored(from), to);
    },
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    Object.assign(fs, { lstatSync, renameSync });
    syncBuiltinESMExports();
  });
}

test("an entry can change the case of its letters, also where that makes no other name", () => {
  const wiki = createTestWiki({ "garten/rosen.md": "n", "garten/tulpen.md": "n" });
  ignoreLetterCase();
  expect(renameEntry(wiki.path, "garten/rosen.md", "Rosen").relPath).toBe("garten/Rosen.md");
  // Here the name is held by a different note, now `Rosen.md`, so the number stays.
  expect(renameEntry(wiki.path, "garten/tulpen.md", "rosen").relPath).toBe("garten/rosen 2.md");
  expect(renameEntry(wiki.path, "garten", "Garten").relPath).toBe("Garten");
  expect(wiki.files()).toEqual(["Garten/Rosen.md", "Garten/rosen 2.md"]);
  expect(frontmatterOf(wiki, "Garten/Rosen.md").title).toBe("Rosen");
});

test("a moved note belongs to its new category", () => {
  const wiki = createTestWiki({
    "A/S/n.md": note({ title: "Titel", category: "S", mainCategory: "A" }),
    "B/T/n.md": "other",
    "A/S/broken.md": "---\na: [\n---\ntext",
  });
  // The note is already there under that name, so `relocate` returns before writing and no
  // `modified` appears.
  expect(moveEntry(wiki.path, "A/S/n.md", "A/S").relPath).toBe("A/S/n.md");
  expect(frontmatterOf(wiki, "A/S/n.md")).not.toHaveProperty("modified");
  expect(moveEntry(wiki.path, "A/S/n.md", "B").relPath).toBe("B/n.md");
  const inB = { title: "Titel", category: "B", mainCategory: "B" };
  expect(frontmatterOf(wiki, "B/n.md")).toMatchObject(inB);
  // `B/T/n.md` exists, so the file gets a number, but the title "Titel" differs from the file name
  // and is left alone.
  expect(moveEntry(wiki.path, "B/n.md", "B/T").relPath).toBe("B/T/n 2.md");
  const inT = { title: "Titel", category: "T", mainCategory: "B" };
  expect(frontmatterOf(wiki, "B/T/n 2.md")).toMatchObject(inT);

  // Front matter that can't be parsed is not rewritten: the file moves and its text must stay
  // identical.
  const text = wiki.read("A/S/broken.md");
  moveEntry(wiki.path, "A/S/broken.md", "B");
  expect(wiki.read("B/broken.md")).toBe(text);
});

test("notes follow their category, and so does the origin of what lies in the trash", async () => {
  // The main category comes first here, although `category` is listed first in the note.
  const own = (mainCategory: string, category: string) =>
    note({ category, mainCategory, modified: MODIFIED });
  const wiki = createTestWiki({
    "A/n.md": own("A", "A"),
    "A/S/m.md": own("A", "S"),
    "A/S/Tief/o.md": own("A", "S"),
    "A/S/weg.md": "x",
    "AB/weg.md": "y",
    "B/S/p.md": "p",
  });
  // One origin lies inside `A`, the other in `AB`, which merely begins with the same letter.
  // Renaming `A` must change the first and leave the second.
  deleteEntry(wiki.path, "A/S/weg.md");
  deleteEntry(wiki.path, "AB/weg.md");
  const expectFields = (relPath: string, mainCategory: string, category: string) =>
    expect(frontmatterOf(wiki, relPath)).toEqual({ category, mainCategory, modified: MODIFIED });
  const settled = async ({ relPath }: { relPath: string }) => {
    await settleCategory(wiki.path, relPath);
    return relPath;
  };
  const origins = async () => (await listTrash(wiki.path)).map((item) => item.originalRelPath);

  expect(await settled(renameEntry(wiki.path, "A", "Neu"))).toBe("Neu");
  expectFields("Neu/n.md", "Neu", "Neu");
  expectFields("Neu/S/m.md", "Neu", "S");
  // This note names `S` although it lies in `Tief`. Renaming `A` changes only its main category;
  // `category` becomes "Tiefer" once its own folder is renamed.
  expectFields("Neu/S/Tief/o.md", "Neu", "S");
  expect((await origins()).sort()).toEqual(["AB/weg.md", "Neu/S/weg.md"]);

  expect(await settled(renameEntry(wiki.path, "Neu/S/Tief", "Tiefer"))).toBe("Neu/S/Tiefer");
  expectFields("Neu/S/Tiefer/o.md", "Neu", "Tiefer");

  // `B` already has an `S`, so the folder becomes `S 2`, and the notes must name it with the
  // number.
  expect(await settled(moveEntry(wiki.path, "Neu/S", "B"))).toBe("B/S 2");
  expectFields("B/S 2/m.md", "B", "S 2");

  expect(await settled(renameEntry(wiki.path, "B/S 2", "U"))).toBe("B/U");
  expectFields("B/U/m.md", "B", "U");

  // At the top level `U` is a main category, so a note directly in it names `U` twice, while the
  // one in `Tiefer` keeps its own category.
  expect(await settled(moveEntry(wiki.path, "B/U", ""))).toBe("U");
  expectFields("U/m.md", "U", "U");
  expectFields("U/Tiefer/o.md", "U", "Tiefer");
  expect((await origins()).sort()).toEqual(["AB/weg.md", "U/weg.md"]);

  // Possible only now that `S` has left `Neu`, since a main category that holds a visible folder
  // may not become a subcategory.
  expect(await settled(moveEntry(wiki.path, "Neu", "B"))).toBe("B/Neu");
  expectFields("B/Neu/n.md", "B", "Neu");
});

test("what would break the levels of a wiki is refused and changes nothing", () => {
  const wiki = createTestWiki({ "A/S/n.md": "n", "B/T/m.md": "m", "C/o.md": "o" });
  // A folder on the third level, one deeper than a note may be moved to by `moveEntry`.
  mkdirSync(join(wiki.path, "A/S/Tief"));
  symlinkSync("S", join(wiki.path, "A/Link"));
  const before = wiki.files();
  const itself = "Eine Kategorie kann nicht in sich selbst verschoben werden.";
  const cases = [
    ["A/S/n.md", "", tMain("err.fs.moveNoteTarget")],
    ["A/S/n.md", "A/S/Tief", tMain("err.fs.moveNoteTarget")],
    ["A/S", "B/T", tMain("err.fs.moveSubTarget")],
    ["A", "B", tMain("err.fs.moveMainWithFolders")],
    ["C", "", tMain("err.fs.moveMainTarget")],
    ["C", "C", itself],
    ["C", "fehlt", "Zielordner existiert nicht."],
    ["A/S/n.md", "C/o.md", "Zielordner existiert nicht."],
    ["A/S/n.md", "../x", tMain("err.fs.internalPath")],
    ["A/S/n.md", "A/Link", tMain("err.fs.symlink")],
  ] as const;
  for (const [relPath, target, message] of cases) {
    expect(() => moveEntry(wiki.path, relPath, target), `${relPath} -> ${target}`).toThrow(message);
  }
  expect(wiki.files()).toEqual(before);
});

test("every category whose move was interrupted is finished when the wiki opens", async () => {
  const moves = [
    { from: "A/Alt", to: "A/S" },
    { from: "B", to: "C" },
  ];
  // The config may hold a list of moves or a single one. The folders already stand at their new
  // places while the notes still carry the old fields. In the second round only `B` to `C` is
  // recorded, so the note in `A/S` keeps "Alt".
  for (const unfinishedMove of [moves, moves[1]]) {
    const wiki = createTestWiki({
      ".wiki-config.json": JSON.stringify({ schemaVersion: 1, unfinishedMove }),
      "A/S/n.md": note({ category: "Alt", mainCategory: "A" }),
      "C/n.md": note({ category: "B", mainCategory: "B" }),
    });
    await finishCategoryMove(wiki.path, requireProjectConfig(wiki.path));
    const isWhole = Array.isArray(unfinishedMove);
    expect(frontmatterOf(wiki, "A/S/n.md").category).toBe(isWhole ? "S" : "Alt");
    expect(frontmatterOf(wiki, "C/n.md").category).toBe("C");
    // The record must be gone afterwards, so a finished move isn't taken up again at the next
    // opening.
    expect(requireProjectConfig(wiki.path)).toEqual({ schemaVersion: 1 });
  }
});
