/*
 * Checks `isExcluded` against a table of paths: the wiki's own files, temporary files and
 * repository folders stay out of the sync, also in other spellings.
 */
import { expect, test } from "vitest";
import { isExcluded } from "./sync-classify";

// The near misses guard against excluding too much: `.wiki-trash/` counts only at the top, `HEAD`
// only as a file.
test.each([
  [".wiki-trash/", true],
  [".wiki-trash/a.md", true],
  [".wiki-config.json", true],
  [".wiki-config.json.bak", true],
  [".Wiki-Config.JSON", true],
  ["x/../.wiki-config.json", true],
  ["x\\..\\.wiki-config.json", true],
  [".wiki-sync-manifest.json", true],
  ["A/.Plan.md.tmp-12-34-ab01", true],
  ["A/.Plan.md.tmp-12-34-AB01", false],
  [".wiki-config.jsonx", false],
  [".git/", true],
  ["A/.Git/config", true],
  ["A/.git./hooks/x", true],
  ["GIT~1/config", true],
  ["A/.hg/hgrc", true],
  ["A/HEAD", true],
  ["A/head", true],
  ["Head/", false],
  ["Head/HEAD.md", false],
  [".gitignore", false],
  ["A/.wiki-trash/a.md", false],
  ["attachments/bild.png", false],
  [".attachments/bild.png", false],
])("%s stays on this device: %s", (path, excluded) => {
  expect(isExcluded(path)).toBe(excluded);
});
