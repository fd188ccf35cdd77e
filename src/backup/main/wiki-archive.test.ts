/*
 * Packs small wikis on the real disk, then unpacks the archives and compares names, order and
 * contents. Backups and exports for others are told apart by the options of zipProjectTo. To
 * change a wiki at a definite moment, some tests pass an object as signal whose "aborted" getter
 * writes a file, so each look at the signal is also a change. Further test wikis serve as plain
 * target folders, which keeps the archive out of what is packed.
 */
import { execFileSync } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { open } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { openZip } from "../../basics/main/zip-reader";
import { tMain } from "../../i18n/main/i18n-main";
import { createTestWiki, note, type TestWiki } from "../../wiki/main/test-wiki";
import { validateVrelkaWikiBackup } from "./backup-validation";
import { archiveSourceProcessingError, zipProjectTo } from "./wiki-archive";

/**
 * Every key here has to be gone from an export for others, while wikiName and themeMode stay.
 */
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
  // An empty folder reaches the archive only through an entry of its own, "leer/".
  mkdirSync(join(wiki.path, "leer"));
  mkdirSync(join(wiki.path, ".attachments"));
  const picture = randomBytes(300_000);
  writeFileSync(join(wiki.path, ".attachments/bild.png"), picture);
  // Leads out of the wiki: the manifest must name it, and the archive must not contain it.
  symlinkSync("/etc", join(wiki.path, "Küche/fremd"));
  const target = join(createTestWiki().path, "backup.zip");

  await zipProjectTo(wiki.path, target, { stagingTarget: true });

  await validateVrelkaWikiBackup(target);
  // The mask drops the bits for the file type and leaves the permissions: the owner reads and
  // writes, others do nothing.
  expect(statSync(target).mode & 0o777).toBe(0o600);
  const files = await unpack(target);
  // The map keeps the order of the archive, so this also fixes the order of the entries, with the
  // generated ones last. The trash at the top and the half-written file are missing, but a folder
  // named like the trash further down is kept.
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
  // The older manifest in the wiki is no JSON, so parsing fails if its text was packed instead of
  // a new one.
  const manifest = JSON.parse(String(files.get(".wiki-backup-manifest.json")));
  expect(manifest).toMatchObject({ schemaVersion: 1, skippedSymlinks: ["Küche/fremd"] });
  expect(manifest.files[".attachments/bild.png"]).toBe(
    createHash("sha256").update(picture).digest("hex"),
  );
  // Of the 13 entries, five are folders and two are generated, which leaves six with a checksum.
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
  // The target already exists inside the wiki, so neither the older export nor the new one may be
  // packed.
  await zipProjectTo(wiki.path, join(wiki.path, "Haus/Export.zip"), { sanitizeConfig: true });
  const files = await unpack(join(wiki.path, "Haus/Export.zip"));
  // The spare copies of the configuration hold the same secrets and are left out with the sync
  // manifest. An export like this has no backup manifest either.
  expect([...files.keys()]).toEqual([".wiki-config.json", "Haus/", "Haus/Dach.md"]);
  const config = JSON.parse(String(files.get(".wiki-config.json")));
  expect(config).toEqual({ wikiName: "Mein Wiki", themeMode: "dark" });

  // Text after the closing brace makes the JSON invalid. What can't be parsed can't be freed of
  // its secrets, so an empty configuration takes its place.
  wiki.write(".wiki-config.json", `${CONFIG} kaputt`);
  await zipProjectTo(wiki.path, join(wiki.path, "Haus/Export.zip"), { sanitizeConfig: true });
  const broken = await unpack(join(wiki.path, "Haus/Export.zip"));
  expect(String(broken.get(".wiki-config.json"))).toBe("{}\n");
});

test("what changes while the archive is written is in it as it is at the end", async () => {
  const wiki = createTestWiki({
    ".wiki-config.json": "{}",
    "Haus/a.md": "alt",
    "Haus/b.md": "weg",
  });
  // Large and hardly compressible, so that packing still runs when the changes below are made.
  writeFileSync(join(wiki.path, "film.mp4"), randomBytes(8_000_000));
  const folder = createTestWiki();
  const packing = zipProjectTo(wiki.path, join(folder.path, "backup.zip"));
  // Without this wait the changes could come before the first byte is written, and the test would
  // prove nothing.
  await untilWritten(folder);
  wiki.write(".wiki-config.json", '{"lastNote":"a"}');
  wiki.write("Haus/a.md", "neuer Text");
  renameSync(join(wiki.path, "Haus/b.md"), join(wiki.path, "c.md"));
  await packing;

  await validateVrelkaWikiBackup(join(folder.path, "backup.zip"));
  const files = await unpack(join(folder.path, "backup.zip"));
  const generated = [".wiki-backup-manifest.json", "LIESMICH-BACKUP.txt"];
  const names = [".wiki-config.json", "c.md", "film.mp4", "Haus/", "Haus/a.md", ...generated];
  expect([...files.keys()]).toEqual(names);
  expect(String(files.get("Haus/a.md"))).toBe("neuer Text");
  // The checksum has to belong to the new text as well, or a restore would call the note damaged.
  const manifest = JSON.parse(String(files.get(".wiki-backup-manifest.json")));
  expect(manifest.files["Haus/a.md"]).toBe(createHash("sha256").update("neuer Text").digest("hex"));
});

