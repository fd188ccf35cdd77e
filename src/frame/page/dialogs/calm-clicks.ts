// Who clicks in time with what a plugin plays or shows holds the pointer still, and has read nothing of a
// dialog that comes below it.

/** A hand trembles. */
const TREMBLING_PX = 20;
/** Nobody who clicks in time with something rests for so long; who reads does. */
const READING_MS = 3000;

const PANEL = ".plugin-panel-body";

interface Place {
  x: number;
  y: number;
}

/** Nothing while the pointer may be elsewhere, over a panel for instance. */
let pointer: Place | undefined;

const forgetPointer = () => {
  pointer = undefined;
};
window.addEventListener("blur", forgetPointer);
document.documentElement.addEventListener("mouseleave", forgetPointer);
for (const type of ["mousemove", "mousedown"] as const) {
  window.addEventListener(type, followPointer, { capture: true, passive: true });
}

/** The last that is heard of a pointer on its way into a panel lies within the panel. */
function followPointer({ target, screenX: x, screenY: y }: MouseEvent): void {
  const isLeaving = target instanceof Element && target.closest(PANEL) !== null;
  pointer = isLeaving ? undefined : { x, y };
}

/**
 * Until the pointer has gone somewhere, or pressed nothing for long, it presses none of these buttons, nor
 * gives them the focus. Keys and screen readers do, which click without a pointer. Answers how to end it.
 */
export function refuseCalmClicks(dialog: HTMLElement, buttons: string): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let from = pointer;
  let restsSince = Number.POSITIVE_INFINITY;
  const startAnew = () => {
    restsSince = performance.now();
  };
  // A busy page shows the dialog late, and nobody reads it before.
  requestAnimationFrame(() => setTimeout(startAnew));
  const follow = ({ type, timeStamp, screenX: x, screenY: y }: MouseEvent) => {
    from ??= { x, y };
    if (Math.hypot(x - from.x, y - from.y) > TREMBLING_PX) listening.abort();
    if (type === "mousemove") return;
    if (timeStamp - restsSince > READING_MS) listening.abort();
    startAnew();
  };
  // Another window may have covered the dialog, and had the presses.
  window.addEventListener("focus", startAnew, { signal: listening.signal });
  const refuse = (event: MouseEvent) => {
    if (event.detail === 0 || !(event.target as Element).closest(buttons)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // On a button that is still disabled no mousedown comes.
  for (const type of ["mousemove", "mousedown", "pointerdown"] as const) {
    window.addEventListener(type, follow, options);
  }
  for (const type of ["mousedown", "click"] as const) {
    dialog.addEventListener(type, refuse, options);
  }
  return () => listening.abort();
}
