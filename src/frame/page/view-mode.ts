// How a text is shown while somebody works on it: editor, preview or both, and focus mode, which hides
// everything around it.
import {
  focusEditor,
  getOpenRelPath,
  keepPassage,
  setSyncScrollEnabled,
} from "../../editor/page/open-text";
import { t } from "../../i18n/page/i18n";
import { setFocusMode } from "../../looks/page/theme";
import { setProjectSetting } from "./filesystem";
import { focusElement } from "./focus";
import { shownNoteRelPath } from "./routes/route";
import { clampSplitEditorWidth, sharePanes } from "./split-resizer";
import { setViewMode, state, VIEW_MODES } from "./state";

const WRITING = "#formatToolbar button, #btnUndo, #btnRedo, #btnFindReplace";
/** What changes the note's file in another way than by typing. */
const STORING = "#btnSave, #btnPinNote, #btnArchiveNote, #btnAddBacklink, #noteTagsInput";

/** The editor keeps its note behind other pages, where commands for it would act unseen. */
export function openNoteOnScreen(): string | null {
  const relPath = getOpenRelPath();
  return relPath === shownNoteRelPath() ? relPath : null;
}

export const showsOpenNote = (): boolean => openNoteOnScreen() !== null;

export function cycleViewMode(): void {
  const next = VIEW_MODES[(VIEW_MODES.indexOf(state.viewMode) + 1) % VIEW_MODES.length] ?? "split";
  setViewMode(next);
  applyViewMode();
  setProjectSetting("viewMode", next).catch(() => {});
}

export const isFocusMode = (): boolean => document.body.classList.contains("focus-mode");

/** It starts with the editor alone; the wiki remembers neither. */
export function toggleFocusMode({ focusWorkArea = false } = {}): void {
  const active = !isFocusMode();
  keepPassage(() => {
    if (active && state.viewMode !== "editor") {
      setViewMode("editor");
      applyViewMode();
    }
    setFocusMode(active, {
      editorEl: document.getElementById("editorContainer"),
      focusButton: document.getElementById("btnFocusMode"),
    });
  });
  if (focusWorkArea) focusCurrentWritingArea();
}

export function focusCurrentWritingArea(): void {
  if (getOpenRelPath() === null) return;
  const preview = document.getElementById("previewContainer");
  if (state.viewMode === "preview" && preview) focusElement(preview);
  else focusEditor();
}

/** Brings the shown page in line with the mode; does nothing on a page without an editor. */
export function applyViewMode(): void {
  const split = document.getElementById("noteSplit");
  if (!split) return;
  const mode = state.viewMode;
  const look = `note-split mode-${mode}`;
  // The pane that has the focus may be the one that goes.
  const focusMoves = split.className !== look && split.contains(document.activeElement);
  const share = () => {
    split.className = look;
    sharePanes();
    clampSplitEditorWidth();
  };
  // A page that is still being built has no passage yet, and asking for it would lay the page out.
  if (split.className === look) share();
  else keepPassage(share);

  for (const button of document.querySelectorAll<HTMLElement>("#viewToggle [data-mode]")) {
    const isActive = button.dataset.mode === mode;
    button.classList.toggle("active", isActive);
    button.setAttribute("aria-pressed", String(isActive));
  }
  const syncScroll = document.getElementById("btnSyncScroll");
  if (syncScroll) {
    setSyncScrollEnabled(syncScroll.classList.contains("active"));
    setDisabled(syncScroll, mode !== "split");
    syncScroll.title = t(mode === "split" ? "app.ed.syncScroll" : "app.ed.syncScrollOnly");
  }
  const isReadOnly = split.closest(".is-read-only") !== null;
  for (const button of document.querySelectorAll(WRITING)) {
    setDisabled(button, mode === "preview" || isReadOnly);
  }
  for (const control of document.querySelectorAll(STORING)) setDisabled(control, isReadOnly);
  if (focusMoves) focusCurrentWritingArea();
}

function setDisabled(button: Element, disabled: boolean): void {
  button.toggleAttribute("disabled", disabled);
  button.setAttribute("aria-disabled", String(disabled));
}
