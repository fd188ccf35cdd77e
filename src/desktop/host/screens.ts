// Work areas of all displays.
import Gdk from "gi://Gdk?version=3.0";
import type { Rectangle } from "../desktop";

export function readScreens(): Rectangle[] {
  const display = Gdk.Display.get_default();
  const areas: Rectangle[] = [];
  for (let index = 0; index < display.get_n_monitors(); index++) {
    const { x, y, width, height } = display.get_monitor(index).get_workarea();
    areas.push({ x, y, width, height });
  }
  return areas;
}

export function followScreens(onChange: (screens: Rectangle[]) => void): void {
  const report = () => onChange(readScreens());
  const display = Gdk.Display.get_default();
  const screen = display.get_default_screen();
  screen.connect("monitors-changed", report);
  screen.connect("size-changed", report);
  for (let index = 0; index < display.get_n_monitors(); index++) {
    display.get_monitor(index).connect("notify::workarea", report);
  }
  display.connect("monitor-added", (_display, monitor: Gdk.Monitor) => {
    monitor.connect("notify::workarea", report);
  });
}
