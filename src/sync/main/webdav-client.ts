// Checks the address of a WebDAV server and makes the client that talks to it, and to nobody else.
import { Agent as PlainAgent } from "node:http";
import { Agent, type AgentOptions } from "node:https";
import type { Socket } from "node:net";
import { urlToHttpOptions } from "node:url";
import { fetch } from "@buttercup/fetch";
import { createClient, getPatcher, type WebDAVClient } from "webdav";
import { tMain } from "../../i18n/main/i18n-main";

/** A file is read whole into memory. */
export const MAX_SYNC_FILE_BYTES = 256 * 1024 * 1024;
/** The code of an error; its message names where the server wanted to send us. */
export const REDIRECTED = "REDIRECTED";

const LONGEST_STATE = 1024 * 1024;
const LONGEST_ADDRESS = 2048;
const LONGEST_MESSAGE = 4000;
const LONGEST_SILENCE = 120_000;
/** An answer that brings less in this time, and again in the next, would go on for days. */
const LEAST_PROGRESS = 16 * 1024;
const basePaths = new WeakMap<WebDAVClient, string>();

// An answer that never ends would fill the memory. What tells of one file is also read in one go.
getPatcher().patch("fetch", (...request) => {
  const [url, options] = request as Parameters<typeof fetch>;
  const isState = new Headers(options?.headers as HeadersInit).get("Depth") === "0";
  return fetch(url, { ...options, size: isState ? LONGEST_STATE : MAX_SYNC_FILE_BYTES });
});

/** Answers the trimmed address, or raises what is wrong with it. */
export function validateWebDavUrl(url: unknown): string {
  const address = typeof url === "string" ? url.trim() : "";
  if (!parse(address)?.hostname) throw new Error(tMain("err.sync.invalidUrl"));
  requireEncryptedAddress(address);
  return address;
}

/** For an address that goes into a wiki's configuration, which backups carry along. */
export function requireStorableUrl(address: string): void {
  if (address.length > LONGEST_ADDRESS) throw new Error(tMain("err.setting.invalid"));
  requireEncryptedAddress(address);
}

export function urlHasCredentials(url: string): boolean {
  const address = parse(url.trim());
  return Boolean(address?.username || address?.password);
}

/** Cut first, so that a very long text can't hold up the search for addresses. */
export function redactUrlCredentials(message: unknown): string {
  const text = String(message ?? "");
  const cut = text.length > LONGEST_MESSAGE ? `${text.slice(0, LONGEST_MESSAGE)}…` : text;
  return cut.replace(/(?<![a-z\d+.-])([a-z][a-z\d+.-]*:\/\/)[^/\s@]+@/gi, "$1***@");
}

/** Only this one client accepts an unverified certificate, and it still encrypts. */
export function createSecureWebDavClient(
  url: unknown,
  username: string,
  password: string,
  allowSelfSigned = false,
): WebDAVClient {
  const address = validateWebDavUrl(url);
  const httpsAgent = createAgent({ rejectUnauthorized: allowSelfSigned !== true });
  const httpAgent = new PlainAgent();
  const { hostname, port } = urlToHttpOptions(new URL(address));
  const home = `https://${hostname}:${port || 443}`;
  for (const agent of [httpsAgent, httpAgent]) connectOnlyTo(home, agent);
  const client = createClient(address, { username, password, httpsAgent, httpAgent });
  basePaths.set(client, new URL(address).pathname);
  return client;
}

/** The server's listings name every file with it. */
export function basePathOf(client: WebDAVClient): string {
  return decodeURIComponent(basePaths.get(client) ?? "/");
}

/** Uses one connection for many requests, and gives up on a server that has fallen silent or nearly so. */
function createAgent(options: AgentOptions): Agent {
  const agent = new Agent({ ...options, keepAlive: true, timeout: LONGEST_SILENCE });
  const restarts = new WeakMap<object, () => void>();
  const connect = agent.createConnection;
  agent.createConnection = (...details) => {
    const socket = connect.apply(agent, details) as Socket | undefined;
    socket?.once("timeout", () => giveUp(socket));
    if (socket) restarts.set(socket, watchProgress(socket));
    return socket;
  };
  // Between two requests a connection lives only as long as the server says.
  const reuse = agent.reuseSocket;
  agent.reuseSocket = (socket, request) => {
    reuse.call(agent, socket, request);
    (socket as Socket).setTimeout(LONGEST_SILENCE);
    restarts.get(socket)?.();
  };
  return agent;
}

/**
 * Answers what is to be called for each further request. While a large file is being sent, no answer comes at
 * all.
 */
function watchProgress(socket: Socket): () => void {
  let read = 0;
  let wasSlow = false;
  const watch = setInterval(() => {
    const received = socket.bytesRead - read;
    const isSlow = received > 0 && received < LEAST_PROGRESS;
    if (isSlow && wasSlow) giveUp(socket);
    read = socket.bytesRead;
    wasSlow = isSlow;
  }, LONGEST_SILENCE).unref();
  socket.once("close", () => clearInterval(watch));
  return () => {
    read = socket.bytesRead;
    wasSlow = false;
    watch.refresh();
  };
}

function giveUp(socket: Socket): void {
  socket.destroy(Object.assign(new Error("Timeout"), { code: "ETIMEDOUT" }));
}

/** Redirects are followed, and would take the text of notes along, in the clear even. */
function connectOnlyTo(home: string, agent: PlainAgent): void {
  const connect = agent.createConnection;
  agent.createConnection = (options, callback) => {
    const { host, port } = options;
    const place = `${agent instanceof Agent ? "https" : "http"}://${host}:${port}`;
    if (place === home) return connect.call(agent, options, callback);
    callback?.(Object.assign(new Error(place), { code: REDIRECTED }), undefined as never);
    return undefined;
  };
}

function requireEncryptedAddress(address: string): void {
  if (parse(address)?.protocol !== "https:") throw new Error(tMain("err.sync.httpsRequired"));
  if (urlHasCredentials(address)) throw new Error(tMain("err.sync.urlCredentials"));
}

function parse(address: string): URL | undefined {
  return URL.canParse(address) ? new URL(address) : undefined;
}
