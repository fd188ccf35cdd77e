// Where the main window opens and what it remembers of its place.

import type { Rectangle } from "../../desktop/desktop";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import type { WindowStartBehavior } from "../common/channels";
import { liveWindow, type Shell } from "./shell";

export const DEFAULT_SIZE = { width: 1280, height: 800 };
export const MINIMUM_SIZE = { width: 960, height: 600 };
/** How much of a stored window must lie on a display for it to be within reach. */
const REQUIRED_OVERLAP = { x: 120, y: 80 };

export const WINDOW_START_BEHAVIORS: ReadonlySet<unknown> = new Set<WindowStartBehavior>([
  "maximized",
  "restore",
  "centered",
]);

export function getWindowStartBehavior(): WindowStartBehavior {
  const stored = readAppState().windowStartBehavior;
  return WINDOW_START_BEHAVIORS.has(stored) ? (stored as WindowStartBehavior) : "maximized";
}

export function getRestoredWindowBounds(screens: Rectangle[]): Rectangle | undefined {
  const stored = readAppState().mainWindowBounds as Partial<Rectangle> | null | undefined;
  const { x, y, width, height } = stored ?? {};
  if (![x, y, width, height].every(Number.isFinite)) return undefined;
  const bounds = { x, y, width, height } as Rectangle;
  const fits = screens.some(
    (screen) =>
      isLargeEnough(bounds.width, screen.width, MINIMUM_SIZE.width) &&
      isLargeEnough(bounds.height, screen.height, MINIMUM_SIZE.height) &&
      overlap(bounds.x, bounds.width, screen.x, screen.width) >= REQUIRED_OVERLAP.x &&
      overlap(bounds.y, bounds.height, screen.y, screen.height) >= REQUIRED_OVERLAP.y,
  );
  return fits ? bounds : undefined;
}

/** On a screen that is smaller than the minimum, a window has to be small as well. */
function isLargeEnough(length: number, available: number, least: number): boolean {
  return length >= least || available < least;
}

/** The bounds of a maximised window are left out, so that a later restore returns to the last normal ones. */
export function rememberMainWindowState(shell: Shell): void {
  const window = liveWindow(shell.mainWindow);
  if (!window || window.state.minimized) return;
  const { maximized, fullScreen } = window.state;
  const { x, y, width, height } = window.bounds;
  writeAppState({
    mainWindowMaximized: maximized,
    ...(maximized || fullScreen ? {} : { mainWindowBounds: { x, y, width, height } }),
  });
}

function overlap(start: number, length: number, otherStart: number, otherLength: number): number {
  return Math.max(
    0,
    Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart),
  );
}
