// How the open note is shown while working on it: the view mode, and focus mode, which hides
// everything around the text.
import { focusEditor, getOpenRelPath } from "../../editor/page/editor";
import { setFocusMode } from "../../looks/page/theme";
import { shownNoteRelPath } from "./current-route";
import { focusElement } from "./dialog-focus";
import { features } from "./features";
import { setProjectSetting } from "./filesystem";
import { setViewMode, state, VIEW_MODES } from "./state";

/** The editor keeps its note behind other pages, where commands for it would act unseen. */
export function showsOpenNote(): boolean {
  const relPath = getOpenRelPath();
  return relPath !== null && relPath === shownNoteRelPath();
}

export function cycleViewMode(): void {
  const next = VIEW_MODES[(VIEW_MODES.indexOf(state.viewMode) + 1) % VIEW_MODES.length] ?? "split";
  setViewMode(next);
  features.note.applyViewMode();
  setProjectSetting("viewMode", next).catch(() => {});
}

export const isFocusMode = (): boolean => document.body.classList.contains("focus-mode");

/** It starts with the editor alone; the wiki remembers neither. */
export function toggleFocusMode({ focusWorkArea = false } = {}): void {
  const active = !isFocusMode();
  if (active && state.viewMode !== "editor") {
    setViewMode("editor");
    features.note.applyViewMode();
  }
  setFocusMode(active, {
    editorEl: document.getElementById("editorContainer"),
    focusButton: document.getElementById("btnFocusMode"),
  });
  if (focusWorkArea) focusCurrentWritingArea();
}

export function focusCurrentWritingArea(): void {
  if (getOpenRelPath() === null) return;
  const preview = document.getElementById("previewContainer");
  if (state.viewMode === "preview" && preview) focusElement(preview);
  else focusEditor();
}
