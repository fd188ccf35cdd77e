// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { tellPresses } from "./relay-presses";

test("every press and release is told once, whichever of its events come", () => {
  const askHost = vi.fn();
  tellPresses(askHost);
  const parts = [
    ["pointerdown", "mousedown"],
    ["pointerup", "mouseup"],
    ["mousedown"],
    ["mouseup"],
    ["pointerdown"],
    ["pointerup"],
  ];
  // Parts 0 and 1 share time 0, parts 2 and 3 time 1, so a press and its release are told apart by
  // their types alone.
  for (const [place, types] of parts.entries()) {
    for (const type of types) {
      // A quick click is over within the moment in which it began.
      document.body.dispatchEvent(
        Object.defineProperty(new Event(type, { bubbles: true }), "timeStamp", {
          value: Math.floor(place / 2),
        }),
      );
    }
    expect(askHost).toHaveBeenCalledTimes(place + 1);
  }
});

test("the press after a drag is whole, and told once", () => {
  const askHost = vi.fn();
  tellPresses(askHost);
  const heard = vi.fn();
  document.addEventListener("pointerdown", ({ target }) => heard(target));
  // The index serves as time: the two presses come at 1 and 2. Listeners of the test above are
  // still on the window, but tell their own mock.
  for (const [timeStamp, type] of ["dragstart", "mousedown", "mousedown"].entries()) {
    const event = new MouseEvent(type, { bubbles: true });
    document.body.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: timeStamp }));
  }
  // Only the first mousedown gets a pointerdown made for it, which itself ends the state that
  // dragstart began.
  expect(heard.mock.calls).toEqual([[document.body]]);
  expect(askHost).toHaveBeenCalledTimes(2);
});
