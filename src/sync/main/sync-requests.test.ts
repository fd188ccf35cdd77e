import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import type { WebDAVClient } from "webdav";
import { serveRequests } from "../../bridge/main/test-requests";
import type { DesktopWindow, SecretStore } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { createTestWiki, type TestWiki } from "../../wiki/main/test-wiki";
import type { SyncStatus } from "../common/records";
import { type AutoSyncOptions, maybeRunAutoSync } from "./auto-sync";
import { createSyncPasswords } from "./password-store";
import { runExclusiveSyncMutation } from "./sync-lock";
import { syncRequests } from "./sync-requests";
import { getSyncStatusSnapshot, resetSyncRuntimeStatus } from "./sync-status";
import { startTestServer, TEST_USER, type TestServer } from "./test-server";
import { createSecureWebDavClient, redactUrlCredentials } from "./webdav-client";

const { username, password } = TEST_USER;
const keychain: SecretStore = {
  available: async () => true,
  encrypt: async (text) => Buffer.from(text).toString("hex"),
  decrypt: async (text) => Buffer.from(text, "hex").toString(),
};

let server: TestServer;
let client: WebDAVClient;
let url: string;
let count = 0;
let userData: string;
let wiki: TestWiki;
let openPath: string;
let statuses: SyncStatus[];
let request: ReturnType<typeof serveRequests>;
let options: AutoSyncOptions;
/** What the page does when it is to save the open note. */
let saveOpenNote: () => void;
const window = {
  destroyed: false,
  post(text: string) {
    const { event, payload } = JSON.parse(text);
    if (event === "sync:statusUpdate") return statuses.push(payload);
    saveOpenNote();
    return request("sync:openNoteSaved");
  },
} as unknown as DesktopWindow;

beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());
beforeEach(async () => {
  url = `${server.url}/ipc${++count}`;
  await createSecureWebDavClient(server.url, username, password, true).createDirectory(
    `ipc${count}`,
  );
  client = createSecureWebDavClient(url, username, password, true);
  userData = mkdtempSync(join(tmpdir(), "sync-user-data-"));
  setUserDataFolder(userData);
  wiki = createTestWiki({ ".wiki-config.json": "{}", "a.md": "eins", "b.md": "b" });
  openPath = wiki.path;
  statuses = [];
  saveOpenNote = () => {};
  options = {
    getCurrentProject: () => ({ path: openPath, config: {} }),
    getMainWindow: () => window,
    followMoves: () => {},
    followTexts: () => async () => {},
    onProjectConfigLoaded: () => {},
    passwords: createSyncPasswords(keychain, userData),
  };
  resetSyncRuntimeStatus(options.getMainWindow);
  request = serveRequests(syncRequests(options), {
    getMainWindow: () => window,
    requireOpenWiki: () => openPath,
  });
});
afterEach(() => {
  server.onRequest = undefined;
  rmSync(userData, { recursive: true });
});

const settings = () => ({ url, username, allowSelfSigned: true });
const credentials = () => ({ ...settings(), password });
const states = () => statuses.filter(({ progress }) => !progress).map(({ state }) => state);
const read = (path: string) => client.getFileContents(path, { format: "text" });

test("a stored password serves its own server, and never stands in the clear", async () => {
  await request("sync:saveSettings", settings());
  await request("sync:savePassword", password);
  expect(await request("sync:getSettings")).toMatchObject({
    ...settings(),
    hasSavedPassword: true,
  });
  expect(await request("sync:syncAll", { ...settings(), password: "" })).toMatchObject({
    uploaded: 2,
  });
  for (const file of ["sync-credentials.json", "app-state.json"]) {
    expect(readFileSync(join(userData, file), "utf8")).not.toContain(password);
  }
  expect(wiki.read(".wiki-config.json") + wiki.read(".wiki-sync-manifest.json")).not.toContain(
    password,
  );

  const before = wiki.read(".wiki-config.json");
  await request("sync:saveSettings", settings());
  expect(wiki.read(".wiki-config.json")).toBe(before);
  await request("sync:saveSettings", { ...settings(), username: "berta" });
  expect((await request("sync:getSettings")).hasSavedPassword).toBe(false);
});

test("a keychain that answers late brings no earlier settings back", async () => {
  const late = request("sync:getSettings");
  wiki.write(".wiki-config.json", '{"themeMode": "light"}');
  expect((await late).config).toEqual({ themeMode: "light" });
});

