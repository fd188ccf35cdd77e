// Keeps what is typed while no editor can take it: between two notes, and until the editor of a new
// note is there. Whoever starts a buffer stops it on every outcome.
import { els } from "./state";

export interface EditorInputBuffer {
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

export function startEditorInputBuffer({
  acceptTarget = isDefaultEditorBufferTarget,
} = {}): EditorInputBuffer {
  const pieces: string[] = [];
  const capture = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing) return;
    if (event.target instanceof Element && event.target.closest('[role="dialog"]')) return;
    if (!acceptTarget(event.target) || !take(event, pieces)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener("keydown", capture, { capture: true });
  return {
    stop() {
      window.removeEventListener("keydown", capture, { capture: true });
      return pieces.join("");
    },
  };
}

function take(event: KeyboardEvent, pieces: string[]): boolean {
  const plain = !event.ctrlKey && !event.metaKey && !event.altKey;
  if (plain && event.key === "Backspace") return pieces.pop() !== undefined;
  if (plain && event.key === "Enter") return pieces.push("\n") > 0;
  const typed = event.key.length === 1 && (plain || event.getModifierState("AltGraph"));
  return typed && pieces.push(event.key) > 0;
}
