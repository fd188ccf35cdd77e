/*
 * Changes a hundred notes and one missing file in a single call, while one note is overwritten
 * between its reading and its replacement, then checks texts, reported failures, file mode and
 * leftover files.
 */
import { chmodSync, readdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { changeTogether } from "./change-together";
import { createTestWiki } from "./test-wiki";

test("texts that somebody writes meanwhile are kept, and one failure stops nothing", async () => {
  // More than one portion of 64, so the loop over portions runs twice at least.
  const names = Array.from({ length: 100 }, (_, index) => `${index}.md`);
  const wiki = createTestWiki(Object.fromEntries(names.map((name) => [name, "alt"])));
  chmodSync(join(wiki.path, "1.md"), 0o600);
  const failures: string[] = [];
  let isWritten = false;
  await changeTogether(
    [...names, "gone.md"],
    (name) => {
      const path = join(wiki.path, name);
      const before = wiki.read(name);
      // The plan still answers "alt" as `before`, so the comparison fails and the note is planned
      // again. The flag keeps the second round undisturbed, which ends in "getippt neu".
      if (name === "7.md" && !isWritten) {
        isWritten = true;
        writeFileSync(path, "getippt");
      }
      return { path, before, after: `${before} neu` };
    },
    (name) => failures.push(name),
  );
  const texts = names.map((name) => wiki.read(name));
  expect(texts).toEqual(names.map((name) => (name === "7.md" ? "getippt neu" : "alt neu")));
  expect(failures).toEqual(["gone.md"]);
  expect(statSync(join(wiki.path, "1.md")).mode & 0o777).toBe(0o600);
  expect(readdirSync(wiki.path)).toHaveLength(names.length);
});
