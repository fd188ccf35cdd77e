// Every request on the wiki's files and on known wikis, asked the way a page asks.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

const PICTURE = [0x89, 0x50, 0xff, 0];

let application: Application;

// The notes differ on purpose in their front matter: tags as a list, tags as a single word beside
// a number with a leading zero, and a list that is never closed and so can't be parsed. The tests
// run in order and build on each other's changes.
beforeAll(async () => {
  application = await startApplication({
    notes: {
      "A/S/eins.md": "---\ntitle: Eins\ntags: [a, b]\n---\nText\n",
      "B/T/zwei.md": "---\ntags: a\nplz: 01067\n---\nText\n",
      "B/T/kaputt.md": "---\na: [\n---\nText\n",
    },
    state: { knownProjects: [{ path: "/nirgends", name: "Weg" }] },
  });
  await application.find(".nav-top");
});
afterAll(() => application.stop());

/**
 * Arguments of a script travel as JSON, so bytes are sent as { bytes: [...] } and become a
 * Uint8Array only in the page. Selenium appends the callback as the last argument. A rejection is
 * answered as a message, since an Error wouldn't survive the way back.
 */
const ASK = `
  const [family, member, values, done] = arguments;
  const given = values.map((value) => (value?.bytes ? new Uint8Array(value.bytes) : value));
  vrelkaAPI[family][member](...given).then((value) => done({ value }), ({ message }) => done({ message }));`;

async function ask(family: string, member: string, values: unknown[]) {
  const answer = await application.driver.executeAsyncScript<{ value?: never; message?: string }>(
    ASK,
    family,
    member,
    values,
  );
  // Turns the message into a rejection again, so that tests can use rejects as if they called the
  // page's function directly.
  if (answer.message !== undefined) throw new Error(answer.message);
  return answer.value as never;
}

const fs = (member: string, ...values: unknown[]) => ask("fs", member, values);
const wikis = (member: string, ...values: unknown[]) => ask("knownProjects", member, values);

test("notes are created, read and saved", async () => {
  expect(await fs("createMainCategory", "Neu")).toEqual({ relPath: "Neu", name: "Neu" });
  expect(await fs("createSubCategory", "Neu", "U")).toEqual({ relPath: "Neu/U", name: "U" });
  // With literalBody the placeholder "{title}" has to stay in the note as it is.
  const options = { literalBody: true, tags: ["x"], frontmatterPatch: { origin: { type: "web" } } };
  const { relPath } = await fs("createNote", "Neu/U", "Was? Das", "{title}", options);
  const note: { version: string } = await fs("readNote", relPath);
  expect(note).toMatchObject({ body: "{title}", frontmatter: { title: "Was? Das", tags: ["x"] } });
  // "$&" has a meaning in the replacement text of String.replace. It must come out literally, not
  // as the matched "{title}".
  expect(await fs("resolveTemplateVariables", "{title}!", "$&")).toBe("$&!");

  // This save changes the note's version, so the next one, which still brings the old version, has
  // to be refused.
  await fs("writeNote", relPath, "Neu", null, note.version);
  await expect(fs("writeNote", relPath, "Alt", null, note.version)).rejects.toThrow(
    /^VRELKA_WIKI_NOTE_CONFLICT: /,
  );
  // Null in place of the body leaves the text alone and changes only the front matter. The pattern
  // also makes sure that 01067 keeps its zero and isn't rewritten as a number.
  await fs("writeNote", "B/T/zwei.md", null, { pinned: true });
  expect(readNoteFile(application, "B/T/zwei.md")).toMatch(
    /plz: 01067\n.*pinned: true\n.*\nText\n$/s,
  );
  // One path leads out of the wiki, one into the trash, and one to a note whose front matter can't
  // be parsed.
  for (const path of ["../x.md", ".wiki-trash/x.md", "B/T/kaputt.md"]) {
    await expect(fs("writeNote", path, "x"), path).rejects.toThrow();
  }
});

test("pictures, icons, order and settings are stored", async () => {
  const picture = await fs("saveAttachment", "Foto 1.PNG", { bytes: PICTURE });
  expect(picture).toEqual({ fileName: "Foto_1.PNG" });
  const stored = readFileSync(join(application.wiki, ".attachments/Foto_1.PNG"));
  expect([...stored]).toEqual(PICTURE);
  expect(await fs("deleteAttachment", "Foto_1.PNG")).toEqual({ deleted: true });

  await fs("setCategoryIcon", "A/S", "🌱");
  await fs("reorderChildren", "", ["B", "A"]);
  // The answer to setting the width must also contain the icon and the order that the two calls
  // before have stored.
  const config = {
    sidebarWidth: 300,
    categoryIcons: { "A/S": "🌱" },
    childOrder: { "": ["B", "A"] },
  };
  expect(await fs("setProjectSetting", "sidebarWidth", 300)).toMatchObject({ saved: true, config });
  await expect(fs("setProjectSetting", "appLock", null)).rejects.toThrow();
  const tree: unknown[] = await fs("listTree");
  // B comes before A because of the stored order, in which the empty key stands for the top level.
  // Only two entries are compared, as "Neu" from the first test is there too.
  expect(tree.slice(0, 2)).toMatchObject([
    { name: "B" },
    { name: "A", children: [{ icon: "🌱" }] },
  ]);
});

