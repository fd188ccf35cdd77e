// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { expandAncestorGroups, showEntryInTree } from "../../frame/page/routes/active-nav";
import { navigateTo } from "../../frame/page/routes/router";
import { els, setCollapsedGroups, setTree, state } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { FrontMatter } from "../../wiki/common/records";
import { enterSelectionMode, wireSelectionMode } from "./selection-mode";
import { folder, note } from "./test-tree";
import { renderNavTree } from "./tree";
import { buildNoteRow } from "./tree-rows";

// These tests drive the sidebar's tree in jsdom, with the real page markup and the real page
// state. Before each test a fresh tree with open categories is drawn; a test then changes the
// state, redraws or sends events, and reads the rows back by path. Page and modules are shared by
// the tests, so what one leaves behind reaches the next. The hoisted call runs before the imports,
// so that the bridge object is already on the window when the imported modules are evaluated.
vi.hoisted(() => Object.assign(window, { vrelkaAPI: { fs: {} } }));

loadMainWindowPage();
wireSelectionMode();

/**
 * Each call makes new node objects. The names "constructor" and "__proto__" would trip a lookup by
 * name in a plain object, "no" is a value of `archived` that doesn't archive, and the note at the
 * top lies in no category and so gets no row.
 */
const tree = () => [
  folder(
    "A",
    folder("A/S", folder("A/S/T", note("A/S/T/tief.md")), note("A/S/n.md", { title: "Notiz" })),
    note("A/ohne.md"),
    note("A/alt.md", { archived: true }),
    note("A/nein.md", { archived: "no" }),
  ),
  folder("constructor", folder("constructor/__proto__")),
  note("oben.md"),
];

/**
 * The path goes into the selector unescaped, which suits paths without quotes or backslashes.
 */
const row = (relPath: string) =>
  els.navTree.querySelector<HTMLElement>(`li[data-relpath="${relPath}"]`);
const texts = (selector: string) =>
  [...els.navTree.querySelectorAll(selector)].map((element) => element.textContent);

// Drawing without `skipIfUnchanged` builds on the new state even if the last test left a tree that
// looks the same.
beforeEach(async () => {
  await navigateTo("#home");
  setTree(tree());
  setCollapsedGroups([]);
  renderNavTree();
});

test("shows categories with their counts, and the notes that are not archived", () => {
  expect(texts(".g-label")).toEqual(["A", "S", "T", "constructor", "__proto__"]);
  // A counts tief, Notiz, ohne and nein, at any depth, which makes 4. S has two of them and T one;
  // the archived note is left out.
  expect(texts(".g-count")).toEqual(["4", "2", "1", "0", "0"]);
  expect(texts(".nl-title")).toEqual(["tief", "Notiz", "ohne", "nein"]);
  expect(row("A/S/T")?.dataset.type).toBe("subCategory");
  const offersNote = (relPath: string) =>
    row(relPath)?.querySelector<HTMLElement>("[data-inline-add-note]")?.hidden === false;
  // A/S is at depth 2 and offers a new note. A/S/T is at depth 3, where the button exists but is
  // hidden.
  expect([offersNote("A/S"), offersNote("A/S/T")]).toEqual([true, false]);
  expect(document.getElementById("sidebarThemenCount")?.textContent).toBe("2");
  expect(els.archiveLink.title).toBe("Archiv (1 archivierte Notiz)");
});

test("a redrawn tree keeps the rows that look the same, and with them the focus", () => {
  const before = [row("A/S/n.md"), row("constructor")];
  row("constructor")?.focus();
  const [first, ...others] = state.tree;
  if (first?.type !== "folder") throw new Error("A is a category");
  // Only A is a new object, with one note more. Its old children and the other categories are
  // passed on as the same objects.
  setTree([folder("A", ...first.children, note("A/neu.md")), ...others]);
  renderNavTree({ skipIfUnchanged: true });
  expect(texts(".nl-title")).toContain("neu");
  expect([row("A/S/n.md"), row("constructor")]).toEqual(before);
  expect(document.activeElement).toBe(row("constructor"));
});

test("closed categories hold no rows, and a note's own ones open without another drawing", () => {
  setCollapsedGroups(["A", "A/S", "constructor"]);
  renderNavTree();
  expect(texts(".g-label")).toEqual(["A", "constructor"]);
  const other = row("constructor");
  // The state has to be open first: `buildNoteRow` stops at the first category that the state
  // still holds as collapsed.
  expandAncestorGroups("A/S/n.md");
  buildNoteRow("A/S/n.md");
  const item = row("A/S/n.md");
  // Opening A and A/S fills them whole, and T comes with its note because it was never among the
  // collapsed ones.
  expect(texts(".nl-title")).toEqual(["tief", "Notiz", "ohne", "nein"]);
  const told = ["role", "aria-label", "aria-level"].map((name) => item?.getAttribute(name));
  expect(told).toEqual(["treeitem", "Notiz", "3"]);
  expect(row("A/S")?.getAttribute("aria-expanded")).toBe("true");
  expect([row("constructor"), other?.getAttribute("aria-expanded")]).toEqual([other, "false"]);
});

