// A dialog makes the title bar inert, and presses there would reach the dialog's veil. They are
// passed on instead, so that the window can be moved, minimised, maximised and closed at any time.

const TITLEBAR = "[data-window-drag]";
const WINDOW_BUTTON = "[data-window-button]";
const CONTROLS = "button, a, input, select, textarea, [tabindex]";
const PRESSES = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

/** May be called again at any time. */
export function passPressesToCoveredTitlebar(): void {
  for (const type of PRESSES) document.addEventListener(type, passOn, true);
}

function passOn(event: MouseEvent): void {
  const titlebar = document.querySelector(TITLEBAR);
  const cover = titlebar?.closest("[inert]");
  if (!titlebar || !cover || !isInside(titlebar.getBoundingClientRect(), event)) return;
  // A click made by a key or by code also claims a place, but hits something else there.
  if (event.target !== document.elementFromPoint(event.clientX, event.clientY)) return;
  event.stopPropagation();
  // Keeps the focus in the dialog. Refusing "pointerdown" would also swallow the press itself.
  if (event.type === "mousedown") event.preventDefault();

  // Inert elements are never hit, so the title bar is live for the time of the question.
  cover.removeAttribute("inert");
  const hit = document.elementsFromPoint(event.clientX, event.clientY);
  cover.setAttribute("inert", "");
  const target = hit.find((element) => titlebar.contains(element));
  const control = target?.closest(CONTROLS);
  if (!target || (control && !control.matches(WINDOW_BUTTON))) return;
  const Kind = event.constructor as typeof MouseEvent;
  target.dispatchEvent(new Kind(event.type, event));
}

function isInside(box: DOMRect, { clientX, clientY }: MouseEvent): boolean {
  return clientX >= box.left && clientX < box.right && clientY >= box.top && clientY < box.bottom;
}
