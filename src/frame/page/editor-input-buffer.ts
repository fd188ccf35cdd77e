// Keeps what is typed while no editor can take it: between two notes, and until the editor of a new
// note is there. Whoever starts a buffer stops it on every outcome.
import { goOnWriting } from "./attention";
import { isComposing } from "./focus";
import { els } from "./state";

export interface EditorInputBuffer {
  hasText(): boolean;
  /** Ends the capture and answers the typed text. */
  stop(): string;
}

export function isDefaultEditorBufferTarget(target: EventTarget | null): boolean {
  return (
    target === null ||
    target === document.body ||
    (target instanceof Node && els.contentScroll.contains(target))
  );
}

export const isEditor = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(".cm-content") !== null;

/**
 * Letters that an input method composes can't be kept from what has the focus. `beforeComposing` gets
 * what was typed before them, and answers whether it has put it there.
 */
export function startEditorInputBuffer({
  acceptTarget = isDefaultEditorBufferTarget,
  beforeComposing = (_typed: string): boolean => false,
} = {}): EditorInputBuffer {
  const pieces: string[] = [];
  const capture = (event: KeyboardEvent) => {
    if (isComposing(event) || event.key === "Dead") {
      if (beforeComposing(pieces.join(""))) pieces.length = 0;
      return;
    }
    if (event.defaultPrevented) return;
    if (event.target instanceof Element && event.target.closest('[role="dialog"]')) return;
    // These work what has the focus, until somebody writes.
    const isForControl = (event.key === " " || event.key === "Enter") && !isEditor(event.target);
    if (isForControl && pieces.length === 0 && event.target !== document.body) return;
    if (!acceptTarget(event.target) || !take(event, pieces)) return;
    goOnWriting();
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("keydown", capture, { capture: true });
  return {
    hasText: () => pieces.length > 0,
    stop() {
      window.removeEventListener("keydown", capture, { capture: true });
      return pieces.join("");
    },
  };
}

function take(event: KeyboardEvent, pieces: string[]): boolean {
  const plain = !event.ctrlKey && !event.metaKey && !event.altKey;
  if (plain && event.key === "Backspace") return pieces.pop() !== undefined;
  // The key may still be held down that has asked for the note.
  if (plain && event.key === "Enter") return event.repeat || pieces.push("\n") > 0;
  const typed = event.key.length === 1 && (plain || event.getModifierState("AltGraph"));
  return typed && pieces.push(event.key) > 0;
}
