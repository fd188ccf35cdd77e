// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { confirmRenameDespiteLinks } from "./rename-entry";

/**
 * Checks when the renaming of a note asks about links. The faked search knows seven linking notes
 * for one path and none for others, so the answer depends on the path and the two titles.
 */
const { findLinkingNotes } = vi.hoisted(() => {
  const findLinkingNotes = vi.fn(async (_revision: number, relPath: string) =>
    relPath === "A/Linux.md"
      ? [1, 2, 3, 4, 5, 6, 7].map((number) => ({ title: `Notiz ${number}` }))
      : [],
  );
  Object.assign(window, { vrelkaAPI: { texts: { findLinkingNotes } } });
  return { findLinkingNotes };
});

test.each([
  ["Linux", "linux"],
  ["Shell", "Kommandozeile"],
  ["Notiz 1", "Notiz eins"],
])("from %s to %s nothing breaks, so nothing is asked", async (from, to) => {
  // Linux and linux differ in case only, and for the other two notes the faked search finds no
  // links.
  expect(await confirmRenameDespiteLinks(`A/${from}.md`, from, to)).toBe(true);
});

test("the warning counts all linking notes and names five of them", async () => {
  const decision = confirmRenameDespiteLinks("A/Linux.md", "Linux", "Linux Tipps");
  const message = await vi.waitFor(
    () => document.querySelector(".dialog-message")?.textContent ?? expect.fail("no question"),
  );
  expect(message).toMatch(
    /^7 Notizen verlinken auf „Linux“: „Notiz 1“, .*„Notiz 5“ und 2 weitere\. /,
  );
  document.querySelector<HTMLElement>('[data-action="cancel"]')?.click();
  expect(await decision).toBe(false);
  // The first argument, the revision, is left out. Both titles are Linux, as the file name stands
  // in when the tree holds no such note.
  expect(findLinkingNotes.mock.lastCall?.slice(1)).toEqual(["A/Linux.md", ["Linux", "Linux"]]);
});
