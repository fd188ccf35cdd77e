// Reports a window's state and bounds to the back end whenever they change.
import Gdk from "gi://Gdk?version=3.0";
import type Gtk from "gi://Gtk?version=3.0";
import type WebKit from "gi://WebKit2?version=4.1";
import type { Rectangle, WindowState } from "../desktop";
import { type HostWindowEvents, NEW_WINDOW } from "../protocol";

export type EmitWindowEvent = <K extends keyof HostWindowEvents>(
  event: K,
  ...args: Parameters<HostWindowEvents[K]>
) => void;

export interface WindowMirror {
  readonly state: WindowState;
  /** Where the window is while it is neither maximised nor full-screen. */
  readonly normalBounds: Rectangle | undefined;
}

/** A window manager may report the new size before it says that the window is maximised. */
const SETTLE_TIME = 250;

export function followWindowState(
  window: Gtk.Window,
  view: WebKit.WebView,
  emit: EmitWindowEvent,
): WindowMirror {
  let state: WindowState = NEW_WINDOW;
  let bounds: Rectangle = { x: 0, y: 0, width: 0, height: 0 };
  let normalBounds: Rectangle | undefined;

  function change(changes: Partial<WindowState>): void {
    const next = { ...state, ...changes };
    if (sameValues(next, state)) return;
    state = next;
    emit("state", state);
  }

  function readState(): void {
    const visible = window.get_visible();
    const flags = window.get_window()?.get_state() ?? 0;
    const has = (flag: number) => (flags & flag) !== 0;
    // A hidden window loses these, and gets them back when it is shown.
    const shape = visible && {
      minimized: has(Gdk.WindowState.ICONIFIED),
      maximized: has(Gdk.WindowState.MAXIMIZED),
      fullScreen: has(Gdk.WindowState.FULLSCREEN),
    };
    change({ ...shape, visible, focused: visible && window.is_active });
  }

  function readBounds(): void {
    if (!window.get_visible()) return;
    const [x, y] = window.get_position();
    const [width, height] = window.get_size();
    const next = { x, y, width, height };
    if (sameValues(next, bounds)) return;
    bounds = next;
    emit("bounds", bounds);
    setTimeout(() => {
      const normal = state.visible && !state.maximized && !state.fullScreen && !state.minimized;
      if (normal && bounds === next) normalBounds = next;
    }, SETTLE_TIME);
  }

  for (const signal of ["window-state-event", "notify::is-active", "show", "hide"]) {
    window.connect(signal, () => {
      readState();
      return false;
    });
  }
  window.connect("configure-event", () => {
    readBounds();
    return false;
  });
  followDeveloperTools(view.get_inspector(), (developerTools) => {
    if (developerTools === state.developerTools) return;
    change({ developerTools });
    if (developerTools) emit("developer-tools-opened");
  });

  return {
    get state() {
      return state;
    },
    get normalBounds() {
      return normalBounds;
    },
  };
}

function followDeveloperTools(
  inspector: WebKit.WebInspector,
  onChange: (open: boolean) => void,
): void {
  inspector.connect("open-window", () => {
    onChange(true);
    return false;
  });
  inspector.connect("attach", () => {
    onChange(true);
    // They would cover half of the page; their own window is what is wanted.
    setTimeout(() => inspector.detach());
    return false;
  });
  inspector.connect("closed", () => onChange(false));
}

function sameValues<T extends object>(one: T, other: T): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
