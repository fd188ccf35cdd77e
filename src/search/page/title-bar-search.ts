// The search box of the title bar: its field, its keys and clicks, and the way to a found note.
import { vrelkaAPI } from "../../bridge/page/api";
import { getOpenRelPath, jumpToMatchInEditor } from "../../editor/page/open-text";
import { watchHands } from "../../frame/page/attention";
import type { SearchFeatures } from "../../frame/page/features";
import { textsRevision } from "../../frame/page/filesystem";
import { focusedElement, isComposing, isFocusReturning, isTextEntry } from "../../frame/page/focus";
import { isPageCovered } from "../../frame/page/menus/commands";
import { navigateTo } from "../../frame/page/routes/router";
import { updateBurgerButtonLabel } from "../../frame/page/sidebar";
import { els } from "../../frame/page/state";
import type { SearchResult } from "../common/channels";
import { SEARCH_SCOPES, type SearchScope } from "../common/search-scopes";
import { closeFilterPanel, openFilterPanel, updateFilterUi, wireFilterPanel } from "./filter-panel";
import {
  currentQuery,
  hasActiveFilters,
  hideFilterPanelOnly,
  resyncOpenSearchOverlays,
  SEARCH_PAGE_SIZE,
  searchBox,
} from "./search-box";
import {
  closeSearchDropdown,
  refreshSearchDropdownForCurrentQuery,
  renderHistoryDropdown,
  renderSearchDropdown,
  updateSearchDropdownActive,
} from "./search-dropdown";
import { clearSearchHistory, getSearchHistory } from "./search-history";

/** What the frame calls of the search. */
export const searchFeatures: SearchFeatures = {
  rebuildIndex: () => vrelkaAPI.search.rebuildIndex(textsRevision()),
  isSearchDropdownOpen: () => searchBox.searchDropdownOpen,
  isFilterPanelOpen: () => searchBox.filterPanelOpen,
  closeSearchDropdown,
  closeFilterPanel,
  refreshSearchDropdownForCurrentQuery,
  resyncOpenSearchOverlays,
  relabelSearch,
};

/** Called once, when the page loads. */
export function wireTitleBarSearch(): void {
  const { navSearch, searchScope, searchDropdown, searchFilterBtn, d2SearchScopePills } = els;
  els.searchClear.addEventListener("click", () => {
    setQuery("");
    navSearch.dispatchEvent(new Event("input", { bubbles: true }));
    navSearch.focus();
  });
  navSearch.addEventListener("input", onInput);
  navSearch.addEventListener("focus", () => {
    const isAsked = !isFocusReturning() && !currentQuery() && !hasActiveFilters();
    if (isAsked && !searchBox.searchDropdownOpen) showHistory();
  });
  navSearch.addEventListener("keydown", onKeyDown);
  searchScope.addEventListener("change", () => setSearchScope(searchScope.value));
  d2SearchScopePills.append(...Array.from(searchScope.options, scopePill));
  d2SearchScopePills.addEventListener("click", (event) => {
    const pill = closest(event, "[data-search-scope-pill]");
    if (pill) setSearchScope(pill.dataset.searchScopePill);
  });
  setSearchScope(searchBox.searchScope);
  searchFilterBtn.addEventListener("click", () =>
    searchBox.filterPanelOpen ? closeFilterPanel() : void openFilterPanel(),
  );
  wireFilterPanel();
  // The focus stays in the field; the list is worked by its keys.
  searchDropdown.addEventListener("mousedown", (event) => {
    if (closest(event, ".search-result, .search-history-item, .search-history-clear")) {
      event.preventDefault();
    }
  });
  searchDropdown.addEventListener("click", onDropdownClick);
  document.addEventListener("click", (event) => {
    if (isInSearch(event)) return;
    closeSearchDropdown();
    if (!searchBox.filterPanelOpen) return;
    // Whoever goes on in a text has no use for the results.
    if (isTextEntry(event.target)) hideFilterPanelOnly();
    else closeFilterPanel();
  });
  // Without the focus the list would only keep the page's shortcuts from working.
  document.addEventListener("focusin", (event) => {
    if (!isInSearch(event)) closeSearchDropdown();
  });
  // Before all others: a click beside the filters leaves the list open and the focus elsewhere.
  document.addEventListener("keydown", onEscape, true);
  window.addEventListener("resize", () => {
    resyncOpenSearchOverlays();
    updateBurgerButtonLabel();
  });
}

export function setSearchScope(nextScope: string | undefined): void {
  if (!nextScope || !Object.hasOwn(SEARCH_SCOPES, nextScope)) return;
  searchBox.searchScope = nextScope as SearchScope;
  els.searchScope.value = nextScope;
  for (const pill of scopePills()) {
    const isActive = pill.dataset.searchScopePill === nextScope;
    pill.classList.toggle("active", isActive);
    pill.setAttribute("aria-pressed", String(isActive));
  }
  if (currentQuery()) renderSearchDropdown(currentQuery());
}

