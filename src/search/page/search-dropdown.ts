// The list below the search field: the notes that were found, or the last search terms.

import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { announceStatus } from "../../frame/page/announce";
import { renderIconHtml } from "../../frame/page/icons";
import { animateIn, animateOut } from "../../frame/page/motion";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { SearchAnswer, SearchResult } from "../common/channels";
import { SEARCH_SCOPES } from "../common/search-scopes";
import { highlightTerm } from "./highlight";
import {
  currentQuery,
  hasActiveFilters,
  hideFilterPanelOnly,
  restoreFloatingSearchElement,
  SEARCH_PAGE_SIZE,
  searchBox,
  setSearchDropdownExpanded,
  syncSearchOverlayPosition,
} from "./search-box";
import { addSearchHistoryEntry, getSearchHistory } from "./search-history";

/**
 * Draws the list below the field in one of two modes, results or history, and closes it. Each draw
 * goes through `prepareDropdown`, then fills the markup, then `showDropdown`, while the state
 * lives in `searchBox`. Searches answer later, so each change of the list takes a new number from
 * `latestChange`, and an answer whose number is no longer the latest is dropped. Results are set
 * in `searchBox` in the same order as their options in the page, since the chosen index counts in
 * both.
 */
const CLOCK =
  '<svg class="icon" viewBox="0 0 24 24" aria-hidden="true"><circle cx="12" cy="12" r="9" /><path d="M12 7v5l3 2" /></svg>';

/** A shorter wait would only flicker. */
const WAIT_SHOWN_AFTER = 250;

/** Counts what was to be shown below the field; answers to older searches are dropped. */
let latestChange = 0;

/** The list changes once the answer is there. */
export function renderSearchDropdown(query: string): void {
  // Has to be compared before the query is stored below. A changed scope or filter with the same
  // query still counts as the same search, so its limit and the chosen note are kept.
  const isSameSearch = query === searchBox.lastRenderedSearchQuery;
  if (query !== searchBox.lastRenderedSearchQuery) {
    searchBox.searchResultLimit = SEARCH_PAGE_SIZE;
    searchBox.lastRenderedSearchQuery = query;
  }
  latestChange += 1;
  const change = latestChange;
  // Both the waiting message and the answer come through here. The choice is read at drawing time,
  // since the arrow keys may have moved it meanwhile, and before `prepareDropdown` empties the
  // results. With an index of -1 there is nothing to choose again.
  const show = (draw: () => void) => {
    if (change !== latestChange) return;
    const { currentSearchResults: before, searchDropdownIndex } = searchBox;
    const chosen = isSameSearch ? before[searchDropdownIndex] : undefined;
    prepareDropdown("results");
    draw();
    chooseAgain(chosen);
    showDropdown();
  };
  // A list that is only brought up to date can be used meanwhile.
  const isShown = isSameSearch && searchBox.currentSearchResults.length > 0;
  // An answer after 100 ms clears the timer and the waiting message is never drawn; after 400 ms
  // the message has stood for about 150 ms.
  const wait = isShown ? undefined : setTimeout(() => show(renderWaiting), WAIT_SHOWN_AFTER);
  // Read after the reset above, so a new query asks for 30 results again, while the same one keeps
  // a limit that has grown.
  const { searchResultLimit, searchScope, activeFilters } = searchBox;
  const options = { fields: SEARCH_SCOPES[searchScope], filters: activeFilters };
  const answer = vrelkaAPI.search.searchWithDetails(query, searchResultLimit, options);
  const shown = answer
    .then(
      (found) => show(() => renderResults(query, found)),
      () => show(() => renderStatus(t("search.indexError"))),
    )
    .finally(() => {
      clearTimeout(wait);
      // A newer search may have put its own promise here; an older one that ends late must not
      // clear it, or waiting callers would take the old list for the answer.
      if (searchBox.answerUnderWay === shown) searchBox.answerUnderWay = null;
    });
  searchBox.answerUnderWay = shown;
}

