// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { els, setCollapsedGroups, setTree, state } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { folder, note } from "./test-tree";
import { renderNavTree } from "./tree";

/**
 * Hoisted above the imports, so that `window.vrelkaAPI` is already there when the imported modules
 * are evaluated. The tests steer and check the same `fs` object that the page code calls.
 */
const fs = vi.hoisted(() => {
  const fs = {
    listTree: vi.fn(),
    listTrash: async () => [],
    reorderChildren: vi.fn(async () => ({ saved: true })),
    moveEntry: vi.fn(),
    createNote: vi.fn(),
    writeNote: vi.fn(async () => ({})),
  };
  Object.assign(window, { vrelkaAPI: { fs } });
  return fs;
});

loadMainWindowPage();

/**
 * Each of the archived `alt.md` notes lies among others, so that an order which is stored can be
 * checked for entries beside the ones that are dragged.
 */
const tree = [
  folder("A", folder("A/S", note("A/S/1.md"), note("A/S/alt.md", { archived: true }))),
  folder("B", folder("B/T", note("B/T/2.md"), note("B/T/3.md"))),
  folder(
    "C",
    folder("C/S", folder("C/S/U")),
    note("C/alt.md", { archived: true }),
    note("C/1.md"),
    note("C/2.md"),
  ),
];

beforeEach(() => {
  // The tree is shared by all tests, but the recorded calls must not be:
  // `toHaveBeenCalledExactlyOnceWith` would count those of earlier tests too.
  vi.clearAllMocks();
  fs.listTree.mockResolvedValue(tree);
  // By default a moved entry keeps its name: `A/S/1.md` moved to `B/T` answers `B/T/1.md`. A test
  // that needs a changed name overrides this for one call.
  fs.moveEntry.mockImplementation(async (relPath: string, target: string) => ({
    relPath: `${target}/${relPath.split("/").at(-1)}`,
  }));
  setTree(tree);
  setCollapsedGroups([]);
  renderNavTree();
});

/** Rows have no height here: a pointer above 0 is in their upper half. */
const UPPER = -1;
const LOWER = 1;

/**
 * Dispatches on the header or link inside the row, so that the event bubbles up to the tree's
 * handlers as it does from a real pointer. The answer is whether a handler called
 * `preventDefault`, which is how a place accepts a drag.
 */
function send(type: string, relPath: string, clientY = 0, files: File[] = []): boolean {
  const row = els.navTree.querySelector(`li[data-relpath="${relPath}"]`);
  // jsdom has no `DragEvent`, so a mouse event gets a `dataTransfer` with just the parts that the
  // handlers need.
  const event = new MouseEvent(type, { bubbles: true, cancelable: true, clientY });
  const types = files.length > 0 ? ["Files"] : [];
  Object.assign(event, { dataTransfer: { types, files, setData: () => {} } });
  (row?.querySelector(".group-header, .nav-link") ?? row)?.dispatchEvent(event);
  return event.defaultPrevented;
}

/**
 * Keeps the order of a browser: `drop` comes only after an accepted `dragover`, and `dragend`
 * comes in either case.
 */
function drag(from: string, to: string, clientY = 0): boolean {
  send("dragstart", from);
  const accepted = send("dragover", to, clientY);
  if (accepted) send("drop", to, clientY);
  send("dragend", from);
  return accepted;
}

const undoToast = () => document.querySelector(".update-toast-message")?.textContent;

test("main categories change their order, and nothing moves", async () => {
  expect(drag("A", "B", LOWER)).toBe(true);
  // The drop handler is asynchronous and nobody hands its promise to the test, so the reload of
  // the tree serves as the sign that it has finished.
  await vi.waitFor(() => expect(fs.listTree).toHaveBeenCalled());
  expect(fs.reorderChildren).toHaveBeenCalledExactlyOnceWith("", ["B", "A", "C"]);
  expect(fs.moveEntry).not.toHaveBeenCalled();
});

