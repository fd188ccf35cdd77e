// Wikis of several devices that are synchronised by one server, for tests.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, vi } from "vitest";
import type { WebDAVClient } from "webdav";
import { setUserDataFolder } from "../../wiki/main/app-state";
import type { ConflictResolution, SyncConflict } from "../common/records";
import { resolveConflict } from "./resolve-conflict";
import { performSyncAll, type SyncRunOptions } from "./sync-run";
import { TEST_USER, type TestServer } from "./test-server";
import { createSecureWebDavClient } from "./webdav-client";

// Some of them sync hundreds of times, and each file has to reach the disk.
vi.setConfig({ testTimeout: 300_000 });
// Set while the module loads, so it is in place before the hooks and tests of the importing file
// run.
setUserDataFolder(mkdtempSync(join(tmpdir(), "sync-user-data-")));

/**
 * Importers see what the hooks assign later. Until `beforeAll` has run there is no server or
 * client, and `folder` is empty, so read them inside a test or hook, not while the test file
 * loads.
 */
export let server: TestServer;
export let client: WebDAVClient;
export let folder = "";
/**
 * Goes up for each test and is not reset, so tests that share one server get `/wiki1`, `/wiki2`
 * and so on, and none finds the files of another.
 */
let count = 0;
const wikis: string[] = [];

/**
 * Call it at the top level of a test file. Its `beforeAll` has to provide the client before the
 * `beforeEach` below creates a folder with it.
 */
export function useServer(start: () => Promise<TestServer>): void {
  beforeAll(async () => {
    server = await start();
    client = createSecureWebDavClient(server.url, TEST_USER.username, TEST_USER.password, true);
  });
  afterAll(() => server.stop());
}

beforeEach(async () => {
  folder = `/wiki${++count}`;
  await client.createDirectory(folder);
});
afterEach(() => {
  // The server outlives the test, so a handler left here would also answer the requests of the
  // next one.
  server.onRequest = undefined;
  // `splice(0)` empties the list while handing over its content, so no wiki is removed twice.
  for (const wiki of wikis.splice(0)) rmSync(wiki, { recursive: true });
});

export function newWiki(files: Record<string, string> = {}): string {
  const wiki = mkdtempSync(join(tmpdir(), "sync-"));
  wikis.push(wiki);
  for (const [path, text] of Object.entries(files)) write(wiki, path, text);
  return wiki;
}

export function write(wiki: string, path: string, text: string): void {
  mkdirSync(dirname(join(wiki, path)), { recursive: true });
  writeFileSync(join(wiki, path), text);
}

/** Notes by path; the trash and the sync's own record are left out. */
export function notesOf(wiki: string): Record<string, string> {
  // The slice cuts off the wiki's own path and one separator: `/tmp/sync-ab/Sub/A.md` becomes
  // `Sub/A.md`. Only then can the filter see names at the top level that begin with `.wiki-`.
  const paths = readdirSync(wiki, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(wiki.length + 1))
    .filter((path) => !path.startsWith(".wiki-"))
    .sort();
  return Object.fromEntries(paths.map((path) => [path, readFileSync(join(wiki, path), "utf8")]));
}

export const trashOf = (wiki: string) =>
  readdirSync(join(wiki, ".wiki-trash")).filter((name) => !name.startsWith("."));

/**
 * `place` is spread last, so a `url` given there wins over the folder of the current test.
 */
export const sync = (projectPath: string, place: { url?: string } = {}, options?: SyncRunOptions) =>
  performSyncAll(
    { projectPath, url: server.url + folder, ...TEST_USER, allowSelfSigned: true, ...place },
    options,
  );

/**
 * Fails the test itself unless the conflict is settled. The surroundings stand for an app with no
 * open project and no window.
 */
export async function settleConflict(
  wiki: string,
  { relPath }: SyncConflict,
  resolution: ConflictResolution,
): Promise<void> {
  const connection = { ...TEST_USER, url: server.url + folder, allowSelfSigned: true };
  const surroundings = {
    getCurrentProject: () => ({ path: null, config: null }),
    getMainWindow: () => undefined,
    followTexts: () => async () => {},
  };
  const request = { ...connection, relPath, resolution };
  expect(await resolveConflict(wiki, request, surroundings)).toEqual({ success: true });
}

export const put = (path: string, text: string) =>
  client.putFileContents(`${folder}/${path}`, text);

/**
 * Each text is one character longer than the one before, so no two have the same size:
 * `numbered(3)` gives `Notiz ` with nothing after the space, then `Notiz x` and `Notiz xx`.
 */
export const numbered = (amount: number) =>
  Object.fromEntries(
    Array.from({ length: amount }, (_, n) => [`N${n}.md`, `Notiz ${"x".repeat(n)}`]),
  );
