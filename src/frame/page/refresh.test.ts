// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { refreshAfterSave, refreshAll, refreshOnWindowFocus } from "./refresh";
import { navigateTo } from "./routes/router";
import { els, setProject, state } from "./state";
import { connectFeatures } from "./test-features";
import { loadMainWindowPage } from "./test-page";

const fs = vi.hoisted(() => {
  const fs = { listTree: vi.fn(), listCategories: vi.fn(), listTrash: vi.fn(async () => [{}, {}]) };
  Object.assign(window, { vrelkaAPI: { fs } });
  return fs;
});

const saveNote = vi.fn();
const renderNote = vi.fn(async () => {});
const rebuildIndex = vi.fn(async () => ({ applied: true }));
const tree = [{ type: "folder", name: "A", relPath: "A", children: [] }];

loadMainWindowPage();
connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote });
connectFeatures({ views: { "note/": { classic: renderNote } }, search: { rebuildIndex } });
// Registered once for all tests; a second call would add another listener and double the
// refreshes.
refreshOnWindowFocus();

// The session ends first, so that unsaved text of the previous test can't hold up the navigation.
// The mocks are cleared after it, so its calls don't count. The returned function runs after each
// test and brings the real clock back.
beforeEach(async () => {
  session.endSession();
  setProject({ path: "/wiki", config: {} });
  await navigateTo("#home");
  vi.useFakeTimers();
  vi.clearAllMocks();
  fs.listTree.mockResolvedValue(tree);
  return () => vi.useRealTimers();
});

// Runs first: the page has loaded no tree yet.
test("the tree's first state waits for the first tree that loads, or its categories", async () => {
  // The failure is thrown before the groups are collapsed, so the first state is still to be set
  // when the next attempt begins.
  fs.listTree.mockRejectedValueOnce(new Error("weg"));
  await expect(refreshAll()).rejects.toThrow("weg");
  expect([...state.collapsedGroups]).toEqual([]);

  // Keeps the promise's `resolve`, so the test decides when the tree has been read.
  let endReading = (_: unknown) => {};
  fs.listTree.mockReturnValueOnce(new Promise((resolve) => (endReading = resolve)));
  fs.listCategories.mockResolvedValueOnce(tree);
  const refreshed = refreshAll();
  // Well past the 250 ms after which the categories stand in for a tree that is still loading.
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.tree).toEqual(tree);
  expect(els.contentScroll.textContent).toBe("Das Wiki wird gelesen …");
  endReading([...tree, { ...tree[0], relPath: "B" }]);
  await refreshed;
  expect(state.tree).toHaveLength(2);
  expect(els.navTree.hasAttribute("aria-busy")).toBe(false);
  // B came only with the full tree. The first state was already taken from the categories, so B
  // isn't collapsed afterwards.
  expect([...state.collapsedGroups]).toEqual(["A"]);
  expect([els.trashCount.textContent, els.trashCount.hidden]).toEqual(["2", false]);
  expect(els.btnTrash.getAttribute("aria-label")).toBe("Papierkorb, 2 Einträge");
});

// In the first case `a.md` is still in the tree: the page is drawn once, without a save. In the
// second the tree holds only `b.md`, so a save is tried first; it fails, and nothing is drawn over
// the text. The text stays unsaved in both.
test.each([
  ["isn't saved because its page is drawn again", "a.md", false, 1],
  ["stays in sight when its note is gone and can't be saved", "b.md", true, 0],
])("typed text %s", async (_, relPath, isSaved, drawings) => {
  fs.listTree.mockResolvedValue([{ type: "note", name: relPath, relPath }]);
  await navigateTo("#note/a.md");
  renderNote.mockClear();
  session.beginSession({ relPath: "a.md", version: "v", readText: () => "neu", reports: {} }, 0);
  session.noteTextChanged();
  vi.spyOn(console, "error").mockImplementation(() => {});
  saveNote.mockRejectedValue(new Error("Weg"));
  await refreshAll();
  expect(renderNote).toHaveBeenCalledTimes(drawings);
  expect([saveNote.mock.calls.length > 0, session.isDirty()]).toEqual([isSaved, true]);
});

// The saves come at 0, 100, 200, 300 and 400 ms, each restarting the 250 ms delay. The last timer
// is due at 650 ms: at 500 nothing has run, and 150 ms later the single rebuild has.
test("saves in quick succession renew the search index once", async () => {
  for (let save = 0; save < 5; save++) {
    void refreshAfterSave();
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(rebuildIndex).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(150);
  expect(rebuildIndex).toHaveBeenCalledTimes(1);
});

test("the window's focus refreshes at most every three seconds, and never over unsaved text", async () => {
  // Returns how often the tree has been read so far, not how often this one focus read it.
  const focus = async (pause: number) => {
    await vi.advanceTimersByTimeAsync(pause);
    window.dispatchEvent(new Event("focus"));
    return fs.listTree.mock.calls.length;
  };
  session.beginSession({ relPath: "a.md", version: "v", readText: () => "", reports: {} }, 0);
  session.noteTextChanged();
  // A refresh refused because of unsaved text doesn't start the interval, so the next focus may
  // refresh at once.
  expect(await focus(0)).toBe(0);
  session.endSession();
  expect(await focus(0)).toBe(1);
  expect(await focus(2000)).toBe(1);
  // 2000 and 1000 ms add up to exactly 3000, which is no longer below the interval.
  expect(await focus(1000)).toBe(2);
});
