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
import { type MessageKey, t } from "../../../i18n/page/i18n";

export interface EditorSearchSpec {
  search: string;
  caseSensitive: boolean;
  regexp: boolean;
  wholeWord: boolean;
}

/**
 * One object shared by whoever imports it, and read-only just for the compiler: a changed search
 * needs a copy.
 */
export const EMPTY_SEARCH: Readonly<EditorSearchSpec> = {
  search: "",
  caseSensitive: false,
  regexp: false,
  wholeWord: false,
};

/** The panel's own words, by which it asks for its texts. */
const PANEL_TEXTS = {
  Find: "app.edSearch.find",
  Replace: "app.edSearch.replaceWith",
  next: "app.edSearch.next",
  previous: "app.edSearch.previous",
  all: "app.edSearch.all",
  "match case": "app.edSearch.matchCase",
  regexp: "app.edSearch.regexp",
  "by word": "app.edSearch.wholeWords",
  replace: "app.edSearch.replace",
  "replace all": "app.edSearch.replaceAll",
  close: "app.edSearch.close",
  "current match": "app.edSearch.current",
  "on line": "app.edSearch.onLine",
  "replaced match on line $": "app.edSearch.replacedOne",
  "replaced $ matches": "app.edSearch.replacedMany",
  "Go to line": "app.edSearch.goToLine",
  go: "app.edSearch.go",
} satisfies Record<string, MessageKey>;

/** Read whenever a panel opens, in the language of that moment. */
const phrases = Object.defineProperties(
  {},
  Object.fromEntries(
    Object.entries(PANEL_TEXTS).map(([phrase, key]) => [
      phrase,
      { enumerable: true, get: () => t<string>(key) },
    ]),
  ),
);

/**
 * The keys work in the text and in the panel alike. The browser's own action for them is held back
 * even when the command reports that it did nothing.
 */
const everywhere = { scope: "editor search-panel", preventDefault: true };

/**
 * Without a valid query F3 and Shift-F3 open the panel instead, as the library's commands do.
 */
export const searchKeys: readonly KeyBinding[] = [
  { key: "F3", run: findNext, shift: findPrevious, ...everywhere },
  { key: "Mod-h", run: openSearchPanel, ...everywhere },
];

export const escapeKey: KeyBinding = {
  key: "Escape",
  scope: "editor search-panel",
  // A query outlives its panel, so Escape drops it even when no panel is open. With neither,
  // closeSearchPanel returns false and the key goes on to the bindings behind this one.
  run: (view) => (hasSearchQuery(view) ? clearSearch(view) : closeSearchPanel(view)),
};

export function noteSearch(onChange?: (spec: EditorSearchSpec) => void): Extension {
  return [
    search({ top: true }),
    EditorState.transactionExtender.of(takeLiterally),
    EditorState.phrases.of(phrases),
    EditorView.updateListener.of(({ startState, state }) => {
      // Runs after every update of the view, so typing and cursor moves leave here after one
      // comparison of identity.
      if (!onChange || getSearchQuery(startState) === getSearchQuery(state)) return;
      const spec = searchSpec(state);
      // A new query object may differ only in the replacement, which the spec leaves out: that is
      // not reported.
      if (!isSameSearch(spec, searchSpec(startState))) onChange(spec);
    }),
  ];
}

export function hasSearchQuery(view: EditorView): boolean {
  return getSearchQuery(view.state).search !== "";
}

/** Returns true, as a key binding that has acted. */
export function clearSearch(view: EditorView): boolean {
  // Closing alone would keep the query, so it is emptied first.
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
  // For "red fox" in a text that holds only "fox", this searches "fox". If no word occurs, the
  // whole query stays and findNext selects nothing.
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
  // A regular expression keeps its escapes, and a query already literal needs no second effect.
  if (!query || query.literal || query.regexp) return null;
  const { search, replace, caseSensitive, wholeWord } = query;
  // An extender can only add effects, not replace any. This one lands behind the original in the
  // same transaction, and the search state keeps the last it reads.
  const literal = new SearchQuery({ search, replace, caseSensitive, wholeWord, literal: true });
  return { effects: setSearchQuery.of(literal) };
}

function searchSpec(state: EditorState): EditorSearchSpec {
  const { search, caseSensitive, regexp, wholeWord } = getSearchQuery(state);
  return { search, caseSensitive, regexp, wholeWord };
}

/**
 * Compares field by field, since searchSpec builds a new object at each call.
 */
function isSameSearch(a: EditorSearchSpec, b: EditorSearchSpec): boolean {
  return (
    a.search === b.search &&
    a.caseSensitive === b.caseSensitive &&
    a.regexp === b.regexp &&
    a.wholeWord === b.wholeWord
  );
}
