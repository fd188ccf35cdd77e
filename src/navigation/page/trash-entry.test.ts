// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { navigateTo } from "../../frame/page/routes/router";
import { els } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { performDelete } from "./trash-entry";

/**
 * Tests what deleting an entry does to the open note: its unsaved text, its session, the route and
 * the focus. Every test starts with an edited, unsaved A/B/n.md on the screen. The fake save and
 * delete write to one shared list, so their order can be checked.
 */
const { fs } = vi.hoisted(() => {
  const fs = { listTree: async () => [], listTrash: async () => [], deleteEntry: vi.fn() };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { fs };
});

const events: string[] = [];
const saveNote = vi.fn();

loadMainWindowPage();
// isHeld looks only at what lies inside contentScroll, so there must be a child that can become
// inert.
els.contentScroll.append(document.createElement("div"));
const isHeld = () => els.contentScroll.querySelector("[inert]") !== null;
connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote });

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Emptied in place, because the fakes keep writing to this same array.
  events.length = 0;
  saveNote.mockImplementation(async (relPath: string) => {
    events.push("save");
    return { relPath, frontmatter: {}, version: "v1" };
  });
  fs.deleteEntry.mockImplementation(async (relPath: string) => {
    // Notes whether the content was locked at the very moment of the deletion.
    events.push(`delete ${relPath}, locked: ${isHeld()}`);
  });
  await navigateTo("#note/A%2FB%2Fn.md");
  const note = { relPath: "A/B/n.md", version: "v0", readText: () => "neu", reports: {} };
  session.beginSession(note, 0);
  session.noteTextChanged();
});

/**
 * The confirmation must be clicked before the promise is awaited, since performDelete waits for
 * the answer. The dialog is expected to be there as soon as the call returns.
 */
async function confirmDeleting(...entry: Parameters<typeof performDelete>) {
  const done = performDelete(...entry);
  document.querySelector<HTMLElement>('.prompt-overlay [data-action="ok"]')?.click();
  await done;
}

test("a category takes the open note along as it was last typed", async () => {
  await confirmDeleting("A", "mainCategory");
  expect(events).toEqual(["save", "delete A, locked: true"]);
  expect([session.getOpenRelPath(), location.hash]).toEqual([null, "#home"]);
  expect(isHeld()).toBe(false);
  expect(document.activeElement).toBe(els.contentScroll);
});

test("nothing is deleted while the open note can't be saved", async () => {
  // This replaces the fake that records a save, so the empty list below means that no deletion was
  // recorded.
  saveNote.mockRejectedValue(new Error("Kein Speicherplatz"));
  const done = confirmDeleting("A", "mainCategory");
  // A second dialog names the note that couldn't be saved. It has to be answered too, or done
  // would stay pending.
  await vi.waitUntil(() => document.querySelector(".dialog-message")?.textContent?.includes("„n“"));
  document.querySelector<HTMLElement>('.prompt-overlay [data-action="ok"]')?.click();
  await done;
  expect([events, session.isDirty(), location.hash]).toEqual([[], true, "#note/A%2FB%2Fn.md"]);
});

test("a note behind another page goes without leaving that page", async () => {
  // The session of the note outlives the change of page, so the deletion still has to end it, but
  // without touching the route.
  await navigateTo("#tags");
  await confirmDeleting("A/B/n.md", "note");
  expect([session.getOpenRelPath(), location.hash]).toEqual([null, "#tags"]);
});

test("the note that the user has opened during the deletion stays open", async () => {
  // Opens another note while the deletion is still running, so the clean-up afterwards meets a
  // session that isn't the deleted note's.
  fs.deleteEntry.mockImplementation(async () => {
    await navigateTo("#note/A%2FB%2Fm.md");
    session.beginSession(
      { relPath: "A/B/m.md", version: "v0", readText: () => "", reports: {} },
      0,
    );
  });
  await confirmDeleting("A/B/n.md", "note");
  expect([session.getOpenRelPath(), location.hash]).toEqual(["A/B/m.md", "#note/A%2FB%2Fm.md"]);
});
