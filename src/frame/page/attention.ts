// What the person at the window is doing. What the application does by itself keeps out of the way:
// it takes no focus from somebody who has gone elsewhere, and no dialog comes between two words.
import { focusedElement, isComposing, isTab, TEXT_FIELD } from "./focus";
import { els } from "./state";

/** Nobody who is still writing or clicking rests for so long. */
export const ATTENTION_PAUSE_MS = 700;

/** A timer that is so late tells of a busy page, where keys may still wait to be heard of. */
const LATE_MS = 100;

const MODIFIERS = new Set(["Shift", "Control", "Alt", "AltGraph", "Meta", "CapsLock"]);
const EDITING_KEYS = /^(Backspace|Delete|Arrow.*|Home|End|PageUp|PageDown|Dead|Process)$/;
const EDITING_COMMANDS = new Set([..."acvxyz"]);

let inputs = 0;
/** What can lead elsewhere. Letters alone don't, nor does taking them back. */
let moves = 0;
let lastInputAt = Number.NEGATIVE_INFINITY;
/** The last key or press went into a text; a button or a command would have asked for something. */
let wentIntoText = false;
let textKeys = 0;

for (const type of ["keydown", "pointerdown", "input"] as const) {
  window.addEventListener(type, noteInput, { capture: true, passive: true });
}

function noteInput(event: Event): void {
  lastInputAt = performance.now();
  // Text can also come from an input method or a spoken word, without any key.
  if (event.type === "input") return;
  if (event instanceof KeyboardEvent && MODIFIERS.has(event.key)) return;
  inputs += 1;
  const staysThere =
    event instanceof KeyboardEvent && (isLetter(event) || event.key === "Backspace");
  if (!staysThere) moves += 1;
  const field = event.target instanceof Element ? event.target.closest(TEXT_FIELD) : null;
  wentIntoText =
    field !== null &&
    (event instanceof KeyboardEvent ? isTextKey(event, field) : isPlainPress(event as MouseEvent));
  if (wentIntoText && event instanceof KeyboardEvent) textKeys += 1;
}

function isTextKey(event: KeyboardEvent, field: Element): boolean {
  const { key, ctrlKey, altKey, metaKey } = event;
  if (EDITING_KEYS.test(key)) return !altKey;
  if (key === "Enter" || isTab(event)) {
    // With a list of suggestions open, these keys choose from it.
    const isChoice = field.hasAttribute("aria-activedescendant");
    return !isChoice && !ctrlKey && (isTab(event) || !(field instanceof HTMLInputElement));
  }
  const isCommand = key.length === 1 && (ctrlKey || metaKey);
  return isLetter(event) || (isCommand && EDITING_COMMANDS.has(key.toLowerCase()));
}

function isLetter(event: KeyboardEvent): boolean {
  const { key, ctrlKey, altKey, metaKey } = event;
  if (isComposing(event) || key === "Dead") return true;
  if (key.length !== 1) return false;
  return event.getModifierState("AltGraph") || !(ctrlKey || altKey || metaKey);
}

/** With Ctrl or another button it follows a link or opens a menu. */
const isPlainPress = ({ button, ctrlKey }: MouseEvent): boolean => button === 0 && !ctrlKey;

/** For a key that leads from a field into a text, or is kept for one that is on its way. */
export function goOnWriting(): void {
  wentIntoText = true;
  textKeys += 1;
}

/** A later answer comes as a surprise. */
const STILL_EXPECTED_MS = 2000;

/** Whether somebody may well wait for what comes now. Before the first key everything is expected. */
export const isExpected = (): boolean =>
  inputs === 0 || performance.now() - lastInputAt < STILL_EXPECTED_MS;

/** Calls back as soon as nobody is in the middle of writing: often at once. Answers how to give up. */
export function whenWritingPauses(callback: () => void): () => void {
  return whenRested(() => (wentIntoText ? lastInputAt : Number.NEGATIVE_INFINITY), callback);
}

/** For what was asked for, and is late: completes as soon as nobody is in the middle of writing. */
export const writingPause = (): Promise<void> =>
  new Promise((resolve) => {
    whenWritingPauses(resolve);
  });

/** Calls back after nobody has pressed a key or clicked for a moment, counted from now. */
export function whenHandsRest(callback: () => void): () => void {
  const start = performance.now();
  return whenRested(() => Math.max(start, lastInputAt), callback);
}

function whenRested(busyUntil: () => number, callback: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = (dueAt: number) => {
    const now = performance.now();
    const left = busyUntil() + ATTENTION_PAUSE_MS - now;
    const rest = left > 0 ? left : now - dueAt > LATE_MS ? LATE_MS / 2 : 0;
    if (rest > 0) timer = setTimeout(look, rest, now + rest);
    else callback();
  };
  look(performance.now());
  return () => clearTimeout(timer);
}

/** For what is to be read and can wait. */
export const handsRest = (): Promise<void> =>
  new Promise((resolve) => {
    whenHandsRest(resolve);
  });

/** Answers later whether nobody has pressed a key or clicked since. */
export function watchHands(): () => boolean {
  const before = inputs;
  return () => inputs === before;
}

/** The answer tells whether somebody has written in this page since the call. */
export function watchWriting(): () => boolean {
  const before = textKeys;
  return () => textKeys !== before;
}

/**
 * For what is asked for now and will want the focus once it is there. The answer tells then whether it
 * may have it: not if the person has gone elsewhere meanwhile, nor from a dialog.
 */
export function claimFocus(): () => boolean {
  const from = focusedElement();
  const before = moves;
  const isUntouched = watchHands();
  return () => {
    const focused = focusedElement();
    if (!focused || focused === els.contentScroll) return true;
    // Who writes on in a field has come back to it.
    if (focused === from) return isUntouched() || !from.matches("input, textarea");
    return moves === before && !focused.closest('[aria-modal="true"]');
  };
}
