// Hands what is typed and not saved yet to the back end, so that it doesn't go with the page when that ends
// without a word. Nothing is written as long as the page lives.
import { editorServices } from "./editor-services";

/** What was typed in so much time is lost with the page. */
const KEEP_DELAY_MS = 1000;

let handOver = async (): Promise<unknown> => undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let isKept = false;

declare global {
  interface DocumentEventMap {
    "session-ends": CustomEvent<Promise<unknown>[]>;
  }
}

document.addEventListener("session-ends", ({ detail }) => detail.push(handOverUnsaved()));

/** Call at every change. `send` hands over what is unsaved when its time has come. */
export function keepUnsaved(send: () => Promise<unknown>): void {
  handOver = send;
  timer ??= setTimeout(handOverUnsaved, KEEP_DELAY_MS);
}

/** Without delay, for a page that may end now. */
export async function handOverUnsaved(): Promise<void> {
  clearTimeout(timer);
  timer = undefined;
  isKept = true;
  // A wiki that is out of reach tells so when it is saved.
  await handOver().catch(() => {});
}

/** It is saved, or the user has given it up. */
export function forgetUnsaved(): void {
  clearTimeout(timer);
  timer = undefined;
  if (isKept)
    editorServices()
      .forgetUnsavedText?.()
      .catch(() => {});
  isKept = false;
}
