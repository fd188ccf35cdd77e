// Sends long list answers in portions small enough that the window never stalls, and after the first
// time only what changed. Items that did not change must come back as the same objects.

import type { TreeNode } from "../../wiki/common/records";
import type { BytesCodec, Plain } from "../common/codec";
import { encode } from "../common/codec";
import { isSameRow, packRow, rowsOfTree } from "../common/tree-rows";
import type { ListPortion } from "../common/wire";

/**
 * Counted by `roughLength`. The limit is looked at before each item, so a portion may exceed it by
 * one item, and an item longer than the limit still travels.
 */
const PORTION_LENGTH = 6_000_000;

interface Answer {
  id: number;
  items: unknown[];
  /** As an item travels. */
  pack: (item: unknown) => unknown;
  /**
   * Id of the answer that the copy steps refer to. With null there are none, and the steps hold
   * the whole list.
   */
  base: number | null;
  /**
   * A copy is a start in the base list and a count. The other kind is a range of `items` without
   * its end.
   */
  steps: ({ copy: [number, number] } | { from: number; to: number })[];
  /** Position in `steps`, and inside a step of new items. */
  next: { step: number; item: number };
}

export class ListAnswers {
  private readonly answers = new Map<string, Answer>();
  private lastId = 0;

  constructor(private readonly bytes: BytesCodec) {}

  /**
   * `known` is the id that the page says it holds. If the channel's last answer was 4, then 4 gets
   * the changes, while 3 or null gets the whole list.
   */
  start(channel: string, value: unknown[], known: number | null): ListPortion {
    const isTree = channel === "fs:listTree";
    const items = isTree ? rowsOfTree(value as TreeNode[]) : value;
    const previous = this.answers.get(channel);
    const base = previous && previous.id === known ? previous : undefined;
    const answer: Answer = {
      id: ++this.lastId,
      items,
      pack: isTree ? (item) => packRow(item as TreeNode) : (item) => item,
      base: base ? base.id : null,
      steps: base ? changesBetween(base.items, items) : [{ from: 0, to: items.length }],
      next: { step: 0, item: 0 },
    };
    this.answers.set(channel, answer);
    return this.portion(answer);
  }

  /**
   * Each call moves the answer's position on. After the end it gives no steps and `done`, which a
   * page asking ahead may meet. Once `start` has made a newer answer, the old id gets undefined.
   */
  continue(channel: string, id: number): ListPortion | undefined {
    const answer = this.answers.get(channel);
    return answer?.id === id ? this.portion(answer) : undefined;
  }

  private portion(answer: Answer): ListPortion {
    const steps: ListPortion["steps"] = [];
    let length = 0;
    while (length < PORTION_LENGTH && answer.next.step < answer.steps.length) {
      const step = answer.steps[answer.next.step];
      if (!step) break;
      if ("copy" in step) {
        steps.push(step);
        length += 20;
        answer.next = { step: answer.next.step + 1, item: 0 };
        continue;
      }
      const items: Plain[] = [];
      let index = step.from + answer.next.item;
      for (; index < step.to && length < PORTION_LENGTH; index += 1) {
        const item = encode(answer.pack(answer.items[index]), this.bytes);
        items.push(item);
        length += roughLength(item);
      }
      steps.push({ items });
      // A step from 10 to 50 that stops at index 30 keeps item 20, so the next portion goes on at
      // 10 + 20.
      answer.next =
        index < step.to
          ? { step: answer.next.step, item: index - step.from }
          : { step: answer.next.step + 1, item: 0 };
    }
    const done = answer.next.step >= answer.steps.length;
    return { answer: answer.id, base: answer.base, steps, done };
  }
}

/** Copies of unchanged runs and ranges of new items, in the order of the new list. */
export function changesBetween(before: unknown[], after: unknown[]): Answer["steps"] {
  const positions = new Map<unknown, number>();
  // Rows are matched by path, so a changed row still finds its old self; other items match only as
  // the same value. If a key occurs twice, the last position counts.
  const keyOf = (item: unknown) => (item as { relPath?: string }).relPath ?? item;
  for (const [index, item] of before.entries()) positions.set(keyOf(item), index);
  const steps: Answer["steps"] = [];
  after.forEach((item, index) => {
    const position = positions.get(keyOf(item));
    const last = steps[steps.length - 1];
    if (position !== undefined && isSameRow(before[position], item)) {
      // From a, b, c, d to a, b, x, d the steps are copy [0, 2], new items 2 to 3, copy [3, 1].
      if (last && "copy" in last && last.copy[0] + last.copy[1] === position) last.copy[1] += 1;
      else steps.push({ copy: [position, 1] });
    } else if (last && "from" in last) {
      last.to = index + 1;
    } else {
      steps.push({ from: index, to: index + 1 });
    }
  });
  return steps;
}

/**
 * Estimates the JSON length without building the text. Array indexes count as keys, so ["ab"]
 * gives 11 instead of 6.
 */
function roughLength(value: Plain): number {
  if (typeof value === "string") return value.length + 2;
  if (value === null || typeof value !== "object") return 8;
  let length = 2;
  for (const [key, item] of Object.entries(value)) length += key.length + roughLength(item) + 4;
  return length;
}
