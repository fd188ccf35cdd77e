/*
 * Restores archives into new folders and looks at what arrives on disk, which notices are given
 * and which error code a refusal carries. Sound archives come from zipping a test wiki; damaged or
 * hostile ones are built small and then changed byte by byte, at offsets that the ZIP format
 * fixes. A restore is mostly tried without the user's consent to damage, with it, or both ways,
 * since consent opens the way for damaged archives but not for unsafe or encrypted ones. After a
 * refusal the parent folder has to be empty.
 */
import { execFileSync } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestArchive } from "../../basics/main/test-archive";
import { requireProjectConfig } from "../../wiki/main/project";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { restoreBackupToNewFolder } from "./backup-restore";
import { checkExtractionBudget } from "./restore-checks";
import { finishExportsBeforeQuit, followWork } from "./running-exports";
import { zipProjectTo } from "./wiki-archive";

const CONFIG = ".wiki-config.json";
const REPORT = "WIEDERHERSTELLUNG-DEFEKTE-DATEIEN.txt";
const GIB = 1024 ** 3;

test("a backup comes back as the same wiki, but as one of its own", async () => {
  // The second folder spells its umlaut as u plus a combining mark. It must come back in just that
  // form, not merged into the single character.
  const notes = {
    "Küche/Kuchen.md": "Äpfel",
    "Ku\u0308che2/zerlegt.md": "mit zerlegtem Umlaut",
    "incoming/1.json": "{}",
  };
  const settings = { wikiName: "Meins", appLock: { hash: "x" } };
  // These three fields tie a wiki to its sync, its backups and its identity. The restored
  // configuration must lack them, while the name and the lock stay.
  const ofOriginal = { sync: { url: "x" }, backupPath: "/backups", wikiId: "1a2b3c4d" };
  const config = JSON.stringify({ ...ofOriginal, ...settings });
  const rest = { [`${CONFIG}.bak`]: config, ".wiki-sync-manifest.json": "{}" };
  const wiki = createTestWiki({ ...notes, ...rest, [CONFIG]: config });
  const film = randomBytes(200_000);
  writeFileSync(join(wiki.path, "film.mp4"), film);
  mkdirSync(join(wiki.path, "leer"));
  // The day in this name reappears in the name of the restored folder.
  const zip = join(createTestWiki().path, "backup-1a2b3c4d-2024-05-13-090000.zip");
  await zipProjectTo(wiki.path, zip);

  const parent = createTestWiki({ "Wiki-wiederhergestellt-alt.partial/a.md": "" }).path;
  // Dated to 1970, the unfinished folder counts as an old leftover, and the listing below expects
  // it to be gone.
  utimesSync(join(parent, "Wiki-wiederhergestellt-alt.partial"), 1, 1);
  const onNotice = vi.fn();
  const shares: number[] = [];
  const onProgress = (share: number) => void shares.push(share);
  const first = await restoreBackupToNewFolder(zip, parent, { onNotice, onProgress });
  expect(shares.at(-1)).toBeGreaterThan(0.7);
  // Progress may stand still but never go back. The sorted list is a copy, so shares is compared
  // in the order in which it was filled.
  expect(shares).toEqual(shares.toSorted((left, right) => left - right));
  await restoreBackupToNewFolder(zip, parent);
  expect(readdirSync(parent).sort()).toEqual([
    "Wiki-wiederhergestellt-2024-05-13",
    "Wiki-wiederhergestellt-2024-05-13 (2)",
  ]);
  expect(onNotice).not.toHaveBeenCalled();
  expect(readdirSync(first).sort()).toEqual(
    [CONFIG, "Ku\u0308che2", "Küche", "film.mp4", "incoming", "leer"].sort(),
  );
  for (const [path, text] of Object.entries(notes)) {
    expect(readFileSync(join(first, path), "utf8")).toBe(text);
  }
  expect(readFileSync(join(first, "film.mp4"))).toEqual(film);
  expect(JSON.parse(readFileSync(join(first, CONFIG), "utf8"))).toEqual(settings);
});

