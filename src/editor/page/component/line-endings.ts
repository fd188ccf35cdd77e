// Keeps the line endings of the file: the component itself knows only line feeds.
import {
  type ChangeDesc,
  type EditorState,
  type Extension,
  MapMode,
  type Range,
  RangeSet,
  RangeValue,
  StateEffect,
  StateField,
} from "@codemirror/state";

interface LineEndings {
  /** The ending that most lines of the note have; lines that are written new get it. */
  usual: string;
  /** Stands at every line break that has another ending, and moves along with the text. */
  others: RangeSet<LineEnding>;
}

class LineEnding extends RangeValue {
  // Text typed at the end of a line comes before its ending.
  override startSide = 1;
  override endSide = 1;
  override mapMode = MapMode.TrackAfter;

  constructor(readonly text: string) {
    super();
  }

  override eq(other: RangeValue): boolean {
    return other instanceof LineEnding && other.text === this.text;
  }
}

const newLineEndings = StateEffect.define<LineEndings>();

const lineEndings = StateField.define<LineEndings>({
  create: () => ({ usual: "\n", others: RangeSet.empty }),
  update(endings, { changes, docChanged, effects }) {
    const given = effects.find((effect) => effect.is(newLineEndings));
    if (given) return given.value;
    return docChanged && endings.others.size > 0 ? moveEndings(endings, changes) : endings;
  },
});

const moveEndings = ({ usual, others }: LineEndings, changes: ChangeDesc): LineEndings => ({
  usual,
  others: others.map(changes),
});

/** Remembers the endings of the text that the editor is created with. */
export function rememberLineEndings(text: string): Extension {
  return lineEndings.init(() => findLineEndings(text));
}

/** For an editor whose text becomes this one, but for the changes that are written and not saved yet. */
export function takeLineEndings(text: string, unsaved: ChangeDesc | null): StateEffect<unknown> {
  const endings = findLineEndings(text);
  return newLineEndings.of(unsaved ? moveEndings(endings, unsaved) : endings);
}

/** The whole text with its line endings, as it belongs into the file. */
export function textForFile(state: EditorState): string {
  const { usual, others } = state.field(lineEndings);
  const text = state.sliceDoc();
  if (others.size === 0) return usual === "\n" ? text : text.replaceAll("\n", usual);
  const parts: string[] = [];
  let done = 0;
  for (const cursor = others.iter(); cursor.value; cursor.next()) {
    parts.push(text.slice(done, cursor.from).replaceAll("\n", usual), cursor.value.text);
    done = cursor.from + 1;
  }
  parts.push(text.slice(done).replaceAll("\n", usual));
  return parts.join("");
}

function findLineEndings(text: string): LineEndings {
  if (!text.includes("\r")) return { usual: "\n", others: RangeSet.empty };
  const found: Range<LineEnding>[] = [];
  let removed = 0;
  for (const match of text.matchAll(/\r\n?|\n/g)) {
    found.push(new LineEnding(match[0]).range(match.index - removed));
    removed += match[0].length - 1;
  }
  const count = (ending: string) => found.filter(({ value }) => value.text === ending).length;
  const usual = ["\n", "\r\n", "\r"].reduce((a, b) => (count(b) > count(a) ? b : a));
  return { usual, others: RangeSet.of(found.filter(({ value }) => value.text !== usual)) };
}
