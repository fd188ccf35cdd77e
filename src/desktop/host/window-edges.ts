// Resizes a frameless window by its edges. The window itself takes these presses, so that they work
// over every frame of the page and while the page is busy.
import Gdk from "gi://Gdk?version=3.0";
import type Gtk from "gi://Gtk?version=3.0";
import type WebKit from "gi://WebKit2?version=4.1";
import { isButtonHeld } from "./held-button";

/** As wide as the border that takes these presses. */
export const EDGE = 5;
/** Along an edge, this far from its end the corner is meant. */
const CORNER = 16;

const { WindowEdge } = Gdk;

/** By vertical, then horizontal side: before, within, behind. */
const EDGES = [
  [WindowEdge.NORTH_WEST, WindowEdge.NORTH, WindowEdge.NORTH_EAST],
  [WindowEdge.WEST, undefined, WindowEdge.EAST],
  [WindowEdge.SOUTH_WEST, WindowEdge.SOUTH, WindowEdge.SOUTH_EAST],
];

const CURSORS = new Map([
  [WindowEdge.NORTH_WEST, "nw-resize"],
  [WindowEdge.NORTH, "n-resize"],
  [WindowEdge.NORTH_EAST, "ne-resize"],
  [WindowEdge.WEST, "w-resize"],
  [WindowEdge.EAST, "e-resize"],
  [WindowEdge.SOUTH_WEST, "sw-resize"],
  [WindowEdge.SOUTH, "s-resize"],
  [WindowEdge.SOUTH_EAST, "se-resize"],
]);

const FIXED = Gdk.WindowState.MAXIMIZED | Gdk.WindowState.FULLSCREEN;

export function watchEdges(window: Gtk.Window, view: WebKit.WebView): void {
  let shownEdge: number | undefined;
  /** What the page showed before the pointer reached the edge. */
  let pageCursor: Gdk.Cursor | null = null;

  function edgeAt(event: Gdk.Event): number | undefined {
    const [, x, y] = event.get_coords();
    const surface = window.get_window();
    if (!surface || (surface.get_state() & FIXED) !== 0) return undefined;
    return findEdge(x, y, view.get_allocated_width(), view.get_allocated_height());
  }

  view.connect("motion-notify-event", (_view, event) => {
    const edge = edgeAt(event);
    const surface = view.get_window();
    if (edge === shownEdge || !surface) return edge !== undefined;
    if (shownEdge === undefined) pageCursor = surface.get_cursor();
    const name = edge === undefined ? undefined : CURSORS.get(edge);
    surface.set_cursor(name ? Gdk.Cursor.new_from_name(surface.get_display(), name) : pageCursor);
    shownEdge = edge;
    return edge !== undefined;
  });

  view.connect("button-press-event", (_view, event) => {
    const edge = edgeAt(event);
    if (edge === undefined || event.get_button()[1] !== Gdk.BUTTON_PRIMARY) return false;
    const [, x, y] = event.get_root_coords();
    if (isButtonHeld(view))
      window.begin_resize_drag(edge, Gdk.BUTTON_PRIMARY, x, y, event.get_time());
    return true;
  });
}

export function findEdge(x: number, y: number, width: number, height: number): number | undefined {
  const atEdge = x < EDGE || y < EDGE || x >= width - EDGE || y >= height - EDGE;
  if (!atEdge) return undefined;
  const side = (position: number, length: number) =>
    position < CORNER ? 0 : position >= length - CORNER ? 2 : 1;
  return EDGES[side(y, height)]?.[side(x, width)];
}
