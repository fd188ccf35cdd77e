// Hands one request to the relay script and waits for its answer.
import type { RelayAnswer, RelayRequest, WindowRequest } from "./relay-names";
import { REQUEST } from "./relay-names";

const prefix = `vrelka-relay-answer-${Math.random().toString(36).slice(2)}-`;
let count = 0;

export function askRelay(to: RelayRequest["to"], text: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const answer = `${prefix}${++count}`;
    const listener = (event: Event) => {
      const detail = (event as CustomEvent<RelayAnswer>).detail;
      if ("text" in detail) resolve(detail.text);
      else reject(new Error(detail.error));
    };
    document.addEventListener(answer, listener, { once: true });
    const detail: RelayRequest = { to, text, answer };
    const send = () =>
      !document.dispatchEvent(new CustomEvent(REQUEST, { detail, cancelable: true }));
    // The relay may start after the script that runs before the page's own ones.
    if (!send()) setTimeout(send);
  });
}

export function askWindow(request: WindowRequest): Promise<unknown> {
  return askRelay("window", JSON.stringify(request)).then((text) => JSON.parse(text));
}
