// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { setTree } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { TreeNode } from "../../wiki/common/records";
import { findSiblingEntries, moveEntryByOffset } from "./sibling-order";

/**
 * Tests how an entry moves among its shown siblings, on a small tree with one archived note. The
 * fake API is put on the window inside vi.hoisted, which runs before the imports, so modules that
 * read it while loading find it there. Each move is then checked twice: by the names handed to
 * reorderChildren and by the text of the toast.
 */
const { tree, reorderChildren } = vi.hoisted(() => {
  const note = (name: string, archived = false): TreeNode => ({
    type: "note",
    name,
    relPath: `A/${name}`,
    frontmatter: { archived },
  });
  const folder = (relPath: string, children: TreeNode[] = []): TreeNode => ({
    type: "folder",
    name: relPath.split("/").at(-1) ?? "",
    relPath,
    children,
  });
  // The archived note and the folder lie between the first two shown notes, so a move up has to
  // jump over both.
  const inA = [note("1.md"), note("alt.md", true), folder("A/B"), note("2.md"), note("3.md")];
  const tree = [folder("A", inA), folder("Z")];
  const reorderChildren = vi.fn(async () => ({ saved: true }));
  const fs = { listTree: async () => tree, listTrash: async () => [], reorderChildren };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { tree, reorderChildren };
});

loadMainWindowPage();
setTree(tree);

test.each([
  ["A/2.md", -1, "A", ["2.md", "1.md", "alt.md", "B", "3.md"], "Nach oben", "1 von 3"],
  ["A/2.md", 1, "A", ["1.md", "alt.md", "B", "3.md", "2.md"], "Nach unten", "3 von 3"],
  ["Z", -1, "", ["Z", "A"], "Nach oben", "1 von 2"],
] as const)(
  "%s moves by %i past what is shown, and all others keep their places",
  async (relPath, offset, parent, names, direction, place) => {
    // For A/2.md and -1 the shown notes are 1, 2 and 3, so it lands directly before 1.md, at
    // position 1 of 3.
    await moveEntryByOffset(relPath, offset);
    expect(reorderChildren).toHaveBeenLastCalledWith(parent, names);
    const feedback = document.querySelector(".quick-feedback-toast")?.textContent;
    expect(feedback).toBe(`${direction} verschoben (Position ${place})`);
  },
);

test("an archived note has no place among those that are shown", () => {
  expect(findSiblingEntries("A/alt.md")).toBeNull();
  expect(findSiblingEntries("A/B")).toMatchObject({ siblings: [{ name: "B" }], index: 0 });
});