test("a note lands beside another one under the name that it got there", async () => {
  // The name `1.md` comes back as `1 (2).md`. The stored order has to use the new name: dropped on
  // the upper half of `3.md`, it goes between `2.md` and `3.md`.
  fs.moveEntry.mockResolvedValueOnce({ relPath: "B/T/1 (2).md" });
  drag("A/S/1.md", "B/T/3.md", UPPER);
  await vi.waitFor(() => expect(undoToast()).toBe("„1 (2)“ nach „T“ verschoben."));
  expect(fs.moveEntry).toHaveBeenCalledWith("A/S/1.md", "B/T");
  expect(fs.reorderChildren).toHaveBeenCalledWith("B/T", ["2.md", "1 (2).md", "3.md"]);
});

test("notes change their order and leave the folders beside them in place", async () => {
  drag("C/2.md", "C/1.md", UPPER);
  await vi.waitFor(() => expect(fs.listTree).toHaveBeenCalled());
  // The list names everything in `C`, also the folder `S` and the archived note; only `2.md` and
  // `1.md` have changed places.
  expect(fs.reorderChildren).toHaveBeenCalledWith("C", ["S", "alt.md", "2.md", "1.md"]);
});

test("an order that can't be stored is told of, with the reason", async () => {
  fs.reorderChildren.mockRejectedValueOnce(new Error("Schreibgeschützt"));
  drag("C/2.md", "C/1.md", UPPER);
  const shown = () => document.querySelector(".prompt-overlay")?.textContent;
  await vi.waitFor(() => expect(shown()).toMatch(/Reihenfolge.*Schreibgeschützt/s));
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
});

test("a refused place is marked and takes nothing", () => {
  send("dragstart", "A/S");
  expect(send("dragover", "B/T")).toBe(false);
  expect(els.navTree.querySelector(".invalid")?.textContent).toContain("T");
  send("dragend", "A/S");
  // The drag ended without a drop, so `dragend` alone has to remove every mark.
  expect(els.navTree.querySelector(".invalid, .drag-over, .dragging")).toBeNull();
  expect(state.dragRelPath).toBeNull();
});

test("dropped Markdown files become notes, also after one that fails", async () => {
  fs.createNote.mockImplementation(async (category: string, title: string) => {
    if (title === "a") throw new Error("Kein Platz");
    return { relPath: `${category}/${title}.md` };
  });
  const files = ["a.md", "b.txt", "c.MARKDOWN"].map((name) => {
    // As older programs wrote it.
    const bytes = Buffer.from("# »Spaß«", "latin1");
    // Node decodes a buffer as UTF-8 here, which turns the Latin-1 bytes of `»`, `ß` and `«` into
    // replacement characters. The text expected at the end can therefore only come from
    // `arrayBuffer`.
    const text = async () => String(bytes);
    return Object.assign(new File([], name), { text, arrayBuffer: async () => bytes });
  });
  // The main category `A` and the folder `C/S/U` refuse files. Over the note `A/S/1.md` the
  // category around it, `A/S`, answers.
  expect(send("dragover", "A", 0, files)).toBe(false);
  expect(send("dragover", "C/S/U", 0, files)).toBe(false);
  expect(send("dragover", "A/S/1.md", 0, files)).toBe(true);
  send("drop", "A/S/1.md", 0, files);
  await vi.waitFor(() => expect(document.querySelector(".dialog-message")).toBeTruthy());
  expect(document.querySelector(".dialog-message")?.textContent).toMatch(/„a\.md“.*\nKein Platz/);
  document.querySelector<HTMLElement>('[data-action="ok"]')?.click();
  await vi.waitFor(() => expect(fs.listTree).toHaveBeenCalled());
  // `b.txt` is never tried, while the ending `.MARKDOWN` counts in capitals too. The failure of
  // `a` leaves only `c` to be written.
  expect(fs.createNote.mock.calls.map(([, title]) => title)).toEqual(["a", "c"]);
  expect(fs.writeNote).toHaveBeenCalledExactlyOnceWith("A/S/c.md", "# »Spaß«");
});
