// Runs in the main frame of every page, in a script world of its own: the only place that sees the
// native message handlers.
import type { RelayAnswer, RelayRequest, WindowRequest } from "../page/relay-names";
import { REQUEST } from "../page/relay-names";

interface NativeHandler {
  postMessage(text: string): Promise<string>;
}

declare global {
  interface Window {
    webkit: { messageHandlers: Record<RelayRequest["to"], NativeHandler> };
  }
}

const handlers = window.webkit.messageHandlers;

document.addEventListener(REQUEST, async (event) => {
  event.preventDefault();
  const { to, text, answer } = (event as CustomEvent<RelayRequest>).detail;
  let detail: RelayAnswer;
  try {
    detail = { text: await handlers[to].postMessage(text) };
  } catch (error) {
    detail = { error: error instanceof Error ? error.message : String(error) };
  }
  document.dispatchEvent(new CustomEvent(answer, { detail }));
});

document.addEventListener("DOMContentLoaded", () => {
  const ready: WindowRequest = { kind: "ready" };
  void handlers.window.postMessage(JSON.stringify(ready));
});
