// What the page, the relay script and the host call each other. Pages can't see the native message
// handlers; they reach them only by events on the document.
import type { Box, Insets } from "./child-views";

/** Detail: a `RelayRequest`. The relay cancels the event to say that it took the request. */
export const REQUEST = "vrelka-relay-request";

/** Detail: a text that the back end posts to the page. */
export const POSTED = "vrelka-relay-posted";

/** Detail: `FileFacts[]`, the files that a drag carries over the page. Only the relay listens. */
export const DRAGGED = "vrelka-relay-dragged";

/** Detail: a `ChildViewNotice`. */
export const CHILD_VIEW = "vrelka-relay-child-view";

/** The page gets another height by one pixel, only to be drawn anew. Only the relay listens. */
export const REDRAWN = "vrelka-relay-redrawn";

/** The pointer is no longer over the page. Only the relay listens. */
export const POINTER_LEFT = "vrelka-relay-pointer-left";

/** Detail: a `ChildPageOrder`. Only the page around a child view's frame hears it. */
export const CHILD_PAGE = "vrelka-relay-child-page";

export interface RelayRequest {
  /** "message" goes to the back end as it is; "window" is a `WindowRequest` for the desktop. */
  to: "message" | "window";
  text: string;
  /** Name of the event that brings the `RelayAnswer`. */
  answer: string;
}

export type RelayAnswer = { text: string } | { error: string };

export type WindowRequest =
  | ChildViewRequest
  | { kind: "ready" }
  /** It has heard of a press or a release of the mouse. */
  | { kind: "pressed" }
  /** It has heard of the release of a key. */
  | { kind: "typed" }
  | { kind: "close-place"; place: ClosePlace }
  | { kind: "move" }
  | { kind: "toggle-maximized" }
  /** Answers the text on the clipboard, which the engine hides where a picture lies beside it. */
  | { kind: "pasted-text" }
  /** Both answer `OfferedFile[]`. */
  | { kind: "dropped-files" }
  | { kind: "pasted-files" };

/** Where the page draws the window's close button: distances to its upper right corner, and the size. */
export interface ClosePlace {
  top: number;
  right: number;
  width: number;
  height: number;
}

export interface FileFacts {
  name: string;
  type: string;
}

export interface OfferedFile extends FileFacts {
  address: string;
}

/** Of a message's JSON text. */
export interface MessagePiece {
  text: string;
  isLast: boolean;
}

export type ChildViewRequest =
  | { kind: "redraw" }
  | ({ key: string } & (
      | { kind: "open-view"; address: string; label: string; awake: boolean }
      | { kind: "label-view"; label: string }
      | { kind: "place-view"; insets: Insets | null; covered: Box[] | "all" }
      | ({ kind: "post-to-view" } & MessagePiece)
      | { kind: "focus-view"; from: "before" | "after" }
      /** Answers a boolean. */
      | { kind: "has-focus" }
      | { kind: "close-view" }
    ));

/** What the page around a child view's frame reports; the host adds the key. */
export type ChildPageReport =
  /** It hears orders from now on. */
  | { kind: "standing" }
  /** The text of `params`, or its end, and that of the other members. `size` is that of the whole. */
  | { kind: "message"; text: string; params: string; size: number }
  /** Too large or no plain data; only this is left of it. */
  | { kind: "refused"; size: number; message: { type?: string; id?: string } }
  | { kind: "flooded" }
  | { kind: "left"; by: "before" | "after" };

/**
 * In place of a report: behind this sign, so begins the text of `params` in the next message, when it is
 * long. Nobody parses it.
 */
export const BEGINNING = "+";

export type ChildViewNotice = { key: string } & (
  | ChildPageReport
  /** `params` is long, and waits at this address. */
  | { kind: "long-message"; text: string; address: string; size: number }
  | { kind: "ended" }
);

export type ChildPageOrder =
  | ({ kind: "post" } & MessagePiece)
  | { kind: "focus"; from: "before" | "after" }
  | { kind: "fit"; top: number; bottom: number; inert: boolean }
  | { kind: "label"; label: string }
  /** So many pages share the window's time. */
  | { kind: "share"; pages: number };
