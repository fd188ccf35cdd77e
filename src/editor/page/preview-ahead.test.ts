// @vitest-environment jsdom
import { expect, it } from "vitest";
import { finish } from "../../basics/common/steps";
import type { NoteIndexEntry } from "../common/note-index";
import { drawPreviewAhead, finishPreviewDrawing, openPreview } from "./live-preview";
import { loadPreviewLibraries } from "./preview/lazy-library";

it("a preview that was drawn ahead without its libraries is not shown once they are there", async () => {
  const pane = document.body.appendChild(document.createElement("div"));
  const notes: NoteIndexEntry[] = [];
  const place = { getNoteIndex: () => notes, projectPath: null };
  const text = "Text $x$";
  // The formula is drawn while its library is still absent, so this drawing holds only the source
  // "x". The order matters: loaded earlier, the library would leave nothing outdated to reject.
  const ahead = finish(drawPreviewAhead(pane, text, place));
  await loadPreviewLibraries();
  openPreview(pane, { ...place, readText: () => text, onRendered: () => {} }, ahead);
  finishPreviewDrawing();
  // Only a drawing made anew after loading can contain this class.
  expect(pane.querySelector(".katex")).not.toBeNull();
});
