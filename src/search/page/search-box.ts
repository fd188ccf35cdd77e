// What the parts of the search box share: its state, and the two overlays that float below it.
import { els } from "../../frame/page/state";
import type { SearchResult } from "../common/channels";
import { areFiltersSet, NO_FILTERS, type SearchFilters } from "../common/search-filters";
import type { SearchScope } from "../common/search-scopes";

export const SEARCH_PAGE_SIZE = 30;

/** Lasts as long as the page. Only the modules of the search write it. */
export const searchBox = {
  searchScope: "all" as SearchScope,
  activeFilters: { ...NO_FILTERS } as SearchFilters,
  searchDropdownOpen: false,
  currentDropdownMode: "results" as "results" | "history",
  currentSearchResults: [] as SearchResult[],
  /** Until the latest search has its answer, the list shows an older one. */
  answerUnderWay: null as Promise<void> | null,
  /** The result that the arrow keys have reached; -1 for none. */
  searchDropdownIndex: -1,
  searchResultLimit: SEARCH_PAGE_SIZE,
  lastRenderedSearchQuery: null as string | null,
  filterPanelOpen: false,
};

export function currentQuery(): string {
  return els.navSearch.value.trim();
}

export function hasActiveFilters(): boolean {
  return areFiltersSet(searchBox.activeFilters);
}

export function setSearchDropdownExpanded(expanded: boolean): void {
  els.navSearch.setAttribute("aria-expanded", String(expanded));
  if (!expanded) els.navSearch.removeAttribute("aria-activedescendant");
}

/** Hides the panel and draws nothing: something else is about to take its place. */
export function hideFilterPanelOnly(): void {
  els.searchFilterPanel.hidden = true;
  restoreFloatingSearchElement(els.searchFilterPanel, controlsRow());
  els.searchFilterBtn.setAttribute("aria-expanded", "false");
  searchBox.filterPanelOpen = false;
}

/**
 * Places an overlay below the search field. It leaves the title bar for the page's body, since the bar
 * lies above dialogs. Call it while the overlay is hidden, so that it can't stretch what is measured.
 */
export function syncSearchOverlayPosition(overlay: HTMLElement): void {
  const wrap = els.navSearch.closest(".search-wrap");
  if (!wrap) return;
  if (overlay.parentElement !== document.body) document.body.append(overlay);
  const { left, width, bottom } = wrap.getBoundingClientRect();
  const row = controlsRow();
  const rowsBelow = [row, els.activeFiltersRow].filter(
    (element) => element && isDisplayed(element),
  );
  const bottoms = rowsBelow.map((element) => element?.getBoundingClientRect().bottom ?? 0);
  const gap = row && isDisplayed(row) ? 0 : 5;
  Object.assign(overlay.style, {
    position: "fixed",
    left: `${Math.round(left)}px`,
    width: `${Math.round(width)}px`,
    top: `${Math.round(Math.max(bottom, ...bottoms) + gap)}px`,
    right: "auto",
  });
}

export function resyncOpenSearchOverlays(): void {
  if (searchBox.searchDropdownOpen) syncSearchOverlayPosition(els.searchDropdown);
  if (searchBox.filterPanelOpen) syncSearchOverlayPosition(els.searchFilterPanel);
}

/** Puts a hidden overlay back where the page's markup has it. */
export function restoreFloatingSearchElement(overlay: HTMLElement, home: Element | null): void {
  if (home && overlay.parentElement !== home) home.append(overlay);
  Object.assign(overlay.style, { position: "", left: "", top: "", width: "", right: "" });
}

function controlsRow(): HTMLElement | null {
  return document.querySelector<HTMLElement>(".search-controls-row");
}

function isDisplayed(element: HTMLElement): boolean {
  return element.getBoundingClientRect().height > 0;
}