test("the end of the application waits for a restore, or stops it, which leaves nothing behind", async () => {
  const notes = Object.fromEntries(Array.from({ length: 100 }, (_, n) => [`${n}.md`, "Text"]));
  const parent = createTestWiki().path;
  const zip = join(createTestWiki().path, "backup.zip");
  await zipProjectTo(createTestWiki({ ...notes, [CONFIG]: "{}" }).path, zip);
  // Stopping comes first because it must leave the parent empty; the second round leaves a
  // finished folder there.
  for (const graceMs of [0, 60_000]) {
    let restore: Promise<string> | undefined;
    await new Promise<void>((quit) => {
      // The first notes have been unpacked by then.
      const onProgress = (share: number) => {
        // The promise takes on the result of the wait for running work, so the lines after it run
        // once that wait is over. Later calls of quit change nothing.
        if (share > 0.1) quit(finishExportsBeforeQuit(graceMs));
      };
      // A failure is turned into its code, so restore yields either the folder's path or that
      // code, and no rejection goes unhandled while the test still waits for the end.
      restore = followWork((signal) =>
        restoreBackupToNewFolder(zip, parent, { onProgress, signal }),
      ).catch(({ code }) => code);
    });
    // Looked at before restore is awaited: the cleanup must be done by the time the application
    // may end.
    expect(readdirSync(parent)).toEqual(graceMs ? ["Wiki-wiederhergestellt"] : []);
    expect(await restore).toBe(graceMs ? join(parent, "Wiki-wiederhergestellt") : "BACKUP_ABORTED");
  }
});

// Backslashes and drive letters are refused on every system, and a/.. because it names the new
// folder itself. The last name has 283 characters, more than the 255 that common file systems
// take.
test.each([
  ["../flucht.md", "RESTORE_UNSAFE"],
  ["a/../../flucht.md", "RESTORE_UNSAFE"],
  ["..\\flucht.md", "RESTORE_UNSAFE"],
  ["/tmp/flucht.md", "RESTORE_UNSAFE"],
  ["C:\\flucht.md", "RESTORE_UNSAFE"],
  ["a/..", "RESTORE_UNSAFE"],
  ["a\0.md", "RESTORE_UNSAFE"],
  [`${"lang".repeat(70)}.md`, "RESTORE_NAME_INVALID"],
])("an archive with %j is not unpacked", async (name, code) => {
  const zip = await createTestArchive({ [CONFIG]: "{}", "a.md": "gut", [name]: "böse" });
  const parent = createTestWiki().path;
  for (const allowCorrupt of [false, true]) {
    const restoring = restoreBackupToNewFolder(zip, join(parent), { allowCorrupt });
    await expect(restoring).rejects.toMatchObject({ code });
  }
  expect(readdirSync(parent)).toEqual([]);
  // Looks one level above the parent and in /tmp, where the listing of the parent can't show a
  // stray file.
  expect(existsSync(join(parent, "../flucht.md")) || existsSync("/tmp/flucht.md")).toBe(false);
});

test("a symbolic link is not created, nothing is written through it, and a note is none", async () => {
  const outside = createTestWiki();
  const tor = { tor: outside.path, "tor/a.md": "hinaus" };
  const zip = await createTestArchive({ [CONFIG]: "{}", "Dach.md": "Ziegel\n", ...tor });
  const bytes = readFileSync(zip);
  for (const name of ["Dach.md", "tor"]) {
    // Where the directory names it for the first time.
    const place = bytes.indexOf(name, bytes.indexOf("PK\x01\x02", "latin1"));
    // In a directory entry the name starts at byte 46 and the external attributes at 38, hence
    // minus 8. Their upper half is the Unix mode, here that of a link. The shift gives a negative
    // number, which writeUInt32LE would reject without >>> 0.
    bytes.writeUInt32LE((0o120777 << 16) >>> 0, place - 8);
  }
  writeFileSync(zip, bytes);
  const onNotice = vi.fn();
  const folder = await restoreBackupToNewFolder(zip, createTestWiki().path, { onNotice });
  // The archive was built without a manifest, hence the first notice; the second stands for tor.
  expect(onNotice.mock.calls.flat()).toEqual(["noManifest", "skippedLinks"]);
  // With the link left out, tor becomes an ordinary folder and takes the note that was meant to go
  // outside.
  expect(readFileSync(join(folder, "tor/a.md"), "utf8")).toBe("hinaus");
  expect(readFileSync(join(folder, "Dach.md"), "utf8")).toBe("Ziegel\n");
  expect(outside.files()).toEqual([]);
});

