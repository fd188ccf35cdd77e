import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { describe, expect, test } from "vitest";
import type { FileStat } from "webdav";
import { tMain } from "../../i18n/main/i18n-main";
import { settleCategory } from "../../wiki/main/category-moves";
import type { PathMove } from "../../wiki/main/config-follow-up";
import { moveEntry, renameEntry } from "../../wiki/main/rename-move";
import { deleteEntry, restoreFromTrash } from "../../wiki/main/trash";
import type { SyncConflict } from "../common/records";
import type { SyncRunOptions } from "./sync-run";
import { startApache, startNginx, startTestServer } from "./test-server";
import {
  client,
  folder,
  newWiki,
  notesOf,
  numbered,
  put,
  server,
  settleConflict,
  sync,
  trashOf,
  useServer,
  write,
} from "./test-wikis";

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

/** A lock whose answer is lost would hold the file for a minute. */
function breakOnce(isTime: () => boolean, how: "lost" | "unanswered" | undefined): void {
  server.onRequest = ({ method }) => (isTime() && method !== "LOCK" ? how : undefined);
}

async function textsThere(): Promise<Record<string, string>> {
  const entries = (await client.getDirectoryContents(folder)) as FileStat[];
  const read = ({ filename }: FileStat) => client.getFileContents(filename, { format: "text" });
  const texts = entries.map(async (entry) => [entry.basename, await read(entry)]);
  return Object.fromEntries(await Promise.all(texts));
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
