// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { navigateTo } from "../../frame/page/routes/router";
import { els } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { showBatchMoveUndoToast, showMoveUndoToast } from "./move-undo";
import { folder, note } from "./test-tree";

const fs = vi.hoisted(() => {
  const fs = {
    listTree: vi.fn(),
    listTrash: async () => [],
    undoMove: vi.fn(),
    undoBatchMove: vi.fn(),
  };
  Object.assign(window, { vrelkaAPI: { fs } });
  return fs;
});

loadMainWindowPage();
els.contentScroll.append(document.createElement("div"));

/**
 * Does nothing when no toast is shown; the assertions that follow would then fail.
 */
const undo = () =>
  document.querySelector<HTMLElement>('.update-toast [data-action="primary"]')?.click();

// The tree decides what undo does. While it holds `B/n 2.md`, the request goes out with both paths
// and the former place; once `B/A` is missing from it, a message appears and nothing is sent.
test("a moved entry goes back to its folder, unless it has gone on since", async () => {
  fs.undoMove.mockResolvedValue({ relPath: "A/n.md" });
  fs.listTree.mockResolvedValue([folder("B", note("B/n 2.md"))]);
  showMoveUndoToast("A/n.md", { relPath: "B/n 2.md", place: 3 });
  undo();
  await vi.waitFor(() =>
    expect(fs.undoMove).toHaveBeenCalledWith({
      oldRelPath: "A/n.md",
      newRelPath: "B/n 2.md",
      place: 3,
    }),
  );

  fs.undoMove.mockClear();
  fs.listTree.mockResolvedValue([folder("B")]);
  showMoveUndoToast("A", { relPath: "B/A" });
  undo();
  await vi.waitFor(() => expect(document.querySelector(".dialog-message")).toBeTruthy());
  expect(document.querySelector(".dialog-message")?.textContent).toMatch(/^„A“ liegt nicht mehr/);
  expect(fs.undoMove).not.toHaveBeenCalled();
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
  // The next test finds its toast by the same selector, so this one has to be gone first.
  await vi.waitFor(() => expect(document.querySelector(".update-toast")).toBeNull());
});

test("the open note goes back as far as the back end lets it, with what is not saved yet", async () => {
  const saveNote = vi.fn(async (relPath: string) => ({ relPath, frontmatter: {}, version: "v2" }));
  // Reading rejects, so the text "neu" that is saved at the end can come only from the running
  // session.
  connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote });
  fs.listTree.mockResolvedValue([folder("A", note("A/n.md")), folder("B", note("B/n.md"))]);
  await navigateTo("#note/B%2Fn.md");
  session.beginSession({ relPath: "B/n.md", version: "v1", readText: () => "neu", reports: {} }, 0);
  session.noteTextChanged();
  // The answer counts one restored note in both runs, which gives both the same summary to wait
  // for. Only the status of the single result differs, and that is what decides where the open
  // note ends up.
  const undoMoveOf = async (status: string) => {
    fs.undoBatchMove.mockImplementation(async () => {
      const results = [{ relPath: "B/n.md", status, restoredRelPath: "A/n.md" }];
      return { total: 1, restored: 1, skipped: 0, failed: 0, results };
    });
    const entry = { oldRelPath: "A/n.md", newRelPath: "B/n.md" };
    showBatchMoveUndoToast([{ ...entry, bodyVersion: "v1", frontmatterFingerprint: "f" }]);
    undo();
    const notice = () => document.querySelector(".update-toast-message")?.textContent;
    await vi.waitUntil(() => notice() === "1 von 1 Notiz zurückverschoben.");
    return [session.getOpenRelPath(), location.hash];
  };
  // "skipped" has to come first: it leaves the open note at `B/n.md`, where the second run expects
  // it. After "restored" the open note would match no result.
  expect(await undoMoveOf("skipped")).toEqual(["B/n.md", "#note/B%2Fn.md"]);
  expect(await undoMoveOf("restored")).toEqual(["A/n.md", "#note/A%2Fn.md"]);
  // Undo writes nothing by itself. The change that was pending moves along with the session, so
  // the later save goes to `A/n.md`, still with the version "v1" from the start.
  expect(saveNote).not.toHaveBeenCalled();
  await session.saveNow();
  expect(saveNote).toHaveBeenCalledExactlyOnceWith("A/n.md", "neu", null, "v1");
});
