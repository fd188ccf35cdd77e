/*
 * Checks how the installation's state is read, merged and rescued, using real files. Each test
 * first calls `newInstallation`, since the state module keeps its folder in a module-wide variable
 * and would otherwise still point at the folder of the test before. That call only names the
 * folder; the first write has to create it unless the test does.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { getAppStatePath, readAppState, setUserDataFolder, writeAppState } from "./app-state";
import { createTestWiki } from "./test-wiki";

function newInstallation(): string {
  const folder = join(createTestWiki().path, "data");
  setUserDataFolder(folder);
  return folder;
}

test("state is merged key by key", () => {
  const folder = newInstallation();
  expect(readAppState()).toEqual({ lastProjectPath: null });
  writeAppState({ language: "en", nested: { a: 1, b: 2 } });
  // `b` is gone: merging stops at the top level, so `nested` is replaced whole.
  expect(writeAppState({ nested: { a: 3 } })).toEqual({
    lastProjectPath: null,
    language: "en",
    nested: { a: 3 },
  });
  expect(readAppState()).toEqual(JSON.parse(readFileSync(getAppStatePath(), "utf8")));
  // The mask drops the file-type bits that `mode` carries beside the permissions.
  const modes = [folder, getAppStatePath()].map((path) => statSync(path).mode & 0o777);
  expect(modes).toEqual([0o700, 0o600]);
});

test("a broken state is kept beside the new one", () => {
  const folder = newInstallation();
  mkdirSync(folder);
  // This parses as JSON, but a list is no record and so counts as broken.
  writeFileSync(getAppStatePath(), "[1, 2]");
  expect(readAppState()).toEqual({ lastProjectPath: null });
  expect(writeAppState({ language: "en" })).toEqual({ lastProjectPath: null, language: "en" });
  expect(readFileSync(`${getAppStatePath()}.corrupt`, "utf8")).toBe("[1, 2]");
});

test("a state that cannot even be copied is moved aside", () => {
  newInstallation();
  // A folder in its place can be neither read nor copied, by root either.
  mkdirSync(join(getAppStatePath(), "inside"), { recursive: true });
  writeAppState({ language: "en" });
  expect(readAppState().language).toBe("en");
  expect(existsSync(join(`${getAppStatePath()}.corrupt`, "inside"))).toBe(true);
});
