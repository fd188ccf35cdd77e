/*
 * Runs the file requests against a real folder made anew for each test, and checks both the
 * answers and what is on disk afterwards. Requests go through serveRequests, so argument checks
 * and refusals take part as they would for a page. The open wiki and the running sync are plain
 * variables that the callbacks read at each call, which lets a test close the wiki or start a sync
 * midway. Several tests start a request without awaiting it and act in between; there the order of
 * the awaits is what is being tested.
 */
import { mkdirSync, readdirSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import { tMain } from "../../i18n/main/i18n-main";
import type { MovedNote } from "../common/batch-records";
import type { WikiRequests } from "../common/channels";
import { filesystemRequests } from "./filesystem-requests";
import { readNoteRaw } from "./note-files";
import { requireOpenWiki as requireWiki } from "./project";
import { createTestWiki, note, type TestWiki } from "./test-wiki";
import { saveUnsavedText } from "./unsaved-text";
import { finishChanges } from "./write-order";

/**
 * Kept inside the wiki folder, which is why it is also among the paths that a page must not reach.
 */
const CONFIG = ".wiki-config.json";

let wiki: TestWiki;
/**
 * Set to null to close the wiki in the middle of a test.
 */
let projectPath: string | null;
/**
 * While true, every exclusive operation is refused with "busy".
 */
let isSyncing: boolean;
let request: ReturnType<typeof serveRequests>;

beforeEach(() => {
  wiki = createTestWiki({ [CONFIG]: "{}" });
  projectPath = wiki.path;
  isSyncing = false;
  // Reads projectPath at each call instead of capturing its value, so a later change in a test
  // takes effect.
  const requireOpenWiki = (mayBeAway?: boolean) =>
    requireWiki({ path: projectPath, config: {} }, mayBeAway);
  const answers = filesystemRequests({
    requireOpenWiki,
    // No test here opens the file manager, so this does nothing.
    openFolder: async () => {},
    // Refuses instead of queueing. Being async, it turns the throw into a rejected promise, which
    // is what a request has to pass on.
    async runExclusiveSyncMutation(operation) {
      if (isSyncing) throw new Error("busy");
      return operation();
    },
  });
  request = serveRequests(answers, { requireOpenWiki });
});

// A/Bx is the trap: its path begins with the text "A/B" without lying in that category, so a
// comparison of mere prefixes would carry it along. The new name "constructor" is another, since
// every plain object inherits a property of that name and a careless lookup would find it.
test("renaming a category carries along everything that names its place", async () => {
  for (const path of ["A/B/n.md", "A/B/weg.md", "A/Bx/m.md"]) wiki.write(path, "text");
  await request("fs:deleteEntry", "A/B/weg.md");
  await request("fs:deleteEntry", "A/Bx/m.md");
  // Builds the whole configuration for a given name of the category. Comparing settings("B") with
  // settings("constructor") shows that everything naming A/B moves while each entry for A/Bx stays
  // as it is.
  const settings = (name: string) => ({
    categoryIcons: { [`A/${name}`]: "🌱", [`A/${name}/n.md`]: "🌻", "A/Bx": "🌵" },
    childOrder: { A: ["Bx", name], [`A/${name}`]: ["n.md"], "A/Bx": ["m.md"] },
    noteScrollPositions: { [`A/${name}/n.md`]: { editor: 5 }, "A/Bx/m.md": { editor: 7 } },
    savedCollapsedGroups: [`A/${name}`, "A/Bx"],
  });
  wiki.write(CONFIG, JSON.stringify(settings("B")));

  // The answer must hold the configuration as it is after the renaming; schemaVersion is added on
  // the way, as the file was written without it.
  expect(await request("fs:renameEntry", "A/B", "constructor")).toEqual({
    relPath: "A/constructor",
    config: { ...settings("constructor"), schemaVersion: 1 },
  });
  expect(JSON.parse(wiki.read(CONFIG))).toEqual({ ...settings("constructor"), schemaVersion: 1 });
  // The trash remembers where its notes came from, and this too must follow: weg.md is now to
  // return to A/constructor. The origins are sorted because the order of the list doesn't matter
  // here.
  const origins = (await request("fs:listTrash")).map((item) => item.originalRelPath);
  expect(origins.sort()).toEqual(["A/Bx/m.md", "A/constructor/weg.md"]);
  const [main] = await request("fs:listTree");
  expect(main).toMatchObject({
    children: [
      { name: "Bx", icon: "🌵" },
      { name: "constructor", icon: "🌱", children: [{ name: "n.md", icon: "🌻" }] },
    ],
  });
});

test("a batch leaves notes alone that changed since the question, and its undo restores the rest", async () => {
  // The last path, fehlt.md, is left out when the files are written, so the batch meets a note
  // that doesn't exist.
  const paths = ["oben.md", "A/S/eins.md", "A/S/zwei.md", "A/S/bearbeitet.md", "A/S/fehlt.md"];
  for (const path of paths.slice(0, -1)) wiki.write(path, note({ title: path }));
  // Takes the name eins.md in the target, so the moved note of that name has to give way to it.
  wiki.write("B/T/eins.md", "other");
  wiki.write(CONFIG, JSON.stringify({ categoryIcons: { "oben.md": "1", "A/S/zwei.md": "2" } }));
  const icons = () => JSON.parse(wiki.read(CONFIG)).categoryIcons;

  // The snapshot stands for the state the user was asked about. The edit below comes after it,
  // which is what makes bearbeitet.md a note changed since.
  const snapshot = await request("fs:collectNoteSnapshots", paths);
  const edited = note({ title: "Neuer Titel" });
  wiki.write("A/S/bearbeitet.md", edited);
  const moved = await request("fs:applyBatchMove", snapshot, "B/T");
  // Of five notes oben, eins and zwei move; bearbeitet was edited and fehlt is missing, so both
  // are skipped, and neither counts as a failure.
  expect(moved).toMatchObject({ total: 5, changed: 3, skipped: 2, failed: 0 });
  expect(moved.results.map(({ status }) => status)).toEqual([
    ...["changed", "changed", "changed", "skipped", "skipped"],
  ]);
  expect(wiki.read("A/S/bearbeitet.md")).toBe(edited);
  expect(icons()).toEqual({ "B/T/oben.md": "1", "B/T/zwei.md": "2" });

  // Only moved notes have a new path to return from. The type guard also tells the compiler so.
  const undo = moved.results.filter((result): result is MovedNote => result.status === "changed");
  // Another note now lies at the former place of zwei.md. The undo must not overwrite it, so
  // zwei.md stays in B/T, and its icon stays with it.
  wiki.write("A/S/zwei.md", "taken");
  const undone = await request("fs:undoBatchMove", undo);
  expect(undone).toMatchObject({ total: 3, restored: 2, skipped: 1, failed: 0 });
  // B/T/eins.md is the note that was there from the start; the moved one is back in A/S.
  expect(wiki.files()).toEqual([
    "A/S/bearbeitet.md",
    "A/S/eins.md",
    "A/S/zwei.md",
    "B/T/eins.md",
    "B/T/zwei.md",
    "oben.md",
  ]);
  // A note at the top of the wiki belongs to no category, so the undo has to empty both fields
  // that the move had filled.
  expect(readNoteRaw(join(wiki.path, "oben.md")).frontmatter).toMatchObject({
    title: "oben.md",
    category: "",
    mainCategory: "",
  });
  expect(icons()).toEqual({ "oben.md": "1", "B/T/zwei.md": "2" });
});

test("an undone move gives back name, title, icon and the place among the neighbours", async () => {
  // Three kinds of title: one unlike the file name, one equal to it, and one that already ends in
  // a number like those given to avoid a clash. Each has to come back exactly as it was.
  const titles = { eins: "Protokoll vom 5. Mai", zwei: "zwei", drei: "drei 2" };
  const paths = Object.keys(titles).map((name) => `A/S/${name}.md`);
  for (const [name, title] of Object.entries(titles)) {
    wiki.write(`A/S/${name}.md`, note({ title }));
    // Occupies every target name, so that each moved note gets a new one.
    wiki.write(`B/S/${name}.md`, "other");
  }
  wiki.write("A/S/T/n.md", "deep");
  // The order also lists "x" and "y", for which there are no files. They too must survive move and
  // undo at their place.
  const config = {
    categoryIcons: { "A/S": "🌱", "A/S/T": "🌵", "A/S/zwei.md": "🌻" },
    childOrder: { A: ["S", "x"], "A/S": ["drei.md", "T", "zwei.md", "eins.md", "y"] },
    noteScrollPositions: {},
    savedCollapsedGroups: [],
    schemaVersion: 1,
  };
  wiki.write(CONFIG, JSON.stringify(config));
  const files = wiki.files();
  const titleOf = (path: string) => readNoteRaw(join(wiki.path, path)).frontmatter.title;
  // Compares files, titles and the full configuration, so a leftover of any move shows up here.
  const expectAsBefore = () => {
    expect(wiki.files()).toEqual(files);
    expect(paths.map(titleOf)).toEqual(Object.values(titles));
    expect(JSON.parse(wiki.read(CONFIG))).toEqual(config);
  };

  const moved = await request(
    "fs:applyBatchMove",
    await request("fs:collectNoteSnapshots", paths),
    "B/S",
  );
  // The pattern turns A/S/eins.md into B/S/eins 2.md. Only the title equal to the file name takes
  // on the number: "zwei" becomes "zwei 2", while the other two stay.
  expect(paths.map((path) => titleOf(path.replace(/^A(.*)\.md/, "B$1 2.md")))).toEqual([
    ...["Protokoll vom 5. Mai", "zwei 2", "drei 2"],
  ]);
  // All three notes have moved, so the results can be handed back without filtering.
  await request("fs:undoBatchMove", moved.results);
  expectAsBefore();

  // Each note alone, then the whole category A/S, once to the top and once into B, which already
  // has an S. Every round starts from the state that the former undo restored.
  for (const [path, target] of [...paths.map((path) => [path, "B/S"]), ["A/S", ""], ["A/S", "B"]]) {
    const { relPath, ...former } = await request("fs:moveEntry", path, target);
    expect(wiki.exists(path ?? "")).toBe(false);
    // Everything the move answered besides relPath goes back as it came, among it the place among
    // the neighbours that the undo needs.
    await request("fs:undoMove", { oldRelPath: path, newRelPath: relPath, ...former });
    expectAsBefore();
  }
});

test("selected notes are archived and trashed once, each with its own outcome", async () => {
  wiki.write("A/S/neu.md", note({ title: "Neu" }));
  wiki.write("A/S/alt.md", note({ archived: "true" }));
  // The list in the frontmatter is never closed, so it can't be parsed.
  wiki.write("A/S/kaputt.md", "---\na: [\n---\n");
  wiki.write(CONFIG, JSON.stringify({ categoryIcons: { "A/S/neu.md": "1", "A/S": "2" } }));
  const paths = ["A/S/neu.md", "A/S/alt.md", "A/S/kaputt.md"];
  const archived = await request(
    "fs:applyBatchArchive",
    await request("fs:collectNoteSnapshots", paths),
  );
  // One outcome for each note: neu is archived, alt already was and is skipped, kaputt fails
  // because its frontmatter can't be read. The failure doesn't stop the others.
  expect(archived).toMatchObject({ total: 3, changed: 1, skipped: 1, failed: 1 });
  expect(readNoteRaw(join(wiki.path, "A/S/neu.md")).frontmatter.archived).toBe(true);

  // neu.md is selected twice. It goes to the trash once and is skipped the second time, hence four
  // in total and three changed; kaputt.md can be trashed although it couldn't be archived.
  const trashed = await request(
    "fs:applyBatchTrash",
    await request("fs:collectNoteSnapshots", [...paths, "A/S/neu.md"]),
  );
  expect(trashed).toMatchObject({ total: 4, changed: 3, skipped: 1, failed: 0 });
  expect(JSON.parse(wiki.read(CONFIG)).categoryIcons).toEqual({ "A/S": "2" });
});

test("work on many notes lets other requests go first, and leaves alone what they change", async () => {
  // Each look at the clock finds 100 ms gone, so work that measures its turns by it takes every
  // turn for used up and gives way, even with only three notes.
  let now = 0;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => {
    now += 100;
    return now;
  });
  onTestFinished(() => clock.mockRestore());
  const paths = ["A/S/eins.md", "A/S/zwei.md", "A/S/drei.md"];
  const writeAll = (tags: string) => {
    for (const path of paths) wiki.write(path, note({ tags }));
  };
  // Checks that the work is still unfinished after one round of the event loop, and then lets
  // another request act in the gap. Work done in one go would have ended by then.
  const meanwhile = async (work: Promise<unknown>, act?: () => Promise<unknown>) => {
    let ended = false;
    void work.then(() => {
      ended = true;
    });
    await setImmediate();
    expect(ended).toBe(false);
    await act?.();
  };

  // The first round lists notes that are new, the second the same notes with changed content; both
  // have to be read in turns.
  for (const tags of ["[a]", "[a, x]"]) {
    writeAll(tags);
    const listing = request("fs:listTree");
    await meanwhile(listing);
    await listing;
  }
  const snapshot = await request("fs:collectNotesByTags", ["a"]);
  // The last note of the snapshot is the one the renaming reaches last, so there is time to change
  // it first.
  const last = snapshot.at(-1)?.relPath ?? "";
  const renaming = request(
    "fs:applyTagOperation",
    { type: "rename", from: "a", to: "b" },
    snapshot,
  );
  // This write falls between the start of the renaming and its turn at the last note, which must
  // then be skipped as changed.
  await meanwhile(renaming, () => request("fs:writeNote", last, "Neu"));
  await finishChanges();
  for (const { relPath } of snapshot.slice(0, 2)) expect(wiki.read(relPath)).toContain("[b, x]");
  expect(await renaming).toMatchObject({ total: 3, changed: 2, skipped: 1 });
  expect(wiki.read(last)).toContain("Neu");

  const collecting = request("fs:collectNoteSnapshots", paths);
  await meanwhile(collecting);
  const trashing = request("fs:applyBatchTrash", await collecting);
  await meanwhile(trashing);
  expect(await trashing).toMatchObject({ changed: 3 });
});

