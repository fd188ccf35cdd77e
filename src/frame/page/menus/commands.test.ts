// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import type { NoteNode, TreeNode } from "../../../wiki/common/records";
import { showMessageDialog } from "../dialogs/dialog";
import { closeManagedDialogs } from "../dialogs/dialog-stack";
import { setPageLocked } from "../page-lock";
import { setCurrentRoute } from "../routes/route";
import { els, setProject, setTree, setViewMode, state } from "../state";
import { connectFeatures } from "../test-features";
import { loadMainWindowPage } from "../test-page";
import { closeCommandPalette } from "./command-palette";
import { offerCommands, runCommand, wireCommandKeys } from "./commands";
import { showShortcutsCheatsheet } from "./shortcut-sheet";
import { WINDOW_COMMANDS } from "./window-commands";

/**
 * Presses keys on the loaded main window page and checks what they set off. The mocked editor and
 * router and the listeners on two buttons write their effects as short texts into done, in the
 * order they happen. The tests set the conditions through editor, filterIsOpen, pinned, the route
 * and the page's state, and beforeEach resets these before each test, all but pinned. The palette
 * and the shortcut sheet are the real ones.
 */
const { editor, done } = vi.hoisted(() => {
  const done: string[] = [];
  const fs = { setProjectSetting: async () => ({ saved: true }) };
  Object.assign(window, { vrelkaAPI: { fs } });
  // The mocks below read this object at each call, so tests change its fields and never replace
  // it.
  return { done, editor: { relPath: null as string | null, searches: false, focused: false } };
});
vi.mock("../../../editor/page/open-text", () => ({
  getOpenRelPath: () => editor.relPath,
  editorHasFocus: () => editor.focused,
  wrapSelection: (mark: string) => done.push(`wrap ${mark}`),
  saveNow: async () => done.push("save"),
  focusEditor: () => {},
  // Runs the change at once, so its effects can be checked right after the key.
  keepPassage: (change: () => void) => change(),
  // Tells whether there was a search and ends it, so a second call answers false and the next
  // Escape is free for something else.
  clearSearchInEditor: () => {
    const searched = editor.searches;
    editor.searches = false;
    return searched;
  },
}));
vi.mock("../routes/router", async () => {
  const route = await import("../routes/route");
  return {
    // Read at each call, so it follows the route a test has set.
    awaitedHash: () => route.renderedHash,
    // Only records the target and leaves the route alone, so several presses in a row start from
    // the same note. Decoding lets the tests write plain paths.
    navigateTo: async (hash: string) => done.push(decodeURIComponent(hash)),
  };
});

let filterIsOpen = false;
const note = (relPath: string): NoteNode => ({
  type: "note",
  name: relPath,
  relPath,
  frontmatter: {},
});
/**
 * Read through a function at each use, so a test can replace the list after the features are
 * connected.
 */
let pinned = [note("a.md"), note("b.md")];

loadMainWindowPage();
els.contentScroll.innerHTML = '<div id="editorContainer"></div>';
connectFeatures({
  system: { showShortcutsCheatsheet },
  overview: { quickAccessNotes: () => pinned },
  search: {
    isFilterPanelOpen: () => filterIsOpen,
    closeFilterPanel: () => {
      filterIsOpen = false;
      done.push("close filter");
    },
  },
});
// The commands for a new note and the theme show up in done only through clicks on these buttons.
els.btnAddNote.addEventListener("click", () => done.push("new note"));
els.titlebarThemeBtn.addEventListener("click", () => done.push("theme"));
offerCommands(() => WINDOW_COMMANDS);
wireCommandKeys();
// The test's document has no layout: everything counts as shown.
vi.spyOn(Element.prototype, "getClientRects").mockReturnValue([{}] as unknown as DOMRectList);
// jsdom doesn't have this method, and the palette calls it whenever it marks the selected entry.
Element.prototype.scrollIntoView = () => {};
// With everything counted as shown, dialogs that come with the page would look open.
for (const dialog of document.querySelectorAll("[role=dialog]")) dialog.remove();

/** Names the keys like the sheet does and answers whether the page took them. */
function press(keys: string, target: Element = document.body): boolean {
  const parts = keys.split("+");
  // Without bubbles a key pressed in a field would not reach listeners further up, and without
  // cancelable preventDefault would have no effect and press would always answer false.
  const event = new KeyboardEvent("keydown", {
    key: parts.at(-1),
    ctrlKey: parts.includes("Ctrl"),
    shiftKey: parts.includes("Shift"),
    altKey: parts.includes("Alt"),
    bubbles: true,
    cancelable: true,
  });
  // Dispatching is synchronous: when it returns, the listeners have run and defaultPrevented is
  // final.
  target.dispatchEvent(event);
  return event.defaultPrevented;
}

