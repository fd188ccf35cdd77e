/*
 * Runs the automatic sync against a real test server, with a temporary profile and wiki for each
 * test. The server is shared by all tests, while the shell, the passwords and the options are
 * built anew, so a test may change them freely. The tests call maybeRunAutoSync directly and move
 * the remembered start or the clock instead of waiting for a timer. They then look at the shared
 * sync status, at the files of a second device or at the calls of a mock.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { DesktopWindow, SecretStore } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { moveProjectFolder } from "../../shell/main/move-project";
import { NEW_SHELL, type Shell } from "../../shell/main/shell";
import { ABSENT_SERVICES } from "../../shell/main/test-services";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { createTestWiki, type TestWiki } from "../../wiki/main/test-wiki";
import { type AutoSyncOptions, maybeRunAutoSync } from "./auto-sync";
import { syncFollowers } from "./follow-wiki";
import { createSyncPasswords, type SyncPasswords } from "./password-store";
import { resolveConflict } from "./resolve-conflict";
import { performSyncAll } from "./sync-run";
import { currentSyncStatus, resetSyncRuntimeStatus, setLastAutoSyncStart } from "./sync-status";
import { startApache, TEST_USER, type TestServer } from "./test-server";

const getMainWindow = () => undefined;
/**
 * Hands texts through unchanged; tests put a spy on decrypt to play a locked keychain.
 */
const keychain: SecretStore = {
  available: async () => true,
  encrypt: async (text) => text,
  decrypt: async (text) => text,
};

let server: TestServer;
let profile: string;
let wiki: TestWiki;
let passwords: SyncPasswords;
let shell: Shell;
let options: AutoSyncOptions;

beforeAll(async () => {
  server = await startApache();
});
afterAll(() => server.stop());
beforeEach(async () => {
  profile = mkdtempSync(join(tmpdir(), "auto-sync-"));
  setUserDataFolder(profile);
  // One minute is the interval that the times in the last test are reckoned against.
  const autoSync = { enabled: true, intervalMinutes: 1 };
  const sync = { url: server.url, username: "anna", allowSelfSignedCertificate: true, autoSync };
  wiki = createTestWiki({ ".wiki-config.json": JSON.stringify({ sync }), "a.md": "a" });
  passwords = createSyncPasswords(keychain, profile);
  // Has the same address, user and certificate choice as the configuration above, since the
  // password is stored for just this connection.
  const binding = { url: server.url, username: "anna", allowSelfSigned: true };
  await passwords.savePasswordForProject(wiki.path, TEST_USER.password, binding);
  shell = {
    ...NEW_SHELL,
    services: { ...ABSENT_SERVICES, wikiFollowers: syncFollowers(passwords, getMainWindow) },
    currentProject: { path: wiki.path, config: {} },
  } as unknown as Shell;
  options = {
    // Reads the shell at each call, so that a run after the move can see the new folder.
    getCurrentProject: () => shell.currentProject,
    getMainWindow,
    onProjectConfigLoaded: () => {},
    passwords,
    followMoves: () => {},
    followTexts: () => async () => {},
  };
  // The status lives in its module and would otherwise carry over from the test before.
  resetSyncRuntimeStatus(getMainWindow);
});
afterEach(() => {
  vi.restoreAllMocks();
  // The server outlives the test, so a handler left here would disturb the next one.
  server.onRequest = undefined;
  rmSync(profile, { recursive: true });
});

