// Pages of foreign code that lie beneath this page, each in a process of its own. This page leaves a
// clear hole where one is to be seen, so its menus, dialogs and notices lie above it.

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
  /** Loads the address in a sandboxed frame. `awake` keeps the timers of a hidden view at their pace. */
  open(key: string, address: string, options?: { awake?: boolean }): void;
  /** Ends its process at once. */
  close(key: string): void;
  post(key: string, message: unknown): void;
  /** Shows the view, or hides it for null. `covered` says where this page takes the mouse. */
  place(key: string, insets: Insets | null, covered: Box[] | "all"): void;
  /** Puts the keyboard's focus into the view, as Tab does from before or after it. */
  focus(key: string, from: "before" | "after"): void;
  /** One listener for all views; answers what ends it. */
  listen(listener: (event: ChildViewEvent) => void): () => void;
}

/**
 * "message": `size` is the length of the text that arrived; of too large a message only type and id
 * are left. "left": Tab went out of the view. "ended": its process ended without `close`.
 */
export type ChildViewEvent = { key: string } & (
  | { kind: "message"; message: unknown; size: number }
  | { kind: "left"; by: "before" | "after" }
  | { kind: "flooded" }
  | { kind: "ended" }
);
