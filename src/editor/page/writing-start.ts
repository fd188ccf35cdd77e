// Puts the cursor where writing begins: below the heading that opens the note. Text typed right
// there becomes a paragraph of its own instead of running into the one that follows.
import type { EditorView } from "@codemirror/view";

/** Where the next text needs a paragraph break behind it, and how long the note was before. */
let awaited: { offset: number; length: number } | null = null;

export function startBelowHeading(view: EditorView): void {
  const { doc } = view.state;
  const hasHeading = /^#{1,6}\s/.test(view.state.sliceDoc(0, 7));
  const offset = !hasHeading ? 0 : doc.lines > 1 ? doc.line(2).from : doc.length;
  view.dispatch({ selection: { anchor: offset }, scrollIntoView: true });
  const textFollows = offset > 0 && offset < doc.length && doc.lineAt(offset).length > 0;
  awaited = textFollows ? { offset, length: doc.length } : null;
}

export function forgetWritingStart(): void {
  awaited = null;
}

export function cursorMovedTo(offset: number): void {
  if (awaited?.offset !== offset) awaited = null;
}

/** Call it first on every change of the text. */
export function separateFirstParagraph(view: EditorView): void {
  if (!awaited) return;
  const { offset, length } = awaited;
  awaited = null;
  const { doc, selection } = view.state;
  const cursor = selection.main.head;
  const isTypedHere = doc.length > length && cursor === offset + doc.length - length;
  const line = doc.lineAt(cursor);
  if (!isTypedHere || line.from > offset || line.to === cursor) return;
  // The component takes no further change before this one is done.
  queueMicrotask(() => {
    if (view.composing || view.state.doc !== doc || view.state.selection.main.head !== cursor)
      return;
    view.dispatch({ changes: { from: cursor, insert: "\n\n" }, selection: { anchor: cursor } });
  });
}
