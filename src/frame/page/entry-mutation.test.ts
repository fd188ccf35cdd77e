// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { type EntryPathMutationOptions, mutateEntryPath } from "./entry-mutation";
import { setActiveNav } from "./routes/active-nav";
import { navigateTo } from "./routes/router";
import { d4ActiveFolderRelPath, setD4ActiveFolder } from "./sidebar";
import { setCollapsedGroups, setProject, state } from "./state";
import { connectFeatures } from "./test-features";
import { loadMainWindowPage } from "./test-page";

/**
 * Hoisted code runs before the imports, so the page's modules find `window.vrelkaAPI` when they
 * load, and the mock factories below have their functions ready.
 */
const { fs, showMessageDialog, showQuickFeedback } = vi.hoisted(() => {
  const fs = { listTree: vi.fn(async () => []), listTrash: async () => [] };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { fs, showMessageDialog: vi.fn(async () => {}), showQuickFeedback: vi.fn() };
});
vi.mock("./dialogs/dialog", () => ({ showMessageDialog }));
vi.mock("./dialogs/toast", () => ({ showQuickFeedback }));

/**
 * Saves, renames and draws share one list, because the tests check their order and not only that
 * they happened.
 */
const events: string[] = [];
const saveNote = vi.fn();

loadMainWindowPage();
connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote });
connectFeatures({
  views: {
    "note/": {
      // Opens no session and reads nothing, so `typeInto` has to begin the session itself.
      async classic(relPath) {
        setActiveNav(relPath);
        events.push(`draw ${relPath}`);
      },
    },
  },
});

// The session ends first, so that no text of the last test is still open when the page goes home.
// `clearAllMocks` forgets calls but keeps implementations, which is why `saveNote` is given its
// own again: a rejection set by one test would otherwise last into the next.
beforeEach(async () => {
  session.endSession();
  await navigateTo("#home");
  vi.clearAllMocks();
  vi.spyOn(console, "error").mockImplementation(() => {});
  events.length = 0;
  saveNote.mockImplementation(async (relPath: string) => {
    events.push(`save ${relPath}`);
    return { relPath, frontmatter: {}, version: "v1" };
  });
});

/**
 * Leaves the note both shown and unsaved. The log is emptied last, so that the draw of this
 * opening isn't counted.
 */
async function typeInto(relPath: string) {
  await navigateTo(`#note/${encodeURIComponent(relPath)}`);
  session.beginSession({ relPath, version: "v0", readText: () => "neu", reports: {} }, 0);
  session.noteTextChanged();
  events.length = 0;
}

/**
 * `options` come last: a test's own `mutate` replaces this one, and "rename" is then not logged.
 */
const rename = (from: string, to: string, options: Partial<EntryPathMutationOptions> = {}) =>
  mutateEntryPath({
    sourceRelPath: from,
    actionLabel: "Umbenennen",
    mutate: async () => {
      events.push("rename");
      return { relPath: to };
    },
    ...options,
  });

test("the shown note goes along with its renamed category, saved and without a trace", async () => {
  await typeInto("A/B/n.md");
  const entries = history.length;
  await rename("A", "Z");
  // The save goes out under the old path before anything moves. Then "A" is cut off "A/B/n.md" and
  // "Z" put in front of the remaining "/B/n.md".
  expect(events).toEqual(["save A/B/n.md", "rename", "draw Z/B/n.md"]);
  expect([location.hash, history.length]).toEqual(["#note/Z%2FB%2Fn.md", entries]);
  expect(session.getOpenRelPath()).toBe("Z/B/n.md");
});

test("what is typed during a rename is saved under the new path only", async () => {
  await typeInto("A/n.md");
  await rename("A", "Z", {
    // The save asked for here is held until the open note has its new path. Were it not held, its
    // event would come before "renamed" and name the old path.
    mutate: async () => {
      session.noteTextChanged();
      void session.saveNow();
      await Promise.resolve();
      events.push("renamed");
      return { relPath: "Z" };
    },
  });
  expect(events).toEqual(["save A/n.md", "renamed", "save Z/n.md", "draw Z/n.md"]);
  expect(session.isDirty()).toBe(false);
});

