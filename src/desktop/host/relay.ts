// Runs in the main frame of every page, in a script world of its own: the only place that sees the
// native message handlers.
import { messageOf } from "../../basics/common/errors";
import type { RelayAnswer, RelayRequest, WindowRequest } from "../page/relay-names";
import { POINTER_LEFT, REDRAWN, REQUEST } from "../page/relay-names";
import { tellClosePlace } from "./relay-close-button";
import { completeFileEvents } from "./relay-files";
import { tellPresses } from "./relay-presses";
import { followScrolling } from "./relay-scrolling";

interface NativeHandler {
  postMessage(text: string): Promise<string>;
}

declare global {
  interface Window {
    webkit: { messageHandlers: Record<RelayRequest["to"], NativeHandler> };
  }
}

const handlers = window.webkit.messageHandlers;

async function askHost(request: WindowRequest): Promise<unknown> {
  return JSON.parse(await handlers.window.postMessage(JSON.stringify(request)));
}

document.addEventListener(REQUEST, async (event) => {
  event.preventDefault();
  const { to, text, answer } = (event as CustomEvent<RelayRequest>).detail;
  let detail: RelayAnswer;
  try {
    detail = { text: await handlers[to].postMessage(text) };
  } catch (error) {
    detail = { error: messageOf(error) };
  }
  document.dispatchEvent(new CustomEvent(answer, { detail }));
});

// The engine leaves this out where the pointer goes at once, or the window moves away from under it.
document.addEventListener(POINTER_LEFT, () => {
  const target = [...document.querySelectorAll(":hover")].at(-1);
  target?.dispatchEvent(new PointerEvent("pointerout", { bubbles: true }));
});

let isRedrawn = false;
let size = [innerWidth, innerHeight] as const;
document.addEventListener(REDRAWN, () => {
  isRedrawn = true;
});
// Before every listener of the page, which would close what the user has just opened.
window.addEventListener(
  "resize",
  (event) => {
    const [width, height] = size;
    size = [innerWidth, innerHeight];
    const isOwn = isRedrawn && width === innerWidth && Math.abs(height - innerHeight) <= 1;
    isRedrawn = false;
    if (isOwn) event.stopImmediatePropagation();
  },
  { capture: true },
);

document.addEventListener("DOMContentLoaded", () => {
  void askHost({ kind: "ready" });
  tellClosePlace(askHost);
});
completeFileEvents(askHost);
tellPresses(askHost);
followScrolling();