test("a wiki that has got another folder goes on where it was, with the other devices", async () => {
  const other = createTestWiki();
  const connection = { url: server.url, ...TEST_USER, allowSelfSigned: true };
  const syncOther = () => performSyncAll({ ...connection, projectPath: other.path });
  wiki.write("beide.md", "eins");
  await maybeRunAutoSync(options);
  await syncOther();
  other.write("beide.md", "vom anderen Gerät");
  await syncOther();
  // Both devices have now changed "eins" in different ways, so the next run finds a conflict in
  // this file.
  wiki.write("beide.md", "von hier");
  // Puts the last start far back; otherwise the run would not be due within the minute.
  setLastAutoSyncStart(0);
  await maybeRunAutoSync(options);
  // The server has taken the next text, and its answer is lost.
  wiki.write("a.md", "a und b");
  server.onRequest = ({ method, url }) =>
    method === "PUT" && url?.endsWith("/a.md") ? "unanswered" : undefined;
  setLastAutoSyncStart(0);
  await maybeRunAutoSync(options);
  server.onRequest = undefined;

  const folder = mkdtempSync(join(profile, "new-"));
  Object.assign(shell, { desktop: { chooseFolder: async () => folder } });
  expect(await moveProjectFolder(shell, {} as DesktopWindow)).toMatchObject({ moved: true });
  // The server holds "a und b" from the upload without an answer. The new folder must still know
  // of that upload for this third text to go up without a conflict of its own.
  writeFileSync(join(folder, "a.md"), "a und b und c");
  // No sync has run since the move, so the conflict must have outlasted it.
  const [conflict] = currentSyncStatus().conflicts;
  const choice = { ...connection, ...conflict, resolution: "keep-local" } as const;
  expect(await resolveConflict(folder, choice, options)).toEqual({ success: true });
  setLastAutoSyncStart(0);
  await maybeRunAutoSync(options);
  expect(currentSyncStatus()).toMatchObject({ state: "idle", conflicts: [] });
  await syncOther();
  // The kept text and the later edit have both reached the other device.
  expect([other.read("a.md"), other.read("beide.md")]).toEqual(["a und b und c", "von hier"]);
});

test.each([
  ["none is stored", () => passwords.save({}), "err.sync.passwordMissing"],
  [
    "the keychain does not open it",
    () => vi.spyOn(keychain, "decrypt").mockRejectedValue(new Error("locked")),
    "err.sync.passwordLocked",
  ],
] as const)(
  "a sync that can't start by itself says so once: %s",
  async (_why, prepare, message) => {
    // The spy is set up only now, so that each case of the table has just its own obstacle.
    prepare();
    const post = vi.fn();
    // A window that does nothing but count the messages sent to it.
    options.getMainWindow = () => ({ destroyed: false, post }) as unknown as DesktopWindow;
    await maybeRunAutoSync(options);
    await maybeRunAutoSync(options);
    expect(currentSyncStatus()).toMatchObject({ state: "error", lastError: tMain(message) });
    // Two runs fail in the same way, yet the page hears of it once.
    expect(post).toHaveBeenCalledTimes(1);
  },
);

test("asks once to unlock the keychain, and then sees for itself when that is done", async () => {
  const decrypt = vi.spyOn(keychain, "decrypt").mockRejectedValue(new Error("locked"));
  // The second run begins while the first is still waiting for the keychain.
  await Promise.all([maybeRunAutoSync(options), maybeRunAutoSync(options)]);
  await maybeRunAutoSync(options);
  // Three runs make only two calls: the first may ask the user, the later one is quiet.
  expect(decrypt.mock.calls.map(([, quietly]) => quietly)).toEqual([false, true]);
  decrypt.mockImplementation(async (text) => text);
  // The start is not put back here, so a failed attempt must not use up the interval.
  await maybeRunAutoSync(options);
  expect(currentSyncStatus()).toMatchObject({ lastError: null, needsPassword: false });
});

test("it is due after its interval by a timer that comes a little early, and when the clock was set back", async () => {
  const start = vi.fn(async () => ({ problem: "none" as const }));
  // Stands in for the password lookup; a call to it shows that a run was due.
  passwords.resolveBoundPassword = start;
  const last = Date.now();
  const isDueAt = async (time: number) => {
    start.mockClear();
    setLastAutoSyncStart(last);
    vi.spyOn(Date, "now").mockReturnValue(time);
    await maybeRunAutoSync(options);
    return start.mock.calls.length === 1;
  };
  // With an interval of 60,000 ms, 10 ms too early still counts as due, while 10,000 ms is too
  // soon. A last start that lies an hour ahead must not hold the sync back until the clock catches
  // up.
  expect(await isDueAt(last + 59_990)).toBe(true);
  expect(await isDueAt(last + 10_000)).toBe(false);
  expect(await isDueAt(last - 3_600_000)).toBe(true);
});
