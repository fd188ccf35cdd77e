/*
 * Plays through starts of the application against temporary folders: one with the plugins it
 * ships, one with those installed. Each test arranges both and the remembered state, then calls
 * `start`, which seeds first and upgrades second. Calling it again within a test stands for the
 * next start, because folders and state carry over.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makePluginsFolder, writePlugin } from "../test-plugins";
import { isDefaultPlugin, seedDefaultPlugins, upgradeDefaultPlugins } from "./default-plugins";

let defaultsDir: string;
let pluginsDir: string;
let state: Record<string, unknown>;

/**
 * The fields are evaluated in this order, so a plugin just copied already has the shipped version
 * and isn't reported as upgraded.
 */
const start = () => ({
  copied: seedDefaultPlugins({
    pluginsDir,
    defaultsDir,
    readState: () => state,
    writeState: (partial) => Object.assign(state, partial),
  }),
  upgraded: upgradeDefaultPlugins({ pluginsDir, defaultsDir }),
});
const versionOf = (id: string) =>
  JSON.parse(readFileSync(join(pluginsDir, id, "plugin.json"), "utf8")).version;

beforeEach(() => {
  defaultsDir = makePluginsFolder();
  // Lies inside the other folder, so the one removal below clears both.
  pluginsDir = join(defaultsDir, ".plugins");
  state = {};
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => rmSync(defaultsDir, { recursive: true, force: true });
});

test("default plugins are copied once, follow newer versions and stay away when deleted", () => {
  writePlugin(defaultsDir, { id: "designs", version: "1.9.0" });
  writePlugin(defaultsDir, { id: "export-text", version: "1.0.0" });
  expect(start()).toEqual({ copied: ["designs", "export-text"], upgraded: [] });
  rmSync(join(pluginsDir, "export-text"), { recursive: true });
  // The parts must be compared as numbers: as text, "1.10.0" would come before "1.9.0".
  writePlugin(defaultsDir, { id: "designs", version: "1.10.0" });
  // Even a newer version must not bring it back. Its identifier is in the state, which stops the
  // copying, and without an installed folder there is nothing to upgrade.
  writePlugin(defaultsDir, { id: "export-text", version: "2.0.0" });
  expect(start()).toEqual({ copied: [], upgraded: ["designs"] });
  expect(start()).toEqual({ copied: [], upgraded: [] });
  expect(versionOf("designs")).toBe("1.10.0");
  expect(existsSync(join(pluginsDir, "export-text"))).toBe(false);
});

test("a default plugin without a readable description is mended", () => {
  writePlugin(defaultsDir, { id: "designs" });
  writePlugin(pluginsDir, { id: "designs" });
  // An unreadable version counts as 0.0.0, so the shipped 1.0.0 is newer and replaces the folder.
  writeFileSync(join(pluginsDir, "designs/plugin.json"), "{");
  expect(start()).toEqual({ copied: [], upgraded: ["designs"] });
  expect(versionOf("designs")).toBe("1.0.0");
});

test("a copy or an upgrade that was cut off is finished at the next start", () => {
  writePlugin(defaultsDir, { id: "designs" });
  writePlugin(defaultsDir, { id: "export-text" });
  mkdirSync(join(pluginsDir, ".designs.upgrade-1"), { recursive: true });
  writeFileSync(join(pluginsDir, ".designs.upgrade-1/half"), "");
  writePlugin(pluginsDir, { id: ".export-text.old-1", version: "0.1.0" });
  // Marked as seeded, it isn't copied anew. It can be upgraded only if the folder set aside is
  // back in its place by then.
  state.seededDefaultPlugins = ["export-text"];
  expect(start()).toEqual({ copied: ["designs"], upgraded: ["export-text"] });
  expect([versionOf("designs"), versionOf("export-text")]).toEqual(["1.0.0", "1.0.0"]);
  expect(existsSync(join(pluginsDir, ".designs.upgrade-1"))).toBe(false);
});

test.each([
  ["designs", true],
  ["extra", true],
  ["Designs", false],
  ["my-plugin", false],
])("%s belongs to the application: %s", (id, expected) => {
  writePlugin(defaultsDir, { id: "extra" });
  expect(isDefaultPlugin(id, defaultsDir)).toBe(expected);
});
