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
  /** One listener for all views; answers what ends it. */
  listen(listener: (event: ChildViewEvent) => void): () => void;
}

/**
 * "message": `size` is the length of the text that arrived; of too large a message, and of one that
 * can't be written as text, only type and id are left. "flooded": more came than this page could
 * bear, and nothing more will come. "left": Tab went out of the view, which gave the focus back to this
 * page. "ended": its process ended without `close`.
 */
export type ChildViewEvent = { key: string } & (
  | { kind: "message"; message: unknown; size: number }
  | { kind: "left"; by: "before" | "after" }
  | { kind: "flooded" }
  | { kind: "ended" }
);

interface Posts {
  last: Promise<void>;
}

/** Between the pieces of a long message, the window does what else there is to do. */
const PIECE_LENGTH = 65_536;

export function createChildViews(): ChildViews {
  /** Making a view holds up the window, so this page paints first what it shows with it. */
  let painted = Promise.resolve();
  const ask = (request: ChildViewRequest) => void painted.then(() => askWindow(request));
  /** For each open view the messages on their way, in their order. */
  const posts = new Map<string, Posts>();

  async function sendInPieces(key: string, view: Posts, text: string): Promise<void> {
    for (let start = 0; start < text.length && posts.get(key) === view; start += PIECE_LENGTH) {
      const end = start + PIECE_LENGTH;
      const piece = { text: text.slice(start, end), isLast: end >= text.length };
      await askWindow({ kind: "post-to-view", key, ...piece });
    }
  }

  return {
    open(key, address, { label = "", awake = false } = {}) {
      painted = new Promise(afterNextFrame);
      posts.set(key, { last: painted });
      ask({ kind: "open-view", key, address, label, awake });
    },
    label: (key, label) => ask({ kind: "label-view", key, label }),
    close(key) {
      posts.delete(key);
      ask({ kind: "close-view", key });
    },
    post(key, message) {
      const view = posts.get(key);
      if (!view) return;
      const text = JSON.stringify(message) ?? "null";
      view.last = view.last.then(() => sendInPieces(key, view, text)).catch(() => {});
    },
    place: (key, insets, covered) => ask({ kind: "place-view", key, insets, covered }),
    redraw: () => ask({ kind: "redraw" }),
    focus: (key, from) => ask({ kind: "focus-view", key, from }),
    hasFocus: async (key) => (await askWindow({ kind: "has-focus", key })) === true,
    listen(listener) {
      const tell = (event: Event) => listener(read((event as CustomEvent<ChildViewNotice>).detail));
      document.addEventListener(CHILD_VIEW, tell);
      return () => document.removeEventListener(CHILD_VIEW, tell);
    },
  };
}

function read(notice: ChildViewNotice): ChildViewEvent {
  const { key } = notice;
  if (notice.kind === "message") {
    const { text } = notice;
    return { key, kind: "message", message: JSON.parse(text), size: text.length };
  }
  if (notice.kind !== "refused") return notice;
  return { key, kind: "message", message: notice.message, size: notice.size };
}