function showNote(relPath: string): void {
  // The editor's note and the route normally agree; a test that needs them apart changes the
  // editor's afterwards.
  editor.relPath = relPath;
  setCurrentRoute(`#note/${relPath}`, { replace: true });
}

beforeEach(() => {
  closeCommandPalette();
  closeManagedDialogs(".prompt-overlay");
  // A field left focused by the test before would hold back the keys that work only outside of
  // fields.
  (document.activeElement as HTMLElement).blur();
  document.body.className = "";
  Object.assign(editor, { searches: false, focused: false });
  showNote("b.md");
  setPageLocked(false);
  filterIsOpen = false;
  // The quick access keys need this design; one test switches to another.
  setProject({ path: "/wiki", config: { uiDesign: "design2" } });
  setTree([note("a.md"), note("b.md"), note("c.md")] as TreeNode[]);
  setViewMode("split");
  // Comes last, so that nothing the steps above may have recorded reaches the test.
  done.length = 0;
});

// The editor still has a.md while the route is already at b.md. Counted from the editor the next
// would be b.md, from the route it is c.md.
test("the next note is counted from the one that is being opened", () => {
  editor.relPath = "a.md";
  press("Alt+ArrowRight");
  expect(done).toEqual(["#note/c.md"]);
});

test.each([
  ["Ctrl+2", ["#note/b.md"]],
  ["Ctrl+n", ["new note"]],
  ["Ctrl+s", ["save"]],
  ["Alt+ArrowLeft", ["#note/a.md"]],
  ["Alt+ArrowRight", ["#note/c.md"]],
  ["Ctrl+Shift+L", ["theme"]],
])("%s acts, but not behind a dialog or the lock", async (keys, effects) => {
  expect(press(keys)).toBe(true);
  expect(done).toEqual(effects);

  setPageLocked(true);
  expect(press(keys)).toBe(false);
  setPageLocked(false);
  // For the theme key only the lock is checked, not the dialog.
  if (keys !== "Ctrl+Shift+L") {
    void showMessageDialog();
    expect(press(keys)).toBe(false);
  }
  // The presses that were held back must have added nothing.
  expect(done).toEqual(effects);
});

// With a, b and c in the tree, the one after c is a and the one before a is c. A note that isn't
// in the tree has no neighbours, so the third press records nothing.
test("the neighbours of a note are found around the ends of the tree", () => {
  showNote("c.md");
  press("Alt+ArrowRight");
  showNote("a.md");
  press("Alt+ArrowLeft");
  showNote("gone.md");
  press("Alt+ArrowLeft");
  expect(done).toEqual(["#note/a.md", "#note/c.md"]);
});

test("quick access follows what is pinned now, in its own design and outside of fields", () => {
  // From here on only c.md is pinned, also for the tests that follow, so the table above, which
  // expects b.md for Ctrl+2, has to run before this.
  pinned = [note("c.md")];
  press("Ctrl+1");
  // There is no second pinned note, so this press adds nothing to done.
  press("Ctrl+2");
  els.navSearch.focus();
  expect(press("Ctrl+1", els.navSearch)).toBe(false);
  els.navSearch.blur();
  setProject({ path: "/wiki", config: { uiDesign: "classic" } });
  expect(press("Ctrl+1")).toBe(false);
  expect(done).toEqual(["#note/c.md"]);
});

test("bold and italic need the editor, and what the editor took is not taken twice", () => {
  expect(press("Ctrl+b")).toBe(false);
  editor.focused = true;
  press("Ctrl+b");
  press("Ctrl+i");
  expect(done).toEqual(["wrap **", "wrap *"]);

  const line = document.createElement("div");
  // Stands in for an editor that has handled the key itself: the event still bubbles up, but
  // already marked as prevented, and the page must leave it alone.
  line.addEventListener("keydown", (event) => event.preventDefault());
  document.body.append(line);
  press("Ctrl+Shift+K", line);
  expect(document.activeElement).not.toBe(els.navSearch);
  press("Ctrl+k");
  expect(document.activeElement).toBe(els.navSearch);
});

test("the view goes round, but not for a note that another page hides", () => {
  // A press that isn't taken would put false into the list instead of a mode. From split the order
  // is editor, preview and back to split.
  const modes = [1, 2, 3].map(() => press("Ctrl+e") && state.viewMode);
  expect(modes).toEqual(["editor", "preview", "split"]);
  // The editor still names b.md, but the route shows another page, so neither the view nor the
  // neighbours may react.
  setCurrentRoute("#home", { replace: true });
  expect([press("Ctrl+e"), press("Alt+ArrowRight"), done]).toEqual([false, false, []]);
});

