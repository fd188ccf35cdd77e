// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { element } from "../element";
import {
  closeManagedDialogs,
  type ModalDialogController,
  type ModalDialogOptions,
  manageModalDialog,
  showConfirmDialog,
  showMessageDialog,
} from "./dialog";

/**
 * The timer is set from within the frame's callback, so it fires only after the other callbacks of
 * that frame have run. Waiting for the frame alone could resume before work that was requested
 * later for the same frame.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
const byId = (id: string) => document.getElementById(id) as HTMLElement;
const inertIds = () => [...document.querySelectorAll("[inert]")].map(({ id }) => id);

/**
 * Sends the key to whatever has the focus, as a keyboard would, and returns the event so that a
 * test can read defaultPrevented. That stays false unless the event is cancelable.
 */
function press(key: string, init: KeyboardEventInit = {}): KeyboardEvent {
  const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init });
  (document.activeElement ?? document.body).dispatchEvent(event);
  return event;
}

/**
 * Opens a managed dialog with a single text field, whose id is the overlay's id with "-field"
 * behind it. The tests read document.activeElement against that name.
 */
function open(id: string, options: Partial<ModalDialogOptions> = {}): ModalDialogController {
  const field = element("input", { type: "text", id: `${id}-field` });
  const overlay = element("div", { id, class: "prompt-overlay" }, element("div", {}, field));
  document.body.append(overlay);
  const dialog = manageModalDialog({
    overlay,
    initialFocus: field,
    // The constant is read only when a close is requested, by which time it has been assigned. As
    // the options are spread after this, a test can put its own handler in place, and then nothing
    // closes the dialog by itself.
    onRequestClose: () => dialog.destroy(),
    ...options,
  });
  return dialog;
}

// The aside starts out inert and with an explicit aria-hidden of "false". This lets tests tell a
// restored state from one that was merely cleared: closing dialogs must leave both attributes as
// they are here.
beforeEach(() => {
  document.body.innerHTML = `
    <header id="appTitlebar"></header>
    <div id="lockScreen"><input id="password"></div>
    <div id="a11yAnnouncer"></div>
    <main id="page"><button id="opener"></button></main>
    <aside id="asleep" inert aria-hidden="false"></aside>`;
  // The test's document has no layout.
  Element.prototype.getClientRects = () => [{}] as unknown as DOMRectList;
  // This is the element to which the focus has to return once the dialogs are gone.
  byId("opener").focus();
});

// The body element outlives each test, since beforeEach replaces only its content. A class such as
// app-locked would otherwise reach the next test.
afterEach(() => {
  closeManagedDialogs(".prompt-overlay");
  document.body.className = "";
});

describe("the page behind dialogs", () => {
  // Three orders of closing: newest first, oldest first, and one that starts in the middle.
  it.each(["cba", "abc", "bac"])(
    "is as it was after closing them in the order %s",
    async (order) => {
      const dialogs: Record<string, ModalDialogController> = {};
      for (const id of "abc") {
        dialogs[id] = open(id);
        await nextFrame();
        expect(document.activeElement?.id).toBe(`${id}-field`);
      }
      // The ids come in document order. The topmost dialog c is missing because it must stay
      // usable, and the lock screen and the announcer are missing because dialogs leave them
      // alone.
      expect(inertIds()).toEqual(["appTitlebar", "page", "asleep", "a", "b"]);
      for (const id of order) {
        dialogs[id]?.destroy();
        await nextFrame();
        // Dialogs were opened in alphabetical order, so the last letter still in the document is
        // the topmost. After the third closing there is none, and the check passes with false.
        const topmost = [..."abc"].findLast((other) => document.getElementById(other));
        expect(topmost ? inertIds().includes(topmost) : false).toBe(false);
      }
      expect(inertIds()).toEqual(["asleep"]);
      expect(byId("asleep").getAttribute("aria-hidden")).toBe("false");
      expect(byId("page").hasAttribute("aria-hidden")).toBe(false);
      expect(document.activeElement?.id).toBe("opener");
    },
  );

  it("has the focus again before the first key that follows a dialog", async () => {
    const dialog = open("a");
    await nextFrame();
    dialog.destroy();
    // No frame is awaited between closing and the key, so a focus that came back only in the next
    // frame would fail here.
    press("w");
    expect(document.activeElement?.id).toBe("opener");
  });

  it("gives the focus back over a dialog that replaced another one", async () => {
    const first = showConfirmDialog({ title: "Eins" });
    await nextFrame();
    // The first dialog ends without giving the focus back. Its promise still settles, with false
    // as the dismissed answer, and the second dialog must return the focus to the opener, not to a
    // button of the first.
    closeManagedDialogs(".prompt-overlay", { restoreFocus: false });
    const second = showMessageDialog({ title: "Zwei" });
    await nextFrame();
    expect(await first).toBe(false);
    press("Escape");
    await second;
    await nextFrame();
    expect(document.activeElement?.id).toBe("opener");
  });

  it("comes back when an overlay vanished without being closed", async () => {
    // Removing the element directly bypasses destroy, so the manager has to notice the loss by
    // itself.
    open("lost").overlay.remove();
    await nextFrame();
    expect(inertIds()).toEqual(["asleep"]);
  });
});