test("an archive waits for the end of what changes the wiki all the time", async () => {
  const wiki = createTestWiki({ ".wiki-config.json": "{}" });
  const target = join(createTestWiki().path, "export.zip");
  let notes = 0;
  let stepsLeft = 3;
  // While steps are left, each look at "aborted" adds another note, so the wiki differs at every
  // check.
  const signal = {
    get aborted() {
      if (stepsLeft > 0) wiki.write(`${notes++}.md`, "vom anderen Gerät");
      return false;
    },
  } as AbortSignal;
  // Answers true three times, for 3, 2 and 1, and then false. The count has reached zero by the
  // third answer, which also ends the writing of notes.
  await zipProjectTo(wiki.path, target, { signal, isWikiChanging: () => stepsLeft-- > 0 });
  // The counter is one ahead: after five notes the last is "4.md". It must be in the archive,
  // although it came after packing had begun.
  expect([...(await unpack(target)).keys()]).toContain(`${notes - 1}.md`);
});

test("a wiki that never rests or a stop leaves the older export and nothing else", async () => {
  const wiki = createTestWiki({ ".wiki-config.json": "", "a.md": "" });
  const folder = createTestWiki({ "export.zip": "älterer Export" });
  const target = join(folder.path, "export.zip");
  /** Asked before each entry, so the file grows before every look at the wiki. */
  const growing = (name: string) =>
    ({
      get aborted() {
        wiki.write(name, `${wiki.read(name)}x`);
        return false;
      },
    }) as AbortSignal;
  const changed = { code: "BACKUP_SOURCE_CHANGED", message: tMain("err.export.changedDuring") };
  const packing = zipProjectTo(wiki.path, target, { signal: growing("a.md") });
  await expect(packing).rejects.toMatchObject(changed);
  // Already aborted at the call, so this covers a stop before any work.
  const stop = zipProjectTo(wiki.path, target, { signal: AbortSignal.abort() });
  await expect(stop).rejects.toMatchObject({ code: "BACKUP_ABORTED" });
  // Checked after both failures: the older export is unchanged, and no temporary file lies beside
  // it.
  expect(folder.read("export.zip")).toBe("älterer Export");
  expect(readdirSync(folder.path)).toEqual(["export.zip"]);

  // The place in each note is remembered there, also while someone merely reads.
  await zipProjectTo(wiki.path, target, { signal: growing(".wiki-config.json") });
  expect([...(await unpack(target)).keys()]).toContain("a.md");
});

// Each wiki also has "ä.md" with a composed letter. Only the second name clashes with it, being
// the same after normalisation, and the pattern accepts either form in the message. In the third
// case the message names the folder and not the note in it.
test.each([
  ["Haus\\Dach.md", /^„Haus\\Dach.md“ enthält einen Rückwärts-Schrägstrich/],
  ["a\u0308.md", /^Den Namen „(\u00e4|a\u0308).md“ gibt es in diesem Ordner zweimal/],
  ["Q: Fragen/a.md", /^„Q: Fragen“ beginnt wie ein Laufwerk/],
])("the user learns what is wrong with the name %j", async (name, reason) => {
  const wiki = createTestWiki({ "\u00e4.md": "", [name]: "" });
  const target = join(createTestWiki().path, "backup.zip");
  const packing = zipProjectTo(wiki.path, target, { stagingTarget: true });
  const userMessage = expect.stringMatching(reason);
  await expect(packing).rejects.toMatchObject({ code: "BACKUP_BAD_NAME", userMessage });
  expect(existsSync(target)).toBe(false);
});

test("the user learns which file stops the backup", async () => {
  const wiki = createTestWiki({ "Haus/a.md": "" });
  // A named pipe is neither file nor folder, and reading it could wait for a writer without end.
  // The command exists on Unix systems only.
  execFileSync("mkfifo", [join(wiki.path, "Haus/pipe")]);
  const packing = zipProjectTo(wiki.path, join(createTestWiki().path, "backup.zip"));
  const userMessage = expect.stringContaining("„Haus/pipe“ ist weder eine Datei noch ein Ordner");
  await expect(packing).rejects.toMatchObject({ userMessage });
  // Made by hand, so the result doesn't depend on the rights of the user who runs the tests.
  const refusal = Object.assign(new Error(), { code: "EACCES" });
  expect(archiveSourceProcessingError(refusal, "Haus/a.md")).toMatchObject({
    code: "BACKUP_SOURCE_CHANGED",
    userMessage: expect.stringContaining("„Haus/a.md“ lässt sich nicht lesen"),
  });
});

/** Contents by name; null for folders. */
async function unpack(path: string): Promise<Map<string, Buffer | null>> {
  // The archive reads from this handle, so all contents are collected before it is closed.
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

/**
 * Returns once a temporary file in the folder has content. Looking every millisecond leaves most
 * of the packing still to come, and after 30 seconds the test fails.
 */
async function untilWritten({ path }: TestWiki): Promise<void> {
  const isWriting = () =>
    readdirSync(path).some((name) => name.includes(".tmp-") && statSync(join(path, name)).size > 0);
  await vi.waitUntil(isWriting, { interval: 1, timeout: 30_000 });
}