// The icon of the first note has to make two steps, from A/S/0.md to B/T/0.md and on to B/U/0.md.
// Were the category renamed before the settings had followed the batch, the icon would be left at
// a path that no longer exists.
test("a category that is renamed while its notes arrive keeps their icons", async () => {
  const paths = Array.from({ length: 60 }, (_, index) => `A/S/${index}.md`);
  for (const path of paths) wiki.write(path, "text");
  wiki.write("B/T/n.md", "text");
  wiki.write(CONFIG, JSON.stringify({ categoryIcons: { [paths[0] ?? ""]: "🌱" } }));
  const moving = request(
    "fs:applyBatchMove",
    await request("fs:collectNoteSnapshots", paths),
    "B/T",
  );
  // Lets the batch begin before the renaming is asked for.
  await setImmediate();
  expect(await request("fs:renameEntry", "B/T", "U")).toMatchObject({ relPath: "B/U" });
  expect(await moving).toMatchObject({ changed: 60 });
  expect(JSON.parse(wiki.read(CONFIG)).categoryIcons).toEqual({ "B/U/0.md": "🌱" });
});

// The configuration is broken JSON. Both operations succeed and answer without a config, and each
// leaves one warning, hence two.
test("a file operation stands when the configuration cannot follow", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  wiki.write("A/S/n.md", "text");
  wiki.write(CONFIG, "{");
  expect(await request("fs:renameEntry", "A/S", "T")).toEqual({ relPath: "A/T" });
  expect(await request("fs:deleteEntry", "A/T")).toEqual({ trashRelPath: "T" });
  expect(warn).toHaveBeenCalledTimes(2);
  warn.mockRestore();
});

