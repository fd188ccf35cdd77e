// Makes a page's bridge object from its table of members. The object can be called and not changed.
import { onPosted, sendMessage } from "../../desktop/page/transport";
import type { BytesCodec, Plain } from "../common/codec";
import { decodeText, encode } from "../common/codec";
import type {
  BridgeObject,
  Member,
  MemberTable,
  RequestMember,
  SubscriptionMember,
} from "../common/member";
import type { FromBackEnd, FromPage, PostedEvent, ToBackEnd } from "../common/wire";
import { LIST_CHANNELS } from "../common/wire";
import { requestAhead, requestList } from "./list-requests";
import { cleanIpcError } from "./request-error";

/**
 * Goes with every message of this page load. The back end tells by it whether a message comes from
 * a page that the window has since left.
 */
const sender: FromPage = { page: crypto.randomUUID() };
/**
 * Entries are objects of their own, so a function that subscribes twice is called twice, and each
 * subscription ends by itself.
 */
const listeners = new Map<string, Set<{ call: (payload: unknown) => void }>>();

/**
 * An entry without `kind` is a table of its own and becomes a nested object. Each level is frozen
 * separately, because freezing does not reach into nested objects.
 */
export function createBridgeObject<T extends MemberTable>(members: T): BridgeObject<T> {
  const object: Record<string, unknown> = {};
  for (const [name, entry] of Object.entries(members)) {
    object[name] =
      "kind" in entry ? createMember(entry as Member) : createBridgeObject(entry as MemberTable);
  }
  return Object.freeze(object) as BridgeObject<T>;
}

/** For the long answer that a page needs first. */
export function askAhead(channel: string): void {
  requestAhead(channel, (message) => exchange(channel, message));
}

export function listenForEvents(): void {
  onPosted((text) => {
    const { event, payload } = decodeText(text, bytesAsText) as PostedEvent;
    // Goes through a copy, so a listener that subscribes or unsubscribes meanwhile does not change
    // who hears this event.
    for (const listener of [...(listeners.get(event) ?? [])]) listener.call(payload);
  });
}

function createMember(member: Member): (...args: never[]) => unknown {
  return member.kind === "request" ? createRequest(member) : createSubscription(member);
}

function createRequest({ channel, count, textOnly }: RequestMember) {
  return async (...given: unknown[]) => {
    // Exactly `count` arguments go out: with a count of 2, a call with "a" sends "a" and
    // undefined, and a third argument is dropped.
    const args = Array.from({ length: count }, (_, index) => given[index]);
    if (textOnly && typeof args[0] !== "string") args[0] = "";
    // `requestList` writes its own messages, so the arguments of a list channel are not sent.
    if (LIST_CHANNELS.has(channel))
      return requestList(channel, (message) => exchange(channel, message));
    const answer = await exchange(channel, { channel, arguments: await encodeArguments(args) });
    return "result" in answer ? answer.result : undefined;
  };
}

/**
 * A silent subscription calls its listener without the payload. One with `lifetime` returns
 * nothing to end it with.
 */
function createSubscription({ channel, lifetime, silent }: SubscriptionMember) {
  return (listener: (payload?: unknown) => void) => {
    const entry = {
      call: (payload: unknown) =>
        silent || payload === undefined ? listener() : listener(payload),
    };
    const set = listeners.get(channel) ?? new Set();
    listeners.set(channel, set.add(entry));
    return lifetime ? undefined : () => void set.delete(entry);
  };
}

/**
 * The answer comes in the reply itself or, when long, as names of pieces to fetch first. An error
 * in either form is thrown, so callers only see successes.
 */
async function exchange(channel: string, message: ToBackEnd): Promise<FromBackEnd<unknown>> {
  const text = await sendMessage(JSON.stringify({ ...message, ...sender }));
  let answer = decodeText(text, bytesAsText) as FromBackEnd<unknown>;
  if ("waiting" in answer) {
    answer = decodeText(await fetchText(answer.waiting), bytesAsText) as FromBackEnd<unknown>;
  }
  if ("error" in answer) throw cleanIpcError(channel, answer.error, answer.code);
  return answer;
}

/** A piece may end in the middle of a character. */
async function fetchText(pieces: string[]): Promise<string> {
  const decoder = new TextDecoder();
  let text = "";
  for (const name of pieces) {
    // Fetched in order, because the decoder keeps the bytes of an unfinished character for the
    // next piece.
    text += decoder.decode(await fetchBytes(name), { stream: true });
  }
  return text;
}

/** What the back end has left under this name, piece by piece. */
export async function* takeText(name: string): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  for (;;) {
    const bytes = await fetchBytes(name);
    // An empty body marks the end; a name that is gone makes `fetchBytes` throw instead.
    if (bytes.byteLength === 0) return;
    yield decoder.decode(bytes, { stream: true });
  }
}

async function fetchBytes(name: string): Promise<ArrayBuffer> {
  const response = await fetch(`/~bytes/${name}`);
  if (!response.ok) throw new Error("The answer is no longer there.");
  return response.arrayBuffer();
}

/** Buffers go ahead as request bodies; the message then carries only their names. */
async function encodeArguments(args: unknown[]): Promise<Plain> {
  const buffers: Uint8Array[] = [];
  // The first pass only collects buffers and writes their index, as `push` returns the new length.
  // Its result is used only when there were no buffers.
  const collect: BytesCodec = { ...bytesAsText, write: (bytes) => buffers.push(bytes) - 1 };
  const first = encode(args, collect);
  if (buffers.length === 0) return first;
  // The names keep the order of the buffers, whichever upload ends first.
  const names = await Promise.all(
    buffers.map(async (body) => {
      const response = await fetch("/~bytes", { method: "POST", body: body as BodyInit });
      return response.text();
    }),
  );
  let next = 0;
  // The second pass must meet the buffers in the same order as the first, since the names are
  // handed out by counting.
  return encode(args, { ...bytesAsText, write: () => names[next++] ?? "" });
}

/**
 * Reads the base64 that the back end writes. Writing drops the bytes, so `encodeArguments` puts
 * its own `write` in place.
 */
const bytesAsText: BytesCodec = {
  write: () => "",
  read: (text) => Uint8Array.from(atob(String(text)), (character) => character.charCodeAt(0)),
};
