// Commands of the page on the text of the open editor. Without an editor they do nothing.
import { redo, selectAll, undo } from "@codemirror/commands";
import { openSearchPanel } from "@codemirror/search";
import type { EditorView } from "@codemirror/view";
import { whenComposed } from "./component/composing";
import { clearSearch, hasSearchQuery, jumpToMatch } from "./component/search-panel";
import { differingPart } from "./component/text-difference";
import { openView } from "./current-editor";
import { fillPlace, holdPlace, releasePlace } from "./held-places";
import { clearPreviewSearch } from "./live-preview";
import { getEditorGeneration, getOpenRelPath } from "./note-session";
import { computeWrap } from "./wrap-format";

export const getEditorContent = (): string => openView()?.state.sliceDoc() ?? "";
export const editorHasFocus = (): boolean => openView()?.hasFocus ?? false;
export const editorHasSelection = (): boolean => openView()?.state.selection.main.empty === false;

export function getEditorSelectionText(): string {
  const state = openView()?.state;
  return state ? state.sliceDoc(state.selection.main.from, state.selection.main.to) : "";
}

/** Changes only the part that differs, so that cursor and undo history stay useful. */
export function setEditorContent(text: string): void {
  const view = openView();
  if (!view) return;
  const changes = differingPart(view.state.sliceDoc(), text.replace(/\r\n?/g, "\n"));
  if (changes) view.dispatch({ changes });
}

export function insertAtCursor(text: string): void {
  edit((view) => replaceSelected(view, text));
}

/** What was typed while no editor could take it. Whoever has the focus by now keeps it. */
export function insertTyped(text: string): void {
  const view = openView();
  if (text && view && !view.state.readOnly) replaceSelected(view, text);
}

function replaceSelected(view: EditorView, text: string): void {
  const insert = view.state.toText(text);
  const { from, to } = view.state.selection.main;
  const selection = { anchor: from + insert.length };
  view.dispatch({ changes: { from, to, insert }, selection, scrollIntoView: true });
}

/** Completes with false when its text is no longer open. */
export type InsertLater = (text: string) => Promise<boolean>;

/**
 * For text that is still on its way, such as a picture that is being stored: it comes where the cursor or
 * the selection is now, and what is written meanwhile stays whole. Does nothing in a text that can't change.
 */
export async function insertLater(work: (insert: InsertLater) => Promise<void>): Promise<void> {
  const state = openView()?.state;
  if (!state || state.readOnly) return;
  const generation = getEditorGeneration();
  const relPath = getOpenRelPath();
  const place = holdPlace(state);
  try {
    await work(async (text) => {
      const composing = openView();
      if (composing) await whenComposed(composing);
      const view = openView();
      // The editor may have been built anew for the same note.
      const isOpen =
        getEditorGeneration() === generation || (relPath !== null && getOpenRelPath() === relPath);
      if (!view || !isOpen) return false;
      fillPlace(view, place, text);
      return true;
    });
  } finally {
    releasePlace(place);
  }
}

/** Puts markers around the selection; markers that are there already are taken away. */
export function wrapSelection(before: string, after: string, placeholder = ""): void {
  edit((view) => {
    const { doc, selection } = view.state;
    const text = { length: doc.length, slice: (a: number, b: number) => doc.sliceString(a, b) };
    const { from, to } = selection.main;
    view.dispatch({
      ...computeWrap(text, from, to, before, after, placeholder),
      scrollIntoView: true,
    });
  });
}

/** Hands over the whole lines that the selection touches; returns false without an editor. */
export function transformSelectedLines(transform: (lines: string[]) => string[]): boolean {
  return edit((view) => {
    const { doc, selection } = view.state;
    const { from, to } = selection.main;
    const first = doc.lineAt(from);
    let last = doc.lineAt(to);
    if (to === last.from && last.number > first.number) last = doc.line(last.number - 1);
    const insert = transform(doc.sliceString(first.from, last.to).split("\n")).join("\n");
    view.dispatch({
      changes: { from: first.from, to: last.to, insert },
      selection: { anchor: first.from, head: first.from + insert.length },
      scrollIntoView: true,
    });
  });
}

export function transformCurrentLine(transform: (line: string) => string): void {
  edit((view) => {
    const { head } = view.state.selection.main;
    const line = view.state.doc.lineAt(head);
    const insert = transform(line.text);
    const end = line.from + insert.length;
    const moved = head + insert.length - line.length;
    view.dispatch({
      changes: { from: line.from, to: line.to, insert },
      selection: { anchor: line.length === 0 ? end : Math.min(end, Math.max(line.from, moved)) },
      scrollIntoView: true,
    });
  });
}

export function selectAllInEditor(): void {
  edit(selectAll);
}

export function undoInEditor(): void {
  edit(undo);
}

export function redoInEditor(): void {
  edit(redo);
}

export function focusEditor(): void {
  openView()?.focus();
}

/** A selection stays when the point lies inside it, unless told otherwise. */
export function moveEditorCursorToCoords(
  x: number,
  y: number,
  { keepSelection = true } = {},
): void {
  const view = openView();
  const position = view?.posAtCoords({ x, y });
  if (!view || position === null || position === undefined) return;
  const { from, to } = view.state.selection.main;
  if (!keepSelection || position < from || position > to)
    view.dispatch({ selection: { anchor: position } });
}

/** Opens search and replace; returns false without an editor. */
export function openDocumentSearch(): boolean {
  const view = openView();
  return view ? openSearchPanel(view) : false;
}

export function jumpToMatchInEditor(query: string): void {
  const view = openView();
  if (view) jumpToMatch(view, query);
}

/** Returns whether there was a search, in the editor or marked in the preview. */
export function clearSearchInEditor(): boolean {
  const view = openView();
  const isSearching = view ? hasSearchQuery(view) : false;
  if (view) clearSearch(view);
  return clearPreviewSearch() || isSearching;
}

/** Makes line breaks follow a new width or font at once. */
export function remeasureEditor(): void {
  openView()?.requestMeasure();
}

function edit(command: (view: EditorView) => unknown): boolean {
  const view = openView();
  if (!view) return false;
  command(view);
  view.focus();
  return true;
}
