// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setPageLocked } from "./page-lock";
import { initEllipsisTooltips } from "./tooltip";

initEllipsisTooltips();
/**
 * Gives undefined both when no tooltip exists and when it is hidden.
 */
const shown = () =>
  document.querySelector<HTMLElement>(".ellipsis-tooltip:not([hidden])")?.textContent;
const find = (selector: string) => document.querySelector(selector) as HTMLElement;
const pointAt = (target: HTMLElement) =>
  target.dispatchEvent(new MouseEvent("pointerover", { bubbles: true }));

beforeEach(() => {
  vi.useFakeTimers();
  const style = "overflow: hidden; text-overflow: ellipsis";
  document.body.innerHTML = `<p id="cut" style="${style}">Ein <b>langer</b> Titel</p>
    <p id="whole" style="${style}">Kurz</p>`;
  // jsdom computes no layout and reports every width as 0. The fixed 300 makes this element wider
  // than its box, while `#whole` stays at 0 and counts as fitting.
  Object.defineProperty(find("#cut"), "scrollWidth", { value: 300 });
});

afterEach(() => {
  vi.useRealTimers();
});

it("shows the text of a cut element after a moment, until something else happens", () => {
  pointAt(find("#whole"));
  vi.advanceTimersByTime(500);
  expect(shown()).toBeUndefined();
  pointAt(find("b"));
  // The wait is 450 ms. Moving from the `b` to the `#cut` around it stays within the same cut
  // element and must not start the wait again, so 440 and 10 ms are enough.
  vi.advanceTimersByTime(440);
  pointAt(find("#cut"));
  expect(shown()).toBeUndefined();
  vi.advanceTimersByTime(10);
  expect(shown()).toBe("Ein langer Titel");
  window.dispatchEvent(new Event("scroll"));
  expect(shown()).toBeUndefined();
  pointAt(find("#cut"));
  vi.advanceTimersByTime(450);
  expect(shown()).toBe("Ein langer Titel");
  setPageLocked(true);
  expect(shown()).toBeUndefined();
  // The lock belongs to the page module and would outlast this test.
  setPageLocked(false);
});

it("shows the title inside a link that a key has focused", () => {
  const link = document.createElement("a");
  link.href = "#";
  // The link that gets the focus is not cut itself; the text comes from the cut element inside it.
  link.append(find("#cut"));
  document.body.append(link);
  link.focus();
  vi.advanceTimersByTime(450);
  expect(shown()).toBe("Ein langer Titel");
  link.blur();
  expect(shown()).toBeUndefined();
});

it("shows nothing for an element that has gone, before or after its text appeared", async () => {
  const cut = find("#cut");
  pointAt(cut);
  // Goes while the wait is still running, so the timer finds an element that is no longer in the
  // document.
  cut.remove();
  vi.advanceTimersByTime(500);
  expect(shown()).toBeUndefined();
  document.body.append(cut);
  pointAt(cut);
  vi.advanceTimersByTime(500);
  expect(shown()).toBe("Ein langer Titel");
  cut.remove();
  // The fake clock stands still here: the removal has to be noticed in a microtask, without a
  // timer or another event.
  await Promise.resolve();
  expect(shown()).toBeUndefined();
});

it("says what the title of an icon says, the next one at once, and leaves it to screen readers", () => {
  document.body.innerHTML = `<button title="Fett"><svg></svg></button><button title="Kursiv"></button>`;
  pointAt(find("svg"));
  vi.advanceTimersByTime(450);
  expect(shown()).toBe("Fett");
  find("svg").dispatchEvent(new MouseEvent("pointerout", { bubbles: true }));
  expect(shown()).toBeUndefined();
  pointAt(find("[title=Kursiv]"));
  // Shortly after one tooltip was shown, the next needs at most 60 ms instead of 450.
  vi.advanceTimersByTime(60);
  expect(shown()).toBe("Kursiv");
  // The first button holds only a drawing, so its title is the name that screen readers have for
  // it and must be there afterwards.
  expect(find("button").title).toBe("Fett");
});

it("says the title of a button that a key has reached, not of one that a dialog has focused", () => {
  document.body.innerHTML = `<button title="Schließen">×</button>`;
  // The key pressed last before the focus arrives decides: after Enter the focus counts as moved
  // by code, after Tab as moved by the user. Enter comes first, so its pass cannot profit from an
  // earlier Tab.
  for (const [key, text] of Object.entries({ Enter: undefined, Tab: "Schließen" })) {
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    find("button").focus();
    vi.advanceTimersByTime(450);
    expect(shown()).toBe(text);
    // Without this the button would keep the focus, and focusing it in the next pass would raise
    // no event.
    find("button").blur();
  }
});
