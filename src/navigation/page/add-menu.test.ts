// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { els } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { initAddNewMenu } from "./add-menu";

// Hoisted above the imports, because the modules of the page may look for `vrelkaAPI` as soon as
// they are loaded.
vi.hoisted(() => Object.assign(window, { vrelkaAPI: {} }));

test("the menu beside the button answers to the keyboard alone", () => {
  loadMainWindowPage();
  initAddNewMenu();
  const find = (selector: string) => document.querySelector(selector) as HTMLElement;
  const press = (key: string, ctrlKey = false) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key, ctrlKey, bubbles: true, cancelable: true }),
    );
  const focused = () => document.activeElement?.textContent?.trim();
  // Listens behind the menu, on the document: it counts just the keys that the menu lets through.
  const keysBehind = vi.fn();
  document.addEventListener("keydown", keysBehind);
  const addCategory = vi.fn(() => focused());
  els.segAddMain.addEventListener("click", addCategory);

  find("#btnAddNewMenu").focus();
  // Up opens the menu at index -1, its last item. Down from there gives the index `items.length`,
  // which wraps to 0.
  press("ArrowUp");
  expect(focused()).toBe("Neue Unterkategorie");
  press("ArrowDown");
  expect(focused()).toBe("Neue Notiz");
  // The arrow keys did reach the document, so they are forgotten before Escape is counted.
  keysBehind.mockClear();
  press("Escape");
  expect([find("#addNewMenu").hidden, focused(), keysBehind.mock.calls.length]).toEqual([
    true,
    "▾",
    0,
  ]);
  press("ArrowDown");
  press("n", true);
  expect([find("#addNewMenu").hidden, focused()]).toEqual([true, "▾"]);
  press("ArrowDown");
  // The first press opens the menu at item 0, the second goes on to item 1, the main category.
  press("ArrowDown");
  (document.activeElement as HTMLElement).click();
  // A dialog of the flow gives the focus back to what has it now.
  expect(addCategory).toHaveReturnedWith("▾");
});
