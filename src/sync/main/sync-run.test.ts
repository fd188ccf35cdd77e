import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join, posix } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { FileStat, WebDAVClient } from "webdav";
import { tMain } from "../../i18n/main/i18n-main";
import { copyFolder } from "../../shell/main/copy-folder";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { settleCategory } from "../../wiki/main/category-moves";
import type { PathMove } from "../../wiki/main/config-follow-up";
import { moveEntry, renameEntry } from "../../wiki/main/rename-move";
import { deleteEntry, restoreFromTrash } from "../../wiki/main/trash";
import type { ConflictResolution, SyncConflict } from "../common/records";
import { resolveConflict } from "./resolve-conflict";
import { performSyncAll, type SyncRunOptions } from "./sync-run";
import {
  startApache,
  startNginx,
  startTestServer,
  TEST_USER,
  type TestServer,
} from "./test-server";
import { createSecureWebDavClient } from "./webdav-client";

// Some of them sync hundreds of times, and each file has to reach the disk.
vi.setConfig({ testTimeout: 300_000 });
setUserDataFolder(mkdtempSync(join(tmpdir(), "sync-user-data-")));

let server: TestServer;
let client: WebDAVClient;
let folder = "";
let count = 0;
const wikis: string[] = [];

function useServer(start: () => Promise<TestServer>): void {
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
  server.onRequest = undefined;
  for (const wiki of wikis.splice(0)) rmSync(wiki, { recursive: true });
});

function newWiki(files: Record<string, string> = {}): string {
  const wiki = mkdtempSync(join(tmpdir(), "sync-"));
  wikis.push(wiki);
  for (const [path, text] of Object.entries(files)) write(wiki, path, text);
  return wiki;
}

function write(wiki: string, path: string, text: string): void {
  mkdirSync(dirname(join(wiki, path)), { recursive: true });
  writeFileSync(join(wiki, path), text);
}

/** Notes by path; the trash and the sync's own record are left out. */
function notesOf(wiki: string): Record<string, string> {
  const paths = readdirSync(wiki, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(wiki.length + 1))
    .filter((path) => !path.startsWith(".wiki-"))
    .sort();
  return Object.fromEntries(paths.map((path) => [path, readFileSync(join(wiki, path), "utf8")]));
}

const trashOf = (wiki: string) =>
  readdirSync(join(wiki, ".wiki-trash")).filter((name) => !name.startsWith("."));

const sync = (projectPath: string, place: { url?: string } = {}, options?: SyncRunOptions) =>
  performSyncAll(
    { projectPath, url: server.url + folder, ...TEST_USER, allowSelfSigned: true, ...place },
    options,
  );

