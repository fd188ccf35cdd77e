/*
 * Runs the atomic writes, copies and the clean-up on real folders of a test wiki and looks at what
 * is left on disk: content, permissions, times and names. Listing the folder after a write matters
 * as much as reading the file, since a temporary file left behind would show up there.
 */
import { chmodSync, lstatSync, readdirSync, statSync, symlinkSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import {
  atomicCopyFileSync,
  atomicWriteFileSync,
  cleanupOrphanedTempFiles,
  isAtomicTempFileName,
} from "./atomic-write";

const modeOf = (path: string) => statSync(path).mode & 0o777;

test("a written file keeps its permissions unless others are asked for", () => {
  const wiki = createTestWiki({ "a.md": "old" });
  const path = join(wiki.path, "a.md");
  chmodSync(path, 0o600);
  atomicWriteFileSync(path, "new");
  expect([wiki.read("a.md"), modeOf(path)]).toEqual(["new", 0o600]);
  // A usual mask of 0o022 would leave 0o644 at opening; the bits hold because they are set again
  // on the open file.
  atomicWriteFileSync(path, Buffer.from("bytes"), { mode: 0o666 });
  expect([wiki.read("a.md"), modeOf(path)]).toEqual(["bytes", 0o666]);
  atomicCopyFileSync(path, join(wiki.path, "copy"));
  expect(wiki.read("copy")).toBe("bytes");
  expect(readdirSync(wiki.path)).toEqual(["a.md", "copy"]);
});

test("a symbolic link is replaced and the file behind it stays", () => {
  const wiki = createTestWiki({ "a.md": "old" });
  const link = join(wiki.path, "link.md");
  symlinkSync("a.md", link);
  // The rename acts on the name itself, so the link gives way and its target is not written to.
  atomicWriteFileSync(link, "new");
  expect(lstatSync(link).isFile()).toBe(true);
  expect([wiki.read("a.md"), wiki.read("link.md")]).toEqual(["old", "new"]);
});

// Both times are offsets in ms from now. An old file 1500 ahead puts the new one at 1500 + 2000 =
// 3500; a 0 means that the new file keeps the time of the clock.
test.each([
  ["of the same length within one step of the clock", "neu", 1500, 3500],
  ["of the same length after the clock went wrong", "neu", 60_000, 62_000],
  ["of another length within one step of the clock", "neuer", 1500, 3500],
  ["of another length after the clock went wrong", "neuer", 60_000, 0],
  ["some time later", "neu", -60_000, 0],
])("a new text %s is known by its time", (_when, text, oldTime, newTime) => {
  const wiki = createTestWiki({ "a.md": "alt" });
  const path = join(wiki.path, "a.md");
  const now = Date.now();
  utimesSync(path, now / 1000, (now + oldTime) / 1000);
  atomicWriteFileSync(path, text);
  // A time that was set must match within 2 ms. One from the clock gets 30 s, still well short of
  // the old file's 60 s.
  expect(Math.abs(statSync(path).mtimeMs - now - newTime)).toBeLessThan(newTime ? 2 : 30_000);
});

test("a file whose name is as long as names can be is written all the same", () => {
  const wiki = createTestWiki();
  // 126 letters of two bytes and ".md" make 255 bytes. The temporary name adds more, so it can
  // take only a part of this one.
  const name = `${"ä".repeat(126)}.md`;
  atomicWriteFileSync(join(wiki.path, name), "text");
  expect(wiki.read(name)).toBe("text");
});

test("a write that fails leaves nothing behind", () => {
  const wiki = createTestWiki({ "folder/a.md": "a" });
  expect(() => atomicWriteFileSync(join(wiki.path, "gone/a.md"), "x")).toThrow("ENOENT");
  // Here the temporary file is already written when the rename fails, so it has to be removed
  // again.
  expect(() => atomicWriteFileSync(join(wiki.path, "folder"), "x")).toThrow("EISDIR");
  expect(readdirSync(wiki.path)).toEqual(["folder"]);
});

test.each([
  [".Note.md.tmp-4242-17180-ab12", true],
  ["Note.md.tmp-4242-17180-ab12", false],
  [".Note.md.tmp-4242-17180-", false],
  [".Note.md.tmp-4242-17180-ab1g", false],
  [undefined, false],
])("%s is a temporary name: %s", (name, expected) => {
  expect(isAtomicTempFileName(name)).toBe(expected);
});

test("only old leftovers are cleaned up", () => {
  const old = ".a.md.tmp-1-1-a";
  const wiki = createTestWiki({
    [`A/.hidden/${old}`]: "",
    ".a.md.tmp-1-1-b": "",
    "A/a.md": "",
    [`A/.b.md.tmp-1-1-c/${old}`]: "",
    "A/.move.tmp-1-1-d/S/half.md": "",
    "A/.move.tmp-1-1-e/S/half.md": "",
  });
  const before = new Date(Date.now() - 2 * 60 * 60 * 1000);
  // Age alone is not enough: `a.md` has no temporary name, and an old folder goes only if its name
  // begins with ".move.tmp-". The leftover inside `.b.md.tmp-1-1-c` is itself still new.
  const aged = ["A/a.md", "A/.b.md.tmp-1-1-c", `A/.hidden/${old}`, "A/.move.tmp-1-1-d"];
  for (const path of aged) utimesSync(join(wiki.path, path), before, before);
  cleanupOrphanedTempFiles(wiki.path);
  expect(wiki.files()).toEqual([
    ".a.md.tmp-1-1-b",
    `A/.b.md.tmp-1-1-c/${old}`,
    "A/.move.tmp-1-1-e/S/half.md",
    "A/a.md",
  ]);
});
