// The status bar along the bottom edge of the window, which two of the designs show. In the others, the
// foot of the page has the figures of the text: `createTextFigures` in writing-page.ts. The route chooses
// which items show; synchronisation, backup and updates fill theirs by themselves.

import type { TextCounts } from "../../editor/common/markdown-text";
import { countLabel, type MessageKey, t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import { element } from "./element";
import { features } from "./features";
import { currentSlug } from "./routes/route";
import { els } from "./state";

export type SaveStatus = "saved" | "dirty" | "error";

/** What the bar says of the work on a route with an editor. */
const SAVE_TEXTS = {
  note: {
    saved: "app.status.saved",
    dirty: "editor.saveStatusUnsaved",
    error: "editor.saveFailed",
  },
  incoming: {
    saved: "app.status.incoming",
    dirty: "app.status.notSaved",
    error: "app.ed.saveFailedStatus",
  },
  "incoming-draft": {
    saved: "app.status.saved",
    dirty: "app.status.notSaved",
    error: "app.ed.saveFailedStatus",
  },
} as const satisfies Record<string, Record<SaveStatus, MessageKey>>;

/** Those of the open text, to be said again in another language. */
let shownCounts: TextCounts | null = null;
let shownCursor: { line: number; column: number } | null = null;

/** Runs before the view of the route is drawn, which then reports what it shows. */
export function setGlobalStatusRoute(slug = currentSlug()): void {
  const route = editorRoute(slug);
  els.globalStatusbar.dataset.mode = route ? "editor" : "app";
  shownCounts = null;
  if (!route) {
    showText(els.globalStatusReady, t("statusbar.ready"));
    showLastEditedNote();
    return;
  }
  const status = route === "incoming-draft" ? "dirty" : "saved";
  setGlobalEditorSaveStatus(t(SAVE_TEXTS[route][status]), status);
  for (const item of [els.globalStatusWords, els.globalStatusLines, els.globalStatusReadTime]) {
    showText(item, "");
  }
  setGlobalEditorCursor(null);
}

/** After a change of language. What is open may not be on disk yet, and the bar goes on saying so. */
export function relabelStatusBar(): void {
  const route = editorRoute(currentSlug());
  if (!route) {
    setGlobalStatusRoute();
    return;
  }
  const { classList } = els.globalStatusSave;
  const unsaved = classList.contains("is-dirty") ? "dirty" : "saved";
  const status = classList.contains("has-error") ? "error" : unsaved;
  setGlobalEditorSaveStatus(t(SAVE_TEXTS[route][status]), status);
  if (shownCounts) setGlobalEditorCounts(shownCounts);
  setGlobalEditorCursor(shownCursor);
}

export function setGlobalEditorSaveStatus(text: string, status: SaveStatus = "saved"): void {
  showText(els.globalStatusSave, text);
  els.globalStatusSave.classList.toggle("is-dirty", status === "dirty");
  els.globalStatusSave.classList.toggle("has-error", status === "error");
}

export function setGlobalEditorCounts(counts: TextCounts): void {
  const { lines, words, readMinutes = 0 } = counts;
  shownCounts = counts;
  showText(els.globalStatusWords, countLabel(words, t("statusbar.word"), t("statusbar.words")));
  showText(els.globalStatusLines, countLabel(lines, t("statusbar.line"), t("statusbar.lines")));
  const readTime = readMinutes > 0 ? t("statusbar.readTime", { minutes: readMinutes }) : "";
  showText(els.globalStatusReadTime, readTime);
  setSplitPaneHeadMeta("previewContainer", readTime);
}

/** Line and column count from 1. */
export function setGlobalEditorCursor(position: { line: number; column: number } | null): void {
  shownCursor = position;
  showText(els.globalStatusCursor, position ? t("statusbar.cursor", position) : "");
  setSplitPaneHeadMeta(
    "editorContainer",
    position ? t("statusbar.cursorLine", { line: position.line }) : "",
  );
}

/** Shown by a design in the head of the pane's column. */
export function setSplitPaneHeadMeta(paneId: string, text: string): void {
  const pane = document.getElementById(paneId);
  if (pane) pane.dataset.d2Meta = text;
}

function editorRoute(slug: string): keyof typeof SAVE_TEXTS | undefined {
  return /^(note|incoming|incoming-draft)\//.exec(slug)?.[1] as keyof typeof SAVE_TEXTS | undefined;
}

/** `wireFixedLinks` opens the note. */
function showLastEditedNote(): void {
  const note = features.overview.lastEditedNote();
  if (!note) {
    els.globalStatusLastEdited.replaceChildren();
    return;
  }
  const title = noteTitle(note, { bare: true });
  const link = element(
    "button",
    {
      type: "button",
      class: "global-status-link",
      title: t("app.status.openLastNote"),
      "data-relpath": note.relPath,
    },
    title,
  );
  els.globalStatusLastEdited.replaceChildren(`${t("app.status.lastEdited")} `, link);
}

/** Some items are live regions, which would speak an unchanged text again. */
function showText(item: HTMLElement, text: string): void {
  if (item.textContent !== text) item.textContent = text;
}
