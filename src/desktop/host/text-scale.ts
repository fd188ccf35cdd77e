// The desktop's "large text". The engine enlarges whole pages by it, so their pixels are larger than
// the window's.
import Gdk from "gi://Gdk?version=3.0";

const USUAL_DPI = 96;

/** How many of the window's pixels one of a page's pixels takes. */
export function textScale(): number {
  const dpi = Gdk.Screen.get_default().get_resolution();
  return dpi > 0 ? dpi / USUAL_DPI : 1;
}

/** Every number of a record in the window's pixels. */
export function toWindowPixels<T extends Record<keyof T, number>>(lengths: T): T {
  const scale = textScale();
  const entries = Object.entries<number>(lengths);
  return Object.fromEntries(
    entries.map(([name, length]) => [name, Math.ceil(length * scale)]),
  ) as T;
}
