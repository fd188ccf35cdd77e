// @vitest-environment jsdom
import { expect, test } from "vitest";
import { countText } from "../../editor/common/markdown-text";
import type { NoteNode } from "../../wiki/common/records";
import { els } from "./state";
import { setGlobalEditorCounts, setGlobalEditorCursor, setGlobalStatusRoute } from "./status-bar";
import { connectFeatures } from "./test-features";
import { loadMainWindowPage } from "./test-page";

/**
 * The connected `lastEditedNote` reads this variable at each call, so a test changes the answer by
 * assigning to it.
 */
let lastEdited: NoteNode | null = null;
loadMainWindowPage();
connectFeatures({ overview: { lastEditedNote: () => lastEdited } });

/**
 * The bar's mode picks the class: "app" selects `.global-status-app`, "editor" selects
 * `.global-status-editor`. Items that are blank or hold only the separator dot are left out, so
 * the expected lists name just the items with something to say.
 */
const shown = () =>
  [...els.globalStatusbar.querySelectorAll(`.global-status-${els.globalStatusbar.dataset.mode}`)]
    .map((item) => item.textContent)
    .filter((text) => text?.trim() && text !== "·");

test("pages of the wiki name the note that was edited last", () => {
  setGlobalStatusRoute("home");
  expect(shown()).toEqual(["Bereit"]);
  lastEdited = { type: "note", name: "Plan.MD", relPath: "A/B/Plan.MD", frontmatter: {} };
  // The bar asks for the note only when the route is set, so the same route is set once more.
  setGlobalStatusRoute("home");
  expect(shown()).toEqual(["Bereit", "zuletzt bearbeitet: Plan"]);
});

// The reading time is missing for an empty text because zero minutes are written as an empty
// string. One word already counts as a minute, and 201 words as two.
test.each([
  ["an empty text", "", ["Gespeichert", "0 Wörter", "0 Zeilen"]],
  ["one word", "# Eins", ["Gespeichert", "1 Wort", "1 Zeile", "1 Min. Lesezeit"]],
  ["201 words", "wort ".repeat(201), ["Gespeichert", "201 Wörter", "1 Zeile", "2 Min. Lesezeit"]],
])("a note with %s", (_, text, items) => {
  setGlobalStatusRoute("note/a.md");
  setGlobalEditorCounts(countText(text));
  expect(shown()).toEqual(items);
});

test("a draft is unsaved from the start and has nothing of the note before it", () => {
  // This needs the editor mode that the note route of the test before has left behind; in the
  // "app" mode `shown` would not look at the cursor item.
  setGlobalEditorCursor({ line: 3, column: 1 });
  expect(shown()).toContain("Z3:S1");
  setGlobalStatusRoute("incoming-draft/7");
  expect(shown()).toEqual(["Nicht gespeichert"]);
  expect(els.globalStatusSave.classList.contains("is-dirty")).toBe(true);
});
