// Commands of the page on the text of the open editor. Without an editor they do nothing.
import type { EditorView } from "@codemirror/view";
import { differingPart } from "./component/text-difference";
import { openView } from "./open-view";
import { computeWrap } from "./wrap-format";

export const getEditorContent = (): string => openView?.state.sliceDoc() ?? "";
export const editorHasFocus = (): boolean => openView?.hasFocus ?? false;
export const editorHasSelection = (): boolean => openView?.state.selection.main.empty === false;

export function getEditorSelectionText(): string {
  const state = openView?.state;
  return state ? state.sliceDoc(state.selection.main.from, state.selection.main.to) : "";
}

/** Changes only the part that differs, so that cursor and undo history stay useful. */
export function setEditorContent(text: string): void {
  if (!openView) return;
  const changes = differingPart(openView.state.sliceDoc(), text.replace(/\r\n?/g, "\n"));
  if (changes) openView.dispatch({ changes });
}

export function insertAtCursor(text: string): void {
  edit((view) => replaceSelected(view, text));
}

/** What was typed while no editor could take it. Whoever has the focus by now keeps it. */
export function insertTyped(text: string): void {
  if (text && openView && !openView.state.readOnly) replaceSelected(openView, text);
}

function replaceSelected(view: EditorView, text: string): void {
  const insert = view.state.toText(text);
  const { from, to } = view.state.selection.main;
  const selection = { anchor: from + insert.length };
  view.dispatch({ changes: { from, to, insert }, selection, scrollIntoView: true });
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

export function focusEditor(): void {
  openView?.focus();
}

/** A selection stays when the point lies inside it, unless told otherwise. */
export function moveEditorCursorToCoords(
  x: number,
  y: number,
  { keepSelection = true } = {},
): void {
  const view = openView;
  const position = view?.posAtCoords({ x, y });
  if (!view || position === null || position === undefined) return;
  const { from, to } = view.state.selection.main;
  if (!keepSelection || position < from || position > to)
    view.dispatch({ selection: { anchor: position } });
}

/** Makes line breaks follow a new width or font at once. */
export function remeasureEditor(): void {
  openView?.requestMeasure();
}

/** Answers whether there is an editor. */
export function edit(command: (view: EditorView) => unknown): boolean {
  const view = openView;
  if (!view) return false;
  command(view);
  view.focus();
  return true;
}
