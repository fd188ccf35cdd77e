// @vitest-environment jsdom
import { expect, test } from "vitest";
import { startEditorInputBuffer } from "./editor-input-buffer";
import { loadMainWindowPage } from "./test-page";

test("keeps typed text and leaves everything else alone", () => {
  loadMainWindowPage();
  const buffer = startEditorInputBuffer();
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
  expect(taken).toEqual([false, true, true, true, true, false, false, true, false, false]);
  expect(buffer.stop()).toBe("a\n@");
  expect(press("z")).toBe(false);
});
