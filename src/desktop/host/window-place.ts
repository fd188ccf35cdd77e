// Where windows stand, and how large their screens let them be.
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import type { Rectangle } from "../desktop";
import { areaOf } from "./screens";

const LARGE = Gdk.WindowState.MAXIMIZED | Gdk.WindowState.FULLSCREEN;

export type Size = Pick<Rectangle, "width" | "height">;

/** Of the screen that the window is on, or will open on: at its `place`, else where the mouse is. */
export function workAreaOf(window: Gtk.Window, place?: Partial<Rectangle>): Rectangle {
  const display = Gdk.Display.get_default();
  const surface = window.get_visible() ? window.get_window() : null;
  if (surface) return areaOf(display.get_monitor_at_window(surface));
  const [, mouseX, mouseY] = display.get_default_seat().get_pointer().get_position();
  const [x, y] = (place && middleOf(place)) ?? [mouseX, mouseY];
  return areaOf(display.get_monitor_at_point(x, y));
}

function middleOf({ x, y, width = 0, height = 0 }: Partial<Rectangle>) {
  if (x === undefined || y === undefined) return undefined;
  return [Math.round(x + width / 2), Math.round(y + height / 2)] as const;
}

export function fitInto(area: Size, { width, height }: Size): Size {
  return { width: Math.min(width, area.width), height: Math.min(height, area.height) };
}

/** GTK's own way takes the size of the page, which grows with its window and never shrinks again. */
export function fixSize(window: Gtk.Window, { width, height }: Size): void {
  const size = new Gdk.Geometry();
  size.min_width = size.max_width = width;
  size.min_height = size.max_height = height;
  window.set_geometry_hints(null, size, Gdk.WindowHints.MIN_SIZE | Gdk.WindowHints.MAX_SIZE);
}

export function center(window: Gtk.Window): void {
  if (!window.get_visible()) {
    window.set_position(Gtk.WindowPosition.CENTER);
    return;
  }
  const area = workAreaOf(window);
  const [width, height] = window.get_size();
  window.move(
    Math.round(area.x + (area.width - width) / 2),
    Math.round(area.y + (area.height - height) / 2),
  );
}

/** A window that grows moves up, before its lower end leaves the display. */
export function keepAboveEdge(window: Gtk.Window, height: number): void {
  if (!window.get_visible()) return;
  const area = workAreaOf(window);
  const [x, y] = window.get_position();
  const lowest = Math.max(area.y, area.y + area.height - height);
  if (y > lowest) window.move(x, lowest);
}

export function resizeHidden(window: Gtk.Window, { width, height }: Size): void {
  window.resize(width, height);
  // GTK may see no change in it, and Wayland then takes the last size that was seen, also a maximised one.
  window.get_window()?.resize(width, height);
}

/** Call before a window shows itself maximised: the window manager doesn't know its normal place. */
export function moveWhenNormal(window: Gtk.Window, { x, y }: Rectangle): void {
  let wasLarge = false;
  const watch = window.connect("window-state-event", () => {
    const isLarge = ((window.get_window()?.get_state() ?? 0) & LARGE) !== 0;
    if (wasLarge && !isLarge) {
      window.disconnect(watch);
      if (window.get_visible()) window.move(x, y);
    }
    wasLarge ||= isLarge;
    return false;
  });
}
