// Takes clips from the browsers' native host on a local socket: one request and one answer for each
// connection, both a line of JSON.
import { chmodSync, existsSync, lstatSync, rmSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { dirname } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import type { OpenProject } from "../../wiki/common/records";
import { readSetting } from "../../wiki/common/settings";
import { requireWikiFolder } from "../../wiki/main/project";
import { normalizedCaptureMode } from "../common/capture-modes";
import type { IncomingEntry, WebClipperStatus } from "../common/records";
import { receiveWebClip } from "./receive-clip";
import {
  CAPTURE_MODE_TYPE,
  getWebClipSocketPath,
  MAX_MESSAGE_BYTES,
  MESSAGE_TYPE,
  MESSAGE_VERSION,
} from "./webclip-transport";

/**
 * Limits the silence on a connection, not the whole request: each chunk that arrives starts it
 * again.
 */
const IDLE_MS = 10_000;

export interface WebClipReceiverOptions {
  userDataFolder: string;
  /**
   * Asked anew for each request, so the receiver follows a change of wiki without a restart.
   */
  getCurrentProject: () => Partial<OpenProject> | null | undefined;
  /**
   * Left out, the application counts as unlocked.
   */
  isAppLocked?: () => boolean;
  /**
   * Called once the clip is on disk. An error raised here is logged and doesn't reach the browser.
   */
  onCreated?: (entry: IncomingEntry) => void;
  onStatusChanged?: (status: WebClipperStatus) => void;
}

export interface WebClipReceiver {
  /**
   * Not necessarily below `userDataFolder`: a path too long for the system is replaced by one in
   * the runtime folder.
   */
  readonly socketPath: string;
  close(): void;
  getStatus(): WebClipperStatus;
}

/**
 * Also the state in which each receiver begins. Changes make a copy, so this object stays as it
 * is.
 */
export const NO_RECEIVER_STATUS: WebClipperStatus = {
  receiverReady: false,
  browserConnected: false,
  lastBrowserConnectionAt: null,
  lastClipAt: null,
  lastError: null,
};

/** Raises an error when the socket's folder can't be trusted; later failures are in the status. */
export function startWebClipReceiver(options: WebClipReceiverOptions): WebClipReceiver {
  if (typeof options?.getCurrentProject !== "function") {
    throw new TypeError("Webclip-Empfang benötigt eine Projektquelle.");
  }
  const socketPath = getWebClipSocketPath(options.userDataFolder);
  // On Windows the socket is a named pipe: there is no folder to prepare, no mode to set and no
  // file to remove.
  const hasFile = process.platform !== "win32";
  if (hasFile) prepareSocketFolder(socketPath);

  let status = NO_RECEIVER_STATUS;
  let connections = 0;
  let isClosed = false;
  // `browserConnected` is worked out from the count at each call; the value inside `status` is not
  // kept up to date.
  const getStatus = () => ({ ...status, browserConnected: connections > 0 });
  // Each change is reported at once, and an error in the listener ends here so that it can't
  // disturb a clip on its way. An empty change reports just the new count of connections.
  const change = (changes: Partial<WebClipperStatus>) => {
    status = { ...status, ...changes };
    try {
      options.onStatusChanged?.(getStatus());
    } catch (error) {
      const reason = messageOf(error);
      console.warn(`[Vrelka Wiki] Webclip-Status konnte nicht gemeldet werden: ${reason}`);
    }
  };

  const server = createServer((socket) => {
    connections += 1;
    change({ lastBrowserConnectionAt: new Date().toISOString(), lastError: null });
    socket.once("close", () => {
      // `close` sets the count to 0 while connections may still be open. When those end later, the
      // count would otherwise fall below zero.
      connections = Math.max(0, connections - 1);
      change({});
    });
    // Whatever is raised in here becomes the refusal that the browser gets. Nothing is stored
    // until the request has been read and the wiki found usable.
    answerOneRequest(socket, (line) => {
      const { type, payload } = readRequest(line);
      // The question about the capture mode needs an open wiki too, because the answer lies in
      // that wiki's settings.
      const project = requireUsableWiki(options);
      if (type === CAPTURE_MODE_TYPE) return { captureMode: chosenCaptureMode(project.config) };
      const entry = storeClip(project.path, payload, options);
      change({ lastClipAt: new Date().toISOString(), lastError: null });
      // The entry can hold megabytes of content; the browser gets only what identifies it.
      const { id, title, url, createdAt } = entry;
      return { entry: { id, title, url, type: entry.type, createdAt } };
    });
  });
  // A failure to listen arrives as an event, after `startWebClipReceiver` has returned, so the
  // caller learns of it from the status.
  server.on("error", (error) => {
    change({ receiverReady: false, lastError: explainError(error) });
    console.error(`[Vrelka Wiki] Webclip-Empfang konnte nicht gestartet werden: ${error.message}`);
  });
  server.listen(socketPath, () => {
    // If the receiver was closed in the meantime, it must not be reported as ready again.
    if (isClosed) return;
    // The file exists only once the server listens, so its mode can't be set earlier.
    if (hasFile) restrictToUser(socketPath);
    change({ receiverReady: true, lastError: null });
    console.log(`[Vrelka Wiki] Webclip-Empfang bereit: ${socketPath}`);
  });

  return {
    socketPath,
    getStatus,
    close() {
      if (isClosed) return;
      isClosed = true;
      connections = 0;
      change({ receiverReady: false });
      // Takes no new connections; those already open may still finish.
      server.close();
      try {
        if (hasFile) rmSync(socketPath, { force: true });
      } catch {
        // The next start removes it.
      }
    },
  };
}

/** Whoever can write to the folder could take the clips or send their own. */
function prepareSocketFolder(socketPath: string): void {
  const folder = dirname(socketPath);
  if (!existsSync(folder)) makeFolder(folder, { mode: 0o700 });
  // `lstat` looks at the entry itself, so a link to a folder doesn't pass as a folder. The check
  // follows the creation and thus covers a new folder as well as an old one.
  const status = lstatSync(folder);
  if (!status.isDirectory()) {
    throw new Error(tMain("err.clip.socketFolder"));
  }
  if (process.getuid && status.uid !== process.getuid()) {
    throw new Error(tMain("err.clip.socketOwner"));
  }
  try {
    // Only one application runs on this folder: what lies there is left from an earlier run.
    rmSync(socketPath, { force: true });
  } catch (error) {
    throw new Error(tMain("err.clip.socketFailed", { message: messageOf(error) }));
  }
}

function restrictToUser(socketPath: string): void {
  try {
    chmodSync(socketPath, 0o600);
  } catch (error) {
    const reason = messageOf(error);
    console.warn(`[Vrelka Wiki] Webclip-Socket-Rechte konnten nicht gesetzt werden: ${reason}`);
  }
}

/** `respond` answers what the browser gets, or raises what it is to be told. */
function answerOneRequest(socket: Socket, respond: (line: string) => object): void {
  const chunks: string[] = [];
  let bytes = 0;
  // The first answer wins. Further data, a timeout or an error after it can't send a second one.
  let isAnswered = false;
  const answer = (reply: object) => {
    if (isAnswered) return;
    isAnswered = true;
    chunks.length = 0;
    try {
      // Ending the connection belongs to the answer: the host reads until then.
      socket.end(`${JSON.stringify(reply)}\n`);
    } catch {
      socket.destroy();
    }
  };
  const refuse = (error: string) => answer({ ok: false, error });

  // The decoder holds back the first bytes of a character that is cut between two chunks until the
  // rest arrives.
  socket.setEncoding("utf8");
  socket.setTimeout(IDLE_MS);
  socket.on("data", (chunk) => {
    if (isAnswered) return;
    const text = String(chunk);
    bytes += Buffer.byteLength(text);
    // Checked before the chunk is kept, so the collected text never exceeds the limit. Exactly 12
    // MiB, 12,582,912 bytes, still passes; bytes after the line break in the same chunk count as
    // well.
    if (bytes > MAX_MESSAGE_BYTES) return refuse(tMain("err.clip.tooBig"));
    // Searching the new chunk is enough, since the earlier ones had no line break. What follows
    // the break is dropped.
    const end = text.indexOf("\n");
    chunks.push(end < 0 ? text : text.slice(0, end));
    if (end < 0) return;
    try {
      answer({ ok: true, ...respond(chunks.join("").trim()) });
    } catch (error) {
      refuse(explainError(error));
    }
  });
  // The event only tells of the silence and closes nothing by itself. A silent host is refused
  // after 10 seconds, and if it then keeps its side open, a second silence cuts it off.
  socket.on("timeout", () => {
    // An answered connection that its other side keeps open would stay for ever.
    if (isAnswered) socket.destroy();
    else refuse(tMain("err.clip.tooSlow"));
  });
  // Without a listener, Node.js would raise the error as an uncaught exception. After the answer
  // it no longer matters, for instance when the host has already hung up.
  socket.on("error", (error) => {
    if (isAnswered) return;
    console.error(`[Vrelka Wiki] Webclip-Socket-Verbindung fehlgeschlagen: ${error.message}`);
  });
}

function requireUsableWiki(options: WebClipReceiverOptions): OpenProject & { path: string } {
  // No project, or one without a path, both count as no open wiki. This is checked before the
  // lock.
  const { path, config = null } = options.getCurrentProject() ?? {};
  if (!path) throw new Error(tMain("err.clip.noWiki"));
  if (options.isAppLocked?.()) throw new Error(tMain("err.clip.locked"));
  requireWikiFolder(path);
  return { path, config };
}

const chosenCaptureMode = (config: OpenProject["config"]): string =>
  normalizedCaptureMode(readSetting(config, "webClipper").defaultCaptureMode);

function storeClip(path: string, payload: unknown, options: WebClipReceiverOptions): IncomingEntry {
  // Outside the `try`: a clip that can't be stored must be refused to the browser.
  const entry = receiveWebClip(path, payload);
  try {
    options.onCreated?.(entry);
  } catch (error) {
    // The clip is stored: telling the browser of a failure would bring it twice.
    const reason = messageOf(error);
    console.warn(`[Vrelka Wiki] Neuer Eingang konnte nicht gemeldet werden: ${reason}`);
  }
  return entry;
}

function readRequest(line: string): { type: string; payload: unknown } {
  if (!line) throw new Error(tMain("err.clip.emptyRequest"));
  let request: unknown;
  try {
    request = JSON.parse(line);
  } catch {
    throw new Error(tMain("err.clip.noJson"));
  }
  // JSON that is no object, such as `5` or `null`, leaves all three undefined and is refused as a
  // bad format. The version is compared strictly, so "1" as a string is refused too.
  const { version, type, payload } = isRecord(request) ? request : {};
  const isKnown = type === MESSAGE_TYPE || type === CAPTURE_MODE_TYPE;
  if (version !== MESSAGE_VERSION || !isKnown) {
    throw new Error(tMain("err.clip.badFormat"));
  }
  return { type, payload };
}
