// Names that the page and the relay script share. Pages can't see the native message handlers; they
// reach them only by these events on the document.

/** Detail: a `RelayRequest`. The relay cancels the event to say that it took the request. */
export const REQUEST = "vrelka-relay-request";

/** Detail: a text that the back end posts to the page. */
export const POSTED = "vrelka-relay-posted";

export interface RelayRequest {
  /** "message" goes to the back end as it is; "window" is a `WindowRequest` for the desktop. */
  to: "message" | "window";
  text: string;
  /** Name of the event that brings the `RelayAnswer`. */
  answer: string;
}

export type RelayAnswer = { text: string } | { error: string };

export type WindowRequest = { kind: "ready" } | { kind: "move" } | { kind: "toggle-maximized" };
