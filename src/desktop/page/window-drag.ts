// Moves the frameless window by the areas of the page that stand in for a title bar: elements with
// `data-window-drag`, but not their controls nor what carries `data-window-no-drag`.
import { askWindow } from "./relay";

const DRAG_AREA = "[data-window-drag]";
const NO_DRAG = "a, button, input, select, textarea, [contenteditable], [data-window-no-drag]";
const THRESHOLD = 4;

/** Call once a page. Edges need nothing: the window takes presses on them by itself. */
export function connectWindowDrag(): void {
  let pressed: { x: number; y: number } | undefined;

  document.addEventListener("mousedown", (event) => {
    const drags = event.button === 0 && event.detail === 1 && isDragArea(event.target);
    pressed = drags ? { x: event.clientX, y: event.clientY } : undefined;
  });
  document.addEventListener("mousemove", (event) => {
    if (!pressed) return;
    const held = (event.buttons & 1) === 1;
    const moved = Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y) >= THRESHOLD;
    if (held && !moved) return;
    pressed = undefined;
    if (held) void askWindow({ kind: "move" });
  });
  document.addEventListener("mouseup", () => {
    pressed = undefined;
  });
  document.addEventListener("dblclick", (event) => {
    if (event.button === 0 && isDragArea(event.target)) {
      void askWindow({ kind: "toggle-maximized" });
    }
  });
}

function isDragArea(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  const area = target.closest(DRAG_AREA);
  const control = target.closest(NO_DRAG);
  return area !== null && (control === null || !area.contains(control));
}
