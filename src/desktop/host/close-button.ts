// The page draws the window's close button, which must work when the page hangs as well.
import Gdk from "gi://Gdk?version=3.0";
import type Gtk from "gi://Gtk?version=3.0";
import type { ClosePlace } from "../page/relay-names";
import { toWindowPixels } from "./text-scale";

/** A page that hears of a press later than that counts as one that hangs. */
const LONGEST_WAIT = 3000;

export interface CloseButton {
  setPlace(place: ClosePlace): void;
  /** Call it for every press that the page has heard of. */
  pressHeard(): void;
}

/** `onUnheard` is called for a press on the button that the page doesn't hear. */
export function watchCloseButton(view: Gtk.Widget, onUnheard: () => void): CloseButton {
  let place: ClosePlace | undefined;
  let tooLate: ReturnType<typeof setTimeout> | undefined;

  function isAtButton(event: Gdk.Event): boolean {
    if (!place) return false;
    const [, x, y] = event.get_coords();
    const { right, top, width, height } = toWindowPixels(place);
    const fromRight = view.get_allocated_width() - x - right;
    return fromRight >= 0 && fromRight < width && y >= top && y < top + height;
  }

  function pressHeard(): void {
    clearTimeout(tooLate);
    tooLate = undefined;
  }

  view.connect("button-press-event", (_view, event: Gdk.Event) => {
    if (event.get_button()[1] !== Gdk.BUTTON_PRIMARY || !isAtButton(event)) return false;
    tooLate ??= setTimeout(() => {
      tooLate = undefined;
      onUnheard();
    }, LONGEST_WAIT);
    return false;
  });
  view.connect("destroy", pressHeard);
  return {
    setPlace(given) {
      place = given;
    },
    pressHeard,
  };
}