async function settleConflict(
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

/** A lock whose answer is lost would hold the file for a minute. */
function breakOnce(isTime: () => boolean, how: "lost" | "unanswered" | undefined): void {
  server.onRequest = ({ method }) => (isTime() && method !== "LOCK" ? how : undefined);
}

const put = (path: string, text: string) => client.putFileContents(`${folder}/${path}`, text);

async function textsThere(): Promise<Record<string, string>> {
  const entries = (await client.getDirectoryContents(folder)) as FileStat[];
  const read = ({ filename }: FileStat) => client.getFileContents(filename, { format: "text" });
  const texts = entries.map(async (entry) => [entry.basename, await read(entry)]);
  return Object.fromEntries(await Promise.all(texts));
}

const numbered = (amount: number) =>
  Object.fromEntries(
    Array.from({ length: amount }, (_, n) => [`N${n}.md`, `Notiz ${"x".repeat(n)}`]),
  );

describe.each([
  ["a simple server", startTestServer, 400],
  ["Apache", startApache, 200],
  ["nginx", startNginx, 100],
] as const)("%s", (_name, start, randomSteps) => {
  useServer(start);

  test("carries notes, changes and deletions from one wiki to another", async () => {
    const files = {
      "Projekte/Über 100 %/a#b?&+;=.md": "Inhalt",
      "Projekte/Plan.md": "eins",
      "2024": "",
      ".attachments/bild.png": "Bild",
    };
    const one = newWiki({ ...files, ".wiki-config.json": "{}" });
    const other = newWiki();
    expect(await sync(one)).toMatchObject({ uploaded: 4, downloaded: 0, conflicts: [] });
    expect(await sync(other)).toMatchObject({ uploaded: 0, downloaded: 4, conflicts: [] });
    expect(notesOf(other)).toEqual(files);
    expect(readdirSync(other)).not.toContain(".wiki-config.json");

    write(other, "Projekte/Plan.md", "zwei!");
    rmSync(join(other, "2024"));
    expect(await sync(other)).toMatchObject({ uploaded: 1, deletedRemote: 1, skipped: 2 });
    expect(await sync(one)).toMatchObject({ downloaded: 1, deletedLocal: 1, skipped: 2 });
    expect(notesOf(one)).toEqual(notesOf(other));
    expect(trashOf(one)).toContain("2024");
    expect(await sync(one)).toMatchObject({ uploaded: 0, downloaded: 0, skipped: 3 });
  });

  test("two versions of one note stay as they are until the user decides", async () => {
    const one = newWiki({
      "gleich.md": "g",
      "beide.md": "alt",
      "hier.md": "alt",
      "dort.md": "alt",
    });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "beide.md", "von eins");
    write(one, "neu.md", "neu von eins");
    write(one, "hier.md", "hier geändert");
    rmSync(join(one, "dort.md"));
    await sync(one);
    write(one, "beide.md", "noch einmal von eins");
    write(one, "gleich.md", "dasselbe");
    await sync(one);

    write(other, "beide.md", "von zwei");
    write(other, "neu.md", "neu von zwei");
    rmSync(join(other, "hier.md"));
    write(other, "dort.md", "dort geändert");
    write(other, "gleich.md", "dasselbe");
    const before = notesOf(other);
    const { conflicts } = await sync(other);
    const reasons = Object.fromEntries(conflicts.map(({ relPath, reason }) => [relPath, reason]));
    expect(reasons).toEqual({
      "beide.md": tMain("err.syncReason.bothChanged"),
      "neu.md": tMain("err.syncReason.bothNew"),
      "hier.md": tMain("err.syncReason.localDeletedRemoteChanged"),
      "dort.md": tMain("err.syncReason.remoteDeletedLocalChanged"),
    });
    expect(notesOf(other)).toEqual(before);
    expect((await sync(other)).conflicts).toHaveLength(4);
    expect(notesOf(one)["beide.md"]).toBe("noch einmal von eins");
    expect((await sync(one)).downloaded).toBe(0);
  });

  test("what another device has moved is neither missing nor in the trash here", async () => {
    const note = (place: string, text: string) =>
      `---\ntitle: Notiz\ncategory: ${place.split("/")[1]}\nmainCategory: ${place.split("/")[0]}\n---\n${text}`;
    const places = ["Haus/Garten", "Haus/Keller"];
    const files = places.flatMap((place) =>
      Array.from({ length: 7 }, (_, n) => [`${place}/N${n}.md`, note(place, `${place} ${n}`)]),
    );
    const one = newWiki({ ...Object.fromEntries(files), "Reise/Ziele/Rom.md": "Rom" });
    const other = newWiki();
    await sync(one);
    await sync(other);

    write(other, "Haus/Garten/weg.md", "weg");
    deleteEntry(other, "Haus/Garten/weg.md");
    renameEntry(one, "Haus", "Wohnung und Umgebung");
    await settleCategory(one, "Wohnung und Umgebung");
    await sync(one);
    let moves: readonly PathMove[] = [];
    const followMoves: SyncRunOptions["followMoves"] = (wiki, told) => {
      moves = told;
      expect(Object.keys(notesOf(wiki))).toContain("Haus/Garten/N0.md");
    };
    const followTexts: SyncRunOptions["followTexts"] = () => async (path, text) => {
      expect(Object.keys(notesOf(other))).not.toContain(path);
      expect(String(text)).toBe(notesOf(one)[path]);
      heard += 1;
    };
    let heard = 0;
    // The user may have decided so before the other device had sent all of it.
    const options = { followMoves, followTexts, missingFiles: "restore" } as const;
    const result = await sync(other, {}, options);
    expect(heard).toBe(14);
    expect(result).toMatchObject({ uploaded: 0, downloaded: 14, conflicts: [] });
    expect(moves.at(-1)).toEqual({ oldRelPath: "Haus", newRelPath: "Wohnung und Umgebung" });
    expect(moves).toHaveLength(15);
    expect(notesOf(other)).toEqual(notesOf(one));
    expect(trashOf(other)).toEqual(["trash-index.json", "weg.md"]);
    const returned = { relPath: "Wohnung und Umgebung/Garten/weg.md" };
    expect(restoreFromTrash(other, "weg.md")).toEqual(returned);
    rmSync(join(other, returned.relPath));

    for (const path of Object.keys(notesOf(one))) {
      if (path.includes("Garten")) moveEntry(one, path, "Reise/Ziele");
      if (path.includes("Keller")) renameEntry(one, path, `Aus dem Keller ${path.at(-4)}`);
    }
    write(one, "Reise/Ziele/N6.md", "umgeschrieben");
    await sync(one);
    expect(await sync(other)).toMatchObject({ downloaded: 14, deletedLocal: 14, conflicts: [] });
    expect(notesOf(other)).toEqual(notesOf(one));
    const [replaced = "", ...rest] = trashOf(other);
    expect(readFileSync(join(other, ".wiki-trash", replaced), "utf8")).toContain("Haus/Garten 6");
    expect(rest).toEqual(["trash-index.json"]);
  });

  test("what changes on either side while the sync runs is not overwritten", async () => {
    const wiki = newWiki({
      "a.md": "alt",
      "b.md": "alt",
      "c.md": "alt",
      "d.md": "alt",
      "e.md": "alt",
      "f.md": "alt",
    });
    await sync(wiki);
    await put("a.md", "vom Server");
    write(wiki, "b.md", "von hier");
    await client.deleteFile(`${folder}/c.md`);
    await client.deleteFile(`${folder}/f.md`);
    rmSync(join(wiki, "d.md"));
    rmSync(join(wiki, "e.md"));
    write(wiki, "neu.md", "neu von hier");
    let listed = false;
    server.onRequest = async ({ method, headers }) => {
      listed ||= method !== "PROPFIND" || headers.depth === "0";
      if (!listed) return undefined;
      server.onRequest = undefined;
      write(wiki, "a.md", "während des Abgleichs");
      write(wiki, "c.md", "während des Abgleichs");
      write(wiki, "e.md", "wiederhergestellt");
      await put("b.md", "anderes Gerät");
      await put("f.md", "wiederhergestellt");
      await put("d.md", "anderes Gerät");
      await put("neu.md", "neu vom anderen Gerät");
      return undefined;
    };
    const { conflicts } = await sync(wiki);
    expect(conflicts.map(({ relPath }) => relPath).sort()).toEqual([
      "a.md",
      "b.md",
      "c.md",
      "d.md",
      "e.md",
      "f.md",
      "neu.md",
    ]);
    expect(notesOf(wiki)).toEqual({
      "a.md": "während des Abgleichs",
      "b.md": "von hier",
      "c.md": "während des Abgleichs",
      "e.md": "wiederhergestellt",
      "f.md": "alt",
      "neu.md": "neu von hier",
    });
    const read = (path: string) => client.getFileContents(`${folder}/${path}`, { format: "text" });
    expect(await read("b.md")).toBe("anderes Gerät");
    expect(await read("d.md")).toBe("anderes Gerät");
    expect(await read("neu.md")).toBe("neu vom anderen Gerät");
  });

  test.each(["lost", "unanswered"] as const)(
    "a connection that breaks at any moment (%s) leaves both sides whole",
    async (how) => {
      const one = newWiki({ "A/bleibt.md": "b", "A/alt.md": "alt", "weg.md": "w" });
      const other = newWiki();
      await sync(one);
      await sync(other);
      let requests = 0;
      for (let cut = 0; requests >= cut; cut += 1) {
        const version = "I".repeat(cut + 1);
        write(one, "A/alt.md", `Fassung ${version}`);
        write(one, `B/neu ${cut}.md`, "neu");
        rmSync(join(one, cut === 0 ? "weg.md" : `B/neu ${cut - 1}.md`));
        write(other, "vom anderen.md", `Nummer ${version}`);
        await sync(other);
        requests = 0;
        breakOnce(() => requests++ === cut, how);
        await sync(one).catch((error) =>
          expect(error.message).not.toContain(tMain("err.sync.noFolder")),
        );
        server.onRequest = undefined;
        // The server may have taken them already.
        write(one, "A/alt.md", `Fassung ${version}, weitergeschrieben`);
        write(one, `B/neu ${cut}.md`, "neu und weitergeschrieben");
        expect((await sync(one)).conflicts).toEqual([]);
        expect((await sync(other)).conflicts).toEqual([]);
        expect(notesOf(one)).toEqual({
          "A/alt.md": `Fassung ${version}, weitergeschrieben`,
          "A/bleibt.md": "b",
          [`B/neu ${cut}.md`]: "neu und weitergeschrieben",
          "vom anderen.md": `Nummer ${version}`,
        });
        expect(notesOf(other)).toEqual(notesOf(one));
        expect(cut).toBeLessThan(50);
      }
      expect(requests).toBeGreaterThan(10);
    },
  );

  test("wikis that change at random end equal, and no text is lost", async () => {
    const random = randomFrom(20_261_230);
    const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
    const wikis = [newWiki(), newWiki(), newWiki()];
    const paths = [
      "a.md",
      "b.md",
      "A/c.md",
      "A/d.md",
      "A/B/e.md",
      "Ü/f.md",
      "Ü/g.md",
      "h",
      ".attachments/i.png",
    ];
    const texts = new Set<string>();
    let resolved = 0;
    const interference = ["lost", "unanswered", undefined, undefined, undefined] as const;
    const syncAndSettle = async (wiki: string) => {
      for (const conflict of (await sync(wiki)).conflicts) {
        const { localExists, remoteExists } = conflict;
        const both = localExists && remoteExists ? (["keep-both"] as const) : [];
        await settleConflict(wiki, conflict, pick(["keep-local", "keep-remote", ...both] as const));
        resolved += 1;
      }
    };
    for (let step = 0; step < randomSteps; step += 1) {
      const wiki = pick(wikis);
      const path = pick(paths);
      const existing = notesOf(wiki)[path];
      const action = random();
      if (action < 0.5) {
        // Like a user who goes on writing: the text so far stays, and each addition is unique.
        // Its length is its own too: without tags, a server tells texts of one second apart by that.
        const added = `Text ${step}.${"-".repeat(Math.floor(random() * 1000))}|`;
        texts.add(added);
        write(wiki, path, `${existing ?? ""}${added}`);
      } else if (action < 0.6 && existing !== undefined) {
        const free = `Neu/${step}.md`;
        write(wiki, free, existing);
        rmSync(join(wiki, path));
      } else if (action < 0.7) {
        await syncAndSettle(wiki);
      } else {
        const cut = Math.floor(random() * 25);
        const how = pick(interference);
        let requests = 0;
        breakOnce(() => requests++ === cut, how);
        await sync(wiki).catch(() => {});
        server.onRequest = undefined;
      }
    }
    for (let round = 0; round < 4; round += 1) {
      for (const wiki of wikis) await syncAndSettle(wiki);
    }
    expect(resolved).toBeGreaterThan(3);
    for (const wiki of wikis) {
      expect((await sync(wiki)).conflicts).toEqual([]);
      expect(notesOf(wiki)).toEqual(notesOf(wikis[0] as string));
    }
    const kept = wikis.map(everythingIn).join("");
    expect([...texts].filter((text) => !kept.includes(text))).toEqual([]);
  });
});

