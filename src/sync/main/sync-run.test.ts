/*
 * Runs whole syncs of temporary wikis against a local WebDAV server and compares the counts,
 * notes, conflicts and trash that result. Many tests use two wikis, "one" and "other", as two
 * devices sharing one server folder: a change reaches the other device only after the first has
 * synced and then the second. Faults come in through the shared hook server.onRequest, where
 * undefined lets a request pass, a number refuses it with that status, and a URL redirects it. The
 * hook stays set until it is cleared, so a test that wants an undisturbed sync afterwards has to
 * reset it first.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join, posix } from "node:path";
import { describe, expect, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { copyFolder } from "../../shell/main/copy-folder";
import { restoreFromTrash } from "../../wiki/main/trash";
import type { SyncConflict } from "../common/records";
import { startTestServer } from "./test-server";
import {
  client,
  folder,
  newWiki,
  notesOf,
  numbered,
  put,
  server,
  settleConflict,
  sync,
  trashOf,
  useServer,
  write,
} from "./test-wikis";

describe("any server", () => {
  useServer(startTestServer);

  test("refuses to empty one side because the other one has lost its files", async () => {
    const files = numbered(10);
    const wiki = newWiki(files);
    await sync(wiki);
    // The end is exclusive: remove(0, 6) deletes N0.md to N5.md, and remove(6, 10) the remaining
    // four.
    const remove = (from: number, to: number) =>
      Promise.all(
        Array.from({ length: to - from }, (_, n) => client.deleteFile(`${folder}/N${from + n}.md`)),
      );
    // Six of ten files are gone from the server, which is more than half, so the sync stops before
    // it deletes their local copies.
    await remove(0, 6);
    const missing = tMain("err.sync.mostlyMissing", { missing: 6, count: 10 });
    await expect(sync(wiki)).rejects.toThrow(missing);
    await remove(6, 10);
    const empty = tMain("err.sync.remoteEmpty", { count: 10 });
    // With nothing left on the server, neither decision lets the sync go on. The answer is the
    // same as without one.
    for (const missingFiles of [undefined, "trash", "restore"] as const) {
      await expect(sync(wiki, {}, { missingFiles })).rejects.toThrow(empty);
    }
    // The refused runs have to leave the notes as they were, since the check comes before the
    // first write.
    expect(notesOf(wiki)).toEqual(files);

    // Moved to another folder by another device, they are no loss.
    for (const [path, text] of Object.entries(files)) await put(`M${path}`, text);
    // N0.md is now MN0.md with the same text, and so on. All ten old names are still missing, but
    // as moved files they do not count towards the loss, and the sync deletes them without asking.
    expect(await sync(wiki)).toMatchObject({ deletedLocal: 10, downloaded: 10 });

    for (const path of Object.keys(notesOf(wiki))) rmSync(join(wiki, path));
    // The other direction: an empty wiki must not empty the server, which still holds its ten
    // files afterwards.
    await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.localEmpty", { count: 10 }));
    expect(await client.getDirectoryContents(folder)).toHaveLength(10);
  });

  test("what most of a wiki held goes into its trash before it is deleted on the server", async () => {
    // This one note stays, so the wiki is not empty when the other ten vanish. An empty wiki would
    // be refused instead.
    const wiki = newWiki({ "bleibt.md": "b" });
    for (const [path, text] of Object.entries(numbered(10))) write(wiki, `A/B/${path}`, text);
    await sync(wiki);
    rmSync(join(wiki, "A"), { recursive: true });
    // Ten of eleven files gone from the wiki is no reason to refuse, but it makes the sync keep a
    // copy of what it deletes on the server.
    expect(await sync(wiki)).toMatchObject({ deletedRemote: 10, conflicts: [] });
    expect(trashOf(wiki)).toEqual(expect.arrayContaining(Object.keys(numbered(10))));
    expect(readdirSync(wiki)).not.toContain("A");
    // The trash holds the notes by their bare names, yet it knows the old category: N3.md goes
    // back to A/B, a folder that has to be made again.
    expect(restoreFromTrash(wiki, "N3.md")).toEqual({ relPath: "A/B/N3.md" });
    expect(notesOf(wiki)).toEqual({ "bleibt.md": "b", "A/B/N3.md": "Notiz xxx" });
  });

  test("a category that got a new name on one device has only that on the other", async () => {
    const one = newWiki({
      "Alt/a.md": "a",
      "Alt/Unter/b.md": "b",
      "Behalten/c.md": "c",
      "Geteilt/d.md": "d",
      "Geteilt/e.md": "e",
      "Umgezogen/f.md": "f",
      "Ziel/g.md": "g",
      "Verlinkt/h.md": "h",
    });
    const other = newWiki();
    await sync(one);
    await sync(other);
    // The link inside Verlinkt is there on this device only. It keeps that folder from being empty
    // after its note has gone, and what it points to must stay untouched.
    const outside = newWiki();
    mkdirSync(join(outside, "leer"));
    symlinkSync(outside, join(other, "Verlinkt/Link"));
    // One icon belongs to a category, one to a note below it, and one to a category that keeps its
    // name, so all three cases of a rename are covered.
    const icons = { Alt: "A", "Alt/Unter/b.md": "B", Behalten: "C" };
    const childOrder = { "": ["Ziel", "Alt", "Behalten"], Alt: ["Unter", "a.md"] };
    write(other, ".wiki-config.json", JSON.stringify({ categoryIcons: icons, childOrder }));

    renameSync(join(one, "Alt"), join(one, "Neu"));
    // The renamed category also holds a changed note, so the rename has to be recognised although
    // not all its texts are the same as before.
    write(one, "Neu/a.md", "geändert");
    rmSync(join(one, "Behalten/c.md"));
    // Geteilt is split between two new folders, Umgezogen goes into one that exists already, and
    // Verlinkt goes as a whole into a new one.
    for (const [from, to] of [
      ["Geteilt/d.md", "Neu 1/d.md"],
      ["Geteilt/e.md", "Neu 2/e.md"],
      ["Umgezogen/f.md", "Ziel/f.md"],
      ["Verlinkt/h.md", "Neu 3/h.md"],
    ] as const) {
      // The new text replaces the old one, so the text no longer ties these notes to their old
      // places. The file name is what remains the same.
      write(one, to, "verschoben");
      rmSync(join(one, from));
    }
    await sync(one);
    // The six downloads are the two notes in Neu and the four moved ones. The seven deletions are
    // their six old places and Behalten/c.md. Only Alt and Verlinkt went as a whole into a new
    // folder, so only these two count as renamed categories.
    expect(await sync(other)).toMatchObject({
      downloaded: 6,
      deletedLocal: 7,
      conflicts: [],
      moved: [
        { oldRelPath: "Alt", relPath: "Neu" },
        { oldRelPath: "Verlinkt", relPath: "Neu 3" },
      ],
    });
    expect(notesOf(other)).toEqual(notesOf(one));
    // Alt is gone, while Behalten, Geteilt and Umgezogen stay as empty folders because no rename
    // explains them. Verlinkt stays because of its link.
    const folders = readdirSync(other).filter((name) => !name.startsWith("."));
    expect(folders.sort()).toEqual(
      [
        "Behalten",
        "Geteilt",
        "Neu",
        "Neu 1",
        "Neu 2",
        "Neu 3",
        "Umgezogen",
        "Verlinkt",
        "Ziel",
      ].sort(),
    );
    expect(readdirSync(outside)).toEqual(["leer"]);
    // Keys below the renamed category follow as well, so "Alt/Unter/b.md" becomes
    // "Neu/Unter/b.md", and the order of the children keeps its positions.
    expect(JSON.parse(readFileSync(join(other, ".wiki-config.json"), "utf8"))).toMatchObject({
      categoryIcons: { Neu: "A", "Neu/Unter/b.md": "B", Behalten: "C" },
      childOrder: { "": ["Ziel", "Neu", "Behalten"], Neu: ["Unter", "a.md"] },
    });
  });

  test("a note that got another name or category elsewhere is known by its text", async () => {
    const one = newWiki({
      "A/a.md": "---\ntitle: a\n---\nText",
      "A/b.md": "gleich",
      "A/c.md": "gleich",
    });
    const other = newWiki();
    await sync(one);
    await sync(other);
    // Name, category and title all change; only the text below the header stays, and it has to be
    // enough to know the note again.
    write(one, "B/neu.md", "---\ntitle: neu\n---\nText");
    // Two notes share the same text, so the text alone can't tell which is which. They are not
    // reported as moves of their own and show up only through their folder.
    for (const name of ["b.md", "c.md"]) write(one, `B/${name}`, "gleich");
    for (const name of ["a.md", "b.md", "c.md"]) rmSync(join(one, "A", name));
    await sync(one);
    // The icon has to end at B/neu.md. Following only the folder from A to B would have left it at
    // B/a.md, which does not exist.
    write(other, ".wiki-config.json", '{"categoryIcons":{"A/a.md":"🌹"}}');
    const { moved } = await sync(other);
    // The single file comes before the folder, so its own new name is applied before the folder's
    // more general one.
    expect(moved).toEqual([
      { oldRelPath: "A/a.md", relPath: "B/neu.md" },
      { oldRelPath: "A", relPath: "B" },
    ]);
    const config = JSON.parse(readFileSync(join(other, ".wiki-config.json"), "utf8"));
    expect(config.categoryIcons).toEqual({ "B/neu.md": "🌹" });
  });

  test("a category that another device is still renaming is not left behind, nor in the trash", async () => {
    // The notes differ only in the milliseconds of their creation, 100 to 103. Size and body are
    // the same for all four, so only the header tells them apart.
    const text = (n: number) => `---\ncreated: 2026-12-31T10:00:00.${100 + n}Z\n---\nNotiz`;
    const files = Array.from({ length: 4 }, (_, n) => [`Alt/N${n}.md`, text(n)]);
    const one = newWiki(Object.fromEntries(files));
    const other = newWiki({ ".wiki-config.json": '{"categoryIcons":{"Alt":"🌹"}}' });
    await sync(one);
    await sync(other);
    renameSync(join(one, "Alt"), join(one, "Neu"));
    // One note changes its name along with the category, so the folder's rename has to be found
    // although not all names fit.
    renameSync(join(one, "Neu/N3.md"), join(one, "Neu/Drei.md"));
    let deletions = 0;
    // Only the first DELETE is lost. By then the new places have been uploaded, so the server
    // holds the category under both names.
    server.onRequest = ({ method }) =>
      method === "DELETE" && deletions++ === 0 ? "lost" : undefined;
    await expect(sync(one)).rejects.toThrow();
    server.onRequest = undefined;
    // The new notes arrive, but nothing is deleted because the old ones are still listed. This is
    // the state between the two halves of the rename.
    expect(await sync(other)).toMatchObject({ downloaded: 4, deletedLocal: 0 });
    await sync(one);
    // Now the old places are gone from the server. Their texts already live in Neu, so the four
    // deletions need no copy in the trash, and the icon still follows although the move took two
    // syncs to show.
    expect(await sync(other)).toMatchObject({ deletedLocal: 4, conflicts: [] });
    expect(notesOf(other)).toEqual(notesOf(one));
    expect(readdirSync(other)).not.toContain("Alt");
    expect(readdirSync(other)).not.toContain(".wiki-trash");
    expect(readFileSync(join(other, ".wiki-config.json"), "utf8")).toContain('"Neu": "🌹"');
  });

  test("a note that got a new name and more text leaves nothing in the trash, one that lost text does", async () => {
    const head = (n: number) => `---\ncreated: 2026-12-31T10:00:00.00${n}Z\n---\n`;
    // The creation time in the header is what links each old note to its new name, since both the
    // names and the texts change.
    const one = newWiki({ "A/a.md": `${head(1)}eins\nzwei`, "A/b.md": `${head(2)}drei\nvier` });
    const other = newWiki();
    await sync(one);
    await sync(other);
    for (const name of ["a.md", "b.md"]) rmSync(join(one, "A", name));
    // Both old lines, "eins" and "zwei", are still there with a new one between them, so nothing
    // of the old note is lost.
    write(one, "A/Mehr.md", `${head(1)}eins\nneu\nzwei`);
    // This note is longer than before, but the line "drei" is missing. Size is therefore no
    // measure of whether text was lost.
    write(one, "A/Weniger.md", `${head(2)}vier, und noch mehr Text`);
    await sync(one);
    // The first attempt breaks off at a download. The next one has to reach the same judgement
    // about both notes from what is left.
    server.onRequest = ({ method }) => (method === "GET" ? "lost" : undefined);
    await expect(sync(other)).rejects.toThrow();
    server.onRequest = undefined;
    await sync(other);
    expect(notesOf(other)).toEqual(notesOf(one));
    // Only the note that lost a line is kept, beside the index of the trash.
    expect(trashOf(other)).toEqual(["b.md", "trash-index.json"]);
  });

  test("what is written in a note follows it to where another device has moved it meanwhile", async () => {
    // The category stands in the header, so a move changes the file's content even when nobody has
    // touched the text below it.
    const note = (place: string, n: number, text: string) =>
      `---\ncategory: ${place}\ncreated: 2026-12-31T10:00:00.00${n}Z\n---\n${text}\n`;
    const one = newWiki({
      "Alt/a.md": note("Alt", 1, "a"),
      "Alt/b.md": note("Alt", 2, "b"),
      "Alt/c.md": note("Alt", 3, "c"),
      "Alt/d.md": note("Alt", 5, "d"),
    });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "Neu und anders/a.md", note("Neu und anders", 1, "a"));
    write(one, "Neu und anders/b.md", note("Neu und anders", 2, "b, von eins"));
    // No name of a file tells how long its title is.
    const retitled = (text: string) => note('Neu\ntitle: "Was: wo?"', 3, text);
    write(one, "Neu/Was wo.md", retitled("c"));
    // As large as the one that has gone.
    write(one, "Neu/neu.md", note("Alt", 4, "c"));
    // A copy is not what has moved, though it alone has the text of before.
    write(one, "Neu/Kopie.md", note("Alt", 5, "d"));
    write(one, "Neu/d.md", note("Neu", 5, "d, von eins"));
    rmSync(join(one, "Alt"), { recursive: true });
    // Notes a and c only gain a line here while the other device left their text alone, so both
    // changes can be joined. Notes b and d have the same line changed on both devices.
    write(other, "Alt/a.md", note("Alt", 1, "a\nund mehr"));
    write(other, "Alt/b.md", note("Alt", 2, "b, von zwei"));
    write(other, "Alt/c.md", note("Alt", 3, "c\nund mehr"));
    write(other, "Alt/d.md", note("Alt", 5, "d\nund mehr"));
    await sync(one);
    const { conflicts } = await sync(other);
    // Both have changed these lines.
    expect(conflicts.map(({ relPath }) => relPath)).toEqual(["Alt/b.md", "Alt/d.md"]);
    // The other device has just sent the joined texts to the new places. This sync brings them to
    // the first one.
    await sync(one);
    const joined = note("Neu und anders", 1, "a\nund mehr");
    for (const wiki of [one, other]) {
      expect(notesOf(wiki)["Neu und anders/a.md"]).toBe(joined);
      expect(notesOf(wiki)["Neu/Was wo.md"]).toBe(retitled("c\nund mehr"));
    }
    // Six notes came from the first device, and the two undecided ones, Alt/b.md and Alt/d.md, are
    // still here. Alt/a.md and Alt/c.md are gone because their text went into the new places.
    expect(Object.keys(notesOf(other))).toHaveLength(8);
    expect(readdirSync(other)).not.toContain(".wiki-trash");
  });

  test.each([
    ["a", "a"],
    ["Was wo", '"Was: wo?"'],
  ])("what others write in a note that is called %s here comes there", async (name, title) => {
    const note = (place: string, text: string, title = "a") =>
      `---\ntitle: ${title}\ncategory: ${place}\ncreated: 2026-12-31T10:00:00.001Z\n---\n${text}\n`;
    const one = newWiki({ "Alt/a.md": note("Alt", "a") });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "Alt/a.md", note("Alt", "a\nund mehr"));
    // This device moves the note without syncing, so the change made elsewhere arrives at a place
    // that no longer exists here.
    rmSync(join(other, "Alt"), { recursive: true });
    write(other, `Neu und anders/${name}.md`, note("Neu und anders", "a", title));
    await sync(one);
    server.onRequest = async ({ method }) => {
      if (method !== "GET") return;
      // The hook clears itself before the nested sync, whose own requests would otherwise land in
      // it again.
      server.onRequest = undefined;
      // The text grows once more between the listing and the download. What gets joined has to be
      // the text that was really read, not the one the listing described.
      write(one, "Alt/a.md", note("Alt", "a\nund mehr\nund noch mehr"));
      await sync(one);
    };
    expect((await sync(other)).conflicts).toEqual([]);
    await sync(one);
    const text = note("Neu und anders", "a\nund mehr\nund noch mehr", title);
    const joined = { [`Neu und anders/${name}.md`]: text };
    // Both devices end with one note that has the title and category of this side and the text of
    // the other.
    expect([notesOf(one), notesOf(other)]).toEqual([joined, joined]);
    expect(readdirSync(other)).not.toContain(".wiki-trash");
  });

  test("another server folder deletes nothing", async () => {
    const wiki = newWiki({ "a.md": "a", "b.md": "b" });
    await sync(wiki);
    // The new folder is empty and lies below the old one. Judged by the old records, both notes
    // would look deleted on the server; for another target those records are not used, and the
    // notes are uploaded.
    await client.createDirectory(`${folder}/leer`);
    expect(await sync(wiki, { url: `${server.url}${folder}/leer/` })).toMatchObject({
      uploaded: 2,
    });
    expect(Object.keys(notesOf(wiki))).toHaveLength(2);
  });

  test("a wiki that was moved to another folder holds no changes of its own", async () => {
    const files = numbered(10);
    const wiki = newWiki(files);
    await sync(wiki);
    const moved = newWiki();
    // The copy takes the sync record along. The files' times have to survive as well, within a
    // millisecond, or all ten notes would count as changed on both sides and end as conflicts.
    await copyFolder(wiki, moved);
    for (const path of Object.keys(files)) await put(path, "vom Server");
    expect(await sync(moved)).toMatchObject({ downloaded: 10, conflicts: [] });
  });

  test("a server that lists one level at a time loses no folder", async () => {
    const wiki = newWiki({ "A/B/c.md": "c", "A/d.md": "d", "E/f.md": "f" });
    await sync(wiki);
    let refuse = true;
    // First the server refuses to list the whole tree at once. Then it accepts, but the changed
    // header makes it answer with one level only, as if that were everything.
    server.onRequest = ({ headers }) => {
      if (headers.depth !== "infinity") return undefined;
      if (refuse) return 403;
      headers.depth = "1";
      return undefined;
    };
    expect(await sync(wiki)).toMatchObject({ skipped: 3, deletedLocal: 0 });
    refuse = false;
    // The notes in the deeper folders are missing from such a short answer. Taking it as complete
    // would delete them here, so three skipped files show that the listing went on level by level.
    expect(await sync(wiki)).toMatchObject({ skipped: 3, deletedLocal: 0 });
  });

  test("a repository on either side stays where it is", async () => {
    // A .git folder is a repository, and a HEAD file marks its folder as one too, here under an
    // ordinary name.
    const own = { ".git/config": "von hier", "Bücher/HEAD": "von hier" };
    const wiki = newWiki({ "a.md": "a", Ablage: "Datei", ...own });
    for (const path of [".git", "Haus/.git", "Ablage/.git"]) {
      await client.createDirectory(`${folder}/${path}`, { recursive: true });
      // Git starts the program that fsmonitor names, which is why a config like this must not
      // arrive in the wiki.
      await put(`${path}/config`, "[core] fsmonitor = böses Programm");
    }
    await client.createDirectory(`${folder}/Kahl/refs`, { recursive: true });
    // The spelling "Head" matters: on a file system that ignores case it is the same file as HEAD.
    await put("Kahl/Head", "ref: refs/heads/main");
    await put("Ablage/x.md", "x");
    const { uploaded, conflicts } = await sync(wiki);
    // Only a.md is sent. The one conflict is Ablage, a file here and a folder on the server; the
    // repositories are not even mentioned.
    expect([uploaded, conflicts.length]).toEqual([1, 1]);
    const conflict = conflicts[0] as SyncConflict;
    // Keeping the file would mean removing the server's folder together with the repository inside
    // it, so the choice is refused and names what stands in the way.
    await expect(settleConflict(wiki, conflict, "keep-local")).rejects.toThrow("Ablage/.git");
    await settleConflict(wiki, conflict, "keep-remote");
    expect(notesOf(wiki)).toEqual({ "a.md": "a", "Ablage/x.md": "x", ...own });
    for (const path of Object.keys(own)) rmSync(join(wiki, path));
    // Removing the local repository files does not reach the server, because they were never part
    // of the sync.
    expect(await sync(wiki)).toMatchObject({ deletedRemote: 0, conflicts: [] });
    expect(await client.exists(`${folder}/Ablage/.git/config`)).toBe(true);
    expect(await client.exists(`${folder}/.git/config`)).toBe(true);
  });

  test("links are neither followed, nor sent, nor written through", async () => {
    const outside = newWiki({ "geheim.md": "geheim" });
    const wiki = newWiki({ "a.md": "a" });
    symlinkSync(outside, join(wiki, "Ordner"));
    symlinkSync(join(outside, "geheim.md"), join(wiki, "Link.md"));
    // Only a.md goes up. Neither the linked folder nor the linked note counts as a file of the
    // wiki.
    expect(await sync(wiki)).toMatchObject({ uploaded: 1 });
    await client.createDirectory(`${folder}/Ordner`);
    await put("Ordner/geheim.md", "überschrieben");
    await put("b.md", "b");
    // b.md arrives as usual. The note in Ordner would have to be written through the link, so it
    // becomes a conflict that offers no choice, and the file outside keeps its text.
    expect(await sync(wiki)).toMatchObject({
      downloaded: 1,
      conflicts: [{ relPath: "Ordner/geheim.md", hasNoChoice: true }],
    });
    expect(notesOf(outside)).toEqual({ "geheim.md": "geheim" });
  });

  test("a file that can't be carried over does not hold up the others", async () => {
    const wiki = newWiki({
      "groß.md": "g",
      "verboten.md": "v",
      "klein.md": "k",
      "a\\b.md": "ab",
      "A: hier.md": "A",
      Ablage: "eine Datei",
      "Ordner/x.md": "x",
    });
    await client.createDirectory(`${folder}/Ablage`);
    await put("Ablage/x.md", "x");
    await put("Ordner", "eine Datei");
    await put("B: dort.md", "B");
    await put("neu.md", "neu");
    // These are refusals for a single file each, one for its size and one for its name, while the
    // others are accepted.
    const refusals: Record<string, number> = { "groß.md": 413, "verboten.md": 403 };
    server.onRequest = ({ method, url = "" }) =>
      method === "PUT" ? refusals[posix.basename(decodeURI(url))] : undefined;
    const { uploaded, downloaded, conflicts } = await sync(wiki);
    // Only klein.md goes up and only neu.md comes down; the seven other names end as conflicts.
    expect([uploaded, downloaded]).toEqual([1, 1]);
    // The flag is left out where there is a choice, so the default turns a missing one into false.
    // Only the two clashes between a file and a folder can be decided.
    const undecidable = Object.fromEntries(
      conflicts.map(({ relPath, hasNoChoice = false }) => [relPath, hasNoChoice]),
    );
    expect(undecidable).toEqual({
      "groß.md": true,
      "verboten.md": true,
      "a\\b.md": true,
      "A: hier.md": true,
      "B: dort.md": true,
      Ablage: false,
      Ordner: false,
    });

    // Here 401 answers any request for that file, and no other file has to be sent. The whole sync
    // rejects instead of listing one more conflict.
    server.onRequest = ({ url = "" }) => (url.endsWith("klein.md") ? 401 : undefined);
    write(wiki, "klein.md", "geändert");
    await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.refused"));
  });

  test("a server can't send the sync elsewhere", async () => {
    const wiki = newWiki({ "a.md": "von hier" });
    await put("b.md", "von dort");
    const arrived: unknown[] = [];
    const stranger = createServer((request, response) => {
      arrived.push(request.method);
      response.end("fremd");
    });
    await new Promise<void>((resolve) => stranger.listen(0, "127.0.0.1", resolve));
    const { port } = stranger.address() as AddressInfo;
    for (const scheme of ["http", "https"]) {
      for (const kind of ["PUT", "GET"]) {
        // The text is different in each round, so there is something to upload each time and the
        // PUT that gets redirected really happens.
        write(wiki, "a.md", `von hier ${scheme} ${kind}`);
        server.onRequest = ({ method }) =>
          method === kind ? new URL(`${scheme}://127.0.0.1:${port}`) : undefined;
        await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.redirected"));
      }
    }
    stranger.close();
    // The other server has seen no request at all, and its answer has not become a note: b.md is
    // still missing here.
    expect([arrived, Object.keys(notesOf(wiki))]).toEqual([[], ["a.md"]]);

    server.onRequest = ({ url = "" }) => {
      // Cleared first, because the redirect leads to the same address and would otherwise go round
      // forever. A redirect within the same server is followed.
      server.onRequest = undefined;
      return new URL(url, server.url);
    };
    expect(await sync(wiki)).toMatchObject({ downloaded: 1 });
  });

  test("a file that is too large is no conflict to decide, also when the server hides its size", async () => {
    const wiki = newWiki({ "a.md": "a" });
    await put("endlos.md", "x");
    await put("klein.md", "k");
    // The listing shows a file of one byte, but its download does not end. The limit therefore has
    // to hold while reading, not only for the listed size.
    server.onRequest = ({ method, url }) =>
      method === "GET" && url?.endsWith("endlos.md") ? "endless" : undefined;
    const reason = tMain("err.sync.fileTooBig", { mb: 256 });
    expect(await sync(wiki)).toMatchObject({
      uploaded: 1,
      downloaded: 1,
      conflicts: [{ relPath: "endlos.md", reason, hasNoChoice: true }],
    });
  });

  test("a login that may only read goes on receiving, and is told once", async () => {
    const wiki = newWiki({ ...numbered(30), ".attachments/a.png": "a" });
    await put("vom Server.md", "s");
    // Some servers answer a login without write access with 403, others with 401. Both have to
    // lead to the same result as long as reading works.
    for (const refusal of [403, 401]) {
      const sent: unknown[] = [];
      server.onRequest = ({ method, url }) => {
        if (method === "PUT") sent.push(url);
        return method === "PUT" || method === "MKCOL" ? refusal : undefined;
      };
      const { uploaded, conflicts } = await sync(wiki);
      const reason = tMain("err.syncReason.readOnly", { count: 31 });
      // After ten refused uploads the sync stops trying. The other files are still counted, so the
      // one message speaks of 31: thirty notes and the attachment.
      expect([uploaded, sent.length]).toEqual([0, 10]);
      expect(conflicts).toMatchObject([{ relPath: "", reason, hasNoChoice: true }]);
    }
    expect(notesOf(wiki)["vom Server.md"]).toBe("s");
    // Now only paths with a hidden part are refused. The thirty notes go up, which shows that the
    // earlier refusals have not been remembered.
    server.onRequest = ({ url }) => (url?.includes("/.") ? 403 : undefined);
    expect((await sync(wiki)).uploaded).toBe(30);
  });

  test("a folder that takes nothing is no reason to send nothing elsewhere", async () => {
    // Spreads 24 notes over twelve folders, two in each: n % 12 puts the notes 0 and 12 into
    // folder 0.
    const inFolders = (top: string) =>
      Object.fromEntries(
        Object.entries(numbered(24)).map(([path, text], n) => [`${top}/${n % 12}/${path}`, text]),
      );
    const wiki = newWiki({ ...inFolders("Fremd/A"), ...inFolders("Fremd/B"), "Fremd/Z/z.md": "z" });
    server.onRequest = ({ method, url }) =>
      method === "PUT" && /Fremd.[AB]/.test(url ?? "") ? 403 : undefined;
    const { uploaded, conflicts } = await sync(wiki);
    // 48 refusals in 24 folders would look like a login that may only read, but z.md is still
    // tried and accepted. After that each refusal is told as a conflict of its own.
    expect([uploaded, conflicts.length]).toEqual([1, 48]);
  });

  test("a file that takes a folder's place on one device does so on the other", async () => {
    const one = newWiki({ "Ablage/x.md": "x", Plan: "Datei", "bleibt.md": "b" });
    const other = newWiki();
    await sync(one);
    await sync(other);
    // Plan turns from a file into a folder on the device, and Ablage from a folder into a file on
    // the server, so both directions are tried in one sync.
    rmSync(join(one, "Plan"));
    write(one, "Plan/y.md", "y");
    await client.deleteFile(`${folder}/Ablage`);
    await put("Ablage", "jetzt eine Datei");
    // Neither is a conflict, because the side that was not touched still matches its record. The
    // old kind has to be removed before the new one can take its name.
    expect(await sync(one)).toMatchObject({ conflicts: [] });
    expect(await sync(other)).toMatchObject({ conflicts: [] });
    const expected = { Ablage: "jetzt eine Datei", "Plan/y.md": "y", "bleibt.md": "b" };
    expect([notesOf(one), notesOf(other)]).toEqual([expected, expected]);
  });

  test("a sync that is killed has recorded what it finished", async () => {
    const files = numbered(10);
    const wiki = newWiki(files);
    // Seven uploads are finished when the eighth hangs.
    await syncKilledAt(wiki, "PUT", 8);
    // Ten notes and one more entry, which the unfinished run has left behind.
    expect(readdirSync(wiki)).toHaveLength(11);
    for (const path of Object.keys(files)) write(wiki, path, "weitergeschrieben");
    // Without a record, the uploaded notes would now have different texts on both sides and no
    // common past, and each would be a conflict.
    expect(await sync(wiki)).toMatchObject({ uploaded: 10, conflicts: [] });
  });

  test("what a killed sync had finished is in the wiki's own record after the next one", async () => {
    const wiki = newWiki(numbered(10));
    await sync(wiki);
    const [first = "", second = "", third = ""] = Object.keys(numbered(10));
    const aside = join(newWiki(), "aside");
    for (const path of [first, second]) rmSync(join(wiki, path));
    // The third note is only put aside. Once back, with its old time and size, it has to count as
    // unchanged.
    renameSync(join(wiki, third), aside);
    await syncKilledAt(wiki, "DELETE", 3);
    renameSync(aside, join(wiki, third));
    // The two finished deletions are known, so eight files are left, the third among them.
    expect(await sync(wiki)).toMatchObject({ skipped: 8, conflicts: [] });
    const record = readFileSync(join(wiki, ".wiki-sync-manifest.json"), "utf8");
    // That sync has carried nothing over, yet it still has to write the wiki's own record, or the
    // progress of the killed run would stay outside it.
    expect([record.includes(`"${second}"`), record.includes(`"${third}"`)]).toEqual([false, true]);
  });

  test("one name in two spellings is one file", async () => {
    // The same letter, once as one character and once as U with a combining mark. Both names look
    // alike but differ as strings.
    const wiki = newWiki({ "\u00dcber.md": "alt" });
    await put("U\u0308ber.md", "alt");
    expect(await sync(wiki)).toMatchObject({ skipped: 1, uploaded: 0, downloaded: 0 });
    write(wiki, "\u00dcber.md", "neuer Text");
    // The upload has to go to the server's own spelling; the single entry in the listing shows
    // that no second file was made.
    expect(await sync(wiki)).toMatchObject({ uploaded: 1 });
    expect(await client.getDirectoryContents(folder)).toHaveLength(1);
  });
});

/** The server gets the request of that number and never answers it. */
async function syncKilledAt(wiki: string, kind: string, number: number): Promise<void> {
  await new Promise((killed) => {
    let requests = 0;
    server.onRequest = ({ method }) => {
      // Only requests of the given kind are counted. Earlier ones pass, and from that number on
      // they hang, since the promise returned below never settles.
      if (method !== kind || ++requests < number) return undefined;
      killed(undefined);
      return new Promise(() => {});
    };
    // Not awaited, as it may never end. The empty catch keeps a late failure from showing up as an
    // unhandled rejection in another test.
    sync(wiki).catch(() => {});
  });
  server.onRequest = undefined;
}
