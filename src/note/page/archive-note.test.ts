// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { navigateTo } from "../../frame/page/routes/router";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { archiveNoteFlow, restoreNoteFlow } from "./archive-note";

/**
 * Vitest runs a hoisted block before the imports, so the modules already find `vrelkaAPI` on the
 * window when they load.
 */
const { fs } = vi.hoisted(() => {
  const fs = { listTree: vi.fn(async () => []), listTrash: async () => [], writeNote: vi.fn() };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { fs };
});

const saved: string[] = [];
const saveText = vi.fn();
let text = "";

loadMainWindowPage();
// Reading always fails here, because `beforeEach` begins the session by hand.
connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote: saveText });

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  saved.length = 0;
  saveText.mockImplementation(async (relPath: string, body: string) => {
    saved.push(body);
    return { relPath, frontmatter: {}, version: "v1" };
  });
  // Typing inside the mocked write puts new text into the editor after the first save, but before
  // the note is left.
  fs.writeNote.mockImplementation(async () => type("beim Archivieren getippt"));
  await navigateTo("#note/a.md");
  session.beginSession({ relPath: "a.md", version: "v0", readText: () => text, reports: {} }, 0);
  type("vorher getippt");
});

/**
 * The text has to change first: the session fetches it through `readText`.
 */
function type(typed: string): void {
  text = typed;
  session.noteTextChanged();
}

test("text typed while the note is archived is saved before its editor closes", async () => {
  await archiveNoteFlow("a.md");
  // The first save comes before the front matter is written, the second when the note is left.
  expect(saved).toEqual(["vorher getippt", "beim Archivieren getippt"]);
  expect([session.getOpenRelPath(), location.hash]).toEqual([null, "#home"]);
  const archivedAt = expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
  expect(fs.writeNote).toHaveBeenCalledWith("a.md", null, { archived: true, archivedAt });
});

test("the editor stays when that text can't be saved", async () => {
  // Saving is made to fail only from inside this write. The save before it must succeed, or the
  // flow would stop before it archives anything.
  fs.writeNote.mockImplementation(async () => {
    type("nicht speicherbar");
    saveText.mockRejectedValue(new Error("Kein Speicherplatz"));
  });
  await archiveNoteFlow("a.md");
  expect([session.getOpenRelPath(), session.isDirty(), location.hash]).toEqual([
    "a.md",
    true,
    "#note/a.md",
  ]);
});

test("a note behind another page is archived without leaving that page", async () => {
  await navigateTo("#tags");
  await archiveNoteFlow("a.md");
  // The session ends although its page is not shown, and the address stays.
  expect([session.getOpenRelPath(), location.hash]).toEqual([null, "#tags"]);
});

test("a note that was deleted elsewhere is not restored, and leaves the lists", async () => {
  fs.writeNote.mockRejectedValue(new Error("ENOENT: no such file or directory, open '/w/b.md'"));
  // Forgets earlier calls, so that the last check sees only a refresh caused by the failed
  // restore.
  fs.listTree.mockClear();
  // Not awaited yet: the flow waits until its dialog is answered, which happens further down.
  const restored = restoreNoteFlow("b.md");
  const message = await vi.waitFor(
    () => document.querySelector(".dialog-message") ?? expect.fail("no dialog"),
  );
  expect(message.textContent).toMatch(/^Der Eintrag ist an dieser Stelle nicht mehr vorhanden/);
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
  expect(await restored).toBe(false);
  expect(fs.listTree).toHaveBeenCalled();
});
