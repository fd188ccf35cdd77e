// Serves the pages of plugins at addresses of their own, each plugin an origin for itself. What a page
// may load is bound to its own folder; nothing reaches the network from there.
import { lstatSync, readFileSync, realpathSync, statSync } from "node:fs";
import { extname, join, resolve, sep } from "node:path";
import { isValidPluginId } from "../../common/plugin-id";
import type { PluginStatus } from "../../common/records";

export const PLUGIN_SCHEME = "vrelka-plugin";
export const SDK_PATH = "/__sdk.js";
export const THEME_PATH = "/__theme.css";
export const GUARD_PATH = "/__guard.js";
/** The fonts of the application, which its sheet for plugins names. */
const FONT_PATH = /^\/__fonts\/([\w-]+\.(woff2|ttf))$/;
export const MAX_FILE_BYTES = 5 * 1024 * 1024;

export const MIME_TYPES: Readonly<Record<string, string>> = Object.freeze({
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
});

/** In a sandboxed frame 'self' matches nothing: each plugin's own address takes its place. */
export const PLUGIN_CSP = [
  "default-src 'none'",
  "script-src 'self'",
  "worker-src 'none'",
  "child-src 'none'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data:",
  "font-src 'self'",
  "connect-src 'none'",
  "frame-src 'none'",
  "object-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
].join("; ");

/** Connections between browsers, which no content policy knows of. */
export const GUARD_NAMES: readonly string[] = Object.freeze([
  "RTCPeerConnection",
  "webkitRTCPeerConnection",
  "RTCIceTransport",
]);

/**
 * Runs before every script of a plugin. An empty frame can be made in spite of the policy; its window
 * would bring back all that was taken away here.
 */
export const GUARD_SCRIPT = `(() => {
  "use strict";
  const attempt = (step) => { try { step(); } catch {} };
  const close = (owner, name, value) => {
    attempt(() => { delete owner[name]; });
    attempt(() => Object.defineProperty(owner, name, { value, writable: false, configurable: false }));
  };
  for (const name of ${JSON.stringify(GUARD_NAMES)}) close(window, name, undefined);
  for (const type of ["HTMLIFrameElement", "HTMLFrameElement", "HTMLObjectElement"]) {
    const shared = window[type] && window[type].prototype;
    if (!shared) continue;
    for (const name of ["contentWindow", "contentDocument"]) {
      attempt(() => Object.defineProperty(shared, name, { get: () => null, configurable: false }));
    }
    close(shared, "getSVGDocument", () => null);
  }
  close(window, "frames", undefined);
})();
`;

