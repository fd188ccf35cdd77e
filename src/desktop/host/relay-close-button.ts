// Tells the window where the page draws its close button.
import type { WindowRequest } from "../page/relay-names";

export function tellClosePlace(askHost: (request: WindowRequest) => unknown): void {
  const button = document.querySelector("[data-window-close]");
  if (!button) return;
  const tell = () => {
    const { top, right, width, height } = button.getBoundingClientRect();
    const place = { top, right: document.documentElement.clientWidth - right, width, height };
    void askHost({ kind: "close-place", place });
  };
  // It keeps its distance to the corner when the window gets another size.
  new ResizeObserver(tell).observe(button);
}