test("of a damaged backup everything readable comes back, once the user agrees", async () => {
  // One wrong checksum and two files that the archive doesn't hold. The path that climbs out is
  // merely listed, never used as a place to write.
  const manifest = JSON.stringify({
    schemaVersion: 2,
    files: { "b.md": "falsch", "fehlt.md": "", "../../x": "" },
  });
  const files = { [CONFIG]: "{}", "a.md": "kaputt", "b.md": "verändert", "c.md": "heil" };
  const zip = await createTestArchive({ ...files, ".wiki-backup-manifest.json": manifest });
  const parent = createTestWiki();
  const corruptFiles = ["b.md", "fehlt.md", "../../x"];
  const restore = (allowCorrupt = false) =>
    restoreBackupToNewFolder(zip, parent.path, { allowCorrupt });
  await expect(restore()).rejects.toMatchObject({
    code: "RESTORE_CHECKSUM_MISMATCH",
    corruptFiles,
  });

  const bytes = readFileSync(zip);
  // The first a.md is the name in the header at the data, so the byte right behind its four
  // letters is hit.
  bytes.writeUInt8(0xff, bytes.indexOf("a.md") + 4);
  writeFileSync(zip, bytes);
  // The archive's own damage is now reported in place of the checksums, and no files are named.
  const failure = { code: "BACKUP_ZIP_INTEGRITY", corruptFiles: [] };
  await expect(restore()).rejects.toMatchObject(failure);
  expect(readdirSync(parent.path)).toEqual([]);

  const folder = await restore(true);
  expect(readdirSync(folder).sort()).toEqual([CONFIG, REPORT, "c.md"]);
  const lines = readFileSync(join(folder, REPORT), "utf8").split("\n");
  // Two lines of introduction come first. The empty string at the end stems from the closing line
  // break.
  expect(lines.slice(2)).toEqual(["a.md", ...corruptFiles, ""]);
});

// The header at the data takes 30 bytes and the name 17, so byte 50 lies in the content. Byte 42
// of a directory entry begins the offset of the data. With a readable .bak its settings are used;
// without one the wiki starts from a default configuration.
test.each([
  ["its data", "PK\x03\x04", 50, {}, { schemaVersion: 1 }],
  [
    "its data",
    "PK\x03\x04",
    50,
    { [`${CONFIG}.bak`]: '{"wikiName":"Meins"}' },
    { wikiName: "Meins" },
  ],
  ["its place in the directory", "PK\x01\x02", 42, {}, { schemaVersion: 1 }],
])(
  "a wiki opens although its configuration has damage in %s",
  async (_where, signature, offset, copy, config) => {
    const manifest = JSON.stringify({ files: { [CONFIG]: "", "a.md": sha256("gut") } });
    const others = { ...copy, "a.md": "gut", ".wiki-backup-manifest.json": manifest };
    const zip = await createTestArchive({ [CONFIG]: '{"wikiName":"neuer"}', ...others });
    const bytes = readFileSync(zip);
    // The configuration is put in first, so the first signature of either kind belongs to it.
    const place = bytes.indexOf(signature, 0, "latin1") + offset;
    bytes.writeUInt8(bytes.readUInt8(place) ^ 4, place);
    writeFileSync(zip, bytes);
    const parent = createTestWiki().path;
    const refusal = restoreBackupToNewFolder(zip, parent);
    await expect(refusal).rejects.toMatchObject({ corruptFiles: [] });
    const folder = await restoreBackupToNewFolder(zip, parent, { allowCorrupt: true });
    expect(requireProjectConfig(folder)).toEqual(config);
    expect(readFileSync(join(folder, "a.md"), "utf8")).toBe("gut");
    // The configuration must be the sole name in the report, right after the introduction.
    expect(readFileSync(join(folder, REPORT), "utf8")).toMatch(/:\n\n\.wiki-config\.json\n$/);
  },
);

test("an encrypted archive is refused, whatever the user agrees to", async () => {
  const wiki = createTestWiki({ [CONFIG]: "{}", "Haus/Dach.md": "Ziegel" });
  // Needs the zip program on the machine; -P encrypts the entries with the given password.
  execFileSync("zip", ["-qr", "-P", "geheim", "wiki.zip", "."], { cwd: wiki.path });
  const parent = createTestWiki();
  for (const allowCorrupt of [false, true]) {
    const restoring = restoreBackupToNewFolder(join(wiki.path, "wiki.zip"), parent.path, {
      allowCorrupt,
    });
    await expect(restoring).rejects.toMatchObject({ code: "RESTORE_ENCRYPTED" });
  }
  expect(parent.files()).toEqual([]);
});

test("a wiki without one readable note is not restored", async () => {
  // The configuration and the picture stay readable, which is not enough: the single note is the
  // one that gets damaged.
  const zip = await createTestArchive({ [CONFIG]: "{}", "bild.png": "heil", "a.md": "kaputt" });
  const bytes = readFileSync(zip);
  bytes.writeUInt8(0xff, bytes.indexOf("a.md") + 4);
  writeFileSync(zip, bytes);
  const parent = createTestWiki();
  const restoring = restoreBackupToNewFolder(zip, parent.path, { allowCorrupt: true });
  await expect(restoring).rejects.toMatchObject({ code: "BACKUP_ZIP_INTEGRITY" });
  expect(parent.files()).toEqual([]);
});

