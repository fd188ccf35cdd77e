import { execFileSync } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { open } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { createTestWiki, note, type TestWiki } from "../../wiki/main/test-wiki";
import { validateVrelkaWikiBackup } from "./backup-validation";
import { zipProjectTo } from "./wiki-archive";
import { openZip } from "./zip-reader";

const SECRETS = {
  appLock: { hash: "x" },
  sync: { url: "x" },
  backupPath: "/x",
  wikiId: "0a1b2c3d",
};
const CONFIG = JSON.stringify({ wikiName: "Mein Wiki", ...SECRETS, themeMode: "dark" });

test("a backup holds the whole wiki with its checksums, for its owner only", async () => {
  const wiki = createTestWiki({
    ".wiki-config.json": CONFIG,
    ".wiki-config.json.bak": CONFIG,
    ".wiki-sync-manifest.json": "{}",
    ".wiki-trash/alt.md": "weg",
    ".wiki-backup-manifest.json": "von einem älteren Backup",
    "Küche/Äpfel/.wiki-trash/bleibt.md": "tief unten ein gewöhnlicher Ordner",
    "Küche/Äpfel/Kuchen.md": note({ title: "Kuchen" }),
    "Küche/.Kuchen.md.tmp-12-34-abcdef": "halb geschrieben",
  });
  mkdirSync(join(wiki.path, "leer"));
  mkdirSync(join(wiki.path, ".attachments"));
  const picture = randomBytes(300_000);
  writeFileSync(join(wiki.path, ".attachments/bild.png"), picture);
  symlinkSync("/etc", join(wiki.path, "Küche/fremd"));
  const target = join(createTestWiki().path, "backup.zip");

  await zipProjectTo(wiki.path, target, { stagingTarget: true });

  await validateVrelkaWikiBackup(target);
  expect(statSync(target).mode & 0o777).toBe(0o600);
  const files = await unpack(target);
  expect([...files.keys()]).toEqual([
    ".attachments/",
    ".attachments/bild.png",
    ".wiki-config.json",
    ".wiki-config.json.bak",
    ".wiki-sync-manifest.json",
    "Küche/",
    "Küche/Äpfel/",
    "Küche/Äpfel/.wiki-trash/",
    "Küche/Äpfel/.wiki-trash/bleibt.md",
    "Küche/Äpfel/Kuchen.md",
    "leer/",
    ".wiki-backup-manifest.json",
    "LIESMICH-BACKUP.txt",
  ]);
  expect(files.get(".attachments/bild.png")).toEqual(picture);
  expect(files.get(".wiki-config.json")?.toString()).toBe(CONFIG);
  const manifest = JSON.parse(String(files.get(".wiki-backup-manifest.json")));
  expect(manifest).toMatchObject({ schemaVersion: 1, skippedSymlinks: ["Küche/fremd"] });
  expect(manifest.files[".attachments/bild.png"]).toBe(
    createHash("sha256").update(picture).digest("hex"),
  );
  expect(Object.keys(manifest.files)).toHaveLength(6);
});

test("an export into the wiki holds neither secrets nor itself", async () => {
  const wiki = createTestWiki({
    ".wiki-config.json": CONFIG,
    ".wiki-config.json.bak": CONFIG,
    ".wiki-config.json.corrupt": CONFIG,
    ".wiki-sync-manifest.json": "{}",
    "Haus/Export.zip": "älterer Export",
    "Haus/Dach.md": "Ziegel",
  });
  await zipProjectTo(wiki.path, join(wiki.path, "Haus/Export.zip"), { sanitizeConfig: true });
  const files = await unpack(join(wiki.path, "Haus/Export.zip"));
  expect([...files.keys()]).toEqual([".wiki-config.json", "Haus/", "Haus/Dach.md"]);
  const config = JSON.parse(String(files.get(".wiki-config.json")));
  expect(config).toEqual({ wikiName: "Mein Wiki", themeMode: "dark" });

  wiki.write(".wiki-config.json", `${CONFIG} kaputt`);
  await zipProjectTo(wiki.path, join(wiki.path, "Haus/Export.zip"), { sanitizeConfig: true });
  const broken = await unpack(join(wiki.path, "Haus/Export.zip"));
  expect(String(broken.get(".wiki-config.json"))).toBe("{}\n");
});

test("a note saved meanwhile or a stop leaves the older export and nothing else", async () => {
  const wiki = createTestWiki({ ".wiki-config.json": CONFIG, "a.md": "alt" });
  writeFileSync(join(wiki.path, "film.mp4"), randomBytes(8_000_000));
  const folder = createTestWiki({ "export.zip": "älterer Export" });
  const whilePacking = async (change: () => void, signal?: AbortSignal) => {
    const packing = zipProjectTo(wiki.path, join(folder.path, "export.zip"), { signal });
    const outcome = expect(packing).rejects;
    await untilWritten(folder);
    change();
    return outcome;
  };

  const changed = { code: "BACKUP_SOURCE_CHANGED", message: tMain("err.export.changedDuring") };
  await (await whilePacking(() => wiki.write("a.md", "neu"))).toMatchObject(changed);
  const stop = new AbortController();
  await (await whilePacking(() => stop.abort(), stop.signal)).toMatchObject({
    code: "BACKUP_ABORTED",
  });
  expect(folder.read("export.zip")).toBe("älterer Export");
  expect(readdirSync(folder.path)).toEqual(["export.zip"]);
});

test.each([
  ["a backslash", "Haus\\Dach.md"],
  ["a second spelling", "a\u0308.md"],
  ["the look of a drive", "C:Notiz.md"],
])("a name with %s is named to the user", async (_reason, name) => {
  const wiki = createTestWiki({ "\u00e4.md": "", [name]: "" });
  const target = join(createTestWiki().path, "backup.zip");
  const packing = zipProjectTo(wiki.path, target, { stagingTarget: true });
  const userMessage = expect.stringMatching(/hat einen Namen, der sich nicht sichern lässt/);
  await expect(packing).rejects.toMatchObject({ code: "BACKUP_BAD_NAME", userMessage });
  expect(existsSync(target)).toBe(false);
});

test("what is no file and no folder makes the backup fail instead of waiting for it", async () => {
  const wiki = createTestWiki({ "a.md": "" });
  execFileSync("mkfifo", [join(wiki.path, "pipe")]);
  const packing = zipProjectTo(wiki.path, join(createTestWiki().path, "backup.zip"));
  await expect(packing).rejects.toThrow(tMain("err.export.badFileType"));
});

/** Contents by name; null for folders. */
async function unpack(path: string): Promise<Map<string, Buffer | null>> {
  const file = await open(path);
  try {
    const zip = await openZip(file);
    const files = new Map<string, Buffer | null>();
    for (const entry of zip.entries) {
      const chunks: Uint8Array[] = [];
      for await (const chunk of zip.read(entry)) chunks.push(chunk);
      files.set(entry.name, entry.isFolder ? null : Buffer.concat(chunks));
    }
    return files;
  } finally {
    await file.close();
  }
}

async function untilWritten({ path }: TestWiki): Promise<void> {
  const isWriting = () =>
    readdirSync(path).some((name) => name.includes(".tmp-") && statSync(join(path, name)).size > 0);
  await vi.waitUntil(isWriting, { interval: 1, timeout: 30_000 });
}
