// Answers the addresses of our own schemes: the pages' files by itself, the rest through the back end.
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import Soup from "gi://Soup?version=3.0";
import WebKit from "gi://WebKit2?version=4.1";
import type { AddressRequest, AddressResponse } from "../desktop";
import { join, type Reply } from "../pipe";
import type { HostOptions } from "../protocol";
import { leaveGarbage } from "./garbage";
import { isHugePicture, readSmaller } from "./huge-pictures";
import { OFFERS, takeOffer } from "./incoming-files";
import { waitFor } from "./wait-for";

export const PAGES_SCHEME = "vrelka";
/**
 * `answer` compares the host with "app" written out, so the two must change together.
 */
export const PAGES_ORIGIN = `${PAGES_SCHEME}://app`;

const CONTENT_TYPES: Record<string, string> = {
  css: "text/css; charset=utf-8",
  html: "text/html; charset=utf-8",
  ico: "image/x-icon",
  jpg: "image/jpeg",
  js: "text/javascript; charset=utf-8",
  json: "application/json; charset=utf-8",
  map: "application/json; charset=utf-8",
  png: "image/png",
  svg: "image/svg+xml",
  ttf: "font/ttf",
  txt: "text/plain; charset=utf-8",
  webp: "image/webp",
  woff: "font/woff",
  woff2: "font/woff2",
};

const CHUNK = 1 << 16;
/**
 * Requests of one foreign origin that are answered at the same time.
 */
const MAX_RUNNING = 4;

type AskBackEnd = (
  view: WebKit.WebView | null,
  request: Omit<AddressRequest, "window" | "body">,
  body: Uint8Array,
) => Promise<Reply>;

/**
 * Registers one handler for each scheme. Requests for our own scheme begin at once, those for the
 * others go through `takeTurn` first. Both end up in `answer`, which picks the source: an offer, a
 * file below the pages folder or the back end.
 */
export function serveAddresses(
  context: WebKit.WebContext,
  { pagesFolder, segments, schemes }: HostOptions,
  askBackEnd: AskBackEnd,
): void {
  /** Of foreign pages, by origin: one may ask for thousands of files at once. */
  const lines = new Map<string, { running: number; waiting: WebKit.URISchemeRequest[] }>();
  const security = context.get_security_manager();
  // Only our own pages are reached by fetch and as modules; other schemes keep their origins apart.
  security.register_uri_scheme_as_cors_enabled(PAGES_SCHEME);
  for (const scheme of [PAGES_SCHEME, ...schemes]) {
    security.register_uri_scheme_as_secure(scheme);
    context.register_uri_scheme(scheme, (request) => {
      if (scheme === PAGES_SCHEME) void begin(request);
      else void takeTurn(request);
    });
  }

  // Turns a rejected answer into a failed request. `takeTurn` relies on this: a rejection there
  // would skip the lowering of `running` and cost the origin one of its places.
  const begin = (request: WebKit.URISchemeRequest) =>
    answer(request).catch((error) => fail(request, String(error)));

  // If ten requests of an origin arrive together, the first four calls each start a loop and the
  // other six only join the line, where the loops pick them up. Nothing is awaited between finding
  // the line empty and lowering `running`, so no request can slip in unseen.
  async function takeTurn(request: WebKit.URISchemeRequest): Promise<void> {
    const origin = request.get_uri().split("/", 3).join("/");
    const line = lines.get(origin) ?? { running: 0, waiting: [] };
    lines.set(origin, line);
    line.waiting.push(request);
    if (line.running === MAX_RUNNING) return;
    line.running += 1;
    for (let next = line.waiting.shift(); next; next = line.waiting.shift()) await begin(next);
    line.running -= 1;
  }

  async function answer(request: WebKit.URISchemeRequest): Promise<void> {
    const address = readAddress(request);
    if (!address) return fail(request, "The address cannot be read.");
    // The path begins with a slash, so the first part is empty and skipped.
    const [, segment = "", name = ""] = address.path.split("/");
    if (address.scheme === PAGES_SCHEME && segment === OFFERS) {
      return sendOffer(request, takeOffer(name));
    }
    // Paths whose first part is listed in `segments` belong to the back end, even under our own
    // scheme.
    if (address.scheme === PAGES_SCHEME && !segments.includes(segment)) {
      const file = address.host === "app" && findPageFile(pagesFolder, address.path);
      if (!file) return fail(request, "There is no such file.");
      // Without a known ending the type falls back to plain bytes.
      const extension = file.slice(file.lastIndexOf(".") + 1).toLowerCase();
      const contentType = CONTENT_TYPES[extension] ?? "application/octet-stream";
      return sendFile(request, file, { status: 200, contentType });
    }
    const body = await readBody(request.get_http_body());
    const reply = await askBackEnd(request.get_web_view(), address, body);
    const head = reply.value as Omit<AddressResponse, "body">;
    // The smaller picture may have another type than the file, so its type replaces the one in the
    // head; status and headers stay.
    if (head.file && isHugePicture(head.file)) {
      const { type, bytes } = await readSmaller(head.file);
      return sendBytes(request, bytes, { ...head, contentType: type });
    }
    if (head.file) return sendFile(request, head.file, head);
    sendBytes(request, reply.bytes ?? new Uint8Array(), head);
  }
}