// The numbers are the offset from the signature and the count of bytes to overwrite. In a
// directory entry the size is at 24, the name's length at 28, the data's offset at 42 and the name
// at 46; at the data the name is at 30. Fifty bytes therefore wipe out a whole entry head and four
// letters of the name.
test.each([
  ["the directory's signature", "PK\x01\x02", 0, 1],
  ["the directory's name", "PK\x01\x02", 46, 1],
  ["the length of the directory's name", "PK\x01\x02", 28, 1],
  ["the place that the directory names", "PK\x01\x02", 42, 1],
  ["the size that the directory names", "PK\x01\x02", 24, 1],
  ["a whole piece of the directory", "PK\x01\x02", 0, 50],
  ["the signature at the data", "PK\x03\x04", 0, 1],
  ["the name at the data", "PK\x03\x04", 30, 1],
])(
  "of an export without checksums every lost note is listed: %s",
  async (_where, sign, at, size) => {
    const wiki = createTestWiki({ "Haus/Dach.md": "Ziegel", "Haus/Tür.md": "Eiche", "b.md": "" });
    wiki.write(CONFIG, "{}");
    const zip = join(createTestWiki().path, "export.zip");
    await zipProjectTo(wiki.path, zip, { sanitizeConfig: true });
    const bytes = readFileSync(zip);
    // The name occurs at the data first and in the directory last. From there the search runs
    // backwards to the signature that belongs to it.
    const name = bytes[sign === "PK\x01\x02" ? "lastIndexOf" : "indexOf"]("Haus/Dach.md");
    const start = bytes.lastIndexOf(sign, name, "latin1") + at;
    for (let place = start; place < start + size; place += 1) bytes.writeUInt8(0x41, place);
    writeFileSync(zip, bytes);
    const onNotice = vi.fn();
    const options = { allowCorrupt: true, onNotice };
    const folder = await restoreBackupToNewFolder(zip, createTestWiki().path, options);
    expect(readFileSync(join(folder, REPORT), "utf8").split("\n")).toContain("Haus/Dach.md");
    expect(readdirSync(join(folder, "Haus"))).toEqual(["Tür.md"]);
    expect(onNotice).toHaveBeenCalledWith("damagedArchive");
  },
);

// The end record holds the directory's length at 12 and its start at 16. Byte 9 of a directory
// entry holds the flag for names in UTF-8, which the umlaut depends on. Four bytes before the name
// lies the offset of the data.
test.each([
  ["where the directory begins", "PK\x05\x06", 16],
  ["how long the directory is", "PK\x05\x06", 12],
  ["how the name is written", "PK\x01\x02", 9],
  ["where the configuration lies", ".wiki-config.json", -4],
])("a note comes back although the archive no longer says %s", async (_what, sign, at) => {
  const zip = await createTestArchive({ [CONFIG]: "{}", "Haus/Tür.md": "Eiche" });
  const bytes = readFileSync(zip);
  const place = bytes.lastIndexOf(sign, undefined, "latin1") + at;
  // Flips a single bit, so the value is sure to change whatever it was: the offset 0 of the
  // configuration becomes 8.
  bytes.writeUInt8(bytes.readUInt8(place) ^ 8, place);
  writeFileSync(zip, bytes);
  const options = { allowCorrupt: true };
  const folder = await restoreBackupToNewFolder(zip, createTestWiki().path, options);
  expect(readFileSync(join(folder, "Haus/Tür.md"), "utf8")).toBe("Eiche");
});

// A huge ratio alone is no bomb: 1 GiB out of 1000 bytes passes, 3 GiB out of 10 MB does not. Some
// space must stay free, so 95 of 100 is refused and 90 accepted; with undefined the free space is
// unknown and sets no limit.
test.each([
  [3 * GIB, 10_000_000, undefined, "RESTORE_BOMB"],
  [3 * GIB, GIB, undefined, undefined],
  [GIB, 1000, undefined, undefined],
  [95, 95, 100, "RESTORE_NO_SPACE"],
  [90, 90, 100, undefined],
])("%i bytes out of %i with %s free", (size, zipSize, free, code) => {
  const check = () => checkExtractionBudget([{ isFolder: false, size }], zipSize, free);
  if (code) expect(check).toThrow(expect.objectContaining({ code }));
  else expect(check()).toBe(size);
});

/**
 * Defined after its use, which works because the tests run once the module has loaded; a table of
 * test.each could not call it.
 */
const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");