test.each([
  [{ url: "http://cloud.example" }, "err.sync.httpsRequired"],
  [{ url: "cloud" }, "err.sync.httpsRequired"],
  [{ url: "https://anna:geheim@cloud.example" }, "err.sync.urlCredentials"],
  [{ username: "x".repeat(513) }, "err.setting.invalid"],
  [[], "err.setting.invalid"],
] as const)("refuses the settings %j", async (given, message) => {
  await expect(request("sync:saveSettings", given)).rejects.toThrow(tMain(message));
  expect(wiki.read(".wiki-config.json")).toBe("{}");
});

test("a sync that breaks off shows what it has brought", async () => {
  for (const name of ["c.md", "d.md"]) await client.putFileContents(name, "vom Server");
  let received = 0;
  server.onRequest = ({ method }) => (method === "GET" && ++received > 1 ? 500 : undefined);
  await expect(request("sync:syncAll", credentials())).rejects.toThrow(
    tMain("err.sync.serverFailed"),
  );
  expect(statuses.at(-1)).toMatchObject({ state: "error", filesChanged: true });
});

test("tells the window and the history how a sync went", async () => {
  await client.putFileContents("c.md", "vom Server");
  await request("sync:syncAll", credentials());
  expect(states()).toEqual(["idle", "syncing", "idle"]);
  expect(statuses.at(-1)).toMatchObject({ filesChanged: true, conflictCount: 0, lastError: null });
  server.onRequest = () => 500;
  statuses = [];
  await expect(request("sync:syncAll", credentials())).rejects.toThrow(
    tMain("err.sync.serverFailed"),
  );
  expect(states()).toEqual(["syncing", "error"]);
  expect(statuses.some(({ filesChanged }) => filesChanged)).toBe(false);
  expect(await request("sync:getHistory")).toMatchObject([
    { success: false, filesCount: 0 },
    { success: true, filesCount: 3, warnings: 0 },
  ]);
  const busy = runExclusiveSyncMutation(() => request("sync:syncAll", credentials()));
  await expect(busy).rejects.toThrow(tMain("err.sync.busy"));
});

test("what was just typed takes part in an upload, a sync and the decision of a conflict", async () => {
  saveOpenNote = () => wiki.write("a.md", "eben getippt");
  await request("sync:uploadAll", credentials());
  expect(await read("a.md")).toBe("eben getippt");
  await client.putFileContents("a.md", "vom Server");
  saveOpenNote = () => wiki.write("a.md", "und weiter");
  const { conflicts } = await request("sync:syncAll", credentials());
  const difference = { local: "und weiter", remote: "vom Server" };
  expect(conflicts).toMatchObject([{ relPath: "a.md", difference }]);
  saveOpenNote = () => wiki.write("a.md", "bis zum Schluss");
  const choice = { ...credentials(), ...conflicts[0], resolution: "keep-local" };
  await request("sync:resolveConflict", choice);
  expect(await read("a.md")).toBe("bis zum Schluss");
});

test("a sync of a wiki that was left meanwhile says nothing about the new one", async () => {
  server.onRequest = () => {
    if (openPath !== wiki.path) return undefined;
    openPath = "/ein/anderes";
    resetSyncRuntimeStatus(options.getMainWindow);
    return undefined;
  };
  expect(await request("sync:syncAll", credentials())).toMatchObject({ uploaded: 2 });
  expect(states()).toEqual(["idle", "syncing", "idle"]);
  expect(getSyncStatusSnapshot()).toMatchObject({ state: "idle", lastSyncAt: null });
  expect(await request("sync:getHistory")).toHaveLength(1);
});

test("uploading everything replaces what is on the server and removes nothing there", async () => {
  await client.putFileContents("a.md", "vom Server");
  await client.putFileContents("nur dort.md", "bleibt");
  wiki.write("A/B/c.md", "c");
  expect(await request("sync:uploadAll", credentials())).toEqual({ success: true, uploaded: 3 });
  expect(await read("a.md")).toBe("eins");
  expect(await read("nur dort.md")).toBe("bleibt");
  expect(await client.exists(".wiki-config.json")).toBe(false);
  wiki.write("a.md", "weitergeschrieben");
  expect(await request("sync:syncAll", credentials())).toMatchObject({
    uploaded: 1,
    downloaded: 1,
    conflicts: [],
  });
});

