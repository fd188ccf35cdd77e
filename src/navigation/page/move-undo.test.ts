// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { showMoveUndoToast } from "./move-undo";
import { folder, note } from "./test-tree";

const fs = vi.hoisted(() => {
  const fs = { listTree: vi.fn(), listTrash: async () => [], moveEntry: vi.fn() };
  Object.assign(window, { vrelkaAPI: { fs } });
  return fs;
});
vi.mock("../../editor/page/editor", () => import("../../editor/page/note-session"));

loadMainWindowPage();

const undo = () =>
  document.querySelector<HTMLElement>('.update-toast [data-action="primary"]')?.click();

test("a moved entry goes back to its folder, unless it has gone on since", async () => {
  fs.moveEntry.mockResolvedValue({ relPath: "A/n.md" });
  fs.listTree.mockResolvedValue([folder("B", note("B/n (2).md"))]);
  showMoveUndoToast("A/n.md", { relPath: "B/n (2).md" });
  undo();
  await vi.waitFor(() => expect(fs.moveEntry).toHaveBeenCalledWith("B/n (2).md", "A"));

  fs.moveEntry.mockClear();
  fs.listTree.mockResolvedValue([folder("B")]);
  showMoveUndoToast("A", { relPath: "B/A" });
  undo();
  await vi.waitFor(() => expect(document.querySelector(".dialog-message")).toBeTruthy());
  expect(document.querySelector(".dialog-message")?.textContent).toMatch(/^„A“ liegt nicht mehr/);
  expect(fs.moveEntry).not.toHaveBeenCalled();
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
  await vi.waitFor(() => expect(document.querySelector(".update-toast")).toBeNull());
});
