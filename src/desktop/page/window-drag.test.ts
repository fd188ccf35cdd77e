// @vitest-environment jsdom
import { beforeEach, expect, test } from "vitest";
import { REQUEST, type RelayRequest } from "./relay-names";
import { connectWindowDrag } from "./window-drag";

let asked: string[] = [];

// Stands in for the relay. Cancelling the event says that the request was taken; otherwise
// `askRelay` would send it a second time from a timer, and it would be counted twice.
document.addEventListener(REQUEST, (event) => {
  event.preventDefault();
  asked.push(JSON.parse((event as CustomEvent<RelayRequest>).detail.text).kind);
});
// Once for all tests: the listeners sit on the document and outlive each new body.
connectWindowDrag();

beforeEach(() => {
  asked = [];
  document.body.innerHTML = `<header data-window-drag><b id="title"></b><button><i id="icon"></i></button>
    <span data-window-no-drag id="field"></span></header><main id="page"></main>`;
});

/**
 * Moves twice, by `distance` and by double that. With 1 the pointer gets 2 pixels away, below the
 * threshold of 4; with 10 the first move asks and forgets the press, so the second adds no
 * request.
 */
function drag(id: string, distance: number): void {
  const target = document.getElementById(id);
  const at = (clientX: number) => ({ bubbles: true, buttons: 1, detail: 1, clientX, clientY: 9 });
  target?.dispatchEvent(new MouseEvent("mousedown", at(100)));
  target?.dispatchEvent(new MouseEvent("mousemove", at(100 + distance)));
  target?.dispatchEvent(new MouseEvent("mousemove", at(100 + distance * 2)));
  target?.dispatchEvent(new MouseEvent("mouseup", at(100 + distance * 2)));
}

test.each([
  ["title", 10, ["move"]],
  ["title", 1, []],
  ["icon", 10, []],
  ["field", 10, []],
  ["page", 10, []],
])("a press on %s that moves %i pixels asks for %j", (id, distance, expected) => {
  drag(id, distance);
  expect(asked).toEqual(expected);
});

test("a double click maximises by the title bar and not by its buttons", () => {
  for (const id of ["icon", "title"]) {
    document.getElementById(id)?.dispatchEvent(new MouseEvent("dblclick", { bubbles: true }));
  }
  expect(asked).toEqual(["toggle-maximized"]);
});