// Focus mode, a search in the editor and the filter panel are all on at once. Escape ends the
// panel first, then the search, then focus mode, and a fourth press is not taken.
test("one Escape ends one thing", () => {
  press("Ctrl+Shift+F");
  expect([document.body.className, state.viewMode]).toEqual(["focus-mode", "editor"]);
  editor.searches = true;
  filterIsOpen = true;
  expect([press("Escape"), filterIsOpen, editor.searches]).toEqual([true, false, true]);
  expect(document.activeElement).toBe(els.searchFilterBtn);
  expect([press("Escape"), editor.searches, document.body.className]).toEqual([
    true,
    false,
    "focus-mode",
  ]);
  expect([press("Escape"), document.body.className]).toEqual([true, ""]);
  expect(press("Escape")).toBe(false);
});

test("the palette runs its choice once it is gone, and its key closes it again", async () => {
  const palettes = () => document.querySelectorAll(".command-palette").length;
  press("Ctrl+Shift+P");
  const field = document.querySelector<HTMLInputElement>(".command-palette-input");
  if (!field) throw new Error("no palette");
  field.value = "papierk";
  field.dispatchEvent(new Event("input"));
  // Pressed without waiting for the search: Enter has to finish it first, or it would run an entry
  // found for the empty field.
  press("Enter", field);
  // The palette is gone at once, but its entry runs only after the awaited answer, so done is
  // still empty here.
  expect([palettes(), done]).toEqual([0, []]);
  await vi.waitFor(() => expect(done).toEqual(["#trash"]));

  press("Ctrl+Shift+P");
  expect(palettes()).toBe(1);
  expect([press("Ctrl+Shift+P"), palettes()]).toEqual([true, 0]);
});

test("a command that joins the list is found by name and by its keys, and shown in the sheet", async () => {
  const run = vi.fn();
  const plugin = { id: "plugin:p:a", title: () => "Zaubern", pluginName: "P", keys: "Mod+J", run };
  // Offered after the keys were wired, so the list must be read at the press and not once at the
  // start.
  offerCommands(() => [{ ...plugin, sheet: { section: "general", text: plugin.title } }]);
  expect(press("Ctrl+j")).toBe(true);
  expect(run).toHaveBeenCalledOnce();

  press("Ctrl+Shift+P");
  // Only the first twelve results are there at once; the others follow a frame later, so the test
  // has to wait.
  await vi.waitFor(() => {
    const options = [...document.querySelectorAll(".command-palette-item")];
    expect(options.map(({ textContent }) => textContent)).toContain("ZaubernPStrg + J");
  });
  closeCommandPalette();
  press("?");
  const rows = [...document.querySelectorAll(".shortcut-card-item")];
  // The texts of a row join without a gap. The sheet writes the keys as "Strg+J", the palette as
  // "Strg + J".
  expect(rows.map(({ textContent }) => textContent)).toContain("ZaubernStrg+J");
  expect(rows.map(({ textContent }) => textContent)).toContain("Schnellzugriff öffnenStrg+1–4");

  // Not awaited here, since it settles only once the message about the missing command is closed.
  const answered = runCommand("plugin:gone:a");
  await vi.waitFor(() => expect(document.body.textContent).toContain("nicht mehr verfügbar"));
  closeManagedDialogs(".prompt-overlay");
  await answered;
});

test("the sheet opens by ? outside of fields; its first Escape empties the search", () => {
  els.navSearch.focus();
  expect(press("?", els.navSearch)).toBe(false);
  els.navSearch.blur();
  press("?");
  const search = document.querySelector<HTMLInputElement>(".shortcuts-search-input");
  if (!search) throw new Error("no sheet");
  search.focus();
  search.value = "palette";
  search.dispatchEvent(new Event("input"));
  const rows = [...document.querySelectorAll<HTMLElement>(".shortcut-card-item")];
  // Reads hidden anew at each call, so the same rows can be checked after every change of the
  // search.
  const shown = () => rows.filter(({ hidden }) => !hidden);
  expect(shown().map(({ textContent }) => textContent)).toEqual([
    "Befehlspalette öffnenStrg+Umschalt+P",
  ]);
  const says = () => document.querySelector<HTMLElement>(".shortcuts-none")?.hidden === false;
  search.value = "gibt es nicht";
  search.dispatchEvent(new Event("input"));
  expect([shown().length, says()]).toEqual([0, true]);
  press("Escape", search);
  // The first Escape brings back all rows and leaves the sheet open; only with an empty search
  // does the next one close it.
  expect([shown().length, says(), search.isConnected]).toEqual([rows.length, false, true]);
  press("Escape", search);
  expect(search.isConnected).toBe(false);
});
