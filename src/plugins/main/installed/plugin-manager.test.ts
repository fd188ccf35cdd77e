/*
 * Runs the plugin manager against a real folder on disk, with the stored decisions and settings
 * held in a plain object and the consent question played by a mock. Plugin files are written, the
 * manager is asked to switch or set something, and then both its answer and the raw state are
 * compared. Several tests rewrite the files between two calls, or while the question is open,
 * because the manager has to judge by what lies on disk at that moment. Folder, state and mock are
 * renewed before each test.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { makePluginsFolder, writePlugin } from "../test-plugins";
import { createPluginManager } from "./plugin-manager";

let pluginsDir: string;
let state: Record<string, unknown>;
const confirmEnable = vi.fn();

/**
 * Every manager built here shares the folder and the state but has a queue of its own, so a second
 * one starts with what the first has stored.
 */
const makeManager = () =>
  createPluginManager({
    getPluginsDir: () => pluginsDir,
    readState: () => state.plugins,
    writeState: (plugins) => {
      state.plugins = plugins;
    },
    readSettings: () => state.pluginSettings,
    writeSettings: (pluginSettings) => {
      state.pluginSettings = pluginSettings;
    },
    confirmEnable,
    appVersion: "2.9.3",
  });

const network = { permissions: ["notes.read", "network"], network: { hosts: ["localhost:11434"] } };
const mode = { key: "mode", label: "Art", type: "select" };
/**
 * No default is declared, so the first value given becomes the default of "mode" and the minimum 1
 * that of "size".
 */
const withMode = (...values: string[]) => {
  const options = values.map((value) => ({ value, label: value }));
  const size = { key: "size", label: "Größe", type: "number", min: 1, max: 9 };
  return {
    permissions: ["ui.settings"],
    contributes: { settings: [{ ...mode, options }, size] },
  };
};

beforeEach(() => {
  pluginsDir = makePluginsFolder();
  state = {};
  // The reset also drops implementations and unused single answers of the test before. After it,
  // consent is the normal answer.
  confirmEnable.mockReset().mockReturnValue(true);
  // Vitest runs a function returned from beforeEach as the clean-up after the test.
  return () => rmSync(pluginsDir, { recursive: true, force: true });
});

test("a plugin is on once the user has agreed to its rights, and inert as soon as it wants more", async () => {
  writePlugin(pluginsDir, network);
  const manager = makeManager();
  expect(manager.getPlugin("my-plugin")).toMatchObject({ status: "disabled", permissions: [] });

  // The text "true" is truthy but not the value true, so it has to count as a refusal that stores
  // nothing.
  confirmEnable.mockReturnValueOnce("true");
  expect(await manager.setEnabled("my-plugin", true)).toEqual({ ok: false, cancelled: true });
  expect(state).toEqual({});

  expect(await manager.setEnabled("my-plugin", true)).toEqual({ ok: true, status: "enabled" });
  expect(confirmEnable.mock.lastCall?.[0]).toMatchObject({
    permissions: [{ id: "notes.read", level: "medium" }, { id: "network" }],
    networkHosts: ["localhost:11434"],
  });
  expect(manager.getPlugin("my-plugin")).toMatchObject({ networkHosts: ["localhost:11434"] });

  // One more host than was agreed to takes everything away, including localhost:11434, until the
  // user is asked again.
  writePlugin(pluginsDir, { ...network, network: { hosts: ["localhost:11434", "evil.test:80"] } });
  const info = { status: "needs-approval", permissions: [], networkHosts: [] };
  expect(manager.getPlugin("my-plugin")).toMatchObject(info);

  // Switching off asks no question and empties the grant, so the next switching on starts from
  // nothing.
  await manager.setEnabled("my-plugin", false);
  expect(state.plugins).toEqual({ "my-plugin": { enabled: false, granted: [] } });
});

test("what a plugin came to ask for while the question was open is not granted", async () => {
  writePlugin(pluginsDir, { permissions: ["notes.read"] });
  // The plugin asks for "network" while the question shows only "notes.read". The ?? turns the
  // empty result of writePlugin into the consent.
  confirmEnable.mockImplementation(() => writePlugin(pluginsDir, network) ?? true);
  const result = await makeManager().setEnabled("my-plugin", true);
  expect(result).toEqual({ ok: true, status: "needs-approval" });

  // Here the folder vanishes during the question, so consent arrives for a plugin that no longer
  // exists.
  confirmEnable.mockImplementation(() => {
    rmSync(join(pluginsDir, "my-plugin"), { recursive: true });
    return true;
  });
  const gone = await makeManager().setEnabled("my-plugin", true);
  expect(gone).toEqual({ ok: false, error: "not-found" });
});

