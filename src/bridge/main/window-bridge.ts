// Connects a window's page to the request registry and sends it events.
import { randomUUID } from "node:crypto";
import type { AddressHandler, DesktopWindow } from "../../desktop/desktop";
import type { BytesCodec, Plain } from "../common/codec";
import { decode, encode } from "../common/codec";
import type { EventChannel, Events, RequestChannel } from "../common/contract";
import type { FromBackEnd, PostedEvent, ToBackEnd } from "../common/wire";
import { LIST_CHANNELS } from "../common/wire";
import { ListAnswers } from "./list-answers";
import type { RequestRegistry } from "./registry";

/** Buffers that a page has handed over and whose request has not arrived yet. */
const uploads = new Map<string, { window: DesktopWindow | undefined; bytes: Uint8Array }>();
const UPLOAD_LIFETIME = 60_000;

/** Takes byte buffers as the body of a request, which is far cheaper than as text in a message. */
export const receiveBytes: AddressHandler = async ({ method, body, window }) => {
  if (method !== "POST" || !window) return { status: 405, contentType: "text/plain", body: "" };
  const name = randomUUID();
  uploads.set(name, { window, bytes: body });
  setTimeout(() => uploads.delete(name), UPLOAD_LIFETIME).unref();
  return { status: 200, contentType: "text/plain", body: name };
};

/** Serves the page of `window`; requests on channels other than `channels` are refused. */
export function connectWindow(
  window: DesktopWindow,
  registry: RequestRegistry,
  channels: ReadonlySet<RequestChannel>,
): void {
  const bytes: BytesCodec = {
    write: bytesToText,
    read(name) {
      const upload = uploads.get(String(name));
      if (!upload || upload.window !== window) throw new Error("Binärdaten fehlen.");
      uploads.delete(String(name));
      return upload.bytes;
    },
  };
  const lists = new ListAnswers(bytes);

  window.onMessage(async (text, sender) => {
    const answer = await answerMessage(JSON.parse(text) as ToBackEnd, sender.mainFrame);
    return JSON.stringify(answer);
  });

  async function answerMessage(message: ToBackEnd, mainFrame: boolean): Promise<FromBackEnd> {
    try {
      if ("continue" in message) {
        const portion = lists.continue(message.continue, message.answer);
        return portion ? { portion } : { error: "Die Antwort ist nicht mehr vorhanden." };
      }
      const { channel, list } = message;
      if (!channels.has(channel as RequestChannel)) {
        throw new Error(`No handler registered for '${channel}'`);
      }
      const args = decode(message.arguments, bytes) as unknown[];
      const result = await registry.invoke(channel, { window, mainFrame }, args);
      if (list && LIST_CHANNELS.has(channel)) {
        return { portion: lists.start(channel, result as unknown[], list.known) };
      }
      return { result: encode(result, bytes) };
    } catch (error) {
      return registry.describeFailure(error);
    }
  }
}

/** Sends an event to a window's page; nothing happens when the window is gone. */
export function sendEvent<C extends EventChannel>(
  window: DesktopWindow | undefined,
  channel: C,
  ...payload: Events[C] extends undefined ? [] : [payload: Events[C]]
): void {
  if (!window || window.destroyed) return;
  const bytes: BytesCodec = { write: bytesToText, read: () => new Uint8Array() };
  const event: PostedEvent = { event: channel, payload: encode(payload[0], bytes) };
  window.post(JSON.stringify(event));
}

function bytesToText(bytes: Uint8Array): Plain {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64");
}