/** Opens the note and lets the editor find the query in it. */
export async function openSearchResult(result: SearchResult, query: string): Promise<void> {
  const isUntouched = watchHands();
  closeSearchDropdown();
  setQuery("");
  // What is typed from now on is meant for the note.
  els.navSearch.blur();
  const isOpen = await navigateTo(`#note/${encodeURIComponent(result.relPath)}`);
  if (!isOpen) {
    if (!focusedElement()) els.navSearch.focus();
    return;
  }
  await waitForNoteOpen(result.relPath);
  // Whoever writes already keeps the cursor.
  if (isUntouched()) jumpToMatchInEditor(query);
}

export async function waitForNoteOpen(relPath: string, timeoutMs = 2000): Promise<void> {
  const end = Date.now() + timeoutMs;
  while (getOpenRelPath() !== relPath && Date.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
}

function onInput(): void {
  markValue();
  const query = currentQuery();
  if (query || hasActiveFilters()) renderSearchDropdown(query);
  else if (!showHistory()) closeSearchDropdown();
}

function onEscape(event: KeyboardEvent): void {
  const isAwaited = searchBox.answerUnderWay !== null && event.target === els.navSearch;
  if (event.key !== "Escape" || !(searchBox.searchDropdownOpen || isAwaited)) return;
  if (isComposing(event) || isPageCovered()) return;
  event.preventDefault();
  event.stopPropagation();
  closeSearchDropdown();
}

function onKeyDown(event: KeyboardEvent): void {
  const { currentSearchResults: results, searchDropdownIndex: active, answerUnderWay } = searchBox;
  if ((results.length === 0 && !answerUnderWay) || event.isComposing) return;
  if (event.key === "Enter") {
    event.preventDefault();
    void openActiveResult();
  } else if (event.key === "ArrowDown" || event.key === "ArrowUp") {
    event.preventDefault();
    const next = active + (event.key === "ArrowDown" ? 1 : -1);
    searchBox.searchDropdownIndex = Math.min(Math.max(0, next), results.length - 1);
    updateSearchDropdownActive({ keepVisible: true });
  }
}

/** Who presses Enter means the text that stands in the field, not the list of an earlier one. */
async function openActiveResult(): Promise<void> {
  const query = currentQuery();
  while (searchBox.answerUnderWay) await searchBox.answerUnderWay;
  if (currentQuery() !== query) return;
  const result = searchBox.currentSearchResults[Math.max(0, searchBox.searchDropdownIndex)];
  if (result) await openSearchResult(result, query);
}

function onDropdownClick(event: MouseEvent): void {
  const button = closest(event, "button");
  const { historyIndex, index } = button?.dataset ?? {};
  if (historyIndex) {
    setQuery(getSearchHistory()[Number(historyIndex)] ?? "");
    renderSearchDropdown(currentQuery());
  } else if (button?.id === "searchResultsMore") {
    searchBox.searchResultLimit += SEARCH_PAGE_SIZE;
    renderSearchDropdown(currentQuery());
    // The button is gone, and the arrow keys go on in the list.
    els.navSearch.focus();
  } else if (button?.id === "searchHistoryClear") {
    clearSearchHistory();
    closeSearchDropdown();
  } else if (index) {
    const result = searchBox.currentSearchResults[Number(index)];
    if (result) void openSearchResult(result, currentQuery());
  }
}

/** The field, its filters and whatever they have opened. */
function isInSearch(event: Event): boolean {
  // The path still holds what a handler has taken out of the page by now, a chip for example.
  const path = event.composedPath();
  const zone = document.querySelector(".search-zone");
  const searchParts = [zone, els.searchDropdown, els.searchFilterPanel];
  if (searchParts.some((part) => part && path.includes(part))) return true;
  // The choices of the panel's fields open above the page.
  return path.some((part) => part instanceof Element && part.matches(".drop-down"));
}

/** Returns whether there is a history to show. */
function showHistory(): boolean {
  if (getSearchHistory().length === 0) return false;
  renderHistoryDropdown();
  return true;
}

function setQuery(query: string): void {
  els.navSearch.value = query;
  markValue();
}

function markValue(): void {
  const wrap = els.navSearch.closest(".search-wrap");
  wrap?.classList.toggle("has-value", els.navSearch.value !== "");
}

function relabelSearch(): void {
  for (const pill of scopePills()) {
    const options = Array.from(els.searchScope.options);
    const option = options.find(({ value }) => value === pill.dataset.searchScopePill);
    pill.textContent = option?.textContent ?? "";
  }
  updateFilterUi();
}

function scopePill({ value, textContent }: HTMLOptionElement): HTMLButtonElement {
  const pill = document.createElement("button");
  pill.type = "button";
  pill.dataset.searchScopePill = value;
  pill.textContent = textContent;
  return pill;
}

function scopePills(): NodeListOf<HTMLElement> {
  return els.d2SearchScopePills.querySelectorAll<HTMLElement>("[data-search-scope-pill]");
}

function closest(event: Event, selector: string): HTMLElement | null {
  return event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null;
}
