// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { finishPreview, openNoteInEditor } from "../../editor/page/editor";
import { connectEditor, getEditorContent, setEditorContent } from "../../editor/page/open-text";
import { wirePreviewActions } from "./preview-actions";

// Hoisted above the imports, so that `window.vrelkaAPI` already exists when the imported modules
// load.
vi.hoisted(() => Object.assign(window, { vrelkaAPI: {} }));
Range.prototype.getClientRects = () => [] as unknown as DOMRectList;

const preview = document.createElement("div");
document.body.append(preview);
// Wired once for all tests, since a second wiring would make each click act twice. beforeEach
// therefore empties this element and doesn't replace it.
wirePreviewActions(preview, { relPath: "A/n.md" });

/**
 * The text serves as its own version, so each saved text has a version that matches it. With
 * `isDrawn` false the preview may still be incomplete.
 */
async function open(body: string, isDrawn = true): Promise<void> {
  connectEditor({
    readNote: async (relPath) => ({ relPath, frontmatter: {}, body, version: body }),
    saveNote: async (relPath, text) => ({ relPath, frontmatter: {}, version: text }),
  });
  const editorContainer = document.createElement("div");
  await openNoteInEditor({ relPath: "A/n.md", editorContainer, previewContainer: preview });
  if (isDrawn) finishPreview();
}

/** A real click, as the second of two says so in `detail`. */
function click(selector: string, place: number, detail = 1): void {
  const target = preview.querySelectorAll(selector)[place] ?? expect.fail(`no ${selector}`);
  target.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, detail }));
}

beforeEach(() => preview.replaceChildren());

test("a click on a task that has moved meanwhile ticks no other one", async () => {
  await open("- [ ] Milch\n- [ ] Brot\n");
  setEditorContent("- [ ] Salz\n- [ ] Milch\n- [ ] Brot\n");
  // The old drawing has Brot at place 1, where the new text has Milch. The click is refused and
  // only redraws the preview; after that, places 1 and 2 are Milch and Brot.
  click("input", 1);
  expect(getEditorContent()).not.toContain("[x]");
  click("input", 1);
  click("input", 2);
  expect(getEditorContent()).toBe("- [ ] Salz\n- [x] Milch\n- [x] Brot\n");
});

test("a tick counts while the rest of a long note is still being drawn", async () => {
  // Each read of `scrollHeight` blocks for 20 ms, which stretches the drawing far enough for a
  // click to land in the middle of it.
  const layOutSlowly = () => {
    const end = performance.now() + 20;
    while (performance.now() < end);
    return 0;
  };
  Object.defineProperty(preview, "scrollHeight", { get: layOutSlowly, configurable: true });
  // Not awaited, because the test has to act before the drawing is done.
  void open(`- [ ] Milch\n\n${"Ein Absatz wie viele andere.\n\n".repeat(400)}Ende`, false);
  await vi.waitFor(() => expect(preview.querySelector("input")).not.toBeNull());
  click("input", 0);
  expect(getEditorContent()).toContain("- [x] Milch");
  expect(preview.textContent).not.toContain("Ende");
  Reflect.deleteProperty(preview, "scrollHeight");
  finishPreview();
  expect(preview.textContent).toContain("Ende");
  expect(preview.querySelector("input")?.checked).toBe(true);
});

test("a double click moves one card", async () => {
  await open("```kanban\n## Offen\n- [ ] eins\n- [ ] zwei\n## Fertig\n```\n");
  click('[data-kanban-dir="next"]', 0);
  finishPreview();
  // After the redraw the first button belongs to "zwei". A `detail` of 2 marks the second half of
  // a double click, which is ignored on a board, so "zwei" stays in Offen.
  click('[data-kanban-dir="next"]', 0, 2);
  expect(getEditorContent()).toMatch(/Offen\n- \[ \] zwei\n+## Fertig\n- \[x\] eins/);
});
