// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { closeHtmlContextMenu, createHtmlContextMenu, isContextMenuOpen } from "./context-menu";
import { showEditorRightClickMenu } from "./editor-context-menu";
import {
  findMenuItemByPath,
  normalizeMenuItemDefinitions,
  renderSimpleContextMenuItems,
} from "./menu-items";
import { positionHtmlContextMenu } from "./menu-position";

/**
 * The menu focuses its first entry in an animation frame callback. One requested after the menu
 * opened runs after that callback, so awaiting this means the focus has settled.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
const focusedText = () => document.activeElement?.textContent;
const opener = () => document.getElementById("opener") as HTMLElement;

/**
 * Looks up the focused element anew for each key, so a key that moves the focus decides where the
 * next one lands. The events bubble, since the menu listens on its root and not on the entries.
 */
function press(...keys: string[]): void {
  for (const key of keys) {
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
    );
  }
}

// The open menu is held in the module and outlives a test, so it is closed before the page is
// replaced. jsdom computes no layout and would report no rectangles, which makes
// `getContextMenuItems` drop each entry as hidden; hence one rectangle for every element. The
// opener has the focus because it is the default trigger of a menu.
beforeEach(() => {
  closeHtmlContextMenu();
  document.body.innerHTML = `<header id="appTitlebar"></header><button id="opener"></button>`;
  Element.prototype.getClientRects = () => [{}] as unknown as DOMRectList;
  opener().focus();
});

describe("entries", () => {
  it("lose separators without neighbours, and keep their place in the tidied list", () => {
    const separator = { separator: true };
    const b = { label: "B", submenu: [separator, { label: "C" }, null] };
    const given = [separator, null, { label: "A" }, separator, separator, b, separator];
    const tidy = normalizeMenuItemDefinitions(given);
    // Seven given items shrink to three. The undefined label is the one separator left of the two
    // between A and B.
    expect(tidy.map(({ label }) => label)).toEqual(["A", undefined, "B"]);
    // Paths count in the tidied list: B is at 2 here, though it was given at 5, and C moves from 1
    // to 0 in its submenu.
    expect(findMenuItemByPath(tidy, [2, 0])?.label).toBe("C");
    expect(findMenuItemByPath(tidy, [2, 1])).toBeNull();
    // Tidying leaves the caller's own arrays as they were.
    expect(b.submenu).toHaveLength(3);
  });

  it("can't break out of their attributes", () => {
    // Unescaped, the quote and bracket would end the attribute and add an image element. Reading
    // the same text back from the dataset shows that it stayed a value.
    const [entry] = createHtmlContextMenu({
      html: renderSimpleContextMenuItems([{ label: "x", data: { path: `"><img src=x>` } }]),
    }).children;
    expect((entry as HTMLElement).dataset.path).toBe(`"><img src=x>`);
  });
});