describe.each([
  ["Apache", startApache],
  ["nginx", startNginx],
])("%s, which makes a file to lock it", (_name, start) => {
  useServer(start);

  test.each([
    ["after that goes on", "lost", { "Neu.md": "Text" }],
    ["after that is forgotten with its note", "lost", {}],
    ["before its answer goes on", "unanswered", { "Neu.md": "Text, weitergeschrieben" }],
  ] as const)("an upload that broke off %s", async (_when, how, left: Record<string, string>) => {
    const wiki = newWiki({ "Neu.md": "Text" });
    let token: string | undefined;
    server.onRequest = ({ method, headers }) => {
      if (method !== "PUT") return token === undefined ? undefined : "lost";
      token = /<.*>/.exec(String(headers.if))?.[0] ?? "";
      return how;
    };
    await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.unreachable"));
    server.onRequest = undefined;
    for (const [path, text] of Object.entries(left)) write(wiki, path, text);
    // The server keeps the lock for a minute, and what it holds until then is no version to choose.
    expect((await sync(wiki)).conflicts.filter(({ hasNoChoice }) => !hasNoChoice)).toEqual([]);
    if (!("Neu.md" in left)) rmSync(join(wiki, "Neu.md"));
    if (token) await client.unlock(`${folder}/Neu.md`, token);
    expect(await sync(wiki)).toMatchObject({ conflicts: [] });
    expect([notesOf(wiki), await textsThere()]).toEqual([left, left]);
  });
});

