// What the user does reaches the page in the order in which it was done. The engine tells a busy page of one
// event after the other, but keys, the mouse and its wheel overtake each other there, and other views don't
// wait at all. So an event waits here until the page has heard of every event of another kind before it, and
// what comes behind it waits as well.
import Gdk from "gi://Gdk?version=3.0";
import Gtk from "gi://Gtk?version=3.0";
import { completeLateDrags } from "./held-button";

type Kind = "keys" | "mouse" | "wheel";

const SIGNALS: [Kind, string[]][] = [
  ["keys", ["key-press", "key-release"]],
  ["mouse", ["button-press", "button-release", "motion-notify", "enter-notify", "leave-notify"]],
  ["wheel", ["scroll"]],
];

/** A page that is busy for longer, or never hears of an event, gets the others all the same. */
const LONGEST_WAIT = 3000;
/** An input method may keep a key for itself, and clicks must not seem dead then. */
const LONGEST_WAIT_FOR_KEY = 1500;
/** Views that show foreign pages aren't asked: a click there has so long to set the focus. */
const WAIT_ELSEWHERE = 50;

const { BUTTON_PRESS, DOUBLE_BUTTON_PRESS, TRIPLE_BUTTON_PRESS, BUTTON_RELEASE } = Gdk.EventType;
const { KEY_PRESS, KEY_RELEASE, SCROLL } = Gdk.EventType;

const MULTIPLE_PRESSES = [DOUBLE_BUTTON_PRESS, TRIPLE_BUTTON_PRESS];
/** Of the others nobody can say when the page has heard of them. */
const HEARD = [BUTTON_PRESS, ...MULTIPLE_PRESSES, BUTTON_RELEASE, KEY_RELEASE, SCROLL];

interface Unheard {
  isAny(): boolean;
  sent(hasWaited: boolean): void;
}

export interface InputOrder {
  /** Call it for every press and release of the mouse that the page has heard of. */
  pressHeard(): void;
  /** The same for every release of a key. */
  keyHeard(): void;
  /** Whether there is a key or a press that the page has not heard of yet. */
  isWaiting(): boolean;
  /** What is done in another view of the window waits for the page too. */
  include(view: Gtk.Widget): void;
}

/** `whenScrolled` completes when the user sees what the wheel has done in the page. */
export function keepInputOrder(
  page: Gtk.Widget,
  whenScrolled: (hasWaited: boolean) => Promise<unknown>,
): InputOrder {
  const waiting: { kind: Kind; event: Gdk.Event }[] = [];
  const keys = countUnheard(LONGEST_WAIT_FOR_KEY, goOn);
  const mouse = countUnheard(LONGEST_WAIT, goOn);
  const heardByPage = { keys, mouse, wheel: askForRest(whenScrolled, goOn) };
  const heardElsewhere = { mouse: countUnheard(WAIT_ELSEWHERE, goOn) };
  const unheard = [heardByPage, heardElsewhere].flatMap((place) => Object.entries(place));
  /** When each key that was passed on last was pressed and released. */
  const keyTimes = new Map<string, number>();
  let isGoingOn = false;

  const mustWait = (kind: Kind) => unheard.some(([other, { isAny }]) => other !== kind && isAny());

  function goOn(): void {
    for (let [next] = waiting; next && !mustWait(next.kind); [next] = waiting) {
      waiting.shift();
      isGoingOn = true;
      Gtk.main_do_event(next.event);
      isGoingOn = false;
    }
  }

  /** True keeps the event from the view. */
  function take(kind: Kind, event: Gdk.Event, heard: Unheard | undefined): boolean {
    const type = event.get_event_type();
    const key = [KEY_PRESS, KEY_RELEASE].includes(type) && `${type} ${event.get_keycode()[1]}`;
    if (!isGoingOn) {
      // The engine hands back what the page has left over, and input methods what they don't need.
      if (key && event.get_time() <= (keyTimes.get(key) ?? 0)) return false;
      // A double click comes once more as a whole.
      const next = type === BUTTON_PRESS && Gdk.Event.peek()?.get_event_type();
      if (next && MULTIPLE_PRESSES.includes(next)) return true;
      if (waiting.length > 0 || mustWait(kind)) {
        waiting.push({ kind, event: event.copy() });
        return true;
      }
    }
    // Not before: under Wayland a held key repeats with the time of its press, which may still wait.
    if (key) keyTimes.set(key, event.get_time());
    if (HEARD.includes(type)) heard?.sent(isGoingOn);
    return false;
  }

  function follow(view: Gtk.Widget, heard: Partial<Record<Kind, Unheard>>): void {
    for (const [kind, signals] of SIGNALS) {
      for (const signal of signals) {
        view.connect(`${signal}-event`, (_view, event: Gdk.Event) =>
          take(kind, event, heard[kind]),
        );
      }
    }
  }

  follow(page, heardByPage);
  // The page hears of the drag, and nothing more of the button.
  completeLateDrags(page, mouse.forget);
  return {
    pressHeard: mouse.heard,
    keyHeard: keys.heard,
    isWaiting: () => waiting.length > 0 || keys.isAny() || mouse.isAny(),
    include(view) {
      follow(view, heardElsewhere);
      completeLateDrags(view, () => {});
    },
  };
}

function countUnheard(longestWait: number, goOn: () => void) {
  let unheard = 0;
  let tooLate: ReturnType<typeof setTimeout> | undefined;
  const set = (count: number) => {
    clearTimeout(tooLate);
    unheard = Math.max(count, 0);
    if (unheard > 0) tooLate = setTimeout(() => set(0), longestWait);
    else goOn();
  };
  return {
    isAny: () => unheard > 0,
    sent: () => set(unheard + 1),
    heard: () => set(unheard - 1),
    forget: () => set(0),
  };
}

/**
 * Nobody can count how often the page hears of the wheel, and a word from it for each turn would slow
 * scrolling down. So it is asked, and only when something waits for that.
 */
function askForRest(
  whenScrolled: (hasWaited: boolean) => Promise<unknown>,
  goOn: () => void,
): Unheard {
  let isAny = false;
  let isLate = false;
  let isAsking = false;

  async function ask(): Promise<void> {
    const tooLate = new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT));
    // A page that is being replaced answers nothing.
    await Promise.race([whenScrolled(isLate).catch(() => {}), tooLate]);
    isAsking = false;
    isAny = false;
    goOn();
  }

  return {
    isAny() {
      if (isAny && !isAsking) {
        isAsking = true;
        void ask();
      }
      return isAny;
    },
    sent(hasWaited) {
      isAny = true;
      isLate = hasWaited;
    },
  };
}
