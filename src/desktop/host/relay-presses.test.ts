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