test("broken, hidden, linked and foreign entries of the folder never run", () => {
  writePlugin(pluginsDir, {});
  writePlugin(pluginsDir, { id: ".my-plugin.old-1" });
  mkdirSync(join(pluginsDir, "Zed"));
  writeFileSync(join(pluginsDir, "notes.txt"), "");
  symlinkSync(join(pluginsDir, "my-plugin"), join(pluginsDir, "linked"));
  mkdirSync(join(pluginsDir, "big"));
  // 64 KB are 65,536 bytes, so this file is one byte too large.
  writeFileSync(join(pluginsDir, "big/plugin.json"), " ".repeat(65_537));
  // This call makes the folder; the raw JSON below then replaces its plugin.json. An id whose
  // toString is a number throws when it is converted to text, so it must be refused by its type.
  writePlugin(pluginsDir, { id: "odd", name: { toString: 1 } });
  writeFileSync(
    join(pluginsDir, "odd/plugin.json"),
    '{"id":{"toString":1,"valueOf":1},"name":"x"}',
  );
  // Only the first error is compared, and an entry without errors gives just two items. The dot
  // folder, the text file and the link must be missing altogether.
  expect(
    makeManager()
      .list()
      .plugins.map(({ id, status, errors }) => [id, status, ...errors.slice(0, 1)]),
  ).toEqual([
    ["big", "invalid", "plugin.json ist größer als 64 KB."],
    ["my-plugin", "disabled"],
    ["odd", "invalid", expect.stringContaining('Die Kennung "id" fehlt')],
    ["Zed", "invalid", "plugin.json fehlt."],
  ]);
  expect(makeManager().getPlugin("linked")).toMatchObject({ status: "invalid" });
});

test("settings keep what still fits, and the application's own ones stay hidden from the plugin", async () => {
  writePlugin(pluginsDir, withMode("a", "b"));
  const manager = makeManager();
  expect(await manager.setSetting("my-plugin", "mode", "b")).toMatchObject({ ok: true });
  await manager.setSetting("my-plugin", "keepRunning", true);
  expect(manager.getSettingsWithHost("my-plugin")?.values).toMatchObject({ keepRunning: true });
  expect(manager.getSettingValues("my-plugin")).toEqual({ mode: "b", size: 1 });

  // The stored "b" is no longer offered, so reading falls back to "a", the first option.
  writePlugin(pluginsDir, withMode("a", "c"));
  expect(manager.getSettingValues("my-plugin")).toEqual({ mode: "a", size: 1 });
  // Saving any setting rewrites the whole entry: the outdated "b" goes, while the application's
  // keepRunning stays.
  await manager.setSetting("my-plugin", "size", 3);
  expect(state.pluginSettings).toEqual({ "my-plugin": { size: 3, keepRunning: true } });
  // The number 10 lies above the maximum of 9, "constructor" is a name that plain objects inherit,
  // and "quickTaskEdits" is offered only to plugins with the capability.
  for (const [key, value, error] of [
    ["size", 10, "invalid-value"],
    ["constructor", 1, "unknown-setting"],
    ["quickTaskEdits", true, "unknown-setting"],
  ] as const) {
    expect(await manager.setSetting("my-plugin", key, value)).toMatchObject({ ok: false, error });
  }
});

test("only the task calendar may be allowed to tick tasks without a question", async () => {
  const permissions = ["notes.update"];
  const capabilities = ["checklist.quick-edit"];
  // This manifest names no capability; it comes from the list for default plugins. The second
  // plugin claims it for itself and gets nothing from that.
  writePlugin(pluginsDir, { id: "aufgaben-kalender", permissions });
  writePlugin(pluginsDir, { permissions, capabilities });
  const manager = makeManager();
  for (const id of ["aufgaben-kalender", "my-plugin"]) {
    await manager.setEnabled(id, true);
    await manager.setSetting(id, "quickTaskEdits", true);
  }
  expect(manager.isQuickEditEnabled("aufgaben-kalender")).toBe(true);
  expect(manager.isQuickEditEnabled("my-plugin")).toBe(false);
});

test("an uninstalled plugin leaves nothing, and the application's own ones stay", async () => {
  writePlugin(pluginsDir, withMode("a"));
  const manager = makeManager();
  await manager.setEnabled("my-plugin", true);
  await manager.setSetting("my-plugin", "size", 3);
  expect(manager.uninstall("my-plugin")).toEqual({ ok: true, id: "my-plugin" });
  expect(state).toEqual({ plugins: {}, pluginSettings: {} });
  expect(manager.uninstall("my-plugin")).toMatchObject({ error: "not-found" });
  // The path is refused as an id, and "designs" as a default plugin although no such folder was
  // made: both checks come before the one for existence.
  expect(manager.uninstall("../x")).toMatchObject({ error: "invalid-id" });
  expect(manager.uninstall("designs")).toMatchObject({ error: "builtin-protected" });
});
