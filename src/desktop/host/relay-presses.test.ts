// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { tellPresses } from "./relay-presses";

test("every press is told once, whichever of its events come", () => {
  const askHost = vi.fn();
  tellPresses(askHost);
  const presses = [["pointerdown", "mousedown"], ["mousedown"], ["pointerdown"], ["mousedown"]];
  for (const [timeStamp, types] of presses.entries()) {
    for (const type of types) {
      document.body.dispatchEvent(
        Object.defineProperty(new Event(type, { bubbles: true }), "timeStamp", {
          value: timeStamp,
        }),
      );
    }
    expect(askHost).toHaveBeenCalledTimes(timeStamp + 1);
  }
});
