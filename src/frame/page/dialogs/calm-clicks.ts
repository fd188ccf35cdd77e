// Who clicks in time with what a plugin plays or shows holds the pointer still, and has read nothing of a
// dialog that comes below it.

/** A hand trembles. */
const TREMBLING_PX = 20;

/**
 * Until the pointer has gone somewhere it presses none of these buttons, nor gives them the focus. Keys
 * and screen readers do, which click without a pointer. Answers how to end it.
 */
export function refuseCalmClicks(dialog: HTMLElement, buttons: string): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  // Where it was before, perhaps over a panel, this page doesn't know.
  let from: MouseEvent | undefined;
  const follow = (event: MouseEvent) => {
    from ??= event;
    const way = Math.hypot(event.screenX - from.screenX, event.screenY - from.screenY);
    if (way > TREMBLING_PX) listening.abort();
  };
  const refuse = (event: MouseEvent) => {
    if (event.detail === 0 || !(event.target as Element).closest(buttons)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ["mousemove", "mousedown"] as const) {
    window.addEventListener(type, follow, options);
  }
  for (const type of ["mousedown", "click"] as const) {
    dialog.addEventListener(type, refuse, options);
  }
  return () => listening.abort();
}