test("a page reaches nothing but the visible entries of the open wiki", async () => {
  const outside = createTestWiki({ "x.md": "secret" });
  wiki.write("A/S/n.md", "text");
  wiki.write(".wiki-trash/a.md", "trashed");
  // Both links lie in visible folders but lead out of the wiki, so a check of the path's text
  // alone wouldn't stop them.
  symlinkSync(outside.path, join(wiki.path, "A/link"));
  symlinkSync(join(outside.path, "x.md"), join(wiki.path, "A/S/link.md"));
  // Taken after the links are made, so that any file that appears, moves or vanishes later is
  // noticed.
  const before = wiki.files();
  const paths = [
    "../x.md",
    "A/../../x.md",
    "A\\..\\..\\x.md",
    join(outside.path, "x.md"),
    ".wiki-trash/a.md",
    CONFIG,
    "A/link/x.md",
    "A/S/link.md",
    "A/S/n.md\0",
  ];
  for (const path of paths) {
    // Each path is tried as source and as target. A/S/n.md exists, so a move of it can only fail
    // because of the target.
    const requests = [
      request("fs:readNote", path),
      request("fs:writeNote", path, "changed"),
      request("fs:renameEntry", path, "Neu"),
      request("fs:moveEntry", path, "A"),
      request("fs:deleteEntry", path),
      request("fs:moveEntry", "A/S/n.md", path),
      request("fs:createSubCategory", path, "Neu"),
    ];
    // allSettled waits for every request, so one that wrongly succeeds is noticed even if others
    // were rejected before it.
    for (const outcome of await Promise.allSettled(requests)) {
      expect(outcome.status, path).toBe("rejected");
    }
  }
  expect(wiki.files()).toEqual(before);
  expect(outside.read("x.md")).toBe("secret");
});