describe("keys", () => {
  it("end one dialog a press, the topmost", async () => {
    open("below");
    open("above");
    await nextFrame();
    const heardByPage = vi.fn();
    document.body.addEventListener("keydown", heardByPage);
    press("Escape");
    // A repeated keydown stands for a key held down. It must neither close the dialog below nor
    // reach the page.
    press("Escape", { repeat: true });
    expect(document.getElementById("above")).toBeNull();
    expect(document.getElementById("below")).not.toBeNull();
    expect(heardByPage).not.toHaveBeenCalled();
  });

  it("pass a dialog that is hidden or refuses Escape", () => {
    const refusing = open("refusing", { canCloseOnEscape: () => false });
    expect(press("Escape").defaultPrevented).toBe(false);
    // The hidden dialog lies on top, yet the key has to go past it to the refusing one, which
    // leaves the event unprevented.
    open("hidden").overlay.hidden = true;
    expect(press("Escape").defaultPrevented).toBe(false);
    expect(refusing.overlay.isConnected).toBe(true);
  });

  it("belong to a menu that was opened above the dialog", async () => {
    const confirm = vi.fn();
    const action = element("button");
    action.addEventListener("click", confirm);
    open("below", { primaryAction: action, enterActivatesPrimary: true });
    await nextFrame();
    // The menu is appended to the body, outside the overlay, and takes the focus. Both keys
    // therefore start there and must leave the dialog below untouched.
    const menu = element("div", { class: "ectx-menu", tabindex: 0 });
    document.body.append(menu);
    menu.focus();
    press("Enter");
    press("Escape");
    expect(confirm).not.toHaveBeenCalled();
    expect(document.getElementById("below")).not.toBeNull();
  });

  it("keep the focus inside, where a radio group is one stop", async () => {
    const { dialog } = open("radios");
    // The stops are "two" and "last": a radio group is entered at its checked member, and a
    // tabindex of -1 takes the second button out. Tab from "last" thus wraps to "two", and Shift
    // with Tab goes back.
    dialog.innerHTML = `<input type="radio" name="x" id="one"><input type="radio" name="x" id="two"
      checked><button id="last"></button><button tabindex="-1"></button>`;
    byId("last").focus();
    press("Tab");
    expect(document.activeElement?.id).toBe("two");
    // The engine's name for Tab with Shift.
    press("Unidentified", { code: "Tab", shiftKey: true });
    expect(document.activeElement?.id).toBe("last");
    // With the focus outside the dialog, Tab has to lead to its first stop instead of moving on
    // through the page.
    byId("opener").focus();
    press("Tab");
    expect(document.activeElement?.id).toBe("two");
  });

  it.each([
    ["in a field", "input", {}, true],
    ["in a text with lines", "textarea", {}, false],
    ["on a button, which acts itself", "button", {}, false],
    ["for an input method", "input", { isComposing: true }, false],
    ["still held down from before", "input", { repeat: true }, false],
  ] as const)("Enter %s", (_, focused, init, confirms) => {
    const confirm = vi.fn();
    const primaryAction = element("button");
    primaryAction.addEventListener("click", confirm);
    // The primary action is never put into the document. Its click listener fires all the same, so
    // the count shows whether Enter triggered it.
    const { dialog } = open("enter", { primaryAction, enterActivatesPrimary: true });
    const target = element(focused);
    dialog.append(target);
    target.focus();
    press("Enter", init);
    expect(confirm).toHaveBeenCalledTimes(confirms ? 1 : 0);
  });

  it("start on the harmless answer of a dangerous question", async () => {
    void showConfirmDialog({ danger: true });
    await nextFrame();
    expect(document.activeElement?.matches('[data-action="cancel"]')).toBe(true);
    // Without the focus on a button, Enter arrives at the body. There it would confirm an ordinary
    // question, but must not confirm a dangerous one.
    (document.activeElement as HTMLElement).blur();
    press("Enter");
    expect(document.querySelector(".prompt-overlay")).not.toBeNull();
  });
});

it("names and orders the parts of a dialog", () => {
  const surface = element("div");
  surface.innerHTML = `<h2>Titel</h2><p id="text">Text</p><input>
    <div class="prompt-actions"><button class="primary" id="go"></button>
    <button id="more"></button><button data-action="cancel" id="no"></button></div>`;
  const overlay = element("div", { class: "prompt-overlay" }, surface);
  document.body.append(overlay);
  manageModalDialog({ overlay });
  // Paragraph and input are gathered into one body, which leaves three children. Marking adds its
  // classes behind existing ones, so the bar still shows "prompt-actions" first.
  expect([...surface.children].map(({ className }) => className.split(" ")[0])).toEqual([
    "dialog-title",
    "dialog-body",
    "prompt-actions",
  ]);
  // The markup has the order go, more, no. The primary button moves to the end, and the cancelling
  // one goes right before it.
  expect([...surface.querySelectorAll("button")].map(({ id }) => id)).toEqual(["more", "no", "go"]);
  expect(surface.getAttribute("aria-describedby")).toBe("text");
  // The heading has no id in the markup, so one must have been assigned for the label to refer to
  // it.
  expect(surface.getAttribute("aria-labelledby")).toBe(surface.querySelector("h2")?.id);
});

