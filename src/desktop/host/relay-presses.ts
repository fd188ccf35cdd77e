// Tells the window of every press and release of the mouse, and every key, that the page has heard of.
import type { WindowRequest } from "../page/relay-names";

/**
 * Most of them come as two events. On a control that is disabled only the first one comes, and while
 * another button is held only the second.
 */
export function tellPresses(askHost: (request: WindowRequest) => unknown): void {
  for (const types of [
    ["pointerdown", "mousedown"],
    ["pointerup", "mouseup"],
  ]) {
    let told = Number.NaN;
    const tell = ({ timeStamp }: Event) => {
      if (timeStamp !== told) void askHost({ kind: "pressed" });
      told = timeStamp;
    };
    for (const type of types) window.addEventListener(type, tell, { capture: true });
  }
  window.addEventListener("keyup", () => void askHost({ kind: "typed" }), { capture: true });
  completePressAfterDrag();
  // The engine would take its own menu for open, which never opens, and the button for held from then on.
  window.addEventListener("contextmenu", (event) => event.preventDefault());
}

/** Of the press that follows a drag the engine tells only half, and menus and dialogs wait for the other one. */
function completePressAfterDrag(): void {
  let isHalf = false;
  const listen = (type: "dragstart" | "pointerdown" | "mousedown", hear: (event: Event) => void) =>
    window.addEventListener(type, hear, { capture: true });
  listen("dragstart", () => {
    isHalf = true;
  });
  listen("pointerdown", () => {
    isHalf = false;
  });
  listen("mousedown", (event) => {
    if (!isHalf) return;
    const press = new PointerEvent("pointerdown", event);
    // It is the same press.
    Object.defineProperty(press, "timeStamp", { value: event.timeStamp });
    event.target?.dispatchEvent(press);
  });
}
