// Keeps the order of clicks and keys. The engine tells a busy page of one movement or press of the mouse at
// a time, but of keys at once: what is typed right after a click would go to where the focus was before.
import Gdk from "gi://Gdk?version=3.0";
import type Gtk from "gi://Gtk?version=3.0";

/** A page that is busy for longer, or never hears of a press, gets the keys all the same. */
const LONGEST_WAIT = 3000;

const { BUTTON_PRESS, BUTTON_RELEASE } = Gdk.EventType;

/** Answers the function to call for every press and release that the page has heard of. */
export function keepClickOrder(view: Gtk.Widget): () => void {
  let unheard = 0;
  /** When the first of them happened. */
  let since = 0;
  let tooLate: ReturnType<typeof setTimeout> | undefined;
  const waiting: Gdk.Event[] = [];

  function release(): void {
    clearTimeout(tooLate);
    unheard = 0;
    for (const event of waiting.splice(0)) view.event(event);
  }

  // Buttons and links act on the release.
  for (const signal of ["button-press-event", "button-release-event"]) {
    view.connect(signal, (_view, event: Gdk.Event) => {
      // A double click comes once more as a whole.
      if ([BUTTON_PRESS, BUTTON_RELEASE].includes(event.get_event_type())) {
        if (unheard === 0) since = event.get_time();
        unheard += 1;
        clearTimeout(tooLate);
        tooLate = setTimeout(release, LONGEST_WAIT);
      }
      return false;
    });
  }
  for (const signal of ["key-press-event", "key-release-event"]) {
    view.connect(signal, (_view, event: Gdk.Event) => {
      // A key from before that the page has left over comes once more. It must pass, or the engine takes
      // the next one for it, which is lost.
      if (unheard === 0 || event.get_time() < since) return false;
      waiting.push(event.copy());
      return true;
    });
  }
  return () => {
    unheard -= 1;
    if (unheard <= 0) release();
  };
}