export function renderHistoryDropdown(): void {
  // Drops a search still under way, which would otherwise draw its results over the history.
  latestChange += 1;
  prepareDropdown("history");
  const terms = getSearchHistory().map(
    (term, index) =>
      `<button type="button" class="search-history-item" data-history-index="${index}">${CLOCK}<span>${escapeHtml(term)}</span></button>`,
  );
  els.searchDropdown.innerHTML = `<div class="search-history-head">${escapeHtml(t("search.recentSearches"))}</div>${terms.join("")}<button type="button" class="search-history-clear" id="searchHistoryClear">${escapeHtml(t("search.clearHistory"))}</button>`;
  showDropdown();
}

/** The term counts as searched for once its results are left, not with every key. */
export function closeSearchDropdown(): void {
  // Counted even when the list is already closed: a search that has not been drawn yet would
  // otherwise open it again.
  latestChange += 1;
  if (!searchBox.searchDropdownOpen) return;
  // Needs the query still in the field, so a caller that empties the field has to close the list
  // first. An empty query is not stored.
  if (searchBox.currentDropdownMode === "results") addSearchHistoryEntry(currentQuery());
  searchBox.searchDropdownOpen = false;
  searchBox.currentSearchResults = [];
  searchBox.searchDropdownIndex = -1;
  setSearchDropdownExpanded(false);
  const dropdown = els.searchDropdown;
  // The state above is reset at once, but the content stays until the animation is over. The
  // overlay goes back to its place only when hidden.
  animateOut(dropdown, () => {
    dropdown.hidden = true;
    dropdown.replaceChildren();
    restoreFloatingSearchElement(dropdown, document.querySelector(".search-zone"));
  });
}

/** After the index changed. Who has closed the list keeps a free view, whatever the field still holds. */
export function refreshSearchDropdownForCurrentQuery(): void {
  if (!searchBox.searchDropdownOpen) return;
  const query = currentQuery();
  // With an empty field only a list narrowed by filters is searched again; the history stays as it
  // is.
  const showsFiltered = searchBox.currentDropdownMode === "results" && hasActiveFilters();
  if (query || showsFiltered) renderSearchDropdown(query);
}

/** What belongs below the field when nothing else floats there. */
export function renderResultsOrClose(): void {
  const query = currentQuery();
  // Filters alone make a search too: with an empty query they list the notes that pass them.
  if (query || hasActiveFilters()) renderSearchDropdown(query);
  else closeSearchDropdown();
}

/** After a new drawing the user's choice is still the same note. */
function chooseAgain(chosen: SearchResult | undefined): void {
  if (!chosen) return;
  const isChosen = ({ relPath }: SearchResult) => relPath === chosen.relPath;
  // Compares paths, as the new answer holds new objects and the place may have shifted, say from 3
  // to 4 when a note is added above. A note that is gone gives -1, which means no choice.
  searchBox.searchDropdownIndex = searchBox.currentSearchResults.findIndex(isChosen);
  updateSearchDropdownActive();
}

/**
 * The focus stays in the field, and `aria-activedescendant` names the chosen option by its id. It
 * is removed first, so that an index of -1 leaves none. Scrolling is left to callers that ask for
 * it; a mere redraw doesn't move the list.
 */
export function updateSearchDropdownActive({ keepVisible = false } = {}): void {
  const active = searchBox.searchDropdownIndex;
  els.navSearch.removeAttribute("aria-activedescendant");
  els.searchDropdown.querySelectorAll(".search-result").forEach((option, index) => {
    option.classList.toggle("active", index === active);
    option.setAttribute("aria-selected", String(index === active));
    if (index !== active) return;
    els.navSearch.setAttribute("aria-activedescendant", option.id);
    if (keepVisible) option.scrollIntoView({ block: "nearest" });
  });
}

/**
 * Runs before the drawing, since it clears what the drawing sets: the results, and the busy mark
 * of `renderWaiting`, which the next draw thereby takes away.
 */
function prepareDropdown(mode: "results" | "history"): void {
  if (searchBox.filterPanelOpen) hideFilterPanelOnly();
  searchBox.currentDropdownMode = mode;
  searchBox.currentSearchResults = [];
  searchBox.searchDropdownIndex = -1;
  els.navSearch.removeAttribute("aria-activedescendant");
  els.searchDropdown.removeAttribute("aria-busy");
  // Measured before the new content makes the page's layout outdated.
  syncSearchOverlayPosition(els.searchDropdown);
}

