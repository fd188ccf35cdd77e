// @vitest-environment jsdom
import { beforeEach, expect, test } from "vitest";
import { focusContentIfLost } from "./focus";
import { focusAgain, keepFocus } from "./focus-keeper";
import { setCurrentRoute } from "./routes/route";
import { els } from "./state";
import { loadMainWindowPage } from "./test-page";

loadMainWindowPage();
// Once for all tests: a call in beforeEach would add another set of listeners and another observer
// each time.
keepFocus();

const row = (name: string) =>
  `<li><button data-restore="${name}">Zurück</button><input type="checkbox" aria-label="${name}"></li>`;
const page = (...names: string[]) =>
  `<div><input id="title" value="Titel"><ul id="list">${names.map(row).join("")}</ul></div>`;

/** By what the tests tell it. */
const focused = () => {
  const { id, dataset, ariaLabel } = document.activeElement as HTMLElement;
  return id || dataset.restore || ariaLabel;
};
const draw = async (markup: string) => {
  els.contentScroll.innerHTML = markup;
  // Mutation observers report in a microtask queued by the line above, so keepFocus has reacted
  // before this wait ends.
  await Promise.resolve();
};

// The blur must precede the drawing: it clears the holder, or the observer would carry the last
// test's focus into the new page.
beforeEach(() => {
  setCurrentRoute("#trash", { replace: true });
  (document.activeElement as HTMLElement).blur();
  els.contentScroll.innerHTML = page("A", "B", "C");
});

// With B gone from A, B, C, the next button of the same list wins, so C. C itself has none after
// it and falls back to B.
test.each([
  ["the same entry, which has moved", '[data-restore="B"]', page("C", "B"), "B"],
  ["the one that took its place", '[data-restore="B"]', page("A", "C"), "C"],
  ["the one before the last", '[data-restore="C"]', page("A", "B"), "B"],
  ["a control without a name of its own", '[aria-label="B"]', page("B", "A"), "B"],
  ["never a button instead of a text", "#title", page("A").replace("title", "x"), "contentScroll"],
  ["what holds it all", '[data-restore="B"]', "<p></p>", "contentScroll"],
])("a page that is drawn anew gives the focus to %s", async (_, before, after, expected) => {
  document.querySelector<HTMLElement>(before)?.focus();
  await draw(after);
  expect(focused()).toBe(expected);
});

test("who comes back to a button while those beside it are busy finds the next one later", async () => {
  const [before, own, after] = document.querySelectorAll<HTMLButtonElement>("[data-restore]");
  own?.focus();
  document.getElementById("title")?.focus();
  for (const busy of [before, after]) busy?.setAttribute("disabled", "");
  // Focused now, B would find only checkboxes beside it, and A's would get the focus below.
  // focusAgain therefore puts back the place noted at the first focus, when C's button was still
  // usable.
  focusAgain(own ?? null);
  await draw(page("A", "C"));
  expect(focused()).toBe("C");
});

test("a task keeps the focus when others come before it", async () => {
  const tasks = (...names: string[]) => {
    const boxes = names.map(
      (name, index) => `<input data-task-index="${index}" aria-label="${name}">`,
    );
    return `<div id="preview">${boxes.join("")}</div>`;
  };
  await draw(tasks("A", "B", "B", "C"));
  document.querySelector<HTMLElement>('[data-task-index="2"]')?.focus();
  // Two tasks are called B; number and label together pick the second.
  await draw(tasks("A", "B", "B", "D"));
  expect(document.activeElement).toHaveProperty("dataset.taskIndex", "2");
  // Number 2 is now A, so the label alone decides and finds B at number 3.
  await draw(tasks("X", "Y", "A", "B"));
  expect(focused()).toBe("B");
});

test("the cursor stays in a text, and nothing goes on in that of another page", async () => {
  const title = () => document.getElementById("title") as HTMLInputElement;
  title().focus();
  title().setSelectionRange(1, 2);
  await draw(page("A"));
  expect([focused(), title().selectionStart, title().selectionEnd]).toEqual(["title", 1, 2]);

  setCurrentRoute("#archive", { replace: true });
  await draw(page("A"));
  expect(document.activeElement).toBe(document.body);
  // Makes the content area the holder, which the next beforeEach can blur. Otherwise the removed
  // title would stay the holder and get the focus back once the route is #trash again.
  focusContentIfLost();
});

test("who went elsewhere stays there", async () => {
  const button = document.querySelector<HTMLElement>('[data-restore="B"]');
  button?.focus();
  // Leaving a usable button clears the holder, so B is not focused although the new drawing has
  // it.
  button?.blur();
  await draw(page("B"));
  expect(document.activeElement).toBe(document.body);
});
