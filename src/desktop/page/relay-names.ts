// What the page, the relay script and the host call each other. Pages can't see the native message
// handlers; they reach them only by events on the document.

/** Detail: a `RelayRequest`. The relay cancels the event to say that it took the request. */
export const REQUEST = "vrelka-relay-request";

/** Detail: a text that the back end posts to the page. */
export const POSTED = "vrelka-relay-posted";

/** Detail: `FileFacts[]`, the files that a drag carries over the page. Only the relay listens. */
export const DRAGGED = "vrelka-relay-dragged";

export interface RelayRequest {
  /** "message" goes to the back end as it is; "window" is a `WindowRequest` for the desktop. */
  to: "message" | "window";
  text: string;
  /** Name of the event that brings the `RelayAnswer`. */
  answer: string;
}

export type RelayAnswer = { text: string } | { error: string };

export type WindowRequest =
  | { kind: "ready" }
  | { kind: "move" }
  | { kind: "toggle-maximized" }
  /** Both answer `OfferedFile[]`. */
  | { kind: "dropped-files" }
  | { kind: "pasted-files" };

export interface FileFacts {
  name: string;
  type: string;
}

export interface OfferedFile extends FileFacts {
  address: string;
}