test("a text that an upload has sent before it broke off makes no conflict later", async () => {
  await request("sync:uploadAll", credentials());
  wiki.write("a.md", "zwei");
  server.onRequest = ({ method, url }) =>
    method === "PUT" && url?.endsWith("/a.md") ? "unanswered" : undefined;
  await expect(request("sync:uploadAll", credentials())).rejects.toThrow("a.md");
  server.onRequest = undefined;
  wiki.write("a.md", "zwei und drei");
  const next = await request("sync:syncAll", credentials());
  expect([next.conflicts, await read("a.md")]).toEqual([[], "zwei und drei"]);
});

test.each([
  ["trash", 5],
  ["restore", 11],
] as const)(
  "the user decides about notes that are missing on the server: %s",
  async (missingFiles, left) => {
    for (let number = 0; number < 9; number += 1)
      wiki.write(`${number}.md`, "n".repeat(number + 3));
    await request("sync:syncAll", credentials());
    for (let number = 0; number < 6; number += 1) await client.deleteFile(`${number}.md`);
    await expect(request("sync:syncAll", credentials())).rejects.toThrow();
    const missing = { missing: 6, count: 11 };
    expect(statuses.at(-1)).toMatchObject({ state: "error", missingFiles: missing });
    await request("sync:syncAll", { ...credentials(), missingFiles });
    expect(statuses.at(-1)).toMatchObject({ state: "idle", missingFiles: null });
    const notes = wiki.files().filter((path) => /^[^.].*\.md$/.test(path));
    expect([notes.length, (await client.getDirectoryContents("/")).length]).toEqual([left, left]);
    expect(wiki.files().filter((path) => /trash\/.*\.md$/.test(path))).toHaveLength(11 - left);
  },
);

test.each([
  ["keep-local", { Ablage: "Datei" }],
  ["keep-remote", { "Ablage/x.md": "vom Server" }],
  ["keep-both", { "Ablage/x.md": "vom Server", "Ablage (lokale": "Datei" }],
] as const)(
  "%s settles a file here and a folder of its name there",
  async (resolution, expected) => {
    wiki.write("Ablage", "Datei");
    await client.createDirectory("Ablage");
    await client.putFileContents("Ablage/x.md", "vom Server");
    const { conflicts } = await request("sync:syncAll", credentials());
    expect(conflicts).toMatchObject([{ relPath: "Ablage", folder: "remote" }]);
    const choice = { ...credentials(), ...conflicts[0], resolution };
    expect(await request("sync:resolveConflict", choice)).toEqual({ success: true });
    expect(await request("sync:syncAll", credentials())).toMatchObject({ conflicts: [] });
    const shelf = wiki.files().filter((path) => path.startsWith("Ablage"));
    const found = shelf.map((path) => [path.replace(/ Version.*/, ""), wiki.read(path)]);
    expect(Object.fromEntries(found)).toEqual(expected);
    for (const path of shelf) expect(await read(path)).toBe(wiki.read(path));
    const kept = wiki.files().map((path) => wiki.read(path));
    expect(kept).toEqual(expect.arrayContaining(["Datei", "vom Server"]));
  },
);

test("a folder on the server that gets another note while it is being replaced stays", async () => {
  wiki.write("Ablage", "Datei");
  await client.createDirectory("Ablage");
  await client.putFileContents("Ablage/x.md", "vom Server");
  const [conflict] = (await request("sync:syncAll", credentials())).conflicts;
  server.onRequest = async ({ method }) => {
    if (method !== "GET") return undefined;
    server.onRequest = undefined;
    await client.putFileContents("Ablage/neu.md", "vom anderen Gerät");
    return undefined;
  };
  const choice = { ...credentials(), ...conflict, resolution: "keep-local" };
  await expect(request("sync:resolveConflict", choice)).rejects.toThrow();
  expect(await read("Ablage/neu.md")).toBe("vom anderen Gerät");
});

