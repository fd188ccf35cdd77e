// Pages of foreign code that lie beneath this page, each in a process of its own. This page leaves a
// clear hole where one is to be seen, so its menus, dialogs and notices lie above it.
import { afterNextFrame } from "../../basics/common/steps";
import { askWindow } from "./relay";
import { CHILD_VIEW, type ChildViewNotice, type ChildViewRequest } from "./relay-names";

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Distances of the hole to the window's edges, and its width. */
export interface Insets {
  top: number;
  right: number;
  bottom: number;
  width: number;
}

/** A view is known by its key, never by anything that it says. */
export interface ChildViews {
  /**
   * Loads the address in a sandboxed frame. `label` is its name for screen readers; `awake` keeps the
   * timers of a hidden view at their pace.
   */
  open(key: string, address: string, options?: { label?: string; awake?: boolean }): void;
  label(key: string, label: string): void;
  /** Ends its process at once. */
  close(key: string): void;
  post(key: string, message: unknown): void;
  /**
   * The same for a message whose member `name` comes as JSON text in pieces. When these end with an
   * error, so does this, and the view has got nothing.
   */
  postLong(
    key: string,
    message: object,
    name: string,
    pieces: AsyncIterable<string>,
  ): Promise<void>;
  /**
   * Shows the view, or hides it for null. `covered` says where this page takes the mouse, in its own
   * coordinates. In the hole the page must paint nothing.
   */
  place(key: string, insets: Insets | null, covered: Box[] | "all"): void;
  /**
   * Call when a part of this page has come, gone or changed above a view: what was there before shows
   * through otherwise.
   */
  redraw(): void;
  /** Puts the keyboard's focus into the view, as Tab does from before it or Shift+Tab from behind. */
  focus(key: string, from: "before" | "after"): void;
  /** Whether the user's keys go to the view. */
  hasFocus(key: string): Promise<boolean>;
  /** Hears of all views; answers what ends it. */
  listen(listener: (event: ChildViewEvent) => void): () => void;
}

/**
 * "standing": its process runs, and the address is on its way. "message": `params`, that member of the
 * message, stays JSON text: it can be long, and this page may only hand it on. `size` is the length of the
 * whole text; of too large a message, and of one that can't be written as text, only type and id are
 * left. "flooded": more came than this page could bear, and nothing more will come. "left": Tab went out
 * of the view, which gave the focus back to this page. "ended": its process ended without `close`.
 */
export type ChildViewEvent = { key: string } & (
  | { kind: "message"; message: unknown; params?: JsonText; size: number }
  | { kind: "standing" }
  | { kind: "left"; by: "before" | "after" }
  | { kind: "flooded" }
  | { kind: "ended" }
);

/** A long one is left as bytes, which cross to the back end far cheaper. */
export type JsonText = string | Uint8Array;

interface OpenView {
  /** Of the messages on their way there, in their order. */
  last: Promise<void>;
  /** The same for what comes from there. */
  lastHeard: Promise<void>;
}

/** Between the pieces of a long message, the window does what else there is to do. */
const PIECE_LENGTH = 65_536;

export function createChildViews(): ChildViews {
  /** Making a view holds up the window, so this page paints first what it shows with it. */
  let painted = Promise.resolve();
  const ask = (request: ChildViewRequest) => void painted.then(() => askWindow(request));
  const open = new Map<string, OpenView>();
  const listeners = new Set<(event: ChildViewEvent) => void>();
  document.addEventListener(CHILD_VIEW, (event) => {
    const notice = (event as CustomEvent<ChildViewNotice>).detail;
    const view = open.get(notice.key);
    if (view) view.lastHeard = view.lastHeard.then(() => hear(view, notice)).catch(console.error);
  });

  async function hear(view: OpenView, notice: ChildViewNotice): Promise<void> {
    const event = await read(notice);
    if (open.get(event.key) !== view) return;
    for (const listener of [...listeners]) listener(event);
  }

  async function send(key: string, view: OpenView, text: string, isEnd = true): Promise<void> {
    for (let start = 0; start < text.length && open.get(key) === view; start += PIECE_LENGTH) {
      const end = start + PIECE_LENGTH;
      const piece = { text: text.slice(start, end), isLast: isEnd && end >= text.length };
      await askWindow({ kind: "post-to-view", key, ...piece });
    }
  }

  async function sendLong(
    key: string,
    view: OpenView,
    message: object,
    name: string,
    pieces: AsyncIterable<string>,
  ): Promise<void> {
    const start = JSON.stringify({ ...message, [name]: 0 }).slice(0, -2);
    await send(key, view, start, false);
    try {
      for await (const piece of pieces) await send(key, view, piece, false);
    } finally {
      // What is not complete can't be read, and is dropped there.
      await send(key, view, "}");
    }
  }

  return {
    open(key, address, { label = "", awake = false } = {}) {
      painted = new Promise(afterNextFrame);
      open.set(key, { last: painted, lastHeard: Promise.resolve() });
      ask({ kind: "open-view", key, address, label, awake });
    },
    label: (key, label) => ask({ kind: "label-view", key, label }),
    close(key) {
      open.delete(key);
      ask({ kind: "close-view", key });
    },
    post(key, message) {
      const view = open.get(key);
      if (!view) return;
      const text = JSON.stringify(message) ?? "null";
      view.last = view.last.then(() => send(key, view, text)).catch(() => {});
    },
    async postLong(key, ...message) {
      const view = open.get(key);
      if (!view) return;
      const sent = view.last.then(() => sendLong(key, view, ...message));
      view.last = sent.catch(() => {});
      await sent;
    },
    place: (key, insets, covered) => ask({ kind: "place-view", key, insets, covered }),
    redraw: () => ask({ kind: "redraw" }),
    focus: (key, from) => ask({ kind: "focus-view", key, from }),
    hasFocus: async (key) => (await askWindow({ kind: "has-focus", key })) === true,
    listen(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

async function read(notice: ChildViewNotice): Promise<ChildViewEvent> {
  const { key } = notice;
  if (notice.kind === "message") {
    const { text, params, size } = notice;
    return { key, kind: "message", message: JSON.parse(text), ...(params && { params }), size };
  }
  if (notice.kind === "long-message") {
    const { text, address, size } = notice;
    const params = new Uint8Array(await (await fetch(address)).arrayBuffer());
    return { key, kind: "message", message: JSON.parse(text), params, size };
  }
  if (notice.kind !== "refused") return notice;
  return { key, kind: "message", message: notice.message, size: notice.size };
}
