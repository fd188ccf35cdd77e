// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { keepPreviewInStep, restorePlace, syncScrolling } from "./scroll-sync";
import type { TextPane } from "./text-panes";

/** The test's document lays nothing out: here all 100 lines are equally high. */
function pane(height: number): TextPane {
  const scroller = document.createElement("div");
  Object.defineProperty(scroller, "clientHeight", { value: 100 });
  Object.defineProperty(scroller, "scrollHeight", { value: height, writable: true });
  return {
    scroller,
    lineAt: (place) => (place / scroller.scrollHeight) * 100,
    heightOf: (line) => (line / 100) * scroller.scrollHeight,
  };
}

function showPanes(editorHeight: number, previewHeight: number) {
  const panes = { editor: pane(editorHeight), preview: pane(previewHeight) };
  return {
    editor: panes.editor.scroller,
    preview: panes.preview.scroller,
    end: syncScrolling(panes),
  };
}

it("keeps the end of the text in sight while someone writes there", () => {
  const { editor, preview, end } = showPanes(1100, 2100);
  editor.scrollTop = 1000;
  keepPreviewInStep();
  expect(preview.scrollTop).toBe(2000);
  Object.assign(preview, { scrollHeight: 2124 });
  keepPreviewInStep();
  expect(preview.scrollTop).toBe(2000);
  Object.assign(preview, { scrollHeight: 2148 });
  keepPreviewInStep();
  expect(preview.scrollTop).toBe(2048);
  end();
});

it("leaves the editor alone when the engine reports late where the preview was put", async () => {
  const { editor, preview, end } = showPanes(1100, 200);
  editor.scrollTop = 1000;
  editor.dispatchEvent(new Event("scroll"));
  await vi.waitFor(() => expect(preview.scrollTop).toBe(100));
  await new Promise((resolve) => setTimeout(resolve, 100));
  // The rest of a long preview has come meanwhile.
  Object.assign(preview, { scrollHeight: 2100 });
  preview.dispatchEvent(new Event("scroll"));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(editor.scrollTop).toBe(1000);
  end();
});

it("brings both sides back to their own places, also when the editor measures its lines later", async () => {
  const { editor, preview, end } = showPanes(1100, 2100);
  restorePlace("editor", 500);
  restorePlace("preview", 700);
  editor.scrollTop = 498;
  for (const side of [editor, preview]) side.dispatchEvent(new Event("scroll"));
  await new Promise((resolve) => setTimeout(resolve, 100));
  keepPreviewInStep();
  expect([editor.scrollTop, preview.scrollTop]).toEqual([498, 700]);
  end();
});
