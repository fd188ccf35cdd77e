// The page's end of the road to the back end. Only the bridge object uses it.
import { askRelay } from "./relay";
import { POSTED } from "./relay-names";

/** Sends one message to the back end and resolves to its answer. */
export function sendMessage(text: string): Promise<string> {
  return askRelay("message", text);
}

/** Calls the listener with every text that the back end posts to this page. */
export function onPosted(listener: (text: string) => void): void {
  document.addEventListener(POSTED, (event) => listener((event as CustomEvent<string>).detail));
}
