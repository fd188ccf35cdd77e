// Works for plugins on a thread of its own: their questions about the notes, and what their plans would
// change. However long that takes, the back end goes on answering everybody else.
import { randomUUID } from "node:crypto";
import { setImmediate } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import { describeLanguage, type SpokenLanguage, tMain } from "../../../i18n/main/i18n-main";
import type { PluginAccessRules } from "../../common/records";
import type { PlanAction } from "../changes/plan-format";
import type { PlanItem } from "../changes/plan-items";
import type { WorkedOutPlan } from "../changes/worked-out-plan";
import { PluginGateError } from "./plugin-services";

/** One at a time is worked on, and no longer than this. */
const LONGEST_WORK_MS = 10_000;
/** The first time there are all the notes to be read as well. */
const LONGEST_START_MS = 60_000;
/** Then the thread ends, and with it what it remembers of the notes. */
const REST_MS = 60_000;

/** The wiki as plugins may see it. */
export interface ReadableWiki {
  path: string;
  rules: PluginAccessRules;
}

export type ReaderWork =
  | { method: string; params: unknown }
  /** Of a plan that has been checked. Answers it with its first items. */
  | { plan: string; actions: PlanAction[] }
  /** Answers the next items of that plan. */
  | { itemsOf: string };

export interface SomeItems {
  items: PlanItem[];
  isLast: boolean;
}

export interface ReaderOrder {
  wiki: ReadableWiki;
  work: ReaderWork;
  language: SpokenLanguage;
}

export type ReaderAnswer =
  { result: unknown } | { refusal: { code: string; message: string } } | { error: unknown };

interface Job {
  order: ReaderOrder;
  settle(answer: ReaderAnswer): void;
}

export function createReaderThread(script: string, longestWorkMs = LONGEST_WORK_MS) {
  const waiting: Job[] = [];
  let thread: Worker | undefined;
  let running: Job | undefined;
  /** Ends what takes too long, or the thread when nobody needs it. */
  let timer: NodeJS.Timeout | undefined;

  function start(): Worker {
    const worker = new Worker(script);
    worker.unref();
    worker.on("message", (answer: ReaderAnswer) => {
      if (worker === thread) settle(answer);
    });
    worker.on("error", (error) => {
      if (worker !== thread) return;
      thread = undefined;
      settle({ error });
    });
    return worker;
  }

  function settle(answer: ReaderAnswer): void {
    running?.settle(answer);
    running = undefined;
    next();
  }

  function end(): void {
    void thread?.terminate();
    thread = undefined;
  }

  function next(): void {
    if (running) return;
    clearTimeout(timer);
    running = waiting.shift();
    if (!running) {
      timer = setTimeout(end, REST_MS).unref();
      return;
    }
    const patience = thread ? longestWorkMs : LONGEST_START_MS;
    thread ??= start();
    thread.postMessage(running.order);
    timer = setTimeout(() => {
      end();
      settle({ refusal: { code: "TIMEOUT", message: tMain("err.pl.timeout") } });
    }, patience);
  }

  async function ask(wiki: ReadableWiki, work: ReaderWork): Promise<unknown> {
    const order = { wiki, work, language: describeLanguage() };
    const answer = await new Promise<ReaderAnswer>((settle) => {
      waiting.push({ order, settle });
      next();
    });
    if ("result" in answer) return answer.result;
    if ("error" in answer) throw answer.error;
    throw new PluginGateError(answer.refusal.code, answer.refusal.message);
  }

  /** Items can hold many megabytes. Others get their turn before more of them are taken. */
  async function workOut(wiki: ReadableWiki, actions: PlanAction[]): Promise<WorkedOutPlan> {
    const plan = randomUUID();
    const first = (await ask(wiki, { plan, actions })) as WorkedOutPlan & SomeItems;
    let { items, isLast } = first;
    while (!isLast) {
      await setImmediate();
      const next = (await ask(wiki, { itemsOf: plan })) as SomeItems;
      items = [...items, ...next.items];
      isLast = next.isLast;
    }
    return { ...first, items };
  }

  return {
    answer: (wiki: ReadableWiki, method: string, params: unknown) => ask(wiki, { method, params }),
    workOut,
  };
}
