// Puts the cursor where writing begins: below the heading that opens the note. Text typed right
// there becomes a paragraph of its own instead of running into the one that follows.
import type { ChangeDesc } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";
import { whenComposed } from "./component/composing";

/** Where the next text needs a paragraph break behind it, and how long the note was before. */
let awaited: { view: EditorView; offset: number; length: number } | null = null;

export function startBelowHeading(view: EditorView): void {
  const { doc } = view.state;
  const hasHeading = /^#{1,6}\s/.test(view.state.sliceDoc(0, 7));
  const offset = !hasHeading ? 0 : doc.lines > 1 ? doc.line(2).from : doc.length;
  view.dispatch({ selection: { anchor: offset }, scrollIntoView: true });
  const textFollows = offset > 0 && offset < doc.length && doc.lineAt(offset).length > 0;
  awaited = textFollows ? { view, offset, length: doc.length } : null;
}

export function forgetWritingStart(): void {
  awaited = null;
}

/** For a change that nobody has written. */
export function moveWritingStart(changes: ChangeDesc): void {
  if (!awaited) return;
  awaited.offset = changes.mapPos(awaited.offset);
  awaited.length = changes.newLength;
}

export function followCursor(view: EditorView): void {
  if (view.compositionStarted) return;
  if (awaited?.offset !== view.state.selection.main.head) awaited = null;
}

/** Call it first on every change of the text. */
export function separateFirstParagraph(view: EditorView): void {
  if (awaited?.view !== view) return;
  if (view.compositionStarted) {
    void whenComposed(view).then(() => separateFirstParagraph(view));
    return;
  }
  const { offset, length } = awaited;
  const { doc, selection } = view.state;
  const cursor = selection.main.head;
  // What was being composed is gone again, and its result is still to come.
  if (doc.length === length && cursor === offset) return;
  awaited = null;
  const isTypedHere = doc.length > length && cursor === offset + doc.length - length;
  const line = doc.lineAt(cursor);
  if (!isTypedHere || line.from > offset || line.to === cursor) return;
  // The component takes no further change before this one is done.
  queueMicrotask(() => {
    if (view.state.doc !== doc || view.state.selection.main.head !== cursor) return;
    view.dispatch({ changes: { from: cursor, insert: "\n\n" }, selection: { anchor: cursor } });
  });
}