test.each([
  ["keep-local", "von hier", "von hier", "vom Server"],
  ["keep-remote", "vom Server", "vom Server", "von hier"],
  ["keep-both", "vom Server", "vom Server", undefined],
] as const)(
  "%s settles a conflict and keeps the other text",
  async (resolution, here, there, trashed) => {
    await request("sync:syncAll", credentials());
    wiki.write("a.md", "von hier");
    await client.putFileContents("a.md", "vom Server");
    const { conflicts } = await request("sync:syncAll", credentials());
    expect(conflicts).toMatchObject([{ relPath: "a.md", projectPath: wiki.path }]);
    const choice = { ...credentials(), ...conflicts[0], resolution };

    server.onRequest = () => 503;
    expect(await request("sync:resolveConflict", choice)).toMatchObject({ ok: false });
    server.onRequest = undefined;
    expect(wiki.read("a.md")).toBe("von hier");

    expect(await request("sync:resolveConflict", choice)).toEqual({ success: true });
    expect([wiki.read("a.md"), await read("a.md")]).toEqual([here, there]);
    expect(await request("sync:getStatus")).toMatchObject({ state: "idle", conflictCount: 0 });
    const others = wiki
      .files()
      .filter((path) => /\((verworfen|lokale Version, Konflikt) /.test(path));
    expect(others.map((path) => wiki.read(path))).toEqual([trashed ?? "von hier"]);
    expect(others[0]?.startsWith(".wiki-trash/")).toBe(trashed !== undefined);
    const next = await request("sync:syncAll", credentials());
    expect(next).toMatchObject({ uploaded: trashed ? 0 : 1, downloaded: 0, conflicts: [] });
  },
);

test("of two versions that are both kept, each has a title of its own", async () => {
  wiki.write("a.md", "---\ntitle: Plan\n---\nvon hier\n");
  await client.putFileContents("a.md", "---\ntitle: Plan\n---\nvom Server\n");
  const [conflict] = (await request("sync:syncAll", credentials())).conflicts;
  await request("sync:resolveConflict", {
    ...credentials(),
    ...conflict,
    resolution: "keep-both",
  });
  const copy = wiki.files().find((path) => path.startsWith("a (lokale Version")) ?? "";
  expect(wiki.read(copy)).toMatch(/^title: "?Plan \(lokale Version, .*\)"?\n---\nvon hier\n$/m);
  expect(wiki.read("a.md")).toContain("title: Plan\n");
});

test("refuses to settle what belongs to another wiki or leads out of this one", async () => {
  const choice = { ...credentials(), resolution: "keep-remote" };
  for (const [changes, message] of [
    [{ relPath: "a.md", projectPath: "/ein/anderes" }, "err.fs.outsideProject"],
    [{ relPath: ".wiki-config.json" }, "err.fs.outsideProject"],
    [{ relPath: "../a.md" }, "err.sync.invalidPath"],
    [{ relPath: "A\\a.md" }, "err.sync.invalidPath"],
    [{ relPath: "a.md", resolution: "keep-both" }, "err.sync.keepBothNeedsBoth"],
    [{ relPath: "a.md", resolution: "toString" }, "err.sync.unknownResolution"],
  ] as const) {
    const expected = tMain(message, { resolution: "toString" });
    await expect(request("sync:resolveConflict", { ...choice, ...changes })).rejects.toThrow(
      expected,
    );
  }
  expect(wiki.read("a.md")).toBe("eins");
});

test("synchronises by itself when the interval has passed and the password fits", async () => {
  const tick = async () => {
    await maybeRunAutoSync(options);
    return (await request("sync:getHistory")).length;
  };
  await request("sync:saveSettings", settings());
  await request("sync:savePassword", password);
  expect(await tick()).toBe(0);
  const { config } = await request("sync:saveAutoSyncSettings", {
    enabled: true,
    intervalMinutes: "30",
  });
  expect(config.sync).toMatchObject({ url, autoSync: { enabled: true, intervalMinutes: 30 } });
  await runExclusiveSyncMutation(async () => expect(await tick()).toBe(0));
  expect(await tick()).toBe(1);
  expect(await tick()).toBe(1);

  await request("sync:saveAutoSyncSettings", { enabled: true });
  const changed = JSON.parse(wiki.read(".wiki-config.json"));
  changed.sync.url = "https://evil.example";
  wiki.write(".wiki-config.json", JSON.stringify(changed));
  const before = statuses.length;
  expect([await tick(), await tick()]).toEqual([1, 1]);
  expect(statuses.slice(before)).toMatchObject([
    { state: "error", lastError: tMain("err.sync.passwordAddressChanged") },
  ]);
});

test("addresses in messages lose their passwords", () => {
  expect(redactUrlCredentials("HTTPS://anna:geheim@x.de/a und dav://b@y.de, a@b.de")).toBe(
    "HTTPS://***@x.de/a und dav://***@y.de, a@b.de",
  );
  expect(redactUrlCredentials("x".repeat(5000))).toBe(`${"x".repeat(4000)}…`);
});