test("a note behind the home page follows without taking the page away", async () => {
  await typeInto("A/B/n.md");
  await navigateTo("#home");
  // The editor still holds the note, so its path follows, but the shown route is another one and
  // the address stays.
  await rename("A/B", "A/C");
  expect([session.getOpenRelPath(), location.hash]).toEqual(["A/C/n.md", "#home"]);
});

test("an entry that only begins with the same letters leaves the open note alone", async () => {
  await typeInto("A/Bx/n.md");
  await rename("A/B", "A/C", { mutate: async () => ({ relPath: "A/C" }) });
  expect(session.getOpenRelPath()).toBe("A/Bx/n.md");
});

test("a renamed category stays closed and chosen, with all that is in it", async () => {
  // "Ab" shares a beginning with "A" but doesn't lie in it, so it has to stay as it is.
  setCollapsedGroups(["A", "A/B", "Ab"]);
  setD4ActiveFolder("A/B");
  await rename("A", "Z");
  expect([...state.collapsedGroups, d4ActiveFolderRelPath]).toEqual(["Z", "Z/B", "Ab", "Z/B"]);
});

test("the notes column goes along with the open note, unless somebody is dragging", async () => {
  setProject({ path: "/wiki", config: { uiDesign: "design4" } });
  await typeInto("A/B/n.md");
  await rename("A/B/n.md", "C/D/n.md");
  expect(d4ActiveFolderRelPath).toBe("C/D");
  // Both renames give the note itself another parent folder, so `isDragged` alone decides here:
  // the note lies in "E/F" now, while the column stays at "C/D".
  await rename("C/D/n.md", "E/F/n.md", { isDragged: true });
  expect(d4ActiveFolderRelPath).toBe("C/D");
  // The state is shared by all tests and `beforeEach` doesn't reset the project.
  setProject({ path: "/wiki", config: {} });
});

test("nothing is renamed while the open note cannot be saved, and the user learns why", async () => {
  await typeInto("A/n.md");
  saveNote.mockRejectedValue(new Error("Kein Speicherplatz"));
  // With `comesBack` the failed save ends the change silently; the call without it below brings
  // the one dialog.
  expect(await rename("A/n.md", "A/z.md", { comesBack: true })).toBeNull();
  expect(showMessageDialog).not.toHaveBeenCalled();
  expect(await rename("A", "Z")).toBeNull();
  expect([events, session.isDirty()]).toEqual([[], true]);
  expect(showMessageDialog).toHaveBeenCalledExactlyOnceWith({
    title: "Änderungen konnten nicht gespeichert werden",
    message: expect.stringMatching(/^Die geöffnete Notiz „n“ .*\n\nKein Speicherplatz$/s),
  });
});

test("one change of a path at a time", async () => {
  // Takes the resolver out of the promise, so that the first change stays pending until the test
  // ends it.
  let finish = (_: { relPath: string }) => {};
  const first = rename("A", "Z", {
    mutate: () =>
      new Promise((resolve) => {
        finish = resolve;
      }),
  });
  expect(await rename("B", "Y")).toBeNull();
  expect(showQuickFeedback).toHaveBeenCalledTimes(1);
  // Leaving begins while the change is pending, and both have to complete: neither may wait for
  // the other for good.
  const away = navigateTo("#tags");
  await vi.waitFor(() => finish({ relPath: "Z" }));
  expect([await first, await away]).toEqual([{ relPath: "Z" }, true]);
});

// The last column counts reads of the tree. Only a missing entry causes one, as the shown tree is
// then out of date; it is known by "ENOENT" in the message, since these errors carry no code.
test.each([
  [
    "Error invoking remote method 'fs:renameEntry': TypeError: Error: Name zu lang",
    "Name zu lang",
    0,
  ],
  ["", "Die Dateioperation konnte nicht abgeschlossen werden.", 0],
  ["ENOENT: no such file", expect.stringContaining("nicht mehr vorhanden"), 1],
])("a failure %j is told in the user's words", async (message, told, refreshes) => {
  const mutate = () => Promise.reject(new Error(message));
  expect(await rename("A", "Z", { mutate })).toBeNull();
  expect(showMessageDialog).toHaveBeenCalledWith({
    title: "Umbenennen fehlgeschlagen",
    message: told,
  });
  expect(fs.listTree).toHaveBeenCalledTimes(refreshes);
});