describe("a menu", () => {
  it("is walked by keys past disabled entries, and gives the focus back", async () => {
    const dismissed = vi.fn();
    const html = `<hr><button>Eins</button><button disabled>Zwei</button><hr><hr><button>Drei</button>`;
    const menu = createHtmlContextMenu({ html, onDismiss: dismissed });
    await nextFrame();
    expect(menu.querySelectorAll("hr")).toHaveLength(1);
    const visited = [focusedText()];
    // Only Eins and Drei can be reached, so the second ArrowDown wraps from place 1 to 0, and
    // ArrowUp goes from 0 to the last one.
    for (const key of ["ArrowDown", "ArrowDown", "ArrowUp", "Home", "End"]) {
      press(key);
      visited.push(focusedText());
    }
    expect(visited).toEqual(["Eins", "Drei", "Eins", "Drei", "Eins", "Drei"]);
    press("Escape");
    expect(document.activeElement).toBe(opener());
    // Escape has already closed this menu. Closing it again does nothing, so the dismissal is
    // still counted once.
    closeHtmlContextMenu(menu);
    expect(dismissed).toHaveBeenCalledTimes(1);
  });

  it("closes for another one, a press outside, another window and, without dismissal, for a choice", () => {
    const dismissed: string[] = [];
    const open = (name: string) => createHtmlContextMenu({ onDismiss: () => dismissed.push(name) });
    open("first");
    const second = open("second");
    expect(dismissed).toEqual(["first"]);
    second.dispatchEvent(new Event("pointerdown", { bubbles: true }));
    expect(isContextMenuOpen()).toBe(true);
    // This event doesn't bubble, yet the menu hears it, because its listener on the document works
    // in the capture phase.
    document.body.dispatchEvent(new Event("pointerdown"));
    open("third");
    window.dispatchEvent(new Event("blur"));
    // The reason "action" keeps "fourth" out of the list of dismissed menus.
    closeHtmlContextMenu(open("fourth"), { reason: "action" });
    expect(dismissed).toEqual(["first", "second", "third"]);
    expect(isContextMenuOpen()).toBe(false);
  });

  it("opens submenus by keys and runs the entry at its place", async () => {
    const bold = vi.fn();
    const submenu = [{ label: "Kursiv" }, { label: "Fett", action: bold }];
    const request = { preventDefault() {}, currentTarget: opener(), clientX: 5, clientY: 5 };
    // The separator in front puts Format at place 1 as given but at 0 once tidied, and the right
    // action must be found all the same.
    showEditorRightClickMenu(request, [{ separator: true }, { label: "Format", submenu }], 42);
    await nextFrame();
    const entry = document.activeElement;
    press("ArrowRight");
    expect(focusedText()).toBe("Kursiv");
    press("ArrowLeft");
    expect(document.activeElement).toBe(entry);
    expect(entry?.getAttribute("aria-expanded")).toBe("false");
    // The first Enter opens the submenu on Kursiv instead of clicking Format, ArrowDown leads to
    // Fett, and the second Enter clicks it.
    press("Enter", "ArrowDown", "Enter");
    expect(bold).toHaveBeenCalledWith(42);
    expect(document.activeElement).toBe(opener());
  });
});

describe("a menu of 200 by 250 pixels in a window of 800 by 600 stands", () => {
  // Each row gives the point, the anchor's top edge, and the expected left and top. The anchor is
  // 30 high: at 100 it ends at 130, so the menu starts at 134. At 470 only 100 pixels remain
  // below, and the menu goes above: 470 - 250 - 4 = 216. At 380 there are 190 left, which counts
  // as enough although the menu is 250 high.
  it.each([
    ["at the point", [100, 100], null, "100px", "100px"],
    ["above the lower edge", [100, 580], null, "100px", "342px"],
    ["left of the right edge", [790, 100], null, "596px", "100px"],
    ["below the title bar", [100, 3], null, "100px", "42px"],
    ["below its anchor", null, 100, "20px", "134px"],
    ["above an anchor with too little room below", null, 470, "20px", "216px"],
    ["below one with enough room", null, 380, "20px", "414px"],
  ])("%s", (_, point, anchorTop, left, top) => {
    Object.assign(window, { innerWidth: 800, innerHeight: 600 });
    const titlebar = document.getElementById("appTitlebar") as HTMLElement;
    titlebar.getBoundingClientRect = () => ({ bottom: 38 }) as DOMRect;
    // Rows with a point have no anchor top, so their anchor lies at 0 to 30. The point takes
    // precedence over it.
    const anchor = { top: anchorTop, bottom: Number(anchorTop) + 30, left: 20 } as DOMRect;
    opener().getBoundingClientRect = () => anchor;
    const menu = document.createElement("div");
    menu.getBoundingClientRect = () => ({ width: 200, height: 250 }) as DOMRect;
    const [clientX, clientY] = point ?? [];
    positionHtmlContextMenu(menu, { clientX, clientY, anchorEl: opener() });
    expect([menu.style.left, menu.style.top]).toEqual([left, top]);
  });
});