describe("a server that lists no names that begin with a dot", () => {
  useServer(startNginx);

  test("a text as long as the one that it replaces in the same second reaches every device", async () => {
    const [one, other, third] = [newWiki({ "a.md": "eins" }), newWiki(), newWiki()];
    // All of it fits into one second.
    await delay(1000 - (Date.now() % 1000));
    for (const wiki of [one, other, third]) await sync(wiki);
    write(other, "a.md", "zwei");
    await sync(other);
    await sync(third);
    expect(notesOf(third)).toEqual({ "a.md": "zwei" });
  });

  test("a folder there gives way to a file", async () => {
    const wiki = newWiki({ Ablage: "eine Datei" });
    await client.createDirectory(`${folder}/Ablage`);
    await put("Ablage/x.md", "x");
    const [conflict] = (await sync(wiki)).conflicts;
    await settleConflict(wiki, conflict as SyncConflict, "keep-local");
    expect(await sync(wiki)).toMatchObject({ uploaded: 1, conflicts: [] });
    expect(notesOf(wiki)).toEqual({ Ablage: "eine Datei" });
  });

  test("pictures and marks are carried all the same", async () => {
    const pictures = Object.fromEntries(
      Object.entries(numbered(12)).map(([path, text]) => [`.attachments/${path}`, text]),
    );
    const inbox = { "incoming/.vrelka-wiki-incoming": "Eingang" };
    const one = newWiki({ ...pictures, ...inbox, "incoming/.marker": "m", "A/a.md": "a" });
    const other = newWiki({ "incoming/.marker": "m" });
    expect(await sync(one)).toMatchObject({ uploaded: 15, conflicts: [] });
    expect(await sync(other)).toMatchObject({ downloaded: 14, skipped: 1, conflicts: [] });
    expect(notesOf(other)).toEqual(notesOf(one));
    expect(await sync(one)).toMatchObject({ skipped: 15, conflicts: [] });

    write(other, "incoming/.marker", "neu");
    rmSync(join(other, ".attachments/N3.md"));
    expect(await sync(other)).toMatchObject({ uploaded: 1, deletedRemote: 1, conflicts: [] });
    expect(await sync(one)).toMatchObject({ downloaded: 1, deletedLocal: 1, conflicts: [] });
    expect(notesOf(one)).toEqual(notesOf(other));
    rmSync(join(one, "incoming/.marker"));
    await sync(one);
    expect(await sync(other)).toMatchObject({ deletedLocal: 1, conflicts: [] });
  });
});

describe("a server without tags that heeds no conditions", () => {
  useServer(() => startApache({ tags: false }));

  test("two wikis that send one note at the same moment lose no text", async () => {
    const one = newWiki({ "a.md": "alt" });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "a.md", "von eins");
    write(other, "a.md", "von zwei");
    write(one, "neu.md", "neu von eins");
    write(other, "neu.md", "neu von zwei");
    // Both have looked at the server's file before either sends its own.
    server.onRequest = async ({ method }) => {
      if (method === "PUT") await delay(100);
      return undefined;
    };
    const results = await Promise.all([sync(one), sync(other)]);
    expect(results.flatMap(({ conflicts }) => conflicts)).toHaveLength(2);
    server.onRequest = undefined;
    await sync(one);
    await sync(other);
    const kept = everythingIn(one) + everythingIn(other);
    for (const text of ["von eins", "von zwei", "neu von eins", "neu von zwei"]) {
      expect(kept).toContain(text);
    }
  });

  test("a note that another device writes on leaves no copy in the trash, but for lines that go", async () => {
    const one = newWiki({ "a.md": "---\nmodified: 1\n---\neins\nzwei" });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "a.md", "---\nmodified: 2\n---\neins\nneu\nzwei");
    await sync(one);
    await sync(other);
    expect(readdirSync(other)).not.toContain(".wiki-trash");
    write(one, "a.md", "---\nmodified: 3\n---\neins und neu");
    await sync(one);
    await sync(other);
    expect(everythingIn(other)).toContain("zwei");
  });

  test("a locked trash makes conflicts of the notes that need it, and leaves no copies", async () => {
    const one = newWiki({ "a.md": "alt", "b.md": "alt" });
    const other = newWiki();
    await sync(one);
    await sync(other);
    for (const path of ["a.md", "b.md", "c.md"]) write(one, path, "von eins");
    await sync(one);
    write(other, ".wiki-trash/fremd.json", "{}");
    const { conflicts, downloaded } = await sync(other);
    expect([conflicts.length, downloaded]).toEqual([2, 1]);
    expect(conflicts[0]?.reason).toContain("fremd.json");
    expect(notesOf(other)).toEqual({ "a.md": "alt", "b.md": "alt", "c.md": "von eins" });
  });
});

