// Scrolls a list while something is dragged over its upper or lower edge; the engine doesn't.

const EDGE = 28;
const STEP = 7;

let running: { list: Element; step: number } | null = null;
let frame = 0;

/** Call on every movement of the pointer over the list. */
export function scrollAtEdge(list: Element | null, clientY: number): void {
  if (!list) return;
  const { top, bottom } = list.getBoundingClientRect();
  const step = clientY < top + EDGE ? -STEP : clientY > bottom - EDGE ? STEP : 0;
  running = step === 0 ? null : { list, step };
  if (running && frame === 0) frame = requestAnimationFrame(scroll);
}

export function stopDragScroll(): void {
  running = null;
}

function scroll(): void {
  frame = 0;
  if (!running) return;
  running.list.scrollTop += running.step;
  frame = requestAnimationFrame(scroll);
}
