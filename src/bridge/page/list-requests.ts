// Assembles the long list answers that arrive in portions. Items that did not change since the last
// answer are the same objects as then, so callers can compare by identity. Callers must not change
// them.

import type { TreeNode } from "../../wiki/common/records";
import type { BytesCodec } from "../common/codec";
import { decode } from "../common/codec";
import { treeOfRows } from "../common/tree-rows";
import type { FromBackEnd, ToBackEnd } from "../common/wire";

interface Held {
  answer: number;
  items: unknown[];
}

const held = new Map<string, Held>();
/** One request a channel at a time: each answer builds on the one before. */
const queues = new Map<string, Promise<unknown>>();

type Exchange = (message: ToBackEnd) => Promise<FromBackEnd>;

export function requestList(channel: string, exchange: Exchange): Promise<unknown[]> {
  const turn = (queues.get(channel) ?? Promise.resolve())
    .catch(() => undefined)
    .then(() => receive(channel, exchange));
  queues.set(channel, turn);
  return turn.then((items) =>
    channel === "fs:listTree" ? treeOfRows(items as TreeNode[]) : items.slice(),
  );
}

async function receive(channel: string, exchange: Exchange): Promise<unknown[]> {
  const before = held.get(channel);
  const items: unknown[] = [];
  let message: ToBackEnd = {
    channel,
    arguments: [],
    list: { known: before?.answer ?? null },
  };
  for (;;) {
    const reply = await exchange(message);
    if (!("portion" in reply)) throw new Error("Unerwartete Antwort.");
    const { answer, base, steps, done } = reply.portion;
    const copied = base !== null && before?.answer === base ? before.items : [];
    for (const step of steps) {
      if ("copy" in step) items.push(...copied.slice(step.copy[0], step.copy[0] + step.copy[1]));
      else for (const item of step.items) items.push(decode(item, noBytes));
    }
    if (done) {
      held.set(channel, { answer, items });
      return items;
    }
    message = { continue: channel, answer };
  }
}

const noBytes: BytesCodec = { write: () => null, read: () => new Uint8Array() };
