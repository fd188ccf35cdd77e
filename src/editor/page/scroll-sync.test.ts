// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { keepPreviewInStep, restorePlaces, syncScrolling } from "./scroll-sync";
import type { TextPane } from "./text-panes";

/**
 * Both fields are read when `whenDrawn` is called, so a test can put off the end of the drawing.
 */
const drawing = { end: Promise.resolve(), isOver: true };
const whenDrawn = (callback: () => void) =>
  drawing.isOver ? callback() : void drawing.end.then(callback);

/** The test's document lays nothing out: here all 100 lines are equally high. */
function pane(height: number): TextPane {
  // In jsdom a change of `scrollTop` sends no scroll event; the tests dispatch their own.
  const scroller = document.createElement("div");
  Object.defineProperty(scroller, "clientHeight", { value: 100 });
  // Writable, so that a pane can grow; `lineAt` and `heightOf` use the new height at once.
  Object.defineProperty(scroller, "scrollHeight", { value: height, writable: true });
  return {
    scroller,
    lineAt: (place) => (place / scroller.scrollHeight) * 100,
    heightOf: (line) => (line / 100) * scroller.scrollHeight,
  };
}

/**
 * Without `stay` the editor counts as scrolled last, which the first test needs, as it sends no
 * scroll event.
 */
function showPanes(editorHeight: number, previewHeight: number) {
  const panes = { editor: pane(editorHeight), preview: { ...pane(previewHeight), whenDrawn } };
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
  // The end is now at 2024, but a step of 24 is within the 40 that go unnoticed; the 48 below is
  // not.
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
  // The preview still stands at 100, where it was put, so this passes for an echo. Otherwise the
  // editor would go to about 52.
  preview.dispatchEvent(new Event("scroll"));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(editor.scrollTop).toBe(1000);
  end();
});

it("doesn't move the preview up while a line is added below the last one", async () => {
  const { editor, preview, end } = showPanes(1100, 2100);
  const scrollTo = async (offset: number) => {
    editor.scrollTop = offset;
    editor.dispatchEvent(new Event("scroll"));
    await new Promise((resolve) => setTimeout(resolve, 100));
    return preview.scrollTop;
  };
  expect(await scrollTo(1000)).toBe(2000);
  Object.assign(editor, { scrollHeight: 1118 });
  // The passage now lies at about 1967 in the preview: 33 up while the editor goes down, so it
  // stays.
  expect(await scrollTo(1006)).toBe(2000);
  expect(await scrollTo(0)).toBe(0);
  end();
});

it("brings both sides back to their own places, also when the editor measures its lines later", async () => {
  const { editor, preview, end } = showPanes(1100, 2100);
  restorePlaces({ editor: 500, preview: 700 });
  // Stands for a late measurement; the frames that follow `restorePlaces` put 500 back.
  editor.scrollTop = 350;
  for (const side of [editor, preview]) side.dispatchEvent(new Event("scroll"));
  await new Promise((resolve) => setTimeout(resolve, 100));
  // Nobody has scrolled since the places were restored; otherwise this would move the preview to
  // about 955.
  keepPreviewInStep();
  expect([editor.scrollTop, preview.scrollTop]).toEqual([500, 700]);
  end();
});

it("brings no preview back that comes after the reader has scrolled the text", async () => {
  const { editor, preview, end } = showPanes(1100, 2100);
  Object.assign(drawing, { isOver: false, end: new Promise((done) => setTimeout(done, 300)) });
  restorePlaces({ editor: 500, preview: 700 });
  await new Promise((resolve) => setTimeout(resolve, 150));
  editor.scrollTop = 0;
  editor.dispatchEvent(new Event("scroll"));
  // The callback of `restorePlaces` was attached earlier and has run by now. The preview stood at
  // 0 all along, so only the editor's scroll event tells it not to go to 700.
  await drawing.end;
  expect(preview.scrollTop).toBe(0);
  end();
});
