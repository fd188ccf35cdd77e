// What Enter, Backspace and Tab do in lists and quotes.
import { acceptCompletion, completionStatus } from "@codemirror/autocomplete";
import {
  deleteMarkupBackward,
  insertNewlineContinueMarkupCommand,
} from "@codemirror/lang-markdown";
import { forceParsing, getIndentUnit, syntaxTree } from "@codemirror/language";
import {
  countColumn,
  type EditorState,
  type Line,
  type StateCommand,
  type Text,
  type Transaction,
} from "@codemirror/state";
import type { Command, KeyBinding } from "@codemirror/view";
import { wikiLinkQuery } from "./wikilink-completion";

interface Item {
  /** The columns in which its marker and its text begin. */
  marker: number;
  text: number;
  /** 0 for a bullet. */
  number: number;
}

const ITEM = /^[ \t]*(?:[-*+]|(\d{1,9})[.)])(?:[ \t]+|$)/;
const LINE_START = /^[ \t]*(\d{1,9}(?=[.)](?:[ \t]|$)))?/;
const TAB_WIDTH = 4;
const LONGEST_READING_MS = 100;
/** What stands further right of an item's text is code. */
const WIDEST_INDENT = 3;

/** In an empty item it ends the list, also a list of one item. */
const continueMarkup = insertNewlineContinueMarkupCommand({ nonTightLists: false });

/** On a busy machine the text may not be read as far as the cursor yet, and a list would be none. */
const whereTextIsRead =
  (command: StateCommand): Command =>
  (view) => {
    forceParsing(view, view.state.selection.main.to, LONGEST_READING_MS);
    return command(view);
  };

export const listKeys: KeyBinding[] = [
  {
    key: "Enter",
    run: whereTextIsRead(({ state, dispatch }) =>
      continueMarkup({ state, dispatch: (transaction) => dispatch(partFromList(transaction)) }),
    ),
  },
  { key: "Backspace", run: whereTextIsRead(deleteMarkupBackward) },
  { key: "Tab", run: (view) => acceptCompletion(view) || areTitlesSought(view.state) },
  {
    key: "Tab",
    run: whereTextIsRead(shiftLines(1)),
    shift: whereTextIsRead(shiftLines(-1)),
  },
];

/** Suggestions take no key at the moment they open. The line must not get it instead. */
const areTitlesSought = (state: EditorState): boolean =>
  completionStatus(state) !== null && wikiLinkQuery(state, state.selection.main.head) !== undefined;

/** Text right below a list would belong to its last item. */
function partFromList(transaction: Transaction): Transaction {
  const { startState, state, changes, newDoc, newSelection } = transaction;
  if (newDoc.lines !== startState.doc.lines) return transaction;
  const gaps = newSelection.ranges.flatMap(({ head }) => {
    const line = newDoc.lineAt(head);
    const above = line.number > 1 ? newDoc.line(line.number - 1) : line;
    const isBelowItem =
      /^[\s>]*$/.test(line.text) &&
      /[^\s>]/.test(above.text) &&
      isWithin("ListItem", startState, changes.invertedDesc.mapPos(above.to));
    return isBelowItem ? [{ from: line.from, insert: `${line.text.trimEnd()}\n` }] : [];
  });
  if (gaps.length === 0) return transaction;
  const parting = state.changes(gaps);
  return startState.update({
    changes: changes.compose(parting),
    selection: newSelection.map(parting, 1),
    scrollIntoView: true,
    userEvent: "input",
  });
}

/**
 * Makes lines part of the item above them, or takes them out of it, where the usual indentation would
 * not: what belongs to "1. " begins in the fourth column.
 */
function shiftLines(direction: 1 | -1): StateCommand {
  return ({ state, dispatch }) => {
    const { main, ranges } = state.selection;
    const lines = linesBetween(state.doc, main.from, main.to);
    const [first] = lines;
    if (!first || state.readOnly || ranges.length > 1 || isWithin("FencedCode", state, main.from))
      return false;
    const own = indentation(first.text);
    const column = columnInList(state, first, own, direction);
    if (column === undefined) return false;

    const [neighbour] = itemsAbove(state.doc, first, column);
    let number = neighbour && neighbour.text > column ? neighbour.number : 0;
    const changes = state.changes(
      lines.map(({ from, text }) => {
        const [start, digits = ""] = LINE_START.exec(text) ?? [""];
        const indent = indentation(text);
        if (digits && indent === own) number += 1;
        const written = digits && indent === own ? number : digits;
        const insert = " ".repeat(Math.max(0, indent + column - own)) + written;
        return { from, to: from + start.length, insert };
      }),
    );
    const selection = state.selection.map(changes, 1);
    const userEvent = direction === 1 ? "input.indent" : "delete.dedent";
    dispatch(state.update({ changes, selection, userEvent }));
    return true;
  };
}

/** Where the line has to begin; nothing where no item above decides it. */
function columnInList(
  state: EditorState,
  line: Line,
  own: number,
  direction: 1 | -1,
): number | undefined {
  const usual = own + direction * getIndentUnit(state);
  const items = [...itemsAbove(state.doc, line, own)];
  if (direction === -1) {
    const owner = items.find(({ text }) => text <= own);
    return owner && usual < owner.text ? owner.marker : undefined;
  }
  const [above] = items;
  if (!above || above.text <= own) return undefined;
  return usual >= above.text && usual <= above.text + WIDEST_INDENT ? usual : above.text;
}

/** The items that a line stands below, from the given column outwards. */
function itemsAbove(doc: Text, line: Line, column: number): Item[] {
  const items: Item[] = [];
  let widest = column;
  for (let above = line.number - 1; above > 0 && widest >= 0; above -= 1) {
    const { text } = doc.line(above);
    const marker = indentation(text);
    if (!text.trim() || marker > widest) continue;
    const [start, digits = 0] = ITEM.exec(text) ?? [];
    if (start === undefined) break;
    const end = countColumn(start.trimEnd(), TAB_WIDTH) + 1;
    items.push({ marker, text: Math.max(end, countColumn(start, TAB_WIDTH)), number: +digits });
    widest = marker - 1;
  }
  return items;
}

/** Blank lines stay blank, unless one is all there is. */
function linesBetween(doc: Text, from: number, to: number): Line[] {
  const first = doc.lineAt(from).number;
  const last = doc.lineAt(Math.max(from, to - 1)).number;
  const lines = Array.from({ length: last - first + 1 }, (_, index) => doc.line(first + index));
  return first === last ? lines : lines.filter(({ text }) => text.trim());
}

const indentation = (text: string): number =>
  countColumn(text, TAB_WIDTH, text.length - text.trimStart().length);

function isWithin(name: string, state: EditorState, position: number): boolean {
  let node = syntaxTree(state).resolveInner(position, -1);
  while (node.name !== name && node.parent) node = node.parent;
  return node.name === name;
}