describe("any server", () => {
  useServer(startTestServer);

  test("refuses to empty one side because the other one has lost its files", async () => {
    const files = numbered(10);
    const wiki = newWiki(files);
    await sync(wiki);
    const remove = (from: number, to: number) =>
      Promise.all(
        Array.from({ length: to - from }, (_, n) => client.deleteFile(`${folder}/N${from + n}.md`)),
      );
    await remove(0, 6);
    const missing = tMain("err.sync.mostlyMissing", { missing: 6, count: 10 });
    await expect(sync(wiki)).rejects.toThrow(missing);
    await remove(6, 10);
    const empty = tMain("err.sync.remoteEmpty", { count: 10 });
    for (const missingFiles of [undefined, "trash", "restore"] as const) {
      await expect(sync(wiki, {}, { missingFiles })).rejects.toThrow(empty);
    }
    expect(notesOf(wiki)).toEqual(files);

    // Moved to another folder by another device, they are no loss.
    for (const [path, text] of Object.entries(files)) await put(`M${path}`, text);
    expect(await sync(wiki)).toMatchObject({ deletedLocal: 10, downloaded: 10 });

    for (const path of Object.keys(notesOf(wiki))) rmSync(join(wiki, path));
    await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.localEmpty", { count: 10 }));
    expect(await client.getDirectoryContents(folder)).toHaveLength(10);
  });

  test("what most of a wiki held goes into its trash before it is deleted on the server", async () => {
    const wiki = newWiki({ "bleibt.md": "b" });
    for (const [path, text] of Object.entries(numbered(10))) write(wiki, `A/B/${path}`, text);
    await sync(wiki);
    rmSync(join(wiki, "A"), { recursive: true });
    expect(await sync(wiki)).toMatchObject({ deletedRemote: 10, conflicts: [] });
    expect(trashOf(wiki)).toEqual(expect.arrayContaining(Object.keys(numbered(10))));
    expect(readdirSync(wiki)).not.toContain("A");
    expect(restoreFromTrash(wiki, "N3.md")).toEqual({ relPath: "A/B/N3.md" });
    expect(notesOf(wiki)).toEqual({ "bleibt.md": "b", "A/B/N3.md": "Notiz xxx" });
  });

  test("a category that got a new name on one device has only that on the other", async () => {
    const one = newWiki({
      "Alt/a.md": "a",
      "Alt/Unter/b.md": "b",
      "Behalten/c.md": "c",
      "Geteilt/d.md": "d",
      "Geteilt/e.md": "e",
      "Umgezogen/f.md": "f",
      "Ziel/g.md": "g",
      "Verlinkt/h.md": "h",
    });
    const other = newWiki();
    await sync(one);
    await sync(other);
    const outside = newWiki();
    mkdirSync(join(outside, "leer"));
    symlinkSync(outside, join(other, "Verlinkt/Link"));
    const icons = { Alt: "A", "Alt/Unter/b.md": "B", Behalten: "C" };
    const childOrder = { "": ["Ziel", "Alt", "Behalten"], Alt: ["Unter", "a.md"] };
    write(other, ".wiki-config.json", JSON.stringify({ categoryIcons: icons, childOrder }));

    renameSync(join(one, "Alt"), join(one, "Neu"));
    write(one, "Neu/a.md", "geändert");
    rmSync(join(one, "Behalten/c.md"));
    for (const [from, to] of [
      ["Geteilt/d.md", "Neu 1/d.md"],
      ["Geteilt/e.md", "Neu 2/e.md"],
      ["Umgezogen/f.md", "Ziel/f.md"],
      ["Verlinkt/h.md", "Neu 3/h.md"],
    ] as const) {
      write(one, to, "verschoben");
      rmSync(join(one, from));
    }
    await sync(one);
    expect(await sync(other)).toMatchObject({
      downloaded: 6,
      deletedLocal: 7,
      conflicts: [],
      moved: [
        { oldRelPath: "Alt", relPath: "Neu" },
        { oldRelPath: "Verlinkt", relPath: "Neu 3" },
      ],
    });
    expect(notesOf(other)).toEqual(notesOf(one));
    const folders = readdirSync(other).filter((name) => !name.startsWith("."));
    expect(folders.sort()).toEqual(
      [
        "Behalten",
        "Geteilt",
        "Neu",
        "Neu 1",
        "Neu 2",
        "Neu 3",
        "Umgezogen",
        "Verlinkt",
        "Ziel",
      ].sort(),
    );
    expect(readdirSync(outside)).toEqual(["leer"]);
    expect(JSON.parse(readFileSync(join(other, ".wiki-config.json"), "utf8"))).toMatchObject({
      categoryIcons: { Neu: "A", "Neu/Unter/b.md": "B", Behalten: "C" },
      childOrder: { "": ["Ziel", "Neu", "Behalten"], Neu: ["Unter", "a.md"] },
    });
  });

  test("a note that got another name or category elsewhere is known by its text", async () => {
    const one = newWiki({
      "A/a.md": "---\ntitle: a\n---\nText",
      "A/b.md": "gleich",
      "A/c.md": "gleich",
    });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "B/neu.md", "---\ntitle: neu\n---\nText");
    for (const name of ["b.md", "c.md"]) write(one, `B/${name}`, "gleich");
    for (const name of ["a.md", "b.md", "c.md"]) rmSync(join(one, "A", name));
    await sync(one);
    write(other, ".wiki-config.json", '{"categoryIcons":{"A/a.md":"🌹"}}');
    const { moved } = await sync(other);
    expect(moved).toEqual([
      { oldRelPath: "A/a.md", relPath: "B/neu.md" },
      { oldRelPath: "A", relPath: "B" },
    ]);
    const config = JSON.parse(readFileSync(join(other, ".wiki-config.json"), "utf8"));
    expect(config.categoryIcons).toEqual({ "B/neu.md": "🌹" });
  });

  test("a category that another device is still renaming is not left behind, nor in the trash", async () => {
    const text = (n: number) => `---\ncreated: 2026-12-31T10:00:00.${100 + n}Z\n---\nNotiz`;
    const files = Array.from({ length: 4 }, (_, n) => [`Alt/N${n}.md`, text(n)]);
    const one = newWiki(Object.fromEntries(files));
    const other = newWiki({ ".wiki-config.json": '{"categoryIcons":{"Alt":"🌹"}}' });
    await sync(one);
    await sync(other);
    renameSync(join(one, "Alt"), join(one, "Neu"));
    renameSync(join(one, "Neu/N3.md"), join(one, "Neu/Drei.md"));
    let deletions = 0;
    server.onRequest = ({ method }) =>
      method === "DELETE" && deletions++ === 0 ? "lost" : undefined;
    await expect(sync(one)).rejects.toThrow();
    server.onRequest = undefined;
    expect(await sync(other)).toMatchObject({ downloaded: 4, deletedLocal: 0 });
    await sync(one);
    expect(await sync(other)).toMatchObject({ deletedLocal: 4, conflicts: [] });
    expect(notesOf(other)).toEqual(notesOf(one));
    expect(readdirSync(other)).not.toContain("Alt");
    expect(readdirSync(other)).not.toContain(".wiki-trash");
    expect(readFileSync(join(other, ".wiki-config.json"), "utf8")).toContain('"Neu": "🌹"');
  });

  test("a note that got a new name and more text leaves nothing in the trash, one that lost text does", async () => {
    const head = (n: number) => `---\ncreated: 2026-12-31T10:00:00.00${n}Z\n---\n`;
    const one = newWiki({ "A/a.md": `${head(1)}eins\nzwei`, "A/b.md": `${head(2)}drei\nvier` });
    const other = newWiki();
    await sync(one);
    await sync(other);
    for (const name of ["a.md", "b.md"]) rmSync(join(one, "A", name));
    write(one, "A/Mehr.md", `${head(1)}eins\nneu\nzwei`);
    write(one, "A/Weniger.md", `${head(2)}vier, und noch mehr Text`);
    await sync(one);
    server.onRequest = ({ method }) => (method === "GET" ? "lost" : undefined);
    await expect(sync(other)).rejects.toThrow();
    server.onRequest = undefined;
    await sync(other);
    expect(notesOf(other)).toEqual(notesOf(one));
    expect(trashOf(other)).toEqual(["b.md", "trash-index.json"]);
  });

  test("what is written in a note follows it to where another device has moved it meanwhile", async () => {
    const note = (place: string, n: number, text: string) =>
      `---\ncategory: ${place}\ncreated: 2026-12-31T10:00:00.00${n}Z\n---\n${text}\n`;
    const one = newWiki({ "Alt/a.md": note("Alt", 1, "a"), "Alt/b.md": note("Alt", 2, "b") });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "Neu und anders/a.md", note("Neu und anders", 1, "a"));
    write(one, "Neu und anders/b.md", note("Neu und anders", 2, "b, von eins"));
    rmSync(join(one, "Alt"), { recursive: true });
    write(other, "Alt/a.md", note("Alt", 1, "a\nund mehr"));
    write(other, "Alt/b.md", note("Alt", 2, "b, von zwei"));
    await sync(one);
    const { conflicts } = await sync(other);
    // Both have changed this line.
    expect(conflicts.map(({ relPath }) => relPath)).toEqual(["Alt/b.md"]);
    await sync(one);
    const joined = note("Neu und anders", 1, "a\nund mehr");
    for (const wiki of [one, other]) expect(notesOf(wiki)["Neu und anders/a.md"]).toBe(joined);
    expect(Object.keys(notesOf(other))).toHaveLength(3);
    expect(readdirSync(other)).not.toContain(".wiki-trash");
  });

  test("what another device writes in a note that has moved here meanwhile comes to the new place", async () => {
    const note = (place: string, text: string) =>
      `---\ncategory: ${place}\ncreated: 2026-12-31T10:00:00.001Z\n---\n${text}\n`;
    const one = newWiki({ "Alt/a.md": note("Alt", "a") });
    const other = newWiki();
    await sync(one);
    await sync(other);
    write(one, "Alt/a.md", note("Alt", "a\nund mehr"));
    renameSync(join(other, "Alt"), join(other, "Neu und anders"));
    write(other, "Neu und anders/a.md", note("Neu und anders", "a"));
    await sync(one);
    expect((await sync(other)).conflicts).toEqual([]);
    await sync(one);
    const joined = { "Neu und anders/a.md": note("Neu und anders", "a\nund mehr") };
    expect([notesOf(one), notesOf(other)]).toEqual([joined, joined]);
    expect([one, other].flatMap((wiki) => readdirSync(wiki))).not.toContain(".wiki-trash");
  });

  test("another server folder deletes nothing", async () => {
    const wiki = newWiki({ "a.md": "a", "b.md": "b" });
    await sync(wiki);
    await client.createDirectory(`${folder}/leer`);
    expect(await sync(wiki, { url: `${server.url}${folder}/leer/` })).toMatchObject({
      uploaded: 2,
    });
    expect(Object.keys(notesOf(wiki))).toHaveLength(2);
  });

  test("a wiki that was moved to another folder holds no changes of its own", async () => {
    const files = numbered(10);
    const wiki = newWiki(files);
    await sync(wiki);
    const moved = newWiki();
    await copyFolder(wiki, moved);
    for (const path of Object.keys(files)) await put(path, "vom Server");
    expect(await sync(moved)).toMatchObject({ downloaded: 10, conflicts: [] });
  });

  test("a server that lists one level at a time loses no folder", async () => {
    const wiki = newWiki({ "A/B/c.md": "c", "A/d.md": "d", "E/f.md": "f" });
    await sync(wiki);
    let refuse = true;
    server.onRequest = ({ headers }) => {
      if (headers.depth !== "infinity") return undefined;
      if (refuse) return 403;
      headers.depth = "1";
      return undefined;
    };
    expect(await sync(wiki)).toMatchObject({ skipped: 3, deletedLocal: 0 });
    refuse = false;
    expect(await sync(wiki)).toMatchObject({ skipped: 3, deletedLocal: 0 });
  });

  test("a repository on either side stays where it is", async () => {
    const own = { ".git/config": "von hier", "Bücher/HEAD": "von hier" };
    const wiki = newWiki({ "a.md": "a", Ablage: "Datei", ...own });
    for (const path of [".git", "Haus/.git", "Ablage/.git"]) {
      await client.createDirectory(`${folder}/${path}`, { recursive: true });
      await put(`${path}/config`, "[core] fsmonitor = böses Programm");
    }
    await client.createDirectory(`${folder}/Kahl/refs`, { recursive: true });
    await put("Kahl/Head", "ref: refs/heads/main");
    await put("Ablage/x.md", "x");
    const { uploaded, conflicts } = await sync(wiki);
    expect([uploaded, conflicts.length]).toEqual([1, 1]);
    const conflict = conflicts[0] as SyncConflict;
    await expect(settleConflict(wiki, conflict, "keep-local")).rejects.toThrow("Ablage/.git");
    await settleConflict(wiki, conflict, "keep-remote");
    expect(notesOf(wiki)).toEqual({ "a.md": "a", "Ablage/x.md": "x", ...own });
    for (const path of Object.keys(own)) rmSync(join(wiki, path));
    expect(await sync(wiki)).toMatchObject({ deletedRemote: 0, conflicts: [] });
    expect(await client.exists(`${folder}/Ablage/.git/config`)).toBe(true);
    expect(await client.exists(`${folder}/.git/config`)).toBe(true);
  });

  test("links are neither followed, nor sent, nor written through", async () => {
    const outside = newWiki({ "geheim.md": "geheim" });
    const wiki = newWiki({ "a.md": "a" });
    symlinkSync(outside, join(wiki, "Ordner"));
    symlinkSync(join(outside, "geheim.md"), join(wiki, "Link.md"));
    expect(await sync(wiki)).toMatchObject({ uploaded: 1 });
    await client.createDirectory(`${folder}/Ordner`);
    await put("Ordner/geheim.md", "überschrieben");
    await put("b.md", "b");
    expect(await sync(wiki)).toMatchObject({
      downloaded: 1,
      conflicts: [{ relPath: "Ordner/geheim.md", hasNoChoice: true }],
    });
    expect(notesOf(outside)).toEqual({ "geheim.md": "geheim" });
  });

  test("a file that can't be carried over does not hold up the others", async () => {
    const wiki = newWiki({
      "groß.md": "g",
      "verboten.md": "v",
      "klein.md": "k",
      "a\\b.md": "ab",
      "A: hier.md": "A",
      Ablage: "eine Datei",
      "Ordner/x.md": "x",
    });
    await client.createDirectory(`${folder}/Ablage`);
    await put("Ablage/x.md", "x");
    await put("Ordner", "eine Datei");
    await put("B: dort.md", "B");
    await put("neu.md", "neu");
    const refusals: Record<string, number> = { "groß.md": 413, "verboten.md": 403 };
    server.onRequest = ({ method, url = "" }) =>
      method === "PUT" ? refusals[posix.basename(decodeURI(url))] : undefined;
    const { uploaded, downloaded, conflicts } = await sync(wiki);
    expect([uploaded, downloaded]).toEqual([1, 1]);
    const undecidable = Object.fromEntries(
      conflicts.map(({ relPath, hasNoChoice = false }) => [relPath, hasNoChoice]),
    );
    expect(undecidable).toEqual({
      "groß.md": true,
      "verboten.md": true,
      "a\\b.md": true,
      "A: hier.md": true,
      "B: dort.md": true,
      Ablage: false,
      Ordner: false,
    });

    server.onRequest = ({ url = "" }) => (url.endsWith("klein.md") ? 401 : undefined);
    write(wiki, "klein.md", "geändert");
    await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.refused"));
  });

  test("a server can't send the sync elsewhere", async () => {
    const wiki = newWiki({ "a.md": "von hier" });
    await put("b.md", "von dort");
    const arrived: unknown[] = [];
    const stranger = createServer((request, response) => {
      arrived.push(request.method);
      response.end("fremd");
    });
    await new Promise<void>((resolve) => stranger.listen(0, "127.0.0.1", resolve));
    const { port } = stranger.address() as AddressInfo;
    for (const scheme of ["http", "https"]) {
      for (const kind of ["PUT", "GET"]) {
        write(wiki, "a.md", `von hier ${scheme} ${kind}`);
        server.onRequest = ({ method }) =>
          method === kind ? new URL(`${scheme}://127.0.0.1:${port}`) : undefined;
        await expect(sync(wiki)).rejects.toThrow(tMain("err.sync.redirected"));
      }
    }
    stranger.close();
    expect([arrived, Object.keys(notesOf(wiki))]).toEqual([[], ["a.md"]]);

    server.onRequest = ({ url = "" }) => {
      server.onRequest = undefined;
      return new URL(url, server.url);
    };
    expect(await sync(wiki)).toMatchObject({ downloaded: 1 });
  });

  test("a file that is too large is no conflict to decide, also when the server hides its size", async () => {
    const wiki = newWiki({ "a.md": "a" });
    await put("endlos.md", "x");
    await put("klein.md", "k");
    server.onRequest = ({ method, url }) =>
      method === "GET" && url?.endsWith("endlos.md") ? "endless" : undefined;
    const reason = tMain("err.sync.fileTooBig", { mb: 256 });
    expect(await sync(wiki)).toMatchObject({
      uploaded: 1,
      downloaded: 1,
      conflicts: [{ relPath: "endlos.md", reason, hasNoChoice: true }],
    });
  });

  test("a login that may only read goes on receiving, and is told once", async () => {
    const wiki = newWiki({ ...numbered(30), ".attachments/a.png": "a" });
    await put("vom Server.md", "s");
    for (const refusal of [403, 401]) {
      const sent: unknown[] = [];
      server.onRequest = ({ method, url }) => {
        if (method === "PUT") sent.push(url);
        return method === "PUT" || method === "MKCOL" ? refusal : undefined;
      };
      const { uploaded, conflicts } = await sync(wiki);
      const reason = tMain("err.syncReason.readOnly", { count: 31 });
      expect([uploaded, sent.length]).toEqual([0, 10]);
      expect(conflicts).toMatchObject([{ relPath: "", reason, hasNoChoice: true }]);
    }
    expect(notesOf(wiki)["vom Server.md"]).toBe("s");
    server.onRequest = ({ url }) => (url?.includes("/.") ? 403 : undefined);
    expect((await sync(wiki)).uploaded).toBe(30);
  });

  test("a folder that takes nothing is no reason to send nothing elsewhere", async () => {
    const inFolders = (top: string) =>
      Object.fromEntries(
        Object.entries(numbered(24)).map(([path, text], n) => [`${top}/${n % 12}/${path}`, text]),
      );
    const wiki = newWiki({ ...inFolders("Fremd/A"), ...inFolders("Fremd/B"), "Fremd/Z/z.md": "z" });
    server.onRequest = ({ method, url }) =>
      method === "PUT" && /Fremd.[AB]/.test(url ?? "") ? 403 : undefined;
    const { uploaded, conflicts } = await sync(wiki);
    expect([uploaded, conflicts.length]).toEqual([1, 48]);
  });

  test("a file that takes a folder's place on one device does so on the other", async () => {
    const one = newWiki({ "Ablage/x.md": "x", Plan: "Datei", "bleibt.md": "b" });
    const other = newWiki();
    await sync(one);
    await sync(other);
    rmSync(join(one, "Plan"));
    write(one, "Plan/y.md", "y");
    await client.deleteFile(`${folder}/Ablage`);
    await put("Ablage", "jetzt eine Datei");
    expect(await sync(one)).toMatchObject({ conflicts: [] });
    expect(await sync(other)).toMatchObject({ conflicts: [] });
    const expected = { Ablage: "jetzt eine Datei", "Plan/y.md": "y", "bleibt.md": "b" };
    expect([notesOf(one), notesOf(other)]).toEqual([expected, expected]);
  });

  test("a sync that is killed has recorded what it finished", async () => {
    const files = numbered(10);
    const wiki = newWiki(files);
    await syncKilledAt(wiki, "PUT", 8);
    expect(readdirSync(wiki)).toHaveLength(11);
    for (const path of Object.keys(files)) write(wiki, path, "weitergeschrieben");
    expect(await sync(wiki)).toMatchObject({ uploaded: 10, conflicts: [] });
  });

  test("what a killed sync had finished is in the wiki's own record after the next one", async () => {
    const wiki = newWiki(numbered(10));
    await sync(wiki);
    const [first = "", second = "", third = ""] = Object.keys(numbered(10));
    const aside = join(newWiki(), "aside");
    for (const path of [first, second]) rmSync(join(wiki, path));
    renameSync(join(wiki, third), aside);
    await syncKilledAt(wiki, "DELETE", 3);
    renameSync(aside, join(wiki, third));
    expect(await sync(wiki)).toMatchObject({ skipped: 8, conflicts: [] });
    const record = readFileSync(join(wiki, ".wiki-sync-manifest.json"), "utf8");
    expect([record.includes(`"${second}"`), record.includes(`"${third}"`)]).toEqual([false, true]);
  });

  test("one name in two spellings is one file", async () => {
    const wiki = newWiki({ "\u00dcber.md": "alt" });
    await put("U\u0308ber.md", "alt");
    expect(await sync(wiki)).toMatchObject({ skipped: 1, uploaded: 0, downloaded: 0 });
    write(wiki, "\u00dcber.md", "neuer Text");
    expect(await sync(wiki)).toMatchObject({ uploaded: 1 });
    expect(await client.getDirectoryContents(folder)).toHaveLength(1);
  });
});

/** The server gets the request of that number and never answers it. */
async function syncKilledAt(wiki: string, kind: string, number: number): Promise<void> {
  await new Promise((killed) => {
    let requests = 0;
    server.onRequest = ({ method }) => {
      if (method !== kind || ++requests < number) return undefined;
      killed(undefined);
      return new Promise(() => {});
    };
    sync(wiki).catch(() => {});
  });
  server.onRequest = undefined;
}

function everythingIn(wiki: string): string {
  return readdirSync(wiki, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name !== ".wiki-sync-manifest.json")
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), "utf8"))
    .join("\n");
}

function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