test("a malformed argument is refused before anything runs", async () => {
  const rename = { type: "rename", from: "a", to: "b" };
  // Each case has a channel, its arguments and the end of the expected message, which names the
  // argument at fault. In the second writeNote case null passes as a body left out, so the refusal
  // falls on the patch.
  const cases: [keyof WikiRequests, unknown[], string][] = [
    ["fs:readNote", [""], "Pfad oder Name muss ein gültiger Text sein."],
    ["fs:writeNote", ["A/S/n.md", 5], "body muss ein gültiger Text sein."],
    ["fs:writeNote", ["A/S/n.md", null, []], "frontmatterPatch muss ein einfaches Objekt sein."],
    ["fs:deleteFromTrash", ["n.md"], "Einträge muss eine Liste aus Textwerten sein."],
    ["fs:saveAttachment", ["n.png", "text"], "data muss Binärdaten enthalten."],
    ["fs:applyTagOperation", [{ type: "copy" }, []], "operation.type ist nicht zulässig."],
    [
      "fs:applyTagOperation",
      [{ type: "delete" }, []],
      "operation.tag muss ein gültiger Text sein.",
    ],
    ["fs:applyTagOperation", [rename, {}], "snapshot muss eine Liste sein."],
    ["fs:applyBatchMove", [[], ""], "targetRelPath muss ein gültiger Text sein."],
    ["fs:applyBatchTrash", [[{ relPath: 1 }]], "Einträge.relPath muss ein gültiger Text sein."],
    ["fs:undoBatchMove", [[{ relPath: "n.md" }]], "undoEntries enthält keinen gültigen Notizpfad."],
  ];
  for (const [channel, args, detail] of cases) {
    await expect(request(channel, ...args), channel).rejects.toMatchObject({
      code: "IPC_ARGUMENT_INVALID",
      message: `Ungültige Argumente für ${channel}: ${detail}`,
    });
  }
});

