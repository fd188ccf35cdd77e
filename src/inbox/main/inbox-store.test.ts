/*
 * Sends clips through receiving, listing, reading and deleting, and compares both the answers and
 * the files that are left in a wiki from createTestWiki. The fixtures PAGE and IMAGE are untidy on
 * purpose, and single tests replace only the field they are about. Refusals are recognised by
 * parts of the German messages. Where a broken entry or a failed cleanup is expected, console.warn
 * is replaced for that time and restored afterwards.
 */
import { readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { sanitizeImageClipFileName } from "./clip-checks";
import {
  deleteIncoming,
  getIncoming,
  getIncomingImagePreview,
  loadIncoming,
} from "./incoming-store";
import { receiveWebClip } from "./receive-clip";

/**
 * The preview has to give back exactly this text, so the image must be stored without any change
 * to its bytes.
 */
const PNG =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";
/**
 * The spaces around the title and the capital in the host have to go, while the content has to
 * stay as it is, with its space, markup, braces and line break.
 */
const PAGE = { title: " Rosen ", url: "https://Garten.example", content: " <b>{title}</b>\n" };
/**
 * Nearly every field needs care: a space before the type, a script as image address, a date that
 * is none, and a file name with a path and an ending that contradicts the PNG data.
 */
const IMAGE = {
  type: " Image",
  captureMode: "images",
  pageTitle: "Garten",
  url: "https://garten.example/a",
  imageUrl: "javascript:alert(1)",
  createdAt: "neulich",
  imageData: { mimeType: "image/png", base64: PNG, fileName: "../Rote/Rose: eins.jpeg" },
};
/**
 * Has the form of a valid id, so it passes the id check and the request gets as far as the file.
 */
const MISSING = "11111111-1111-4111-8111-111111111111";

test("a clip becomes an entry, keeps its text, and is gone after it was deleted", () => {
  const { path, read, files } = createTestWiki();
  // Listing an inbox that doesn't exist yet creates its folder and the marker file.
  expect(loadIncoming(path)).toEqual([]);
  expect(read("incoming/.vrelka-wiki-incoming")).toBe("Vrelka-Wiki Eingang\n");

  // The "x" must not become the id: the store accepts only UUIDs, and reading the entry by its id
  // below would fail.
  const entry = receiveWebClip(path, { ...PAGE, captureMode: "Selection", id: "x", createdAt: 1 });
  expect(Object.keys(entry)).toEqual(
    "id title url content type captureMode createdAt updatedAt".split(" "),
  );
  expect(entry).toMatchObject({ title: "Rosen", url: "https://garten.example/", type: "webpage" });
  expect(entry.content).toBe(PAGE.content);
  expect(getIncoming(path, ` ${entry.id} `)).toEqual(entry);

  expect(deleteIncoming(path, entry.id)).toEqual({ deleted: true, attachmentCleanupFailed: false });
  // Deleting twice is no error. The second answer says nothing about attachments, as none were
  // looked for.
  expect(deleteIncoming(path, entry.id)).toEqual({ deleted: false });
  expect(files("incoming")).toEqual(["incoming/.vrelka-wiki-incoming"]);
});

test("a list holds the beginning of long texts, and the entry all of it", () => {
  const { path } = createTestWiki();
  const content = `\n  Rosen ${"x".repeat(100_000)}`;
  const { id } = receiveWebClip(path, { ...PAGE, content });
  const [listed] = loadIncoming(path);
  // The leading white space goes first, then 1000 characters are kept: "Rosen " takes 6 and leaves
  // 994 for the x.
  expect(listed?.content).toMatch(/^Rosen x{990,994}$/);
  expect(getIncoming(path, id).content).toBe(content);
});

test("an image stays in the folder of its entry, whatever its name says", () => {
  const { path, files } = createTestWiki();
  const entry = receiveWebClip(path, IMAGE);
  // Each slash and the colon become "-", so the name can't lead out of the folder, and the ending
  // follows the image type instead of the given ".jpeg".
  const name = "..-Rote-Rose- eins.png";
  expect(files("incoming/files")).toEqual([`incoming/files/${entry.id}/${name}`]);
  expect(entry).toMatchObject({ title: name, source: { title: "Garten" } });
  expect(entry).not.toHaveProperty("imageUrl");
  expect(entry).not.toHaveProperty("capturedAt");
  expect(getIncomingImagePreview(path, entry.id)).toEqual({
    fileName: name,
    mimeType: "image/png",
    dataUrl: `data:image/png;base64,${PNG}`,
  });
  deleteIncoming(path, entry.id);
  expect(files("incoming")).toEqual(["incoming/.vrelka-wiki-incoming"]);
});

test("a page's title becomes one line of readable length", () => {
  const { path } = createTestWiki();
  const title = `Rosen\n\tim\u0000 Mai${" 🌹".repeat(100_000)}`;
  for (const clip of [
    { ...PAGE, title },
    { ...IMAGE, pageTitle: title },
  ]) {
    const entry = receiveWebClip(path, clip);
    // Only the image has a pageTitle; its title is the file name. "Rosen im Mai" has 12 UTF-16
    // units and each rose with its space 3, so 96 roses make 300. With the u flag, a rose cut in
    // half at the end would not match.
    expect(entry.pageTitle ?? entry.title).toMatch(/^Rosen im Mai( 🌹){95,96}$/u);
  }
});

test("files of entries that lie behind a link are neither written nor deleted", () => {
  const { path, write, files } = createTestWiki();
  const { id } = receiveWebClip(path, PAGE);
  write(`anderswo/${id}/Bild.png`, "");
  // The link takes the place of the folder for attachments, and its target already holds a folder
  // named after the entry.
  symlinkSync(join(path, "anderswo"), join(path, "incoming/files"));
  expect(() => receiveWebClip(path, IMAGE)).toThrow("Symbolische Verknüpfungen");
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // The entry file is removed before the attachments are tried, so the entry counts as deleted
  // although the cleanup fails.
  expect(deleteIncoming(path, id)).toEqual({ deleted: true, attachmentCleanupFailed: true });
  warn.mockRestore();
  expect(files("anderswo")).toEqual([`anderswo/${id}/Bild.png`]);
});

// A missing name gets a default, and a run of forbidden characters becomes a single "-". The 119
// characters of the last case are fewer than the 120 kept above, so only their 357 bytes can
// shorten them; 60 of them take 180.
test.each([
  [undefined, "Webbild.png"],
  ["???", "-.png"],
  ["a".repeat(130), `${"a".repeat(120)}.png`],
  // Three bytes each: the file system would refuse the whole name.
  ["薔".repeat(119), `${"薔".repeat(60)}.png`],
])("the image name %j is stored as %j", (given, stored) => {
  expect(sanitizeImageClipFileName(given)).toBe(stored);
});

const imageWith = (data: object) => ({ ...IMAGE, imageData: { ...IMAGE.imageData, ...data } });
// The "ä" takes two bytes, so that text has about 9.2 MiB. The quotation marks have 9 MiB and get
// past that check, but JSON escapes each one, which doubles them to 18 MiB. Four base64 characters
// hold three bytes, so the huge image has 6 MiB and 3 bytes.
test.each([
  ["no object", [], "Eingang-Daten müssen als Objekt übergeben werden."],
  ["no title", { ...PAGE, title: " " }, "Web-Clips benötigen einen Titel."],
  ["a script", { ...PAGE, url: "javascript:1" }, "nur HTTP- oder HTTPS-URLs"],
  ["a file", { ...IMAGE, url: "file:///etc/passwd" }, "nur HTTP- oder HTTPS-URLs"],
  ["no address", { ...PAGE, url: "garten" }, "Die Web-Clip-URL ist ungültig."],
  ["an empty page", { ...PAGE, content: " ", captureMode: "page" }, "Der Seiteninhalt ist leer."],
  ["a long text", { ...PAGE, content: "ä".repeat(4.6 * 2 ** 20) }, "Seiteninhalt ist zu groß"],
  ["a text that grows", { ...PAGE, content: '"'.repeat(9 * 2 ** 20) }, "Ungültige Eingabe."],
  ["broken data", imageWith({ base64: "ab\ncd===" }), "ungültige Bilddaten"],
  ["another format", imageWith({ base64: "/9j/4AAQSkZJRgAB" }), "keine gültige PNG-Datei"],
  ["a huge image", imageWith({ base64: "AAAA".repeat(2 ** 21 + 1) }), "Bild ist zu groß"],
])("a clip with %s is refused and leaves nothing behind", (_what, clip, message) => {
  const { path, files } = createTestWiki();
  expect(() => receiveWebClip(path, clip)).toThrow(message);
  // The marker may remain, since the inbox can be set up before a clip is refused.
  expect(files().filter((file) => !file.endsWith(".vrelka-wiki-incoming"))).toEqual([]);
});

test("the newest entry comes first, and one that is broken hides no other", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const wiki = createTestWiki();
  const { path, write } = wiki;
  // Creates the inbox with its marker. If the files below were written first, the folder would be
  // taken for the user's own and refused.
  loadIncoming(path);
  write("incoming/a.json", '{"id":"alt"}');
  write("incoming/b.json", '{"id":"neu","updatedAt":"2026-02-01"}');
  write("incoming/c.json", '{"id":"früher","createdAt":"2026-01-01"}');
  write("incoming/d.json", "[]");
  write(`incoming/${MISSING}.json`, "{");
  // An entry without updatedAt is sorted by createdAt, and one with neither comes last. The two
  // warnings belong to the list "[]" and to the unfinished "{".
  expect(loadIncoming(path).map(({ id }) => id)).toEqual(["neu", "früher", "alt"]);
  expect(warn).toHaveBeenCalledTimes(2);
  // The new text is exactly as long as the old one, so the file's size alone doesn't show that the
  // remembered entry is out of date.
  write("incoming/b.json", '{"id":"neu","updatedAt":"2025-02-01"}');
  expect(loadIncoming(path).map(({ id }) => id)).toEqual(["früher", "neu", "alt"]);
  expect(() => getIncoming(path, MISSING)).toThrow();
  // Refused by the form of the id, before a path is built from it.
  expect(() => getIncoming(path, "../../.wiki-config")).toThrow("Ungültige Eingang-ID.");
  warn.mockRestore();
});

test("a folder of the user's own is left alone", () => {
  // A folder without the marker file belongs to the user, so not even the marker may be added to
  // it.
  const { path, files } = createTestWiki({ "incoming/Post/Brief.md": "Text" });
  expect(() => receiveWebClip(path, PAGE)).toThrow('Der Ordner "incoming" wird bereits');
  expect(files()).toEqual(["incoming/Post/Brief.md"]);
  const other = createTestWiki();
  writeFileSync(join(other.path, "incoming"), "Text");
  expect(() => loadIncoming(other.path)).toThrow("Der Eingang-Speicherpfad ist kein Ordner.");
  expect(readFileSync(join(other.path, "incoming"), "utf8")).toBe("Text");
});
