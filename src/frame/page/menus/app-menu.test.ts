// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import type { AppMenuGroup } from "../../../shell/common/channels";
import { els } from "../state";
import { loadMainWindowPage } from "../test-page";
import { closeTitlebarBurgerMenu, wireAppMenu } from "./app-menu";

/**
 * Drives the wired menu with pointer, click and focus events in jsdom and checks where the focus
 * lies when an entry reaches the back end. The fake bridge is hoisted, so it stands on window
 * before the imports are loaded. Each invokeMenuItem call notes the focused element in
 * focusedAtRun, which is emptied before every test. The calls recorded by the mock itself are not
 * emptied here, so the first test, which compares all of them, has to stay ahead of the second.
 */
const { windowControls, focusedAtRun } = vi.hoisted(() => {
  const focusedAtRun: (string | undefined)[] = [];
  const structure: AppMenuGroup[] = ["file", "edit"].map((group) => ({
    id: `menu.${group}`,
    label: group,
    enabled: true,
    items: [
      {
        id: `${group}.cut`,
        label: "Ausschneiden",
        accelerator: "CmdOrCtrl+Shift+X",
        enabled: true,
      },
      { type: "separator" },
      { id: `${group}.off`, label: "Aus", accelerator: null, enabled: false },
    ],
  }));
  const windowControls = {
    getMenuStructure: vi.fn(async () => structure),
    invokeMenuItem: vi.fn(async (_id: string) => focusedAtRun.push(document.activeElement?.id)),
  };
  Object.assign(window, { vrelkaAPI: { windowControls } });
  return { windowControls, focusedAtRun };
});

loadMainWindowPage();
wireAppMenu();
// The test's document has no layout: every entry counts as shown.
vi.spyOn(Element.prototype, "getClientRects").mockReturnValue([{}] as unknown as DOMRectList);
const button = els.titlebarBurgerBtn;

/** As a mouse does it: the press takes the focus, then follows the click. */
async function pressButton(): Promise<void> {
  button.dispatchEvent(new Event("pointerdown", { bubbles: true }));
  // A dispatched pointerdown moves no focus, so it is moved by hand, and only after the menu has
  // noted the element focused before.
  button.focus();
  button.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  // Long enough for the structure's promise to settle, yet far below 250 ms, so that a second
  // press still counts as following a dismissal.
  await new Promise((resolve) => setTimeout(resolve, 40));
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * Just over the 250 ms in which a click after a dismissal is ignored.
 */
const later = () => new Promise((resolve) => setTimeout(resolve, 260));

beforeEach(async () => {
  closeTitlebarBurgerMenu();
  focusedAtRun.length = 0;
  await later();
});

test("an entry acts where the focus was before the button was pressed", async () => {
  els.navSearch.focus();
  await pressButton();
  await vi.waitFor(() => expect(find(".titlebar-submenu")?.ariaLabel).toBe("file"));
  find('[data-menu="menu.edit"]')?.focus();
  expect(find(".cm-accel")?.textContent).toBe("Strg+Umschalt+X");
  // A disabled button swallows click(), so only "edit.cut" may reach the back end.
  find('[data-item-id="edit.off"]')?.click();
  find('[data-item-id="edit.cut"]')?.click();
  expect(windowControls.invokeMenuItem.mock.calls).toEqual([["edit.cut"]]);
  expect([focusedAtRun, find(".context-menu")]).toEqual([["navSearch"], null]);
});

test("by the keyboard only the entries for editing go back to the text", async () => {
  for (const group of ["file", "edit"]) {
    els.navSearch.focus();
    // No pointerdown comes first, and click() carries detail 0, which the menu takes for the
    // keyboard.
    button.focus();
    button.click();
    await vi.waitFor(() => expect(find(".titlebar-submenu")).not.toBeNull());
    find(`[data-menu="menu.${group}"]`)?.focus();
    find(`[data-item-id="${group}.cut"]`)?.click();
    await later();
  }
  // "file.cut" has no text to return to and leaves the focus on the button; "edit.cut" goes back
  // to the last text field.
  expect(focusedAtRun).toEqual([button.id, "navSearch"]);
});

test("a press on the button closes the open menu, and its click does not open it again", async () => {
  await pressButton();
  await pressButton();
  expect([find(".context-menu"), button.getAttribute("aria-expanded")]).toEqual([null, "false"]);
  await later();
  await pressButton();
  expect(find(".context-menu")).not.toBeNull();
});

test("the menus stay when the back end does not tell its entries", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  windowControls.getMenuStructure.mockRejectedValueOnce(new Error("gone"));
  await pressButton();
  // The four groups are fixed in the page; only their submenus need the back end's answer.
  expect(document.querySelectorAll(".context-menu [data-menu]")).toHaveLength(4);
  expect(find(".titlebar-submenu")).toBeNull();
});
