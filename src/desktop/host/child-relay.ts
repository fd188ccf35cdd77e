// Runs in the page around a plugin's frame, in a script world of its own: it measures and paces what
// the plugin posts, before the window has any work with it.
import { CHILD_PAGE, type ChildPageOrder, type ChildPageReport } from "../page/relay-names";

/** In code units of the JSON text. */
const MAX_LENGTH = 1_048_576;
/** Milliseconds that one message takes of the window's time at most, and one code unit of it. */
const MESSAGE_COST = 1;
const LENGTH_COST = 1 / 4096;
/** So much may come at once, and so much may wait, in milliseconds. */
const MAX_BURST = 50;
const MAX_WAITING = 6000;
/** The window does other things between two pieces of a long one. */
const PIECE_LENGTH = 65_536;
/** What is kept of a refused message: enough to answer it. */
const KEPT_LENGTH = 80;

interface NativeHandler {
  postMessage(text: string): void;
}

const { webkit } = window as unknown as { webkit: { messageHandlers: { report: NativeHandler } } };
const send = (text: string) => webkit.messageHandlers.report.postMessage(text);
const report = (what: ChildPageReport) => send(JSON.stringify(what));

/** When the window is done with all that was posted until now. */
let busyUntil = 0;
let flooded = false;
const waiting: { text: string; turn: number }[] = [];

window.addEventListener("message", ({ source, data }) => {
  if (source !== window[0] || flooded) return;
  const isIdle = waiting.length === 0;
  for (const part of describe(data)) {
    const text = JSON.stringify(part);
    const turn = Math.max(busyUntil, performance.now() - MAX_BURST);
    busyUntil = turn + MESSAGE_COST + text.length * LENGTH_COST;
    waiting.push({ text, turn });
  }
  if (busyUntil > performance.now() + MAX_WAITING) {
    flooded = true;
    waiting.length = 0;
    report({ kind: "flooded" });
  } else if (isIdle) {
    sendDue();
  }
});

function sendDue(): void {
  const now = performance.now();
  while (waiting[0] && waiting[0].turn <= now) send(waiting.shift()?.text ?? "");
  if (waiting[0]) setTimeout(sendDue, waiting[0].turn - now);
}

/** The measured text is what arrives: a byte buffer has next to none, and so never gets through. */
function* describe(data: unknown): Generator<ChildPageReport> {
  const size = textOf(data)?.length ?? Number.MAX_SAFE_INTEGER;
  const { type, id, params } = Object(data) as Record<string, unknown>;
  if (size > MAX_LENGTH) {
    const keep = (value: unknown) =>
      typeof value === "string" ? value.slice(0, KEPT_LENGTH) : undefined;
    yield { kind: "refused", size, message: { type: keep(type), id: keep(id) } };
    return;
  }
  const own = params === undefined ? "" : JSON.stringify(params);
  const text = own + textOf(own ? { ...(data as object), params: undefined } : data);
  let start = 0;
  for (; start + PIECE_LENGTH < text.length; start += PIECE_LENGTH) {
    yield { kind: "beginning", text: text.slice(start, start + PIECE_LENGTH) };
  }
  yield { kind: "message", text: text.slice(start), rest: own.length, size };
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