test("many notes are changed at once, and that is taken back", async () => {
  // Undoing takes only the results that really changed something, not those that were skipped or
  // failed.
  const changed = ({ results }: { results: { status: string }[] }) =>
    results.filter(({ status }) => status === "changed");
  // Finds both spellings of the tag, the list in eins.md and the single word in zwei.md, hence the
  // two changes below.
  const tagged = await fs("collectNotesByTags", ["a"]);
  const renamed = await fs("applyTagOperation", { type: "rename", from: "a", to: "c" }, tagged);
  expect(renamed).toMatchObject({ total: 2, changed: 2, skipped: 0, unchanged: 0, failed: 0 });
  expect(await fs("undoTagOperation", changed(renamed))).toMatchObject({ restored: 2 });

  // A sound note, one with broken front matter and one that doesn't exist. Moving and trashing
  // manage the first two and skip the third; archiving also fails on the broken one.
  const paths = ["A/S/eins.md", "B/T/kaputt.md", "A/S/fehlt.md"];
  const moved = await fs("applyBatchMove", await fs("collectNoteSnapshots", paths), "Neu/U");
  expect(moved).toMatchObject({ total: 3, changed: 2, skipped: 1 });
  expect(await fs("undoBatchMove", changed(moved))).toMatchObject({ total: 2, restored: 2 });
  const archived = await fs("applyBatchArchive", await fs("collectNoteSnapshots", paths));
  expect(archived).toMatchObject({ changed: 1, failed: 1, skipped: 1 });
  const documents: { relPath: string; archived: boolean }[] = await fs("getSearchDocuments");
  expect(documents.filter((document) => document.archived)).toMatchObject([{ relPath: paths[0] }]);
  // The two notes stay in the trash, where the next test expects them.
  const trashed = await fs("applyBatchTrash", await fs("collectNoteSnapshots", paths));
  expect(trashed).toMatchObject({ changed: 2, skipped: 1 });
});

test("entries are renamed, moved, trashed, restored and deleted", async () => {
  // The slash is dropped from the new name instead of making a folder: "S/1" becomes "S1".
  expect(await fs("renameEntry", "A/S", "S/1")).toMatchObject({ relPath: "A/S1" });
  expect(await fs("moveEntry", "A/S1", "")).toMatchObject({ relPath: "S1" });
  expect(await fs("deleteEntry", "B/T")).toMatchObject({ trashRelPath: "T" });
  const trash: { originalRelPath: string }[] = await fs("listTrash");
  // The trashed eins.md came from A/S, which has since become A/S1 and then S1, and its place of
  // origin has followed both steps. The broken note still belongs to B/T, which is now in the
  // trash itself.
  expect(trash.map((item) => item.originalRelPath)).toEqual(["B/T", "B/T/kaputt.md", "S1/eins.md"]);
  expect(await fs("restoreFromTrash", "T")).toEqual({ relPath: "B/T" });
  // Names that aren't in the trash are passed over and not counted: two are given, one is deleted.
  expect(await fs("deleteFromTrash", ["eins.md", "fehlt"])).toEqual({ ok: true, deleted: 1 });
  expect(await fs("emptyTrash")).toEqual({ ok: true });
  expect(await fs("listTrash")).toEqual([]);
});

test("known wikis are listed and forgotten, and other folders stay closed", async () => {
  const { wiki, folder } = application;
  const missing = { name: "Weg", status: "missing", isCurrent: false };
  expect(await wikis("list")).toMatchObject({
    currentPath: wiki,
    projects: [{ name: "Testwiki", status: "ok", isCurrent: true }, missing],
  });
  // This path is on the list of known wikis but doesn't exist. The folder in the next line exists
  // but isn't on the list, so the reasons differ.
  expect(await wikis("switchTo", "/nirgends")).toMatchObject({ ok: false, reason: "missing" });
  expect(await wikis("switchTo", folder)).toMatchObject({ ok: false, reason: "unknown" });
  expect(await wikis("inspectFolder", wiki)).toEqual({ status: "wiki", path: wiki });
  expect(await wikis("inspectFolder", folder)).toMatchObject({ status: "invalid", path: null });
  expect(await wikis("createInFolder", folder)).toMatchObject({ ok: false });
  // The wiki that is open can't be forgotten, while a missing one can.
  expect(await wikis("forget", wiki)).toMatchObject({ ok: false });
  expect(await wikis("forget", "/nirgends")).toEqual({ ok: true });
});