function readAddress(
  request: WebKit.URISchemeRequest,
): Omit<AddressRequest, "window" | "body"> | undefined {
  try {
    // ENCODED leaves the escapes in place, so that the path is decoded just once, below. This
    // happens before `findPageFile` looks at it, which therefore sees "%2e%2e" as "..". A broken
    // escape throws and makes the address unreadable. The query stays encoded.
    const parts = GLib.Uri.parse(request.get_uri(), GLib.UriFlags.ENCODED);
    return {
      scheme: parts.get_scheme(),
      host: parts.get_host() ?? "",
      path: decodeURIComponent(parts.get_path()) || "/",
      query: parts.get_query() ?? "",
      method: request.get_http_method() ?? "GET",
    };
  } catch {
    return undefined;
  }
}

/** The file below the pages folder; hidden names and steps upwards have none. */
function findPageFile(folder: string, path: string): string | undefined {
  const names = path.split("/").slice(1);
  // The test for a leading dot covers ".." too. Empty names come from doubled or trailing slashes,
  // and from "/" alone, so a folder has no file of its own.
  if (names.some((name) => name === "" || name.startsWith(".") || name.includes("\0"))) return;
  return `${folder}/${names.join("/")}`;
}

async function sendOffer(
  request: WebKit.URISchemeRequest,
  offer: ReturnType<typeof takeOffer>,
): Promise<void> {
  const head = { status: 200, contentType: "application/octet-stream" };
  if (!offer) fail(request, "There is no such file.");
  else if ("path" in offer) await sendFile(request, offer.path, head);
  else sendBytes(request, offer.bytes, head);
}

function sendBytes(
  request: WebKit.URISchemeRequest,
  content: Uint8Array,
  head: Omit<AddressResponse, "body">,
): void {
  send(request, Gio.MemoryInputStream.new_from_bytes(content), content.length, head);
  leaveGarbage(content.length);
}

async function sendFile(
  request: WebKit.URISchemeRequest,
  path: string,
  head: Omit<AddressResponse, "body">,
): Promise<void> {
  const file = Gio.File.new_for_path(path);
  // A file that can't be opened rejects here, before any response exists, and `begin` then fails
  // the request.
  const stream = await waitFor(
    (callback) => file.read_async(GLib.PRIORITY_DEFAULT, null, callback),
    (result) => file.read_finish(result),
  );
  // Asks the open stream, not the path, so the size belongs to the very file that is sent.
  const size = stream.query_info("standard::size", null).get_size();
  send(request, stream, size, head);
}

function send(
  request: WebKit.URISchemeRequest,
  stream: Gio.InputStream,
  size: number,
  { status, contentType, headers = {} }: Omit<AddressResponse, "body">,
): void {
  const response = WebKit.URISchemeResponse.new(stream, size);
  const list = Soup.MessageHeaders.new(Soup.MessageHeadersType.RESPONSE);
  list.replace("Content-Type", contentType);
  list.replace("X-Content-Type-Options", "nosniff");
  // These come last and replace, so a header given by the caller wins over the two above.
  for (const [name, value] of Object.entries(headers)) list.replace(name, value);
  response.set_http_headers(list);
  response.set_status(status, null);
  response.set_content_type(contentType);
  request.finish_with_response(response);
}

/**
 * Ends the request with an error instead of a response: the page sees a failed load, not a status
 * of 404.
 */
function fail(request: WebKit.URISchemeRequest, reason: string): void {
  request.finish_error(new GLib.Error(Gio.IOErrorEnum, Gio.IOErrorEnum.NOT_FOUND, reason));
}

async function readBody(stream: Gio.InputStream | null): Promise<Uint8Array> {
  const parts: Uint8Array[] = [];
  // The stream doesn't change, so this only skips a missing body, which gives an empty result. An
  // empty read ends the loop: 150,000 bytes take at least three reads, 65,536 twice and 18,928,
  // and then the empty one.
  while (stream) {
    const part = await waitFor(
      (callback) => stream.read_bytes_async(CHUNK, GLib.PRIORITY_DEFAULT, null, callback),
      (result) => stream.read_bytes_finish(result).toArray(),
    );
    leaveGarbage(part.length);
    if (part.length === 0) break;
    parts.push(part);
  }
  const body = join(parts);
  leaveGarbage(body.length);
  return body;
}
