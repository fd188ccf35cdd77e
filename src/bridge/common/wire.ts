// The messages between a page's bridge object and the back end.
import type { Plain } from "./codec";

/** With each message comes which page has sent it: a window that loads another one may still hear the last. */
export interface FromPage {
  page: string;
}

/** Values are encoded by who writes them and decoded by who reads them. */
export type ToBackEnd<Value = Plain> =
  | { channel: string; arguments: Value; list?: ListPosition }
  /** Asks for the next portion of a list answer. */
  | { continue: string; answer: number };

/** The answer that the page still holds from last time, so that only changes need to travel. */
export interface ListPosition {
  known: number | null;
  /** The page is still loading and knows of no lock yet: a locked wiki answers nothing. */
  ahead?: true;
}

export type FromBackEnd<Value = Plain> =
  | { result: Value }
  | { error: string; code?: string | undefined }
  | { portion: ListPortion<Value> }
  /** A long answer waits in pieces under these names. */
  | { waiting: string[] };

export interface ListPortion<Value = Plain> {
  answer: number;
  /** The answer that `steps` copies from, or null when everything is new. */
  base: number | null;
  /** A pair copies `count` items from `start` of the base; everything else is a new item. */
  steps: ({ copy: [start: number, count: number] } | { items: Value[] })[];
  done: boolean;
}

export interface PostedEvent {
  event: string;
  payload: Plain;
}

/** Answers that grow with the wiki: they travel in portions, and after the first time as changes. */
export const LIST_CHANNELS: ReadonlySet<string> = new Set([
  "fs:listTree",
  "fs:getSearchDocuments",
  "fs:listTrash",
  "incoming:list",
]);
