// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { updateFixedNavCount } from "../../frame/page/nav-count";
import { els } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { loadIncomingWithSidebarCount } from "./fixed-link-counts";

/**
 * Hoisted above the imports, so `window.vrelkaAPI` is in place before any imported module runs.
 * The mock is handed out so that the tests can script its answers.
 */
const load = vi.hoisted(() => {
  const load = vi.fn();
  Object.assign(window, { vrelkaAPI: { fs: {}, incoming: { load } } });
  return load;
});

loadMainWindowPage();

// Only a count above zero shows up. 0 and the fraction 1.5 both leave the counter empty and hidden
// and the link with its bare title.
test.each([
  [3, "3", "Eingang (3 Einträge)", "Eingang, 3 Einträge"],
  [1, "1", "Eingang (1 Eintrag)", "Eingang, 1 Eintrag"],
  [0, "", "Eingang", "Eingang"],
  [1.5, "", "Eingang", "Eingang"],
])("a count of %d is named in full", (count, text, tooltip, name) => {
  const labels = { title: "Eingang", singular: "Eintrag", plural: "Einträge" };
  updateFixedNavCount(els.incomingLink, els.incomingNavCount, count, labels);
  expect(els.incomingNavCount.textContent).toBe(text);
  expect(els.incomingLink.title).toBe(tooltip);
  expect(els.incomingLink.getAttribute("aria-label")).toBe(name);
  expect(els.incomingNavCount.hidden).toBe(text === "");
});

// The second request is answered first, with two entries, and the first one late, with one. Each
// caller still gets its own entries, but the late answer must not turn the 2 back into a 1.
test("the latest request decides the count of the inbox", async () => {
  let answerFirst = (_entries: unknown[]) => {};
  load.mockReturnValueOnce(
    new Promise((resolve) => {
      answerFirst = resolve;
    }),
  );
  load.mockResolvedValueOnce([{}, {}]);
  const first = loadIncomingWithSidebarCount();
  await loadIncomingWithSidebarCount();
  answerFirst([{}]);
  expect(await first).toHaveLength(1);
  expect(els.incomingNavCount.textContent).toBe("2");
});
