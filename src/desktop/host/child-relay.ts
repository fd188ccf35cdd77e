// Runs in the page around a plugin's frame, in a script world of its own: it measures and paces what
// the plugin posts, before the window has any work with it.
import {
  BEGINNING,
  CHILD_PAGE,
  type ChildPageOrder,
  type ChildPageReport,
} from "../page/relay-names";

/** In code units of the JSON text. */
const MAX_LENGTH = 1_048_576;
/** Milliseconds that one message takes of the window's time at most, and one code unit of it. */
const MESSAGE_COST = 1;
const LENGTH_COST = 1 / 4096;
/** Of the window's time, for all pages together. */
const SHARE = 1 / 2;
/** So much may come at once, in milliseconds. */
const MAX_BURST = 50;
/** Who sends so much that it would take longer, with the window to itself, is ended. */
const MAX_WAIT = 12_000;
/** Who goes on sending long texts leaves the window to others for so many times as long. */
const REST = 4;
/** So much of that rest may be put off, in milliseconds. Sixteen of the longest messages never wait for it. */
const MOST_PUT_OFF = 17_000;
/** The window does other things between two pieces of a long one. */
const PIECE_LENGTH = 65_536;
/** What is kept of a refused message: enough to answer it. */
const KEPT_LENGTH = 80;

interface NativeHandler {
  postMessage(text: string): void;
}

const { webkit } = window as unknown as { webkit: { messageHandlers: { report: NativeHandler } } };
const send = (text: string) => webkit.messageHandlers.report.postMessage(text);
const written = (what: ChildPageReport) => JSON.stringify(what);
const report = (what: ChildPageReport) => send(written(what));

/** When the window is done with what a page has sent, and when it has rested from it. */
interface Pace {
  busyUntil: number;
  restsUntil: number;
}

const pace: Pace = { busyUntil: 0, restsUntil: 0 };
/** The same as if no other page wanted anything: nobody is ended for what others do. */
const paceAlone: Pace = { busyUntil: 0, restsUntil: 0 };
/** How many pages share the window's time. */
let sharers = 1;
let flooded = false;
const waiting: string[] = [];

const waitOf = ({ busyUntil, restsUntil }: Pace) =>
  Math.max(busyUntil, restsUntil) - performance.now();

/** Who has rested may send at once for a while. */
function begin(pace: Pace): void {
  pace.busyUntil = Math.max(pace.busyUntil, performance.now() - MAX_BURST);
  pace.restsUntil = Math.max(pace.restsUntil, performance.now() - MOST_PUT_OFF);
}

function count(pace: Pace, text: string, sharers: number): void {
  const length = text.length * LENGTH_COST;
  pace.busyUntil += ((MESSAGE_COST + length) / SHARE) * sharers;
  pace.restsUntil += length * REST;
}

window.addEventListener("message", ({ source, data }) => {
  if (source !== window[0] || flooded) return;
  const isIdle = waiting.length === 0;
  if (isIdle) begin(pace);
  begin(paceAlone);
  for (const text of describe(data)) {
    waiting.push(text);
    count(paceAlone, text, 1);
  }
  if (waitOf(paceAlone) > MAX_WAIT) {
    flooded = true;
    waiting.length = 0;
    report({ kind: "flooded" });
  } else if (isIdle) {
    sendDue();
  }
});

function sendDue(): void {
  for (let text = waiting[0]; text !== undefined; text = waiting[0]) {
    const wait = waitOf(pace);
    if (wait > 0) {
      setTimeout(sendDue, wait);
      return;
    }
    waiting.shift();
    send(text);
    count(pace, text, sharers);
  }
}

/** The measured text is what arrives: a byte buffer has next to none, and so never gets through. */
function* describe(data: unknown): Generator<string> {
  const size = textOf(data)?.length ?? Number.MAX_SAFE_INTEGER;
  // The text of an array leaves out such members.
  const members = Array.isArray(data) ? {} : (Object(data) as Record<string, unknown>);
  const { type, id, params: given } = members;
  if (size > MAX_LENGTH) {
    const keep = (value: unknown) =>
      typeof value === "string" ? value.slice(0, KEPT_LENGTH) : undefined;
    yield written({ kind: "refused", size, message: { type: keep(type), id: keep(id) } });
    return;
  }
  const params = given === undefined ? "" : JSON.stringify(given);
  const text = JSON.stringify(params ? { ...(data as object), params: undefined } : data) ?? "null";
  let start = 0;
  while (start + PIECE_LENGTH < params.length) {
    // Half a character would not arrive.
    const isHalf = /[\ud800-\udbff]/.test(params.charAt(start + PIECE_LENGTH - 1));
    const end = start + PIECE_LENGTH - (isHalf ? 1 : 0);
    yield BEGINNING + params.slice(start, end);
    start = end;
  }
  yield written({ kind: "message", text, params: params.slice(start), size });
}

function textOf(data: unknown): string | undefined {
  try {
    return JSON.stringify(data) ?? "null";
  } catch {
    return undefined;
  }
}

/** The stop behind the frame, while it has the focus because Shift+Tab came in there. */
let entered: HTMLElement | null = null;

/** The beginning of a message for the plugin. */
let arrived = "";

document.addEventListener(CHILD_PAGE, (event) => {
  const order = (event as CustomEvent<ChildPageOrder>).detail;
  const frame = document.querySelector("iframe");
  if (!frame) return;
  if (order.kind === "post") {
    arrived += order.text;
    if (!order.isLast) return;
    const text = arrived;
    arrived = "";
    frame.contentWindow?.postMessage(JSON.parse(text), "*");
  }
  if (order.kind === "share") sharers = order.pages;
  if (order.kind === "label") frame.title = order.label;
  if (order.kind === "fit") {
    document.body.style.padding = `${order.top}px 0 ${order.bottom}px`;
    frame.inert = order.inert;
  }
  if (order.kind === "focus") {
    entered = order.from === "after" ? document.getElementById("after") : null;
    (entered ?? frame).focus();
  }
});

document.addEventListener("DOMContentLoaded", () => report({ kind: "standing" }));

// Tab that reaches a stop from within the frame leaves the view.
document.addEventListener("focusin", ({ target }) => {
  const { id } = target as HTMLElement;
  if (target === entered || (id !== "before" && id !== "after")) return;
  (target as HTMLElement).blur();
  report({ kind: "left", by: id });
});
document.addEventListener("focusout", () => {
  entered = null;
});
