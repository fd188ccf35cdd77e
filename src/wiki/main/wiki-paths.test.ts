/*
 * Checks how typed names become file names, which relative paths are refused, how entries are
 * classified and how a free name is found. The path cases run on real folders from
 * `createTestWiki`, with real symbolic links, because the code under test asks the disk about
 * links and existing entries. Refusals are compared through `tMain`, while the expected names are
 * written out in German, so the name cases hold only while `tMain` answers in German.
 */
import { symlinkSync } from "node:fs";
import { basename, join } from "node:path";
import { describe, expect, it } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { createTestWiki } from "./test-wiki";
import {
  classifyEntry,
  isProjectSystemEntry,
  resolveNoteSafe,
  resolveSafe,
  resolveWikiEntrySafe,
  sanitizeName,
  uniqueDirPath,
  uniquePath,
} from "./wiki-paths";

// The limit is 180 bytes, not characters: "ä" takes two, so 90 stay, and the book takes four, so
// 45 stay. A tab is removed as a control character before white space is joined, hence "ab c".
// "COM10" stays because the device pattern takes one digit.
it.each([
  [undefined, "Unbenannt"],
  ["...", "Unbenannt"],
  ["?", "Unbenannt"],
  ["   ", "Unbenannt"],
  [" ..Hallo.. ", "Hallo"],
  ["a / b", "a b"],
  ["a\tb\u00a0 c", "ab c"],
  ["Plan: Q1/Q2", "Plan Q1Q2"],
  ["con", "con (Notiz)"],
  ["Nul.txt", "Nul.txt (Notiz)"],
  ["COM10", "COM10"],
  ["ä".repeat(200), "ä".repeat(90)],
  ["📚".repeat(46), "📚".repeat(45)],
  ["\ud83d halb", "halb"],
  ["__proto__", "__proto__"],
])("the name %j becomes %j", (typed, name) => {
  expect(sanitizeName(typed)).toBe(name);
});

describe("paths inside a wiki", () => {
  const wikiWithLinks = () => {
    const wiki = createTestWiki({ "A/B/n.md": "", "A/B/bild.png": "", "A/B/C/x.txt": "" });
    // The target counts from the folder of the link, so this leads to A/B inside the wiki. It is
    // refused all the same: what counts is the link, not where it leads.
    symlinkSync("B", join(wiki.path, "A/link"));
    symlinkSync("nowhere", join(wiki.path, "A/broken.md"));
    return wiki;
  };

  // After the path come the refusal by `resolveSafe` and the one by `resolveWikiEntrySafe`;
  // undefined means accepted. "../x" differs because ".." begins with a dot and fails as a hidden
  // name first.
  it.each([
    ["../x", "err.fs.outsideProject", "err.fs.internalPath"],
    ["a/../../x", "err.fs.outsideProject", "err.fs.internalPath"],
    ["/etc", "err.fs.outsideProject", "err.fs.outsideProject"],
    ["a/../b", undefined, "err.fs.internalPath"],
    [".wiki-trash", undefined, "err.fs.internalPath"],
    ["Main/.hidden.md", undefined, "err.fs.internalPath"],
    ["Main\\.x", undefined, "err.fs.internalPath"],
    ["", undefined, "err.fs.invalidWikiPath"],
    [".", undefined, "err.fs.invalidWikiPath"],
    ["A\0", undefined, "err.fs.invalidWikiPath"],
    ["A/link/n.md", "err.fs.symlink", "err.fs.symlink"],
    ["A/broken.md", "err.fs.symlink", "err.fs.symlink"],
    ["A/B/new.md", undefined, undefined],
  ] as const)("%j", (relPath, systemRefusal, entryRefusal) => {
    const { path } = wikiWithLinks();
    const answer = (resolve: () => string) => {
      try {
        // A resolved path is not empty, so success becomes undefined, as in the table.
        return resolve() && undefined;
      } catch (error) {
        return (error as Error).message;
      }
    };
    if (!relPath.includes("\0")) {
      const message = systemRefusal && tMain(systemRefusal);
      expect(answer(() => resolveSafe(path, relPath))).toBe(message);
    }
    const message = entryRefusal && tMain(entryRefusal);
    expect(answer(() => resolveWikiEntrySafe(path, relPath))).toBe(message);
  });

  it("knows what lies there", () => {
    const { path } = wikiWithLinks();
    expect(["A", "A/B", "A/B/C", "A/B/n.md"].map((entry) => classifyEntry(path, entry))).toEqual([
      "mainCategory",
      "subCategory",
      "subCategory",
      "note",
    ]);
    const refusal = tMain("err.fs.neitherCategoryNorNote");
    expect(() => classifyEntry(path, "A/B/bild.png")).toThrow(refusal);
    expect(() => classifyEntry(path, "A/gone")).toThrow("ENOENT");
    // This file does not exist: only the name is checked.
    expect(resolveNoteSafe(path, "A/B/Plan.MD")).toBe(join(path, "A/B/Plan.MD"));
    expect(() => resolveNoteSafe(path, "A/B/bild.png")).toThrow(tMain("err.fs.notMarkdown"));
  });

  it("takes the inbox for a system folder only at the top and with its marker", () => {
    const { path, write } = createTestWiki({
      "A/incoming/.vrelka-wiki-incoming": "",
      "incoming/a": "",
    });
    expect(isProjectSystemEntry(path, "incoming", "")).toBe(false);
    write("incoming/.vrelka-wiki-incoming", "");
    expect(isProjectSystemEntry(path, "incoming", "")).toBe(true);
    expect(isProjectSystemEntry(path, "incoming", "A")).toBe(false);
  });
});

it("finds the first free name, and a broken link has its name too", () => {
  // 250 bytes: with ".md" 253, and with " 2.md" exactly 255, so nothing is cut.
  const long = "ü".repeat(125);
  const { path } = createTestWiki({ "Note.md": "", "Note 2.md": "", [`${long}.md`]: "" });
  symlinkSync("nowhere", join(path, "Note 3.md"));
  expect(basename(uniquePath(path, "Note", ".md"))).toBe("Note 4.md");
  expect(basename(uniquePath(path, "Note", ".md", join(path, "Note.md")))).toBe("Note.md");
  expect(basename(uniquePath(path, long, ".md"))).toBe(`${long} 2.md`);
  // Without an extension the number goes after the whole name.
  expect(basename(uniqueDirPath(path, "Note.md"))).toBe("Note.md 2");
});
