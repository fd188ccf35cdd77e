/*
 * Builds small wikis on disk and checks the tree, the search documents and the memory of notes
 * behind both. That memory holds one wiki at a time and numbers its listings, so the later tests
 * depend on which listing began before which change. Whether a note was taken from memory shows in
 * object identity, not in its content.
 */
import fs, { statSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import type { TreeNode } from "../common/records";
import { writeNote } from "./notes";
import { getSearchDocuments } from "./search-documents";
import { createTestWiki, note } from "./test-wiki";
import { loadNotes, readAhead } from "./wiki-listing";
import { applyCategoryIcons, applyChildOrder, listCategories, listProjectTree } from "./wiki-tree";

const warn = vi.spyOn(console, "warn");
// One spy serves all tests; the reset makes exact counts of warnings possible, and the empty
// return value keeps them off the console.
beforeEach(() => {
  warn.mockReset().mockReturnValue();
});

/**
 * A folder becomes a list that starts with its name, so ["10"] is a folder without visible
 * children and a bare string is a note.
 */
const outline = (nodes: TreeNode[]): unknown[] =>
  nodes.map((node) => (node.type === "note" ? node.name : [node.name, ...outline(node.children)]));

const documentsByPath = (path: string) =>
  Object.fromEntries(getSearchDocuments(path).map((document) => [document.relPath, document]));

describe("the tree", () => {
  it("lists folders, then notes, in German order, and nothing hidden", () => {
    const { path } = createTestWiki({
      "Zebra/n.md": "",
      "äpfel/constructor/n.md": "",
      "äpfel/incoming/.vrelka-wiki-incoming": "",
      "10/x": "",
      "2/x": "",
      "b.md": "",
      "A.md": "",
      "Plan.MD": "",
      "bild.png": "",
      ".hidden/n.md": "",
      ".h.md": "",
      "incoming/.vrelka-wiki-incoming": "",
      "incoming/n.md": "",
    });
    // Directory entries report a link as neither file nor folder, so both links drop out.
    // Followed, "Zebra/loop" would lead back into "Zebra" without end.
    symlinkSync("A.md", join(path, "link.md"));
    symlinkSync(".", join(path, "Zebra/loop"));
    // Names sort as text, "10" before "2", and the ending "MD" counts as a note in capitals too.
    // The marker file hides "incoming" at the top of the wiki, but not inside "äpfel".
    expect(outline(listProjectTree(path))).toEqual([
      ["10"],
      ["2"],
      ["äpfel", ["constructor", "n.md"], ["incoming"]],
      ["Zebra", "n.md"],
      "A.md",
      "b.md",
      "Plan.MD",
    ]);
    expect(outline(listCategories(path))).toEqual([
      ["10"],
      ["2"],
      ["äpfel", ["constructor"], ["incoming"]],
      ["Zebra"],
    ]);
  });

  it("takes the user's order and icons", () => {
    const { path } = createTestWiki({ "A/c.md": "", "A/b.md": "", "A/a.md": "", "B/x.md": "" });
    const tree = listProjectTree(path);
    // Keys are folder paths, "" being the wiki itself. Names that don't exist are passed over, a
    // repeated one counts once, and a value that is no list is ignored. For A, "b.md" leads and
    // the rest follow in their former order: b, a, c.
    const childOrder = { "": ["B", "gone", "B"], A: ["b.md", "x"], B: [], toString: 1 };
    const ordered = applyChildOrder(tree, "", childOrder);
    expect(outline(ordered)).toEqual([
      ["B", "x.md"],
      ["A", "b.md", "a.md", "c.md"],
    ]);
    expect(outline(applyChildOrder(tree, "", undefined))).toEqual(outline(tree));

    const icons = { A: "📚", "A/a.md": "🍎", "B/x.md": "" };
    const [first, second] = applyCategoryIcons(tree, icons);
    expect(first).toMatchObject({ icon: "📚", children: [{ icon: "🍎" }, {}, {}] });
    // An empty string counts as no icon.
    expect(JSON.stringify(second)).not.toContain("icon");
    // The nodes are shared by later listings, so icons must go onto copies.
    expect(JSON.stringify(tree)).not.toContain("icon");
  });
});

describe("search documents", () => {
  it("describe a note by its front matter, else by its place", () => {
    // Odd.MD has a value of the wrong kind in each field: a list as category, a blank title, "yes"
    // for archived and a map as icon. Each falls back as if it were not set.
    const { path } = createTestWiki({
      "Main/Sub/n.md": "Text",
      "Main/Sub/o.md": note({ category: "Other", title: "2024", tags: "a, b", archived: "true" }),
      "Main/Sub/Odd.MD": note({ category: "[1]", title: "' '", archived: "yes", icon: "{a: b}" }),
      "root.md": note({ mainCategory: "X", category: "X" }),
      "plain.md": "",
      ".wiki-config.json": '{"categoryIcons": {"plain.md": "🍎", "Main/Sub/n.md": 5}}',
    });
    // The path of categories follows the folders even where front matter names another category,
    // as in o.md. For root.md, which lies in no folder, the front matter supplies it.
    const place = { mainCategory: "Main", categoryPath: "Main / Sub" };
    expect(documentsByPath(path)).toMatchObject({
      "Main/Sub/n.md": {
        ...{ ...place, subCategory: "Sub", category: "Sub", title: "n", body: "Text", tags: [] },
        ...{ icon: "5", archived: false, modified: null, created: null },
      },
      "Main/Sub/o.md": {
        ...{ ...place, subCategory: "Other", category: "Other", title: "2024", tags: ["a", "b"] },
        archived: true,
      },
      "Main/Sub/Odd.MD": { ...place, category: "Sub", title: "Odd", archived: false, icon: "" },
      "root.md": { category: "X", categoryPath: "X" },
      "plain.md": { category: "", mainCategory: "", categoryPath: "", icon: "🍎" },
    });
  });

  it("leave out only the note that cannot be read", () => {
    // The first note asks for a front matter engine that is refused. The second has a list that
    // contains itself, which must not cost it its document.
    const { path } = createTestWiki({
      "A/a.md": "---js\n---\n",
      "A/b.md": "---\na: &x [*x]\n---\nText",
      "A/c.md": "Text",
    });
    expect(Object.keys(documentsByPath(path)).sort()).toEqual(["A/b.md", "A/c.md"]);
    expect(warn).toHaveBeenCalledExactlyOnceWith(
      "[Vrelka Wiki] Notiz im Suchindex übersprungen (A/a.md):",
      "Frontmatter-Engine nicht erlaubt.",
    );
    // The tree needs no more than names, so the unreadable note still stands in it.
    expect(outline(listProjectTree(path))).toEqual([["A", "a.md", "b.md", "c.md"]]);
    expect(() => getSearchDocuments(join(path, "gone"))).toThrow("ENOENT");
  });
});

describe("repeated listings", () => {
  it("answer the same objects for unchanged notes, and new ones for the others", async () => {
    const wiki = createTestWiki({ "A/B/a.md": "Text", "A/B/b.md": "Text", "A/B/c.md": "Text" });
    // Answers six objects: the nodes of a, b and c at 0 to 2, their documents at 3 to 5. The icon
    // on a.md checks that a node with an icon comes back as the same object too.
    const list = () => {
      const icons = { "A/B/a.md": "🍎" };
      const [folder] = applyCategoryIcons(listProjectTree(wiki.path), icons);
      const children = folder?.type === "folder" ? folder.children : [];
      const notes = children[0]?.type === "folder" ? children[0].children : [];
      return [
        ...notes,
        ...getSearchDocuments(wiki.path).sort((a, b) => (a.relPath < b.relPath ? -1 : 1)),
      ];
    };
    const isSame = (before: unknown[], after: unknown[]) =>
      after.map((item, at) => item === before[at]);

    // Lets the files grow older than the first listing that looks at them.
    await setTimeout(120);
    const first = list();
    expect(first.slice(3)).toMatchObject(Array(3).fill({ body: "Text" }));
    expect(isSame(first, list())).toEqual(Array(6).fill(true));

    writeNote(wiki.path, "A/B/b.md", null, { title: "Neu" });
    // The same text written again, and a change that neither size nor time show.
    wiki.write("A/B/a.md", "Text");
    const { atime, mtime } = statSync(join(wiki.path, "A/B/c.md"));
    writeFileSync(join(wiki.path, "A/B/c.md"), "Taxt");
    utimesSync(join(wiki.path, "A/B/c.md"), atime, mtime);
    const second = list();
    // Only a.md is the same at 0 and 3, since equal text gives the same note. The new title
    // changes b at 1 and 4, the new letter changes c at 2 and 5.
    expect(isSame(first, second)).toEqual([true, false, false, true, false, false]);
    expect(second[4]).toMatchObject({ title: "Neu" });
    expect(second[5]).toMatchObject({ body: "Taxt" });

    // At once after the last listing: the clock may not have moved on.
    writeFileSync(join(wiki.path, "A/B/c.md"), "Txxt");
    expect(list()[5]).toMatchObject({ body: "Txxt" });
  });

  it("begun with reading the notes, know every change from before they began", async () => {
    const wiki = createTestWiki({ "A/B/a.md": "Alt" });
    const other = createTestWiki({ "A/B/b.md": "Text", "A/B/c.md": "Text" }).path;
    const bodies = (since: number) => getSearchDocuments(wiki.path, since).map(({ body }) => body);

    const early = await loadNotes(wiki.path);
    wiki.write("A/B/a.md", "Neu");
    const late = loadNotes(wiki.path);
    // A listing with the older number takes "Alt" from memory without looking at the file. It must
    // not mark the note as compared for the later listing, or `late` would pass over "Neu".
    bodies(early);
    expect(bodies(await late)).toEqual(["Neu"]);

    const left = loadNotes(wiki.path);
    // Listing another wiki replaces the notes in memory, so the loading under way stops early. The
    // listing after it has to read everything itself.
    expect(getSearchDocuments(other)).toHaveLength(2);
    expect(bodies(await left)).toEqual(["Neu"]);
    // A number from an earlier listing spares notes, not folders: the wiki folder is listed in any
    // case.
    expect(() => getSearchDocuments(join(other, "gone"), 1)).toThrow("ENOENT");
  });

  it("take what was read ahead, but none of our changes since then for unchanged", async () => {
    const wiki = createTestWiki({ "A/B/a.md": "Alt" });
    await setTimeout(120);
    const since = await readAhead(wiki.path);
    // The same number means that no new listing began: what was read ahead is still fresh and is
    // used.
    expect(await loadNotes(wiki.path)).toBe(since);
    const body = async () => getSearchDocuments(wiki.path, await loadNotes(wiki.path))[0]?.body;
    expect(await body()).toBe("Alt");
    // Our own writes are counted, and a changed count ends the use of what was read ahead, even
    // within its two seconds.
    writeNote(wiki.path, "A/B/a.md", "Neu", {});
    expect(await body()).toBe("Neu");
  });

  it("show what another program changed between the first lines and the rest", async () => {
    const wiki = createTestWiki({ "A/B/a.md": "---\ntitle: Alt\n---\nText" });
    await setTimeout(120);
    const [before] = getSearchDocuments(wiki.path);
    wiki.write("A/B/a.md", "---\ntitle: Ganz neu\n---\nText");
    // The body may be read from the file only now, when its front matter has grown. Cut at the old
    // length, it would begin inside the new front matter.
    expect(before?.body).toBe("Text");
    expect(getSearchDocuments(wiki.path)[0]?.title).toBe("Ganz neu");
  });

  it("report a folder that cannot be listed and go on", () => {
    const { path } = createTestWiki({ "A/a.md": "", "B/b.md": "" });
    const { readdirSync } = fs;
    // Fails for folder A alone and passes other folders on to the real function.
    fs.readdirSync = ((folder: string, options: never) => {
      if (folder === join(path, "A")) throw new Error("EACCES");
      return readdirSync(folder, options);
    }) as typeof readdirSync;
    // Carries the replacement over to modules that import `readdirSync` by name; without it they
    // would go on calling the real one.
    syncBuiltinESMExports();
    // Runs even if an expectation fails, so that later tests get the real function back.
    onTestFinished(() => {
      fs.readdirSync = readdirSync;
      syncBuiltinESMExports();
    });
    // The folder itself stays in the tree, empty. Tree and search each list the wiki, so each
    // reports it once.
    expect(outline(listProjectTree(path))).toEqual([["A"], ["B", "b.md"]]);
    expect(Object.keys(documentsByPath(path))).toEqual(["B/b.md"]);
    expect(warn.mock.calls).toEqual([
      ["[Vrelka Wiki] Unlesbarer Unterordner im Baum übersprungen (A):", "EACCES"],
      ["[Vrelka Wiki] Unlesbarer Unterordner im Suchindex übersprungen (A):", "EACCES"],
    ]);
  });
});
