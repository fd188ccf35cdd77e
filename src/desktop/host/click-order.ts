// Keeps the order of clicks and keys. The engine tells a busy page of one press of the mouse at a time, and
// of one key at a time, but neither waits for the other: what is typed right after a click would go to where
// the focus was before, and the end of what was typed before it to where the click is.
import Gdk from "gi://Gdk?version=3.0";
import type Gtk from "gi://Gtk?version=3.0";

/** A page that is busy for longer, or never hears of a press, gets the keys all the same. */
const LONGEST_WAIT_FOR_PRESS = 3000;
/** An input method may keep a key for itself, and clicks must not seem dead then. */
const LONGEST_WAIT_FOR_KEY = 1500;

const { BUTTON_PRESS, BUTTON_RELEASE, KEY_PRESS, KEY_RELEASE } = Gdk.EventType;

interface Unheard {
  isAny(): boolean;
  sent(): void;
  heard(): void;
}

/** Answers what to call for every press and release of the mouse, and every release of a key, that the page has heard of. */
export function keepClickOrder(view: Gtk.Widget): { pressHeard(): void; keyHeard(): void } {
  const waiting: Gdk.Event[] = [];
  const presses = countUnheard(LONGEST_WAIT_FOR_PRESS, goOn);
  const keys = countUnheard(LONGEST_WAIT_FOR_KEY, goOn);
  /** When each key was pressed and released last. */
  const keyTimes = new Map<string, number>();
  let isGoingOn = false;

  const isKey = (event: Gdk.Event) => [KEY_PRESS, KEY_RELEASE].includes(event.get_event_type());
  const mustWait = (event: Gdk.Event) => (isKey(event) ? presses : keys).isAny();

  function goOn(): void {
    while (waiting[0] && !mustWait(waiting[0])) {
      const event = waiting.shift() as Gdk.Event;
      isGoingOn = true;
      view.event(event);
      isGoingOn = false;
    }
  }

  /** The engine hands back what the page has left over, and input methods what they don't need. */
  function comesAgain(event: Gdk.Event): boolean {
    if (!isKey(event)) return false;
    const key = `${event.get_event_type()} ${event.get_keycode()[1]}`;
    const time = event.get_time();
    if (time <= (keyTimes.get(key) ?? 0)) return true;
    keyTimes.set(key, time);
    return false;
  }

  function pass(event: Gdk.Event): void {
    const type = event.get_event_type();
    // A double click comes once more as a whole.
    if (type === BUTTON_PRESS || type === BUTTON_RELEASE) presses.sent();
    if (type === KEY_RELEASE) keys.sent();
  }

  // Buttons and links act on the release.
  for (const part of ["button-press", "button-release", "key-press", "key-release"]) {
    view.connect(`${part}-event`, (_view, event: Gdk.Event) => {
      if (!isGoingOn) {
        if (comesAgain(event)) return false;
        if (waiting.length > 0 || mustWait(event)) {
          waiting.push(event.copy());
          return true;
        }
      }
      pass(event);
      return false;
    });
  }
  return { pressHeard: presses.heard, keyHeard: keys.heard };
}

function countUnheard(longestWait: number, goOn: () => void): Unheard {
  let unheard = 0;
  let tooLate: ReturnType<typeof setTimeout> | undefined;
  const set = (count: number) => {
    clearTimeout(tooLate);
    unheard = Math.max(count, 0);
    if (unheard > 0) tooLate = setTimeout(() => set(0), longestWait);
    else goOn();
  };
  return { isAny: () => unheard > 0, sent: () => set(unheard + 1), heard: () => set(unheard - 1) };
}
