/*
 * Spoils or shapes small archives and expects the validation to accept or refuse each for a stated
 * reason. A row of the damage table carries a function from a whole archive to a broken one, so
 * one test body serves the whole table. The later tests turn to clashing names, overlapping data,
 * the place of the configuration, ZIP64 and the cache, where counted warnings show how often a
 * file was really checked.
 */
import { createWriteStream, readFileSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { expect, test, vi } from "vitest";
import { ZipFile } from "yazl";
import { createTestArchive } from "../../basics/main/test-archive";
import { createTestWiki } from "../../wiki/main/test-wiki";
import {
  validateExistingBackup,
  validateVrelkaWikiBackup,
  validateZipArchive,
} from "./backup-validation";

const CONFIG = ".wiki-config.json";
const INVALID = "BACKUP_ZIP_INVALID";
const UNSUPPORTED = "BACKUP_ZIP_UNSUPPORTED";
const INTEGRITY = "BACKUP_ZIP_INTEGRITY";

/** Offsets count from the signature; a negative one from the end of the archive. */
const DAMAGES: [string, (zip: Buffer) => Buffer, string, RegExp][] = [
  ["nothing", () => Buffer.alloc(0), INVALID, /ist unvollständig/],
  [
    "a byte at the end",
    (zip) => Buffer.concat([zip, zip.subarray(0, 1)]),
    INVALID,
    /ZIP-Abschluss/,
  ],
  ["a missing end", (zip) => zip.subarray(0, -30), INVALID, /ZIP-Abschluss/],
  ["a second part", change("PK\x05\x06", 4, 1), UNSUPPORTED, /Mehrteilige/],
  ["another count", change("PK\x05\x06", 10, 9), INVALID, /Anzahl oder Länge/],
  ["two names for a file", change("PK\x03\x04", 30, 0x58), INVALID, /stimmen nicht überein/],
  ["data beyond the end", change("PK\x01\x02", 22, 1), INVALID, /gültigen Datenbereichs/],
  ["another size", change("PK\x01\x02", 24, 3), INTEGRITY, /entpackte Größe von .* inkonsistent/],
  ["another checksum", change("PK\x01\x02", 16, 0), INTEGRITY, /Prüfsumme von/],
  ["changed data", change("PK\x03\x04", 47, 0xff), INTEGRITY, /Nutzdatenprüfung/],
];

test.each(DAMAGES)("an archive with %s is refused", async (_damage, damage, code, message) => {
  // The configuration comes first because the table writes behind the first place of a signature.
  // Its name has 17 characters and a local header 30 fixed bytes, so offset 30 hits the name and
  // 47 the first byte of data. Its 40 bytes contradict a recorded size of 3, as two entries
  // contradict a count of 9.
  const path = await createTestArchive({ [CONFIG]: "{}".repeat(20), "a.md": "Notiz ".repeat(99) });
  writeFileSync(path, damage(readFileSync(path)));
  const refusal = { code, message: expect.stringMatching(message) };
  await expect(validateZipArchive(path)).rejects.toMatchObject(refusal);
});

// A pair meets in one path once slashes, Unicode form, a closing slash and dot segments are evened
// out: x/../a.md and ./a.md both lead to a.md.
test.each([
  ["a/b.md", "a\\b.md"],
  ["\u00e4.md", "a\u0308.md"],
  ["notes/", "notes"],
  ["x/../a.md", "./a.md"],
])("%j and %j would become one file", async (first, second) => {
  const path = await createTestArchive({ [first]: "", [second]: "" });
  const refusal = { code: INTEGRITY, duplicatePath: true };
  await expect(validateZipArchive(path)).rejects.toMatchObject(refusal);
});

test("entries that share their data are refused", async () => {
  // Equal contents give both files the same checksum and sizes, so the redirected directory entry
  // fits the first file's header and the overlap is what remains to be found.
  const path = await createTestArchive({ "a.md": "Notiz".repeat(99), "b.md": "Notiz".repeat(99) });
  const zip = readFileSync(path);
  const directory = zip.indexOf("PK\x01\x02", 0, "latin1");
  // Both directory entries now lead to the first file, which has to have the second one's name too.
  zip.writeUInt32LE(0, zip.indexOf("PK\x01\x02", directory + 4, "latin1") + 42);
  // The search starts at the directory, so the local header of b.md keeps its name. Both names
  // have four letters, so nothing behind them shifts.
  zip.write("a.md", zip.indexOf("b.md", directory));
  writeFileSync(path, zip);
  await expect(validateZipArchive(path)).rejects.toThrow(/Überlappender Eintrag/);
});

test("only an archive with a configuration at its root is a backup", async () => {
  const path = await createTestArchive({ "Haus/": "", [`Haus/${CONFIG}`]: "{}" });
  expect(await validateZipArchive(path)).toMatchObject({ entries: 2, hasProjectConfig: false });
  await expect(validateVrelkaWikiBackup(path)).rejects.toMatchObject({ code: INVALID });
});

test("archives with more entries than the format once knew, and those of other programs", async () => {
  // A 16-bit count ends at 65,535. The closing slashes make folders, which are passed over without
  // reading; the configuration is entry 66,001.
  const names = Array.from({ length: 66_000 }, (_, index) => [`${index}/`, ""]);
  const large = await createTestArchive(Object.fromEntries([...names, [CONFIG, "{}"]]));
  expect(await validateVrelkaWikiBackup(large)).toMatchObject({ entries: 66_001 });

  const foreign = new ZipFile();
  foreign.addBuffer(Buffer.from("{}"), CONFIG, { compress: false });
  foreign.addFile(large, "film.mp4", { forceZip64Format: true });
  foreign.end({ forceZip64Format: true, comment: "von woanders" });
  const path = join(createTestWiki().path, "foreign.zip");
  await pipeline(foreign.outputStream, createWriteStream(path));
  const uncompressedBytes = statSync(large).size + 2;
  expect(await validateVrelkaWikiBackup(path)).toMatchObject({ entries: 2, uncompressedBytes });
});

test("an unchanged file is checked once, also when it is damaged", async () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const path = await createTestArchive({ "a.md": "" });
  const validate = () => validateExistingBackup(path, statSync(path));
  // The second call comes before the first has settled and gets the same promise, because the
  // cache stores the promise and not its result.
  const outcomes = await Promise.all([validate(), validate()]);
  expect(outcomes.map(({ valid }) => valid)).toEqual([false, false]);
  expect(warn).toHaveBeenCalledTimes(1);
  // The content stays as it is, but the new modification time gives a new cache key, so the next
  // call checks and warns again.
  utimesSync(path, 1, 1);
  await validate();
  expect(warn).toHaveBeenCalledTimes(2);
});

/** Writes one byte behind the first place of a signature. */
function change(signature: string, offset: number, byte: number) {
  return (zip: Buffer) => {
    zip.writeUInt8(byte, zip.indexOf(signature, 0, "latin1") + offset);
    return zip;
  };
}
