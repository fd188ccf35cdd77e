// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { ATTENTION_PAUSE_MS, claimFocus, whenWritingPauses } from "./attention";
import { closeManagedDialogs, showConfirmDialog } from "./dialogs/dialog";
import { setPageLocked } from "./page-lock";

const byId = (id: string) => document.getElementById(id) as HTMLElement;
const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]');
/**
 * The extra millisecond carries the clock past a timer that is due exactly then: half a pause is
 * 351 ms.
 */
const pause = (share = 1) => vi.advanceTimersByTimeAsync(ATTENTION_PAUSE_MS * share + 1);

function press(key: string, init: KeyboardEventInit = {}): void {
  const target = document.activeElement ?? document.body;
  const options = { key, bubbles: true, cancelable: true, ...init };
  // A dispatched key changes no text and moves no focus by itself; only listeners react to it.
  target.dispatchEvent(new KeyboardEvent("keydown", options));
}

function click(id: string): void {
  const target = byId(id);
  target.dispatchEvent(new MouseEvent("pointerdown", { bubbles: true }));
  // A dispatched press doesn't move the focus as a real one would, so this does it by hand.
  target.focus();
}

beforeEach(() => {
  // The pauses are measured with performance.now(), so that clock has to move together with the
  // timers. requestAnimationFrame is left out and stays real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  document.body.innerHTML = `
    <main id="page">
      <textarea id="note"></textarea><input id="title"><button id="button"></button>
    </main>`;
  // jsdom lays nothing out and would answer with no rectangles at all, as for an element that
  // isn't drawn.
  Element.prototype.getClientRects = () => [{}] as unknown as DOMRectList;
});

afterEach(async () => {
  closeManagedDialogs(".prompt-overlay");
  // Timers that are still waiting run out here, while the fake clock can still be moved.
  await pause();
  vi.useRealTimers();
});

// The click on a field alone already counts as writing; the key after it decides anew. So Ctrl+S
// or Escape ends the writing, although the focus stays in the note.
it.each([
  ["a letter in a note", "note", "a", {}, true],
  ["Enter in a note", "note", "Enter", {}, true],
  ["a paste", "note", "v", { ctrlKey: true }, true],
  ["a command", "note", "s", { ctrlKey: true }, false],
  ["Escape", "note", "Escape", {}, false],
  ["Enter in a field of one line", "title", "Enter", {}, false],
  ["Tab from a field to the next", "title", "Tab", {}, true],
  ["a key on a button", "button", " ", {}, false],
] as const)("%s: writing is %s", (_what, id, key, init, isWriting) => {
  click(id);
  press(key, init);
  const called = vi.fn();
  // The callback runs within the call when nobody is writing. Otherwise a timer is set, which the
  // second pair of brackets cancels at once.
  whenWritingPauses(called)();
  expect(called).toHaveBeenCalledTimes(isWriting ? 0 : 1);
});

describe("a dialog that comes while somebody writes", () => {
  it("waits for a pause, gives way to the next word, and takes no key as an answer", async () => {
    click("note");
    press("a");
    const answer = showConfirmDialog({ title: "Fertig" });
    await pause(0.5);
    press("b");
    // By now 912 ms have passed since "a", but only 561 since "b", and the pause of 700 counts
    // from the last key.
    await pause(0.8);
    expect(dialog()).toBeNull();

    await pause(0.5);
    expect(document.activeElement).toBe(dialog());
    press("c");
    expect(dialog()).toBeNull();
    expect(document.activeElement?.id).toBe("note");

    await pause();
    // The dialog is back, 700 ms after "c". Were one of these two keys taken as an answer, it
    // would be closed below.
    press("Enter");
    press("Escape");
    await pause(0.8);
    // Without a dialog this gives undefined, not null, so the later check for null also proves
    // that the dialog is still open.
    const content = () => dialog()?.querySelector(".prompt-actions")?.closest("[inert]");
    expect(content()).not.toBeNull();
    await pause(0.3);
    expect(content()).toBeNull();
    expect(document.activeElement).toBe(dialog()?.querySelector('[data-action="ok"]'));
    press("Escape");
    expect(await answer).toBe(false);
  });

  it("takes no key that was meant for the lock screen either", async () => {
    click("note");
    press("a");
    const answer = showConfirmDialog({ title: "Fertig" });
    setPageLocked(true);
    // Three pauses without a key don't make the buttons reachable while the page is locked. After
    // unlocking, the wait starts afresh: 561 ms are too few, 912 are enough.
    await pause(3);
    const isOutOfReach = () => dialog()?.querySelector('[data-action="ok"]')?.closest("[inert]");
    expect(isOutOfReach()).toBeTruthy();
    setPageLocked(false);
    await new Promise((resolve) => requestAnimationFrame(resolve));
    await pause(0.8);
    expect(isOutOfReach()).toBeTruthy();
    await pause(0.5);
    expect(isOutOfReach()).toBeNull();
    press("Escape");
    expect(await answer).toBe(false);
  });

  it("gives way as well to whoever begins to write when it comes", async () => {
    click("note");
    // After 2801 ms the last click is older than both the writing pause and the two seconds in
    // which something still counts as expected.
    await pause(4);
    const answer = showConfirmDialog({ title: "Fertig" });
    await pause(0.1);
    press("a");
    expect([dialog(), document.activeElement?.id]).toEqual([null, "note"]);
    // 1541 ms cover two pauses of 700: one until the dialog returns, one until it takes keys.
    await pause(2.2);
    press("Escape");
    expect(await answer).toBe(false);
  });

  it("comes at once for whoever has asked for it", () => {
    click("note");
    press("a");
    // The press on the button is now the last input and went into no text, so there is no pause to
    // wait for. The check follows without moving the clock.
    click("button");
    void showConfirmDialog({ title: "Löschen?" });
    expect(dialog()).not.toBeNull();
  });
});

it("gives the focus to what was asked for, unless the person has gone elsewhere", () => {
  click("button");
  const mayFocus = claimFocus();
  expect(mayFocus()).toBe(true);
  // The application's own moves don't count.
  byId("title").focus();
  expect(mayFocus()).toBe(true);
  // Nor do letters that are typed while one waits, and taken back.
  press("a");
  press("Backspace");
  expect(mayFocus()).toBe(true);
  // A press counts as a move, unlike the letter and the Backspace before it.
  click("note");
  expect(mayFocus()).toBe(false);

  click("title");
  // This time the claim starts in a text field. There a single letter is enough to lose it, as the
  // person is writing in that field again.
  const mayLeaveField = claimFocus();
  expect(mayLeaveField()).toBe(true);
  press("a");
  expect(mayLeaveField()).toBe(false);
});
