import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { setUserDataFolder } from "../../wiki/main/app-state";
import {
  loadManifestWithTarget,
  MANIFEST_FILENAME,
  saveManifest,
  syncTargetId,
} from "./sync-manifest";
import { remoteFilenameToRelative, resolveSyncLocalPath, syncPathKeys } from "./sync-paths";

let wiki: string;

beforeEach(() => {
  wiki = mkdtempSync(join(tmpdir(), "vrelka-sync-"));
  setUserDataFolder(wiki);
});
afterEach(() => rmSync(wiki, { recursive: true }));

test("a manifest keeps the target that it belongs to, and a broken one is empty", () => {
  const entry = { localMtime: "m", localSize: 1, remoteSize: 1, remoteLastmod: null };
  const target = syncTargetId(" https://cloud.example/dav// ", " anna ");
  expect(target).toBe("https://cloud.example/dav|anna");
  saveManifest(wiki, new Map([["A/B.md", entry]]), target);
  const { entries } = loadManifestWithTarget(wiki);
  saveManifest(wiki, entries);
  const expected = { entries: new Map([["A/B.md", entry]]), target };
  expect(loadManifestWithTarget(wiki)).toMatchObject(expected);

  writeFileSync(join(wiki, MANIFEST_FILENAME), "[1");
  expect(loadManifestWithTarget(wiki)).toMatchObject({ entries: new Map(), target: null });
});

test("no path leads out of the wiki", () => {
  mkdirSync(join(wiki, "A"));
  symlinkSync(tmpdir(), join(wiki, "link"));
  expect(resolveSyncLocalPath(wiki, "A\\neu\\B.md")).toBe(join(wiki, "A/neu/B.md"));
  const refused = ["", "/A", "A//B", "A/../B", "./A", "..", "C:\\A", "C:A", "A\0", "link/x", 7];
  for (const path of refused) {
    expect(() => resolveSyncLocalPath(wiki, path), String(path)).toThrow(
      tMain("err.sync.invalidPath"),
    );
  }
  expect(remoteFilenameToRelative("/A/B.md")).toBe("A/B.md");
  expect(() => remoteFilenameToRelative("//A/B.md")).toThrow(tMain("err.sync.invalidPath"));
});

test("two spellings of a name meet across the sides, but never on one side", () => {
  const [composed, decomposed] = ["Käse.md", "Käse.md".normalize("NFD")];
  expect(syncPathKeys([composed], [decomposed])(decomposed)).toBe(composed);
  const key = syncPathKeys([composed, decomposed], [composed]);
  expect([key(composed), key(decomposed)]).toEqual([composed, decomposed]);
});
