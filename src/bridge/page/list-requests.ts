// Assembles the long list answers that arrive in portions. Items that did not change since the last
// answer are the same objects as then, so callers can compare by identity. Callers must not change
// them.

import type { TreeNode } from "../../wiki/common/records";
import { treeOfRows, unpackRow } from "../common/tree-rows";
import type { FromBackEnd, ToBackEnd } from "../common/wire";

interface Held {
  answer: number;
  items: unknown[];
}

const held = new Map<string, Held>();
/** One request a channel at a time: each answer builds on the one before. */
const queues = new Map<string, Promise<unknown>>();

/** Asked for at once, so that a portion is on its way while the one before is read. */
const PORTIONS_AHEAD = 3;

type Exchange = (message: ToBackEnd) => Promise<FromBackEnd<unknown>>;

export function requestList(channel: string, exchange: Exchange): Promise<unknown[]> {
  const turn = (queues.get(channel) ?? Promise.resolve())
    .catch(() => undefined)
    .then(() => receive(channel, exchange));
  queues.set(channel, turn);
  return turn.then((items) =>
    channel === "fs:listTree" ? treeOf(items as TreeNode[]) : items.slice(),
  );
}

let latestTree: { rows: TreeNode[]; tree: TreeNode[] } | undefined;

/** While nothing has changed it stays the same object, so that pages know it at once. */
function treeOf(rows: TreeNode[]): TreeNode[] {
  if (latestTree?.rows !== rows) latestTree = { rows, tree: treeOfRows(rows) };
  return latestTree.tree;
}

/** A locked wiki may be opened hours later: the answer is out of date then. */
const AHEAD_TIME = 10_000;
let ahead: { channel: string; reply: Promise<FromBackEnd<unknown>>; until: number } | undefined;

/**
 * Asks for a page that is still loading. The answer waits here, out of the reach of every script, until
 * the page asks for it.
 */
export function requestAhead(channel: string, exchange: Exchange): void {
  const reply = exchange({ channel, arguments: [], list: { known: null, ahead: true } });
  ahead = { channel, reply, until: performance.now() + AHEAD_TIME };
  // The page's own request then tells of the failure.
  reply.catch(() => {
    ahead = undefined;
  });
}

async function firstReply(
  channel: string,
  known: number | null,
  exchange: Exchange,
): Promise<FromBackEnd<unknown>> {
  if (ahead?.channel === channel) {
    const { reply, until } = ahead;
    ahead = undefined;
    const answer = performance.now() < until && (await reply.catch(() => undefined));
    if (answer) return answer;
  }
  return exchange({ channel, arguments: [], list: { known } });
}

async function receive(channel: string, exchange: Exchange): Promise<unknown[]> {
  const before = held.get(channel);
  const items: unknown[] = [];
  const unpack = (sent: unknown[]) =>
    channel === "fs:listTree" ? (sent as TreeNode[]).map(unpackRow) : sent;
  const ahead: Promise<FromBackEnd<unknown>>[] = [];
  let reply = await firstReply(channel, before?.answer ?? null, exchange);
  for (;;) {
    if (!("portion" in reply)) throw new Error("Unerwartete Antwort.");
    const { answer, base, steps, done } = reply.portion;
    const copied = base !== null && before?.answer === base ? before.items : [];
    for (const step of steps) {
      // Not spread into one call: a very large wiki would exceed its number of arguments.
      const [from, start, count] =
        "copy" in step ? [copied, ...step.copy] : [unpack(step.items), 0, step.items.length];
      for (let index = start; index < start + count; index += 1) items.push(from[index]);
    }
    if (done) {
      const isSame =
        items.length === before?.items.length &&
        items.every((item, index) => item === before.items[index]);
      const known = isSame ? before.items : items;
      held.set(channel, { answer, items: known });
      return known;
    }
    while (ahead.length < PORTIONS_AHEAD) {
      const next = exchange({ continue: channel, answer });
      // Those beyond the end, or behind a failure, are never awaited.
      next.catch(() => undefined);
      ahead.push(next);
    }
    reply = await (ahead.shift() as Promise<FromBackEnd<unknown>>);
  }
}