test("nothing is written where the wiki's drive is gone", async () => {
  wiki.write("A/S/n.md", "text");
  const folder = wiki.path;
  // Leaves an empty folder where the wiki was, as a mount point without its drive would look. A
  // check that the folder exists is therefore not enough.
  renameSync(folder, `${folder}-drive`);
  mkdirSync(folder);
  onTestFinished(() => rmSync(`${folder}-drive`, { recursive: true }));
  const writes: [keyof WikiRequests, unknown[]][] = [
    ["fs:createMainCategory", ["A"]],
    ["fs:saveAttachment", ["n.png", new Uint8Array(1)]],
    ["fs:writeNote", ["A/S/n.md", "new"]],
  ];
  for (const [channel, args] of writes) {
    await expect(request(channel, ...args), channel).rejects.toThrow("Laufwerk");
  }
  // Proves that the refusals came before any folder or file was created.
  expect(readdirSync(folder)).toEqual([]);
});

test("changes of many notes wait for no sync, and without an open wiki only templates work", async () => {
  wiki.write("A/S/n.md", "text");
  const snapshot = await request("fs:collectNoteSnapshots", ["A/S/n.md"]);
  // From here on the exclusive operation is refused at once, while the write of a single note goes
  // through, since it doesn't ask for it.
  isSyncing = true;
  await expect(request("fs:applyBatchTrash", snapshot)).rejects.toThrow("busy");
  await request("fs:writeNote", "A/S/n.md", "saved");
  expect(wiki.read("A/S/n.md")).toContain("saved");

  projectPath = null;
  await expect(request("fs:listTree")).rejects.toThrow(tMain("err.noProject"));
  expect(await request("fs:resolveTemplateVariables", "{title}!", "Idee")).toBe("Idee!");
});

test("what is typed while the wiki's drive is away waits for it", async () => {
  wiki.write("A/n.md", "Text");
  renameSync(wiki.path, `${wiki.path}-away`);
  // The folder is gone while this request runs, yet it has to be accepted. finally brings the
  // folder back even if the request fails, so the text can be saved and the test folder is in
  // place again.
  const typing = request("fs:keepUnsavedText", "A/n.md", "Text und mehr", null);
  await typing.finally(() => renameSync(`${wiki.path}-away`, wiki.path));
  saveUnsavedText();
  expect(wiki.read("A/n.md")).toContain("Text und mehr");
});
