// Search and replace in the note: its panel, its keys and what other modules learn of it.
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  openSearchPanel,
  SearchQuery,
  search,
  searchPanelOpen,
  setSearchQuery,
} from "@codemirror/search";
import { EditorState, type Extension, type StateEffect, type Transaction } from "@codemirror/state";
import { EditorView, type KeyBinding } from "@codemirror/view";

export interface EditorSearchSpec {
  search: string;
  caseSensitive: boolean;
  regexp: boolean;
  wholeWord: boolean;
}

export const EMPTY_SEARCH: Readonly<EditorSearchSpec> = {
  search: "",
  caseSensitive: false,
  regexp: false,
  wholeWord: false,
};

// The panel speaks German in every interface language.
const PANEL_TEXTS = {
  Find: "Suchen",
  Replace: "Ersetzen",
  next: "Nächster Treffer",
  previous: "Vorheriger Treffer",
  all: "Alle Treffer",
  "match case": "Groß-/Kleinschreibung beachten",
  regexp: "Reguläre Ausdrücke",
  "by word": "Ganze Wörter suchen",
  replace: "Ersetzen",
  "replace all": "Alle ersetzen",
  close: "Suche schließen",
  "current match": "Aktueller Treffer",
  "on line": "in Zeile",
  "replaced match on line $": "Treffer in Zeile $ ersetzt",
  "replaced $ matches": "$ Treffer ersetzt",
  "Go to line": "Gehe zu Zeile",
  go: "Los",
};

const everywhere = { scope: "editor search-panel", preventDefault: true };

export const searchKeys: readonly KeyBinding[] = [
  { key: "F3", run: findNext, shift: findPrevious, ...everywhere },
  { key: "Mod-h", run: openSearchPanel, ...everywhere },
];

export const escapeKey: KeyBinding = {
  key: "Escape",
  scope: "editor search-panel",
  run: (view) => (hasSearchQuery(view) ? clearSearch(view) : closeSearchPanel(view)),
};

export function noteSearch(onChange?: (spec: EditorSearchSpec) => void): Extension {
  return [
    search({ top: true }),
    EditorState.transactionExtender.of(takeLiterally),
    EditorState.phrases.of(PANEL_TEXTS),
    EditorView.updateListener.of(({ startState, state }) => {
      if (!onChange || getSearchQuery(startState) === getSearchQuery(state)) return;
      const spec = searchSpec(state);
      if (!isSameSearch(spec, searchSpec(startState))) onChange(spec);
    }),
  ];
}

export function hasSearchQuery(view: EditorView): boolean {
  return getSearchQuery(view.state).search !== "";
}

/** Returns true, as a key binding that has acted. */
export function clearSearch(view: EditorView): boolean {
  view.dispatch({ effects: setSearchQuery.of(new SearchQuery({ search: "" })) });
  if (searchPanelOpen(view.state)) closeSearchPanel(view);
  return true;
}

/** Selects the next place of the query, or of its first word that the text holds. */
export function jumpToMatch(view: EditorView, query: string): void {
  if (!query) return;
  const text = view.state.sliceDoc().toLowerCase();
  const isIn = (part: string) => text.includes(part.toLowerCase());
  const words = query.trim().split(/\s+/);
  const found = isIn(query) || words.length < 2 ? query : (words.find(isIn) ?? query);
  view.dispatch({ effects: setSearchQuery.of(new SearchQuery({ search: found })) });
  findNext(view);
  view.focus();
}

/** The panel would take the path "C:\neu" for a text with a line break. */
function takeLiterally({ effects }: Transaction): { effects: StateEffect<SearchQuery> } | null {
  const query = effects.find((effect) => effect.is(setSearchQuery))?.value as
    | SearchQuery
    | undefined;
  if (!query || query.literal || query.regexp) return null;
  const { search, replace, caseSensitive, wholeWord } = query;
  const literal = new SearchQuery({ search, replace, caseSensitive, wholeWord, literal: true });
  return { effects: setSearchQuery.of(literal) };
}

function searchSpec(state: EditorState): EditorSearchSpec {
  const { search, caseSensitive, regexp, wholeWord } = getSearchQuery(state);
  return { search, caseSensitive, regexp, wholeWord };
}

function isSameSearch(a: EditorSearchSpec, b: EditorSearchSpec): boolean {
  return (
    a.search === b.search &&
    a.caseSensitive === b.caseSensitive &&
    a.regexp === b.regexp &&
    a.wholeWord === b.wholeWord
  );
}
