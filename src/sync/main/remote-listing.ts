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
import { takeTurns } from "../../basics/main/turns";
import { basePathOf, MAX_SYNC_FILE_BYTES } from "./webdav-client";

const LONGEST_ENTRY = 1024 * 1024;
const SMALLEST_PIECE = 32 * 1024;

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
  /** How each entry begins. */
  let opening = "";
  let text = "";
  /** Not looked at yet: what is left of the text is searched again, and a server may send single bytes. */
  let fresh = "";
  let received = 0;
  for await (const piece of body) {
    await nextTurn();
    received += piece.length;
    if (text.length > LONGEST_ENTRY || received > MAX_SYNC_FILE_BYTES) throw incomplete("endless");
    fresh += decoder.decode(piece, { stream: true });
    if (fresh.length < Math.max(SMALLEST_PIECE, text.length)) continue;
    text += fresh;
    fresh = "";
    let tags = withoutQuoted(text);
    if (!opening) {
      const first = /(<(?:[^\s<>/:]+:)?response)[\s>]/.exec(tags);
      if (!first?.[1]) continue;
      if (first.index > SMALLEST_PIECE) throw incomplete("endless");
      opening = first[1];
      head = text.slice(0, first.index);
      text = text.slice(first.index);
      tags = tags.slice(first.index);
    }
    const end = lastEntry(tags, opening);
    if (end === 0) continue;
    yield await parseXML(head + text.slice(0, end));
    text = text.slice(end);
  }
  const rest = head + text + fresh;
  const isBegun = /<(?:[^\s<>/:]+:)?multistatus[\s>]/.test(rest);
  const isWhole = /<(?:\/(?:[^\s<>/:]+:)?multistatus\s*|(?:[^\s<>/:]+:)?multistatus[^<>]*\/)>/.test(
    rest,
  );
  if (isBegun && !isWhole) throw incomplete("broken off");
  yield await parseXML(rest);
}

/** Where the last entry begins, which may not have arrived whole. */
function lastEntry(tags: string, opening: string): number {
  let start = tags.lastIndexOf(opening);
  const isOther = () => !/[\s>]/.test(tags.charAt(start + opening.length));
  while (start > 0 && isOther()) start = tags.lastIndexOf(opening, start - 1);
  return start;
}

/** In a comment, or in text that is marked as such, a tag begins nothing. All else keeps its place. */
function withoutQuoted(text: string): string {
  const quoted = /<!--.*?(?:-->|$)|<!\[CDATA\[.*?(?:\]\]>|$)/gs;
  return text.replace(quoted, ({ length }) => " ".repeat(length));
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
