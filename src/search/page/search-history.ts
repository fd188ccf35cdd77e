// The terms that were searched for last; each wiki keeps its own.
import { setProjectSetting } from "../../frame/page/filesystem";
import { wikiSetting } from "../../frame/page/live-config";

const MAX_SEARCH_HISTORY = 10;

export function getSearchHistory(): string[] {
  return wikiSetting("searchHistory").map(String);
}

/** Moves the term to the front. */
export function addSearchHistoryEntry(term: string): void {
  const entry = term.trim();
  if (!entry) return;
  const others = getSearchHistory().filter((known) => known !== entry);
  store([entry, ...others].slice(0, MAX_SEARCH_HISTORY));
}

export function clearSearchHistory(): void {
  store([]);
}

/** A history that can't be stored stays as it was, and nobody has to know. */
function store(history: string[]): void {
  setProjectSetting("searchHistory", history).catch(() => {});
}