it("asks to close for a press on the veil only where that is wanted, never for one inside", () => {
  const reasons: string[] = [];
  const { overlay, dialog } = open("veil", {
    closeOnBackdrop: true,
    // This handler only records the reason, so the dialog stays open for the second press.
    onRequestClose: (reason) => reasons.push(reason),
  });
  // This press bubbles up to the overlay too, so the handler has to look at where it began.
  dialog.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  expect(reasons).toEqual([]);
  overlay.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  expect(reasons).toEqual(["backdrop"]);
});

it("a pointer that rests approves what nobody asked for once that was seen for three seconds", async () => {
  const approve = element("button", { class: "primary" });
  const approved = vi.fn();
  approve.addEventListener("click", approved);
  open("unasked", { isUnasked: true }).dialog.append(approve);
  const clickAfter = (seconds: number) => {
    const press = new MouseEvent("pointerdown", { bubbles: true });
    // An event's timeStamp is read-only, so an own property covers it. This shifts the press into
    // the future without waiting in real time.
    Object.defineProperty(press, "timeStamp", { value: performance.now() + seconds * 1000 });
    approve.dispatchEvent(press);
    approve.dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  };
  // On a busy page, which has not shown it yet.
  clickAfter(4);
  // Counting starts once a frame has passed. The press four seconds ahead came before that and did
  // not count; afterwards two seconds are too few, and four are enough.
  await nextFrame();
  clickAfter(2);
  expect(approved).not.toHaveBeenCalled();
  clickAfter(4);
  expect(approved).toHaveBeenCalledOnce();
});

describe("while the application is locked", () => {
  /** Marks the page as the lock does: everything but the lock screen and the title bar. */
  function lock(): () => void {
    // Holds only what the lock itself made inert. Elements that were inert before are skipped, so
    // unlocking does not free them.
    const marked = new Set<Element>();
    const mark = () => {
      for (const child of document.body.children) {
        if (child.matches("#lockScreen, #appTitlebar, [inert]")) continue;
        child.setAttribute("inert", "");
        marked.add(child);
      }
    };
    document.body.classList.add("app-locked");
    mark();
    // Dialogs appended while the lock is on get marked as well. Only changes to the list of the
    // body's children are watched, not changes to attributes.
    const observer = new MutationObserver(mark);
    observer.observe(document.body, { childList: true });
    byId("password").focus();
    return () => {
      observer.disconnect();
      document.body.classList.remove("app-locked");
      for (const element of marked) element.removeAttribute("inert");
    };
  }

  it("the password can be typed, and hidden dialogs hear no keys", async () => {
    open("before");
    await nextFrame();
    const unlock = lock();
    open("during");
    await nextFrame();
    expect(document.activeElement?.id).toBe("password");
    expect(press("Escape").defaultPrevented).toBe(false);
    expect(press("Tab").defaultPrevented).toBe(false);
    // The lock leaves the title bar free and covers the announcer; dialogs do the reverse. After
    // unlocking, the expected list below swaps the two, and "during" is free as the topmost.
    expect(inertIds()).toEqual(["a11yAnnouncer", "page", "asleep", "before", "during"]);
    unlock();
    await nextFrame();
    await nextFrame();
    expect(inertIds()).toEqual(["appTitlebar", "page", "asleep", "before"]);
    // The dialog opened under the lock could not take the focus then, so it has to receive it now.
    expect(document.activeElement?.id).toBe("during-field");
  });

  it("a dialog above the lock can be answered", async () => {
    const unlock = lock();
    const above = open("above", { aboveLock: true });
    await nextFrame();
    expect(above.overlay.hasAttribute("inert")).toBe(false);
    expect(document.activeElement?.id).toBe("above-field");
    press("Escape");
    await nextFrame();
    expect(above.overlay.isConnected).toBe(false);
    // The password field had the focus when this dialog opened, so it gets it back while the lock
    // still holds.
    expect(document.activeElement?.id).toBe("password");
    unlock();
    await nextFrame();
    expect(inertIds()).toEqual(["asleep"]);
  });

  it("closing a dialog frees nothing before the password is given", async () => {
    const before = open("before");
    const unlock = lock();
    before.destroy();
    await nextFrame();
    // The page was held back by the dialog and the lock together. Ending the first reason must not
    // lift the second.
    expect(inertIds()).toContain("page");
    unlock();
    await nextFrame();
    expect(inertIds()).toEqual(["asleep"]);
  });
});
