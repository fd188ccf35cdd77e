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

window.addEventListener("message", ({ source, data }) => {
  if (source !== window[0] || flooded) return;
  const text = JSON.stringify(describe(data));
  const now = performance.now();
  const turn = Math.max(busyUntil, now - MAX_BURST);
  busyUntil = turn + MESSAGE_COST + text.length * LENGTH_COST;
  if (turn <= now) return send(text);
  if (busyUntil <= now + MAX_WAITING) {
    setTimeout(() => flooded || send(text), turn - now);
    return;
  }
  flooded = true;
  report({ kind: "flooded" });
});

/** The measured text is what arrives: a byte buffer has next to none, and so never gets through. */
function describe(data: unknown): ChildPageReport {
  const text = textOf(data);
  if (text !== undefined && text.length <= MAX_LENGTH) return { kind: "message", text };
  const { type, id } = Object(data) as Record<string, unknown>;
  const keep = (value: unknown) =>
    typeof value === "string" ? value.slice(0, KEPT_LENGTH) : undefined;
  const size = text?.length ?? Number.MAX_SAFE_INTEGER;
  return { kind: "refused", size, message: { type: keep(type), id: keep(id) } };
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
