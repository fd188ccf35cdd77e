// The listing of a server's folder. That of a large wiki holds megabytes, so it is read in pieces,
// between which other requests go on.
import { posix } from "node:path";
import {
  type DAVResult,
  type FileStat,
  parseXML,
  prepareFileFromProps,
  type WebDAVClient,
} from "webdav";
import { takeTurns } from "../../wiki/main/turns";
import { basePathOf } from "./webdav-client";

/** Names every file as the client's own methods take it. The folder itself is left out. */
export async function listRemoteFolder(
  client: WebDAVClient,
  folder: string,
  deep: boolean,
): Promise<FileStat[]> {
  const headers = { Accept: "text/plain,application/xml", Depth: deep ? "infinity" : "1" };
  const answer = await client.customRequest(posix.join(folder, "/"), {
    method: "PROPFIND",
    headers,
  });
  const base = basePathOf(client);
  const entries: FileStat[] = [];
  // The client's type leaves it out.
  const { body } = answer as unknown as { body: AsyncIterable<Uint8Array> };
  for await (const { multistatus } of parseInPieces(body)) {
    for (const { href, propstat } of multistatus.response) {
      if (!propstat) throw incomplete(href);
      const entry = prepareFileFromProps(propstat.prop, filenameOf(href, base));
      const isFolderItself = entry.type === "directory" && entry.filename === folder;
      if (entry.basename && !isFolderItself) entries.push(entry);
    }
  }
  return entries;
}

async function* parseInPieces(body: AsyncIterable<Uint8Array>): AsyncGenerator<DAVResult> {
  const decoder = new TextDecoder();
  const nextTurn = takeTurns();
  let head = "";
  let opening = "";
  let text = "";
  for await (const piece of body) {
    await nextTurn();
    text += decoder.decode(piece, { stream: true });
    if (!opening) {
      const first = /<(?:[^\s<>/]+:)?response(?:\s[^<>]*)?>/.exec(text);
      if (!first) continue;
      opening = first[0];
      head = text.slice(0, first.index);
      text = text.slice(first.index);
    }
    const end = text.lastIndexOf(opening);
    // Inside a comment or a quotation the same letters begin nothing.
    if (end <= 0 || text.includes("<!")) continue;
    yield await parseXML(head + text.slice(0, end));
    text = text.slice(end);
  }
  if (opening && !/<\/(?:[^\s<>/]+:)?multistatus\s*>/.test(text)) throw incomplete("broken off");
  yield await parseXML(head + text);
}

function filenameOf(href: string, base: string): string {
  const path = decodeURIComponent(href.replace(/^https?:\/\/[^/]+/, ""));
  const filename = base === "/" ? path : posix.relative(base, path);
  return `/${filename.replace(/^\/|\/$/g, "")}`;
}

/**
 * Files that a listing leaves out would pass for deleted ones. The status says that the server can't do
 * this: it may still list one folder after the other.
 */
function incomplete(detail: string): Error {
  return Object.assign(new Error(`Incomplete listing: ${detail}`), { status: 501 });
}
