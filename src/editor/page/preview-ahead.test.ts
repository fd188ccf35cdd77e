// @vitest-environment jsdom
import { expect, it } from "vitest";
import type { NoteIndexEntry } from "../common/note-index";
import { beginPreview, finishPreviewDrawing, openPreview } from "./live-preview";
import { loadPreviewLibraries } from "./preview/lazy-library";

it("a preview that was drawn ahead without its libraries is not shown once they are there", async () => {
  const pane = document.body.appendChild(document.createElement("div"));
  const notes: NoteIndexEntry[] = [];
  const place = { getNoteIndex: () => notes, projectPath: null };
  const text = "Text $x$";
  const steps = [...beginPreview(pane, text, place)].length;
  const drawing = beginPreview(pane, text, place);
  for (let step = 0; step < steps; step += 1) drawing.next();
  await loadPreviewLibraries();
  expect(drawing.next().done).toBe(true);
  openPreview(pane, { ...place, readText: () => text, onRendered: () => {} });
  finishPreviewDrawing();
  expect(pane.querySelector(".katex")).not.toBeNull();
}, 30_000);
