// @vitest-environment jsdom
import { expect, test } from "vitest";
import { watchWriting } from "./attention";
import { startEditorInputBuffer } from "./editor-input-buffer";
import { loadMainWindowPage } from "./test-page";

test("keeps typed text and leaves everything else alone", () => {
  loadMainWindowPage();
  const buffer = startEditorInputBuffer();
  // `dispatchEvent` answers false when the default was prevented, so the negation gives true for a
  // key that the buffer took.
  const press = (key: string, init: KeyboardEventInit = {}, target: Element = document.body) =>
    !target.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init }),
    );
  const taken = [
    press("Backspace"),
    press("a"),
    press("b"),
    press("Backspace"),
    press("Enter"),
    press("v", { ctrlKey: true }),
    press("Escape"),
    press("@", { ctrlKey: true, altKey: true, modifierAltGraph: true }),
    press("x", {}, document.getElementById("lockScreenPassword") ?? document.body),
    press("y", {}, document.getElementById("navSearch") ?? document.body),
  ];
  // The first Backspace has nothing to delete and passes through, the second deletes "b". AltGraph
  // lets "@" count as typed although Ctrl and Alt are set.
  expect(taken).toEqual([false, true, true, true, true, false, false, true, false, false]);
  expect(buffer.stop()).toBe("a\n@");
  expect(press("z")).toBe(false);
});

test("what was typed before a composed letter stands before it, and counts as written", () => {
  const hasWritten = watchWriting();
  const before: string[] = [];
  const buffer = startEditorInputBuffer({
    // `push` answers the new length: 1 for "a", which reports it as placed and empties the buffer,
    // then 2 for "b", which leaves it there for `stop`.
    beforeComposing: (typed) => before.push(typed) < 2,
  });
  for (const key of ["a", "Dead", "b", "Dead"]) {
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  }
  expect([before, buffer.stop()]).toEqual([["a", "b"], "b"]);
  // Taken keys go no further than the window, so the buffer reports them as writing itself.
  expect(hasWritten()).toBe(true);
});