function showDropdown(): void {
  const dropdown = els.searchDropdown;
  dropdown.hidden = false;
  setSearchDropdownExpanded(true);
  // A list that is already open is only redrawn, without a new animation.
  if (searchBox.searchDropdownOpen) return;
  searchBox.searchDropdownOpen = true;
  animateIn(dropdown);
}

function renderWaiting(): void {
  els.searchDropdown.setAttribute("aria-busy", "true");
  renderStatus(t("search.indexing"));
}

function renderResults(query: string, { results, hasMore }: SearchAnswer): void {
  // Set before the draw ends, because `chooseAgain` looks the chosen note up here right
  // afterwards.
  searchBox.currentSearchResults = results;
  if (results.length === 0) {
    const message = query ? t("search.noMatchesFor", { query }) : t("search.noMatchesFilter");
    renderStatus(message);
    announceStatus(message);
    return;
  }
  // Shows "30+" when 30 results fill the limit and more exist, and "12" when that is all.
  const count = `${results.length}${hasMore ? "+" : ""}`;
  els.searchDropdown.innerHTML = [
    `<div class="search-results-group" aria-hidden="true">${escapeHtml(t("search.notes"))}<span class="search-results-group-count">${count}</span></div>`,
    ...results.map((result, index) => optionHtml(result, index, query)),
    hasMore ? moreHtml() : "",
    `<div class="search-results-footer" aria-hidden="true"><span>${escapeHtml(t("search.keyboardHint"))}</span><span>Esc</span></div>`,
  ].join("");
  announceStatus(t("search.resultsCountAria", { count }));
}

function optionHtml(result: SearchResult, index: number, query: string): string {
  const { icon, title, categoryPath, tags, snippet } = result;
  // An empty path yields an empty string, which adds nothing to the markup; the snippet below
  // works the same way.
  const category =
    categoryPath &&
    `<span class="search-result-category" title="${escapeHtml(categoryPath)}">${highlightTerm(categoryPath, query)}</span>`;
  const tagList = tags.map(
    (tag) => `<span class="search-result-tag">${highlightTerm(tag, query)}</span>`,
  );
  // Those that are out of sight are not drawn, and have no other name.
  const name = escapeHtml(
    [title, categoryPath, tags.join(" "), snippet].filter(Boolean).join(", "),
  );
  return `<button type="button" class="search-result" id="search-option-${index}" role="option" aria-label="${name}" aria-selected="false" tabindex="-1" data-index="${index}"><span class="search-result-head"><span class="search-result-title"><span class="search-result-icon">${renderIconHtml(icon, "docs/file-text")}</span><span>${highlightTerm(title, query)}</span></span> ${category}</span> ${tagList.length > 0 ? `<span class="search-result-tags">${tagList.join(" ")}</span>` : ""} ${snippet && `<span class="search-result-snippet">${excerptHtml(snippet, query)}</span>`}</button>`;
}

/** After a whole sentence the ellipsis stands apart, so that it isn't read as part of its full stop. */
function excerptHtml(snippet: string, query: string): string {
  // Replaced after the marking, since `highlightTerm` would escape the span. "Ende.…" gets the
  // span, "Wor…" stays as it is.
  return highlightTerm(snippet, query).replace(
    /(?<=[.!?])…$/,
    '<span class="search-result-left-out">…</span>',
  );
}

function moreHtml(): string {
  // The first count is the whole limit, the second only the next step: at a limit of 60 it tells
  // of 60 and offers 30 more.
  const shown = t("search.moreMatches", { count: searchBox.searchResultLimit });
  const more = t("search.showMore", { count: SEARCH_PAGE_SIZE });
  return `<div class="search-results-limit"><span role="status">${escapeHtml(shown)}</span><button type="button" class="search-results-more" id="searchResultsMore">${escapeHtml(more)}</button></div>`;
}

function renderStatus(message: string): void {
  // Replaces the whole list. The message is escaped because it may contain the query.
  els.searchDropdown.innerHTML = `<div class="search-dropdown-empty" role="status">${escapeHtml(message)}</div>`;
}
