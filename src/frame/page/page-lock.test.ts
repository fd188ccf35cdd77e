// @vitest-environment jsdom
import { expect, test } from "vitest";
import { setPageLocked } from "./page-lock";
import { els } from "./state";
import { loadMainWindowPage } from "./test-page";

test("the lock takes the page out of use, and gives back exactly what it took", async () => {
  loadMainWindowPage();
  const inertIds = () => [...document.querySelectorAll("[inert]")].map(({ id }) => id);
  // The overlay is inert before the lock, as an open dialog would leave it. `lockElementInert`
  // skips an element that already has the attribute and doesn't record it, so unlocking must leave
  // this one inert.
  els.overlay.setAttribute("inert", "");

  setPageLocked(true);
  const toast = document.createElement("div");
  toast.id = "toast";
  const question = document.createElement("div");
  question.toggleAttribute("data-above-lock");
  document.body.append(toast, question);
  // The observer reports added elements in a microtask. Waiting for one lets `lockPage` run over
  // the toast and the question before they are checked.
  await Promise.resolve();
  expect(inertIds()).toContain("toast");
  expect(question.hasAttribute("inert")).toBe(false);
  const usable = [...document.querySelectorAll("button, input, a")].filter(
    (control) => !control.closest("[inert]"),
  );
  expect(usable.map(({ id }) => id)).toEqual([
    "btnWinMinimize",
    "btnWinMaximize",
    "btnWinClose",
    "lockScreenPassword",
    "lockScreenUnlock",
  ]);

  setPageLocked(false);
  expect(inertIds()).toEqual(["overlay"]);
});
