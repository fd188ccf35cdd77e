import { expect, test } from "vitest";
import type { WebDAVClient } from "webdav";
import { listRemoteFolder } from "./remote-listing";

const HEAD = '<?xml version="1.0"?>\n<D:multistatus xmlns:D="DAV:">\n';
const END = "</D:multistatus>\n";

function response(href: string, more = ""): string {
  const kind = href.endsWith("/") ? "<D:resourcetype><D:collection/></D:resourcetype>" : "";
  const found = `<D:propstat><D:prop>${kind}${more}</D:prop><D:status>HTTP/1.1 200 OK</D:status></D:propstat>`;
  return `<D:response><D:href>${href}</D:href>${found}</D:response>\n`;
}

/** Comes in pieces that end within tags and letters. */
function list(answer: string, length = 7, isEndless = false): Promise<string[]> {
  const bytes = new TextEncoder().encode(answer);
  async function* body() {
    for (let start = 0; start < bytes.length; start += length) {
      yield bytes.subarray(start, start + length);
    }
    while (isEndless) yield new Uint8Array(length).fill(32);
  }
  const client = { customRequest: async () => ({ body: body() }) } as unknown as WebDAVClient;
  return listRemoteFolder(client, "/A", true).then((entries) =>
    entries.map(({ filename, type }) => `${type} ${filename}`),
  );
}

test.each([1, 7, 200, 100_000])(
  "a listing that arrives in pieces of %i bytes is whole",
  async (length) => {
    const misleading = "<D:displayname><![CDATA[<D:response>]]></D:displayname>";
    const entries = [
      response("/A/"),
      response("/A/B/"),
      response("https://example.org/A/%C3%9Cbung%20&amp;%20Ziel.md"),
      response("/A/B/Übung.md"),
      response("/A/c.md").replace("<D:response>", '<D:response xmlns:x="x">'),
      response("/A/d.md", misleading),
      response("/A/e.md"),
    ];
    const expected = [
      "directory /A/B",
      "file /A/Übung & Ziel.md",
      "file /A/B/Übung.md",
      "file /A/c.md",
      "file /A/d.md",
      "file /A/e.md",
    ];
    const comment = "<!-- <D:response> -->";
    for (const head of [HEAD, HEAD + comment]) {
      expect(await list(head + entries.join(comment) + END, length)).toEqual(expected);
    }
  },
);

test("an empty folder has no files, and a listing that leaves some out is refused", async () => {
  expect(await list(`${HEAD}${END}`)).toEqual([]);
  expect(await list('<multistatus xmlns="DAV:"/>')).toEqual([]);
  const refused =
    "<D:response><D:href>/A/B/</D:href><D:status>HTTP/1.1 403</D:status></D:response>";
  const both = response("/A/b.md") + response("/A/c.md");
  for (const answer of [HEAD, `${HEAD}${both}`, `${HEAD}${both}${refused}${END}`]) {
    await expect(list(answer)).rejects.toMatchObject({ status: 501 });
  }
  await expect(list("<html><body>Guten Tag</body></html>")).rejects.toThrow();
});

test.each(["", HEAD, `${HEAD}<D:response>`])("an endless answer is left: %j", async (beginning) => {
  await expect(list(beginning, 50_000, true)).rejects.toMatchObject({ status: 501 });
});
