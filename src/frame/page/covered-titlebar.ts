// A dialog makes the title bar inert, and presses there would reach the dialog's overlay. They are
// passed on instead, so that the window can be moved, minimised, maximised and closed at any time.

const WINDOW_BUTTONS = "#btnWinMinimize, #btnWinMaximize, #btnWinClose";
const CONTROLS = "button, a, input, select, textarea, [tabindex]";
const PRESSES = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

export function passPressesToCoveredTitlebar(): void {
  for (const type of PRESSES) document.addEventListener(type, passOn, true);
}

function passOn(event: MouseEvent): void {
  const titlebar = document.getElementById("appTitlebar");
  if (!titlebar?.hasAttribute("inert") || !isInside(titlebar.getBoundingClientRect(), event)) return;
  // A click made by a key or by code also claims a place, but hits something else there.
  if (event.target !== document.elementFromPoint(event.clientX, event.clientY)) return;
  event.stopPropagation();
  // Keeps the focus in the dialog. Refusing "pointerdown" would also swallow the press itself.
  if (event.type === "mousedown") event.preventDefault();
  const target = elementAt(titlebar, event);
  const control = target?.closest(CONTROLS);
  if (!target || (control && !control.matches(WINDOW_BUTTONS))) return;
  const Kind = event.constructor as typeof MouseEvent;
  target.dispatchEvent(new Kind(event.type, event));
}

/** Inert elements are never hit, so the title bar is live for the time of the question. */
function elementAt(titlebar: HTMLElement, { clientX, clientY }: MouseEvent): Element | null {
  titlebar.removeAttribute("inert");
  const found = document.elementFromPoint(clientX, clientY);
  titlebar.setAttribute("inert", "");
  return titlebar.contains(found) ? found : null;
}

function isInside(box: DOMRect, { clientX, clientY }: MouseEvent): boolean {
  return clientX >= box.left && clientX < box.right && clientY >= box.top && clientY < box.bottom;
}
