// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { element } from "../element";
import { manageModalDialog } from "./dialog";

// jsdom has no layout, so the title bar's box and both hit tests are faked below.
it("the window buttons and free surfaces take presses below a dialog, other controls none", async () => {
  document.body.innerHTML = `<header id="appTitlebar" data-window-drag><span id="free"></span>
    <button id="menu"></button><button id="close" data-window-button></button></header>`;
  const titlebar = document.getElementById("appTitlebar") as HTMLElement;
  titlebar.getBoundingClientRect = () => ({ left: 0, right: 500, top: 0, bottom: 38 }) as DOMRect;
  const ok = element("button", { id: "ok" });
  const overlay = element("div", { class: "prompt-overlay" }, element("div", {}, ok));
  document.body.append(overlay);
  manageModalDialog({ overlay, closeOnBackdrop: true, onRequestClose: () => overlay.remove() });
  // The page is marked inert only after the next frame, and presses are passed on only once it is.
  await vi.waitFor(() => expect(titlebar.hasAttribute("inert")).toBe(true));

  let under = "free";
  // Like a browser, it skips the inert bar and finds the overlay, so a press on the overlay counts
  // as a real pointer's.
  document.elementFromPoint = () => (titlebar.hasAttribute("inert") ? overlay : titlebar);
  document.elementsFromPoint = () => [document.getElementById(under) as Element, overlay];
  const heard: string[] = [];
  document.body.addEventListener("mousedown", ({ target }) => heard.push((target as Element).id));
  const press = (target: Element, clientY: number) =>
    target.dispatchEvent(new MouseEvent("mousedown", { bubbles: true, clientX: 9, clientY }));

  // "menu" is a control without `data-window-button`, so its press is swallowed. At height 10,
  // within 0 to 38, none of the three reaches the backdrop handler.
  for (under of ["free", "menu", "close"]) press(overlay, 10);
  expect(heard).toEqual(["free", "close"]);
  expect(titlebar.hasAttribute("inert")).toBe(true);
  expect(overlay.isConnected).toBe(true);
  // A click by a key claims the corner of the window as its place.
  press(ok, 0);
  // Height 0 lies within the bar, but the target isn't the overlay found there, so the press goes
  // its normal way.
  expect(heard.at(-1)).toBe("ok");
  // 300 is below the bar's 38, so this press reaches the backdrop and closes the dialog.
  press(overlay, 300);
  expect(overlay.isConnected).toBe(false);
});
