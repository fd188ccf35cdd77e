/*
 * Feeds the folder listing made-up WebDAV answers and checks that entries come out the same
 * however the bytes are cut, and that a broken or endless answer fails instead of passing for a
 * short list. Most cases build XML from `HEAD`, `response` and `END`, cut or prolong it with a
 * generator, and pass it through `list` to `listRemoteFolder`. The last two go through
 * `listRemoteFiles`, which walks folders itself, and the final one asks a running Apache.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { WebDAVClient } from "webdav";
import { tMain } from "../../i18n/main/i18n-main";
import { listRemoteFiles } from "./remote-files";
import { listRemoteFolder } from "./remote-listing";
import { startApache } from "./test-server";
import { createSecureWebDavClient } from "./webdav-client";

const HEAD = '<?xml version="1.0"?>\n<D:multistatus xmlns:D="DAV:">\n';
const END = "</D:multistatus>\n";

/**
 * A slash at the end of `href` makes the entry a folder; `more` adds properties beside that.
 */
function response(href: string, more = ""): string {
  const kind = href.endsWith("/") ? "<D:resourcetype><D:collection/></D:resourcetype>" : "";
  const found = `<D:propstat><D:prop>${kind}${more}</D:prop><D:status>HTTP/1.1 200 OK</D:status></D:propstat>`;
  return `<D:response><D:href>${href}</D:href>${found}</D:response>\n`;
}

/** Comes in pieces that end within tags and letters. */
async function* inPieces(answer: string, length: number) {
  // Cut after encoding, so that the two bytes of "Ü" can land in different pieces and the decoder
  // has to join them.
  const bytes = new TextEncoder().encode(answer);
  for (let start = 0; start < bytes.length; start += length) {
    yield bytes.subarray(start, start + length);
  }
}

/**
 * Without `count` the spaces never stop, so a test ends only if the listing gives up by itself.
 */
async function* withSpaces(answer: string, length: number, count = Number.POSITIVE_INFINITY) {
  yield new TextEncoder().encode(answer);
  for (let piece = 0; piece < count; piece += 1) yield new Uint8Array(length).fill(32);
}

async function list(body: AsyncIterable<Uint8Array>): Promise<string[]> {
  const client = { customRequest: async () => ({ body }) } as unknown as WebDAVClient;
  const entries = await listRemoteFolder(client, "/A", true);
  return entries.map(({ filename, type }) => `${type} ${filename}`);
}

test.each([1, 7, 200, 100_000])(
  "a listing that arrives in pieces of %i bytes is whole",
  async (length) => {
    const misleading = "<D:displayname><![CDATA[<D:response>]]></D:displayname>";
    // At about 185 characters each, these come to some 74,000, more than twice the 32,768 gathered
    // before the text is looked at. Short pieces are thus parsed in several parts.
    const others = Array.from({ length: 400 }, (_, number) => `/A/${number}.md`);
    const entries = [
      response("/A/"),
      response("/A/B/"),
      response("https://example.org/A/%C3%9Cbung%20&amp;%20Ziel.md"),
      response("/A/B/Übung.md"),
      response("/A/c.md").replace("<D:response>", '<D:response xmlns:x="x">'),
      response("/A/d.md", misleading),
      response("/A/e.md"),
      ...others.map((path) => response(path, misleading)),
    ];
    const expected = [
      "directory /A/B",
      "file /A/Übung & Ziel.md",
      "file /A/B/Übung.md",
      "file /A/c.md",
      "file /A/d.md",
      "file /A/e.md",
      ...others.map((path) => `file ${path}`),
    ];
    // Put before the first entry too, where taking it for a tag would spoil the head that is set
    // before every parsed part.
    const comment = "<!-- <D:response> -->";
    for (const head of [HEAD, HEAD + comment]) {
      const answer = head + entries.join(comment) + END;
      expect(await list(inPieces(answer, length))).toEqual(expected);
    }
  },
);

test("an empty folder has no files, and a listing that leaves some out is refused", async () => {
  expect(await list(inPieces(`${HEAD}${END}`, 7))).toEqual([]);
  expect(await list(inPieces('<multistatus xmlns="DAV:"/>', 7))).toEqual([]);
  // It has a status of its own and no `propstat`, so its contents are unknown although the answer
  // is complete.
  const refused =
    "<D:response><D:href>/A/B/</D:href><D:status>HTTP/1.1 403</D:status></D:response>";
  const both = response("/A/b.md") + response("/A/c.md");
  // The status matters: on 501 `listRemoteFiles` turns to listing level by level.
  for (const answer of [HEAD, `${HEAD}${both}`, `${HEAD}${both}${refused}${END}`]) {
    await expect(list(inPieces(answer, 7))).rejects.toMatchObject({ status: 501 });
  }
  await expect(list(inPieces("<html><body>Guten Tag</body></html>", 7))).rejects.toThrow();
});

// Each look at least doubles the text kept, so it passes the 1,048,576 characters allowed after
// some thirty pieces at the latest.
test.each(["", HEAD, `${HEAD}<D:response>`])("an endless answer is left: %j", async (beginning) => {
  await expect(list(withSpaces(beginning, 50_000))).rejects.toMatchObject({ status: 501 });
});

// Each beginning stays just below that limit, such as 80,000 × 12 = 960,000 characters. Searching
// it again for each of the 5000 single bytes would take billions of steps; the next look has to
// wait for as much new text as is kept.
test.each([
  ["a comment without an end", `${HEAD}<!-- ${"<D:response ".repeat(80_000)}`],
  ["names that only begin like an entry", `${HEAD}<D:response>${"<D:responsed ".repeat(70_000)}`],
  ["a tag without an end", `<${":multistatus".repeat(80_000)}`],
])("%s holds up nobody, also when single bytes follow", async (_what, beginning) => {
  const start = performance.now();
  await expect(list(withSpaces(beginning, 1, 5000))).rejects.toThrow();
  expect(performance.now() - start).toBeLessThan(3000);
});

test("a server that goes on naming new folders is left", async () => {
  const names = Array.from({ length: 100 }, (_, number) => number);
  // Each folder asked for adds 100, so after 200 answers 1 + 200 × 100 = 20,001 are known, one
  // more than allowed.
  const customRequest = async (folder: string) => {
    const answer = HEAD + names.map((name) => response(`${folder}${name}/`)).join("") + END;
    return { body: inPieces(answer, 50_000) };
  };
  const client = { customRequest } as unknown as WebDAVClient;
  await expect(listRemoteFiles(client)).rejects.toThrow(tMain("err.sync.tooManyFolders"));
});

test("a real server lists its 10,000 files", async () => {
  const server = await startApache();
  onTestFinished(server.stop);
  for (let folder = 0; folder < 10; folder += 1) {
    const path = join(server.files ?? "", `Übung ${folder}`);
    mkdirSync(path);
    for (let note = 0; note < 1000; note += 1) writeFileSync(join(path, `${note}.md`), "Text");
  }
  const files = await listRemoteFiles(createSecureWebDavClient(server.url, "", "", true));
  // Counted by distinct names, so that a file listed twice can't make up for a missing one.
  expect(new Set(files.map(({ filename }) => filename)).size).toBe(10_000);
  expect(files.find(({ filename }) => filename === "/Übung 9/999.md")).toMatchObject({ size: 4 });
});