const GUARD_TAG = `<script src="${GUARD_PATH}"></script>`;
/** On one line, so that the plugin's own line numbers stay. */
const GUARD_PREFIX = `;${GUARD_SCRIPT.trim().replace(/\s*\n\s*/g, " ")}`;
/** One piece of what may stand before the first statement. */
const BLANK_OR_COMMENT = /\s+|\/\/.*|\/\*[\s\S]*?\*\//y;
const USE_STRICT = /^(["'])use strict\1/;
const BYTE_ORDER_MARK = "\ufeff";

export interface PluginRequest {
  method?: string;
  /** The plugin's identifier, as the address names it. */
  host: string;
  /** Percent-decoded. */
  path: string;
}

export interface PluginResponse {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array;
  /** Takes the place of the body: whoever sends the answer reads it by itself. */
  file?: string;
}

export interface SchemeServices {
  getPluginsDir(): string;
  getPlugin(id: string): { status: PluginStatus } | null;
  readSdk(): Uint8Array;
  readTheme?(): Uint8Array;
  readFont?(name: string): Uint8Array;
}

/** Keeps nothing: a plugin that was switched off gets its next file refused. */
export function createPluginProtocolHandler(services: SchemeServices) {
  return ({ method = "GET", host, path }: PluginRequest): PluginResponse => {
    if (method !== "GET") return textResponse(405, "Nicht erlaubt");
    if (services.getPlugin(host)?.status !== "enabled") return notFound();
    const respond = (type: string, body: string | Uint8Array, file?: string): PluginResponse => ({
      status: 200,
      headers: { "content-type": MIME_TYPES[type] ?? type, ...responseHeaders(host) },
      body: typeof body === "string" ? Buffer.from(body) : body,
      ...(file && { file }),
    });
    try {
      if (path === SDK_PATH) return respond(".js", guardScript(decode(services.readSdk())));
      if (path === THEME_PATH && services.readTheme) return respond(".css", services.readTheme());
      if (path === GUARD_PATH) return respond(".js", GUARD_SCRIPT);
      const [, font, format] = FONT_PATH.exec(path) ?? [];
      if (font && services.readFont) return respond(`font/${format}`, services.readFont(font));
      const file = resolvePluginFile(services.getPluginsDir(), host, path);
      const type = file ? extname(file).toLowerCase() : "";
      if (!file || !Object.hasOwn(MIME_TYPES, type)) return notFound();
      if (statSync(file).size > MAX_FILE_BYTES) return textResponse(413, "Datei zu groß");
      if (type === ".html") return respond(type, injectGuard(readFileSync(file, "utf8")));
      if (type === ".js") return respond(type, guardScript(readFileSync(file, "utf8")));
      return respond(type, "", file);
    } catch {
      return notFound();
    }
  };
}

export function textResponse(status: number, text: string): PluginResponse {
  return {
    status,
    headers: { "content-type": MIME_TYPES[".txt"] ?? "", ...responseHeaders("") },
    body: Buffer.from(text),
  };
}

/** The real path of a file of the plugin; null for everything hidden, linked or outside. */
export function resolvePluginFile(
  pluginsDir: string,
  pluginId: string,
  path: string,
): string | null {
  if (!isValidPluginId(pluginId) || /[\0\\]/.test(path)) return null;
  if (path.split("/").some((segment) => segment.startsWith("."))) return null;
  const root = join(pluginsDir, pluginId);
  const file = resolve(root, `./${path}`);
  if (!file.startsWith(root + sep)) return null;
  try {
    if (!lstatSync(file).isFile()) return null;
    const real = realpathSync(file);
    return real.startsWith(realpathSync(root) + sep) ? real : null;
  } catch {
    return null;
  }
}

/** The text of a script with the guard in front, in strict mode when it was in strict mode. */
export function guardScript(source: string): string {
  const [mark, text] = splitMark(source);
  const directive = beginsStrict(text) ? "'use strict';" : "";
  return mark + directive + GUARD_PREFIX + text;
}

/** Piece by piece: a pattern for all of them would try every way to divide a line of slashes. */
function beginsStrict(text: string): boolean {
  let start = 0;
  while (BLANK_OR_COMMENT.test(text)) start = BLANK_OR_COMMENT.lastIndex;
  return USE_STRICT.test(text.slice(start, start + 12));
}

/** The guard comes first in a page, but after the declaration that decides how it is laid out. */
export function injectGuard(html: string): string {
  const [mark, text] = splitMark(html);
  const head = /^\s*<!doctype[^>]*>/i.exec(text)?.[0] ?? "";
  return mark + head + GUARD_TAG + text.slice(head.length);
}

function notFound(): PluginResponse {
  return textResponse(404, "Nicht gefunden");
}

/** Refusals carry them too. Names that are looked up ahead of time could carry texts out. */
function responseHeaders(pluginId: string): Record<string, string> {
  const own = isValidPluginId(pluginId) ? `${PLUGIN_SCHEME}://${pluginId}` : "'none'";
  return {
    "content-security-policy": PLUGIN_CSP.replaceAll("'self'", own),
    "x-content-type-options": "nosniff",
    "x-dns-prefetch-control": "off",
    "cache-control": "no-store",
    // Fonts are read as by a stranger, since a sandboxed frame has no origin.
    "access-control-allow-origin": "*",
  };
}

function splitMark(text: string): [mark: string, rest: string] {
  return text.startsWith(BYTE_ORDER_MARK) ? [BYTE_ORDER_MARK, text.slice(1)] : ["", text];
}

function decode(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString("utf8");
}
