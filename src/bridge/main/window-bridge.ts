// Connects a window's page to the request registry and sends it events.
import { randomUUID } from "node:crypto";
import type { AddressHandler, DesktopWindow } from "../../desktop/desktop";
import type { BytesCodec, Plain } from "../common/codec";
import { decodeText, encode } from "../common/codec";
import type { EventChannel, Events, RequestChannel } from "../common/contract";
import type { FromBackEnd, FromPage, PostedEvent, ToBackEnd } from "../common/wire";
import { LIST_CHANNELS } from "../common/wire";
import { ListAnswers } from "./list-answers";
import type { RequestRegistry } from "./registry";

/** What waits for the other side to take it: buffers of a page, and long answers to one. */
const waiting = new Map<string, { window: DesktopWindow | undefined; bytes: Uint8Array }>();
/** Texts of which a page takes one piece after the other. */
const texts = new Map<string, { window: DesktopWindow; pieces: Iterator<Uint8Array> }>();
/** Of each window, the page that asked last, and the one that it is no longer to hear. */
const pages = new WeakMap<DesktopWindow, { current?: string; left?: string }>();
const LONGEST_WAIT = 60_000;
const LONGEST_TEXT_WAIT = 5 * LONGEST_WAIT;
const LONGEST_MESSAGE = 100_000;
/** Others needn't wait until a whole answer of megabytes has gone through the window. */
const LONGEST_PIECE = 500_000;

/** As the body of a request and of its answer, bytes cross far cheaper than as text in a message. */
export const exchangeBytes: AddressHandler = async ({ method, path, body, window }) => {
  const answer = { status: 200, contentType: "text/plain; charset=utf-8" };
  if (method === "POST" && window) return { ...answer, body: leave(window, body) };
  const name = path.split("/").at(-1) ?? "";
  const bytes = method === "GET" && (take(name, window) ?? takePiece(name, window));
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

/** For a text that only the page takes, by `takeText`. Each piece is made when its turn has come. */
export function leaveText(window: DesktopWindow, pieces: Iterator<Uint8Array>): string {
  const name = randomUUID();
  texts.set(name, { window, pieces });
  setTimeout(() => texts.delete(name), LONGEST_TEXT_WAIT).unref();
  return name;
}

/** Empty after the last one. */
function takePiece(name: string, window: DesktopWindow | undefined): Uint8Array | undefined {
  const left = texts.get(name);
  if (!left || left.window !== window) return undefined;
  const piece = left.pieces.next();
  if (!piece.done) return piece.value;
  texts.delete(name);
  return new Uint8Array();
}

/**
 * Before a window is loaded anew: what its present page still sends does nothing and gets no answer. Another
 * wiki may be open by then.
 */
export function leavePage(window: DesktopWindow): void {
  const { current } = pages.get(window) ?? {};
  if (current !== undefined) pages.set(window, { left: current });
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
    const answer = JSON.stringify(await answerMessage(text, sender.mainFrame));
    if (answer.length <= LONGEST_MESSAGE) return answer;
    const bytes = Buffer.from(answer);
    const names: string[] = [];
    for (let start = 0; start < bytes.length; start += LONGEST_PIECE) {
      names.push(leave(window, bytes.subarray(start, start + LONGEST_PIECE)));
    }
    return JSON.stringify({ waiting: names } satisfies FromBackEnd);
  });

  async function answerMessage(text: string, mainFrame: boolean): Promise<FromBackEnd> {
    try {
      const message = decodeText(text, bytes) as ToBackEnd<unknown> & FromPage;
      const { left } = pages.get(window) ?? {};
      if (left !== undefined && left === message.page) return await new Promise(() => {});
      pages.set(window, { ...(left && { left }), current: message.page });
      if ("continue" in message) {
        const portion = lists.continue(message.continue, message.answer);
        return portion ? { portion } : { error: "Die Antwort ist nicht mehr vorhanden." };
      }
      const { channel, list } = message;
      if (!channels.has(channel as RequestChannel)) {
        throw new Error(`No handler registered for '${channel}'`);
      }
      const args = message.arguments as unknown[];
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
