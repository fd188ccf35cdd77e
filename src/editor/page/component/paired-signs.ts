// Closes what is opened by typing: brackets, quotes and the marks of Markdown.
import { closeBrackets, closeBracketsKeymap } from "@codemirror/autocomplete";
import { EditorState, type Extension, Prec, StateField, type Transaction } from "@codemirror/state";
import { EditorView, keymap } from "@codemirror/view";

const BRACKETS = ["(", "[", "{"];
const MARKS = ['"', "`"];
const SENTENCE_END = /[.,;!?…)\]}]/;
/** Apostrophes and stars stand alone as well, and get a partner only around selected text. */
const AROUND_TEXT = ["'", "*"];

/** True right after a mark was typed and closed, until anything else happens. */
const hasEmptyPair = StateField.define<boolean>({
  create: () => false,
  update: (hasPair, transaction) =>
    transaction.docChanged || transaction.selection ? closesMark(transaction) : hasPair,
});

/** A mark with a blank behind it opens nothing. */
const withdrawPartner = EditorState.transactionFilter.of((transaction) => {
  const { startState, changes, newDoc } = transaction;
  if (!startState.field(hasEmptyPair) || !transaction.isUserEvent("input")) return transaction;
  const partners = startState.selection.ranges.flatMap(({ head }) => {
    const behindMark = changes.mapPos(head, -1);
    const from = changes.mapPos(head, 1);
    const isBlank = /^\s/.test(newDoc.sliceString(behindMark, from));
    return isBlank ? [{ from, to: from + 1 }] : [];
  });
  return partners.length > 0 ? [transaction, { changes: partners, sequential: true }] : transaction;
});

/**
 * The engine shows the mark of a dead key, as on German keyboards, and takes it back before it writes it. Of
 * two equal marks the component would lose the partner, whose place the written one is to take.
 */
const keepPartner = EditorView.inputHandler.of((view, from, to, insert) => {
  const { main, ranges } = view.state.selection;
  const losesPartner =
    view.compositionStarted &&
    insert === "" &&
    ranges.length === 1 &&
    from === main.head &&
    MARKS.some((mark) => view.state.sliceDoc(from - 1, to) === mark + mark);
  if (losesPartner) {
    view.dispatch({ changes: { from: from - 1, to: from }, userEvent: "input.type.compose" });
  }
  return losesPartner;
});

export const pairedSigns: Extension = [
  keepPartner,
  closeBrackets(),
  Prec.high(keymap.of(closeBracketsKeymap)),
  EditorState.languageData.of((state, position) => [
    { closeBrackets: { brackets: signsClosedAt(state, position) } },
  ]),
  hasEmptyPair,
  withdrawPartner,
];

function signsClosedAt({ doc, selection }: EditorState, position: number): string[] {
  if (!selection.main.empty) return [...BRACKETS, ...MARKS, ...AROUND_TEXT];
  const before = doc.sliceString(position - 1, position);
  const after = doc.sliceString(position, position + 1);
  // A third mark goes on with what two have begun, a fence. Behind the end of a sentence a mark closes one
  // that stands alone.
  const opens = (mark: string) => mark !== before && !SENTENCE_END.test(before);
  return [...BRACKETS, ...MARKS.filter((mark) => opens(mark) || mark === after)];
}

function closesMark(transaction: Transaction): boolean {
  if (!transaction.isUserEvent("input.type")) return false;
  const { startState, newDoc, newSelection } = transaction;
  const { head } = newSelection.main;
  const [mark = "", partner] = newDoc.sliceString(head - 1, head + 1);
  const added = newDoc.length - startState.doc.length;
  return MARKS.includes(mark) && mark === partner && added === 2 * newSelection.ranges.length;
}
