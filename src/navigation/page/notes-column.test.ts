// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { shownNoteRelPath } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { d4ActiveFolderRelPath } from "../../frame/page/sidebar";
import { els, setProject, setTree } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { renderD4NotesColumn } from "./notes-column";
import { folder, note } from "./test-tree";

const fs = vi.hoisted(() => {
  const fs = { listTree: vi.fn(), listTrash: async () => [], reorderChildren: vi.fn() };
  Object.assign(window, { vrelkaAPI: { fs } });
  return fs;
});

loadMainWindowPage();

/**
 * `A` holds its visible notes only in subfolders, two levels down in the paths; the archived one
 * directly inside must not get a card.
 */
const tree = [
  folder(
    "A",
    folder("A/S", note("A/S/1.md", { title: "Suppe.MD", modified: "2025-01-03T12:00:00Z" })),
    folder(
      "A/T",
      folder("A/T/U"),
      note("A/T/2.md", { description: "Im Januar säen" }),
      note("A/T/3.md"),
    ),
    note("A/alt.md", { archived: true }),
  ),
  folder("B"),
];

/**
 * Cards that the filter rejects may stay in the list with `hidden` set, so these are left out
 * here.
 */
const shownCards = () =>
  [...els.d4NotesList.querySelectorAll<HTMLElement>(".d4-note-card:not([hidden])")].map(
    (card) => card.querySelector(".d4-nc-title")?.textContent,
  );

function filter(text: string) {
  // Setting the value in code fires no event, so the typing has to be announced by hand.
  els.d4NotesFilterInput.value = text;
  els.d4NotesFilterInput.dispatchEvent(new Event("input"));
}

// The active folder and the filter live outside the tests; each test therefore starts from the
// home page, an empty filter and the column of `A`.
beforeEach(async () => {
  await navigateTo("#home");
  setProject({ path: "/wiki", config: { uiDesign: "design4" } });
  setTree(tree);
  els.d4NotesFilterInput.value = "";
  renderD4NotesColumn("A");
});

// "fort" is not in the tree. With a note given, that note's folder is taken, here `A/T`; without
// one it is `A`. The empty `B` does exist, so it stays chosen and shows a hint.
test("shows all notes below a folder, and chooses one when there is none", () => {
  expect(shownCards()).toEqual(["Suppe", "2", "3"]);
  expect(els.d4NotesCountLabel.textContent).toBe("3 Notizen");
  renderD4NotesColumn("fort", "A/T/3.md");
  expect([d4ActiveFolderRelPath, shownCards()]).toEqual(["A/T", ["2", "3"]]);
  expect(els.d4NotesList.querySelector(".active")?.textContent).toBe("3");
  renderD4NotesColumn("B");
  expect(els.d4NotesList.textContent).toBe("Keine Notizen in dieser Kategorie");
  renderD4NotesColumn("fort", null);
  expect(d4ActiveFolderRelPath).toBe("A");
});

test("the filter looks for the date only while it is typed", () => {
  // The blank and the capitals don't matter. "Suppe" matches by its date in January, "2" by its
  // description.
  filter(" JAN");
  expect(shownCards()).toEqual(["Suppe", "2"]);
  expect(els.d4NotesCountLabel.textContent).toBe("2 von 3");
  // Drawing the column again with the same text no longer looks at dates, so only the match in the
  // description is left.
  renderD4NotesColumn("A");
  expect(shownCards()).toEqual(["2"]);
  filter("Schnee");
  expect(els.d4NotesList.textContent).toBe("Nichts passt dazu.");
  els.d4NotesFilterClear.click();
  expect([shownCards().length, els.d4NotesFilterClear.hidden]).toEqual([3, true]);
});

test("a card that was dragged does not open, and a shorter movement is a click", async () => {
  fs.listTree.mockResolvedValue(tree);
  fs.reorderChildren.mockResolvedValue({});
  const [, second, third] = els.d4NotesList.querySelectorAll<HTMLElement>(".d4-note-card");
  let under: Element | null = null;
  // There is no layout in jsdom, so the test itself says what lies under the pointer.
  document.elementFromPoint = () => under;
  const move = (clientY: number) => {
    const send = (type: string, y: number) =>
      third?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, clientY: y }));
    send("pointerdown", 0);
    send("pointermove", clientY);
    send("pointerup", clientY);
    send("click", clientY);
  };
  under = second ?? null;
  // 6 is beyond the distance of 5, so this is a drag, and the click at its end must not open the
  // note.
  move(-6);
  await vi.waitFor(() => expect(fs.reorderChildren).toHaveBeenCalled());
  expect(fs.reorderChildren).toHaveBeenCalledWith("A/T", ["U", "3.md", "2.md"]);
  expect(shownNoteRelPath()).toBeNull();
  // The click after a drag is ignored for a moment, so this is tried until that has passed. A
  // movement of exactly 5 is not yet a drag, and its click opens the note.
  await vi.waitFor(() => {
    move(-5);
    expect(shownNoteRelPath()).toBe("A/T/3.md");
  });
});
