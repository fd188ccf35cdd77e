/*
 * Runs a real receiver on a real socket inside a temporary wiki and compares its replies with what
 * was stored. `start` brings the receiver up and returns `send`, which plays the part of the
 * native host: it writes the request in one or more parts and reads until the receiver ends the
 * connection. The tests cover split and bad requests, a locked application or missing wiki, the
 * capture mode, and the choice and care of the socket's path.
 */
import { lstatSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import type { IncomingEntry } from "../common/records";
import { loadIncoming } from "./incoming-store";
import { startWebClipReceiver, type WebClipReceiverOptions } from "./webclip-receiver";
import { MAX_MESSAGE_BYTES } from "./webclip-transport";

const PAYLOAD = { title: "Beet", url: "https://garten.example/", content: "Möhren" };
/**
 * `changes` come last and so can replace the version or the type. The line break at the end
 * matters: without it the receiver goes on waiting for the rest.
 */
const request = (payload: unknown, changes = {}) =>
  `${JSON.stringify({ version: 1, type: "web-clip", payload, ...changes })}\n`;

async function start(options: Partial<WebClipReceiverOptions> = {}) {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const { path } = createTestWiki({ ".wiki-config.json": "{}" });
  const receiver = startWebClipReceiver({
    userDataFolder: join(path, "settings"),
    getCurrentProject: () => ({ path }),
    ...options,
  });
  // Registered before the wait, so that a receiver which never gets ready is closed as well.
  onTestFinished(() => receiver.close());
  // The receiver is returned before its socket listens; connecting earlier could fail.
  await vi.waitUntil(() => receiver.getStatus().receiverReady);
  const send = async (...parts: (string | Buffer)[]) => {
    const socket = connect(receiver.socketPath);
    for (const part of parts) {
      socket.write(part);
      // The pause lets the parts arrive as separate chunks.
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
    // This ends only when the receiver closes its side, so each reply also shows that the
    // connection was ended.
    return JSON.parse(await text(socket));
  };
  return { path, receiver, send };
}

test("a clip is stored once, whatever parts it comes in", async () => {
  const created: IncomingEntry[] = [];
  const { path, receiver, send } = await start({ onCreated: (entry) => created.push(entry) });
  expect(lstatSync(receiver.socketPath).mode & 0o777).toBe(0o600);
  // Two requests in one transmission: only the first may be answered and stored.
  const bytes = Buffer.from(request(PAYLOAD) + request({ ...PAYLOAD, title: "Zweites" }));
  // "ö" takes two bytes in UTF-8. `indexOf` finds the first and the added 1 puts the cut between
  // them, so neither part is valid text by itself.
  const insideLetter = bytes.indexOf("ö") + 1;
  const reply = await send(bytes.subarray(0, insideLetter), bytes.subarray(insideLetter));

  const [entry] = loadIncoming(path);
  const { id, title, url, type, createdAt } = entry ?? {};
  expect(reply).toEqual({ ok: true, entry: { id, title, url, type, createdAt } });
  expect(entry).toMatchObject(PAYLOAD);
  // `onCreated` gets the whole entry, while the browser gets five of its fields.
  expect(created).toEqual([entry]);
  expect(loadIncoming(path)).toHaveLength(1);
  expect(receiver.getStatus()).toMatchObject({ lastClipAt: expect.any(String), lastError: null });
  // The count of connections falls with the "close" event, which may come after the reply has been
  // read.
  await vi.waitUntil(() => !receiver.getStatus().browserConnected);
});

test.each([
  [" \n", "Leere Web-Clip-Anfrage."],
  ["{\n", "Web-Clip-Anfrage ist kein gültiges JSON."],
  [request(PAYLOAD, { version: "1" }), "nicht unterstütztes Format"],
  [request({ ...PAYLOAD, title: "" }), "Web-Clips benötigen einen Titel."],
  ["x".repeat(MAX_MESSAGE_BYTES + 1), "Web-Clip ist zu groß."],
])("a bad request is refused: %#", async (line, error) => {
  const { path, receiver, send } = await start();
  expect(await send(line)).toEqual({ ok: false, error: expect.stringContaining(error) });
  expect(loadIncoming(path)).toEqual([]);
  // A refusal concerns the browser only and leaves no error in the receiver's status.
  expect(receiver.getStatus()).toMatchObject({ lastClipAt: null, lastError: null });
});

test("nothing comes in while the application is locked or no wiki is open", async () => {
  const locked = await start({ isAppLocked: () => true });
  expect(await locked.send(request(PAYLOAD))).toMatchObject({ error: "Vrelka-Wiki ist gesperrt." });
  expect(loadIncoming(locked.path)).toEqual([]);
  const closed = await start({ getCurrentProject: () => ({ path: null }) });
  const error = "Kein Vrelka-Wiki-Projekt geöffnet.";
  expect(await closed.send(request(PAYLOAD))).toEqual({ ok: false, error });
});

test("the browser learns what a clip is to contain", async () => {
  const ask = { type: "capture-mode" };
  // The blanks around the value must not keep the setting from being recognised.
  const config = { webClipper: { defaultCaptureMode: " page " } };
  const { path, send } = await start({ getCurrentProject: () => ({ path, config }) });
  expect(await send(request(null, ask))).toEqual({ ok: true, captureMode: "page" });
  const plain = await start();
  expect(await plain.send(request(null, ask))).toEqual({ ok: true, captureMode: "selection" });
  // A question about the capture mode stores nothing.
  expect(loadIncoming(plain.path)).toEqual([]);
});

test("a path that the system would cut gives way to a short one, or to none", async () => {
  const { path } = createTestWiki();
  // 50 characters, but 100 bytes. With the 17 of "/web-clips/socket" that makes 117, above the
  // limit of 107 even before the wiki's own folder is added. Counting characters would miss it.
  const userDataFolder = join(path, "ä".repeat(50));
  vi.stubEnv("XDG_RUNTIME_DIR", path);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { receiver, send } = await start({ userDataFolder });
  expect(lstatSync(receiver.socketPath).mode & 0o777).toBe(0o600);
  expect(await send(request(PAYLOAD))).toMatchObject({ ok: true });
  // Without an absolute runtime folder there is no short path to turn to, so `start` fails before
  // a server exists.
  vi.stubEnv("XDG_RUNTIME_DIR", "");
  await expect(start({ userDataFolder })).rejects.toThrow("zu lang");
});

test("a socket left behind is replaced, and a linked folder is not trusted", async () => {
  const { path } = createTestWiki();
  const userDataFolder = join(path, "settings");
  mkdirSync(join(userDataFolder, "web-clips"), { recursive: true });
  // A plain file at the socket's path would keep the server from listening there, unless it is
  // removed first.
  writeFileSync(join(userDataFolder, "web-clips/socket"), "");
  const onStatusChanged = vi.fn();
  const { receiver } = await start({ userDataFolder, onStatusChanged });
  receiver.close();
  const calls = onStatusChanged.mock.calls.length;
  // Closing again must change nothing and report nothing.
  receiver.close();
  expect(onStatusChanged).toHaveBeenCalledTimes(calls);
  expect(receiver.getStatus().receiverReady).toBe(false);

  const linked = join(path, "linked");
  mkdirSync(linked);
  // The link leads to a proper folder; it is refused for being a link.
  symlinkSync(join(userDataFolder, "web-clips"), join(linked, "web-clips"));
  const options = { userDataFolder: linked, getCurrentProject: () => ({ path }) };
  expect(() => startWebClipReceiver(options)).toThrow("ungültig oder ein Symlink");
});
