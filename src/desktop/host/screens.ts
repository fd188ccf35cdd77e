// Work areas of all displays.
import Gdk from "gi://Gdk?version=3.0";
import GdkX11 from "gi://GdkX11?version=3.0";
import type { Rectangle } from "../desktop";

/** Wayland doesn't tell what panels take of a display, so this much is left to them. */
const ROOM_FOR_PANELS = 80;

/**
 * Whatever is not an X11 display counts as Wayland, even when there is no display.
 */
export const isWayland = () => !(Gdk.Display.get_default() instanceof GdkX11.X11Display);

export function readScreens(): Rectangle[] {
  const display = Gdk.Display.get_default();
  const areas: Rectangle[] = [];
  for (let index = 0; index < display.get_n_monitors(); index++) {
    areas.push(areaOf(display.get_monitor(index)));
  }
  return areas;
}

/**
 * The origin stays and only the size shrinks: on Wayland a work area of 1920 by 1080 becomes 1840
 * by 1000.
 */
export function areaOf(monitor: Gdk.Monitor): Rectangle {
  const { x, y, width, height } = monitor.get_workarea();
  const panels = isWayland() ? ROOM_FOR_PANELS : 0;
  return { x, y, width: width - panels, height: height - panels };
}

/**
 * Reports nothing at the start, so the first areas must come from readScreens. Each signal reads
 * all displays anew, and one change may be reported several times.
 */
export function followScreens(onChange: (screens: Rectangle[]) => void): void {
  const report = () => onChange(readScreens());
  const display = Gdk.Display.get_default();
  const screen = display.get_default_screen();
  screen.connect("monitors-changed", report);
  screen.connect("size-changed", report);
  for (let index = 0; index < display.get_n_monitors(); index++) {
    display.get_monitor(index).connect("notify::workarea", report);
  }
  // The loop above reaches only the displays present now; later ones need their own handler.
  display.connect("monitor-added", (_display, monitor: Gdk.Monitor) => {
    monitor.connect("notify::workarea", report);
  });
}