test("what was created comes into sight: a note's row, and of a category its header", () => {
  const shown: Element[] = [];
  // jsdom has no `scrollIntoView`, so this makes the call possible and also records its element,
  // which a `function` receives as `this`.
  Element.prototype.scrollIntoView = function (this: Element) {
    shown.push(this);
  };
  showEntryInTree("A/S/n.md");
  showEntryInTree("A/S");
  expect(shown).toEqual([row("A/S/n.md"), row("A/S")?.firstElementChild]);
});

test("a sidebar that is not laid out builds no rows for an open category", () => {
  // The method is put on the prototype for this test alone. The category's own row is still drawn,
  // but its list stays without rows.
  Object.assign(Element.prototype, { checkVisibility: () => false });
  try {
    setTree([folder("B", note("B/n.md"))]);
    renderNavTree();
    expect([texts(".g-label"), texts(".nl-title")]).toEqual([["B"], []]);
  } finally {
    // Left in place, it would keep the later tests from getting their note rows.
    Reflect.deleteProperty(Element.prototype, "checkVisibility");
  }
});

test("only what the tree shows draws it again", () => {
  const drawWith = (frontmatter: FrontMatter) => {
    setTree([folder("A", folder("A/S", note("A/S/n.md", frontmatter)))]);
    renderNavTree({ skipIfUnchanged: true });
    return row("A/S/n.md");
  };
  const drawn = drawWith({ title: "Notiz" });
  // Tags and the time of change are no part of a note's look, so the drawing is skipped and the
  // very same element remains. A new title does count.
  expect(drawWith({ title: "Notiz", tags: ["neu"], modified: "heute" })).toBe(drawn);
  expect(drawWith({ title: "Anders" })?.textContent).toContain("Anders");
});

test("selection mode gives every note a checkbox that all lists share, and keeps the rows", async () => {
  const before = row("A/S/n.md");
  document.body.classList.add("sidebar-collapsed");
  enterSelectionMode();
  expect(document.body.className).not.toContain("sidebar-collapsed");
  const boxes = els.navTree.querySelectorAll<HTMLInputElement>(".row-select-checkbox");
  expect([boxes.length, els.btnBatchMove.disabled]).toEqual([4, true]);
  // Boxes come in the order of the rows: index 0 is tief.md and index 1 is A/S/n.md.
  boxes[1]?.click();
  expect(before?.classList.contains("is-selected")).toBe(true);
  expect([before?.ariaChecked, row("A/ohne.md")?.ariaChecked]).toEqual(["true", "false"]);
  const spoken = () => document.getElementById("a11yAnnouncer")?.textContent;
  // The announcement arrives later than the click, so the test waits for it.
  await vi.waitFor(() => expect(spoken()).toBe("1 ausgewählt"));
  expect([els.selectionCount.textContent, els.btnBatchMove.disabled]).toEqual([
    "1 ausgewählt",
    false,
  ]);
  els.btnClearSelection.click();
  expect([boxes[1]?.checked, els.navTree.querySelector(".is-selected")]).toEqual([false, null]);
  // Ticked again, so that leaving the mode has a selection to clear.
  boxes[1]?.click();
  // A scripted click doesn't move the focus, so the button gets it first, as it would from a
  // keyboard.
  els.btnExitSelectionMode.focus();
  els.btnExitSelectionMode.click();
  expect(document.activeElement).toBe(els.btnSelectionMode);
  expect(els.navTree.querySelector(".row-select, .is-selected, [aria-checked]")).toBeNull();
  expect(row("A/S/n.md")).toBe(before);
  expect(els.selectionCount.textContent).toBe("0 ausgewählt");
});

test("a selected note that another program has deleted no longer counts", () => {
  enterSelectionMode();
  for (const box of els.navTree.querySelectorAll<HTMLElement>(".row-select-checkbox")) box.click();
  expect(els.selectionCount.textContent).toBe("4 ausgewählt");
  // Without the first category all four ticked notes are gone, and the redraw takes them out of
  // the selection.
  setTree(tree().slice(1));
  renderNavTree({ skipIfUnchanged: true });
  expect(els.selectionCount.textContent).toBe("0 ausgewählt");
  // The mode would otherwise last into the next test.
  els.btnExitSelectionMode.click();
});

test("arrow keys reach every row, and one row is the tab stop", () => {
  setCollapsedGroups(["A/S"]);
  renderNavTree();
  // Keys go to whatever has the focus at that moment, so several in one call act one after
  // another. The result is the path of the row that holds the focus at the end.
  const press = (...keys: string[]) => {
    for (const key of keys) {
      const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(event);
    }
    return document.activeElement?.closest<HTMLElement>("li")?.dataset.relpath;
  };
  const tabStops = () => [...els.navTree.querySelectorAll('[role="treeitem"][tabindex="0"]')];
  (tabStops()[0] as HTMLElement).focus();
  expect(press("Home", "ArrowDown")).toBe("A/S");
  // A/S is closed, so the next row down is its sibling and not its content.
  expect(press("ArrowDown")).toBe("A/ohne.md");
  // Up leads back to A/S, the first Right opens it and the second enters its first child.
  expect(press("ArrowUp", "ArrowRight", "ArrowRight")).toBe("A/S/T");
  expect(press("End")).toBe("constructor/__proto__");
  expect(press("ArrowLeft", "ArrowLeft")).toBe("constructor");
  expect(tabStops()).toEqual([document.activeElement]);
});
