// Suggests note titles while a wiki link is typed.
import {
  type Completion,
  type CompletionContext,
  type CompletionResult,
  pickedCompletion,
} from "@codemirror/autocomplete";
import type { EditorState, TransactionSpec } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";
import type { NoteIndexEntry } from "../../common/note-index";
import { canBeLinked } from "../../common/wikilink-refs";

/** All notes of the wiki in tree order; the same list as before while it would be equal. */
export type GetNoteIndex = () => readonly NoteIndexEntry[];

const MAX_SUGGESTIONS = 40;

/** Asks the note index anew on every key, so that each note can be reached by typing on. */
export function wikiLinkCompletionSource(
  getNoteIndex: GetNoteIndex = () => [],
  detail = "Notiz",
): (context: CompletionContext) => CompletionResult | null {
  const source = ({ state, pos }: CompletionContext): CompletionResult | null => {
    const query = wikiLinkQuery(state, pos);
    if (query === undefined) return null;
    return {
      from: pos - query.length,
      options: findTitles(getNoteIndex(), query.toLowerCase()).map((title) => ({
        label: title,
        type: "text",
        detail,
        apply: applyTitle,
      })),
      filter: false,
      getMatch: ({ label }) => {
        const start = label.toLowerCase().indexOf(query.toLowerCase());
        return query && start >= 0 ? [start, start + query.length] : [];
      },
      update: (_result, _from, _to, context) => source(context),
    };
  };
  return source;
}

/** What stands between "[[" and the position, when a link's target is being typed there. */
export function wikiLinkQuery(state: EditorState, pos: number): string | undefined {
  const line = state.doc.lineAt(pos);
  const before = line.text.slice(0, pos - line.from);
  const start = before.lastIndexOf("[[");
  const query = before.slice(start + 2);
  return start < 0 || /[\]|]/.test(query) ? undefined : query;
}

/** Closing brackets that already stand behind the cursor become part of the link. */
export function wikiLinkCompletionChange(
  following: string,
  title: string,
  from: number,
  cursor: number,
): TransactionSpec {
  const closing = following === "]]" ? 2 : following.startsWith("]") ? 1 : 0;
  const insert = `${title}]]`;
  return {
    changes: { from, to: cursor + closing, insert },
    selection: { anchor: from + insert.length },
  };
}

function applyTitle(view: EditorView, completion: Completion, from: number, to: number): void {
  view.dispatch({
    ...wikiLinkCompletionChange(view.state.sliceDoc(to, to + 2), completion.label, from, to),
    annotations: pickedCompletion.of(completion),
    userEvent: "input.complete",
    scrollIntoView: true,
  });
}

/** The title itself, then titles that begin with the query, then those that hold it. */
function findTitles(index: readonly NoteIndexEntry[], query: string): string[] {
  const ranked: string[][] = [[], [], []];
  for (const { title } of index) {
    const position = String(title).toLowerCase().indexOf(query);
    if (position < 0 || !canBeLinked(title)) continue;
    const rank = position > 0 ? 2 : query && title.length > query.length ? 1 : 0;
    ranked[rank]?.push(title);
  }
  return ranked.flat().slice(0, MAX_SUGGESTIONS);
}
