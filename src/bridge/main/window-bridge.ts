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

/** What waits for the other side to take it: buffers of a page, and long answers to one. */
const waiting = new Map<string, { window: DesktopWindow | undefined; bytes: Uint8Array }>();
const LONGEST_WAIT = 60_000;
const LONGEST_MESSAGE = 100_000;
/** Others needn't wait until a whole answer of megabytes has gone through the window. */
const LONGEST_PIECE = 500_000;

/** As the body of a request and of its answer, bytes cross far cheaper than as text in a message. */
export const exchangeBytes: AddressHandler = async ({ method, path, body, window }) => {
  const answer = { status: 200, contentType: "text/plain; charset=utf-8" };
  if (method === "POST" && window) return { ...answer, body: leave(window, body) };
  const bytes = method === "GET" && take(path.split("/").at(-1) ?? "", window);
  return bytes ? { ...answer, body: bytes } : { ...answer, status: 404, body: "" };
};

function leave(window: DesktopWindow, bytes: Uint8Array): string {
  const name = randomUUID();
  waiting.set(name, { window, bytes });
  setTimeout(() => waiting.delete(name), LONGEST_WAIT).unref();
  return name;
}

function take(name: string, window: DesktopWindow | undefined): Uint8Array | undefined {
  const left = waiting.get(name);
  if (!left || left.window !== window) return undefined;
  waiting.delete(name);
  return left.bytes;
}

/** Serves the page of `window`; requests on channels other than `channels` are refused. */
export function connectWindow(
  window: DesktopWindow,
  registry: RequestRegistry,
  channels: ReadonlySet<RequestChannel>,
): void {
  const bytes: BytesCodec = {
    write: bytesToText,
    read(name) {
      const upload = take(String(name), window);
      if (!upload) throw new Error("Binärdaten fehlen.");
      return upload;
    },
  };
  const lists = new ListAnswers(bytes);

  window.onMessage(async (text, sender) => {
    const answer = JSON.stringify(await answerMessage(JSON.parse(text), sender.mainFrame));
    if (answer.length <= LONGEST_MESSAGE) return answer;
    const bytes = Buffer.from(answer);
    const names: string[] = [];
    for (let start = 0; start < bytes.length; start += LONGEST_PIECE) {
      names.push(leave(window, bytes.subarray(start, start + LONGEST_PIECE)));
    }
    return JSON.stringify({ waiting: names } satisfies FromBackEnd);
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
      const event = { window, mainFrame, ahead: list?.ahead === true };
      const result = await registry.invoke(channel, event, args);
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
