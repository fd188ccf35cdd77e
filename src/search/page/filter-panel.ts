// Narrows the search: the filter button with its panel, and the chips that show what is chosen.

import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { focusableElements, isTab } from "../../frame/page/focus";
import { offerChoices } from "../../frame/page/menus/drop-down";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { FilterOptions } from "../common/channels";
import { ARCHIVED_STATUSES, type ArchivedStatus, NO_FILTERS } from "../common/search-filters";
import { hideFilterPanelOnly, searchBox, syncSearchOverlayPosition } from "./search-box";
import { closeSearchDropdown, renderResultsOrClose } from "./search-dropdown";

/**
 * archivedStatusLabel looks the key up by status, so each status that can be chosen needs an entry
 * here.
 */
const ARCHIVED_STATUS_LABEL_KEYS = {
  active: "search.statusActive",
  archived: "search.statusArchived",
  all: "search.statusAll",
} as const;
/** Fewer tags are found faster by looking than by typing. */
const TAGS_WITHOUT_SEARCH = 8;

export async function openFilterPanel(): Promise<void> {
  closeSearchDropdown();
  // Without the notes their state can still be chosen.
  const options = await vrelkaAPI.search
    .getFilterOptions()
    .catch((): FilterOptions => ({ categories: [], tags: [] }));
  const panel = els.searchFilterPanel;
  // Each opening draws the panel from searchBox.activeFilters, so earlier choices show as pressed
  // again. The select comes out empty and has to exist before fillCategories looks for it.
  panel.innerHTML = buildFilterPanelHtml(options);
  fillCategories(options.categories);
  // From now on the button's row stays open below the field, and the panel stands below both.
  els.searchFilterBtn.setAttribute("aria-expanded", "true");
  syncSearchOverlayPosition(panel);
  panel.hidden = false;
  // Set only after the options have arrived: until then a changed filter still renders the
  // results.
  searchBox.filterPanelOpen = true;
}

export function closeFilterPanel(): void {
  hideFilterPanelOnly();
  renderResultsOrClose();
}

/** While the panel is open it takes the place of the results; they follow when it closes. */
export function onFiltersChanged(): void {
  updateFilterUi();
  if (!searchBox.filterPanelOpen) renderResultsOrClose();
}

/** Called once. The panel is filled anew at each opening, so its element listens for its content. */
export function wireFilterPanel(): void {
  const panel = els.searchFilterPanel;
  // These listeners are anonymous, so wiring twice would add them twice, and one click would
  // switch a tag on and off again.
  panel.addEventListener("click", ({ target }) => {
    const button = target instanceof Element ? target.closest("button") : null;
    if (button) press(button);
  });
  panel.addEventListener("change", ({ target }) => {
    // The tag search field fires change events too, and they bubble up to here; only the select
    // sets the category.
    if (!(target instanceof HTMLSelectElement)) return;
    searchBox.activeFilters.category = target.value;
    onFiltersChanged();
  });
  panel.addEventListener("input", ({ target }) => {
    // A select also fires input events, which must not be taken for a tag search.
    if (target instanceof HTMLInputElement) showTagsWith(target.value);
  });
  panel.addEventListener("keydown", leaveByTab);
  els.searchFilterBtn.addEventListener("keydown", enterByTab);
  els.activeFiltersRow.addEventListener("click", ({ target }) => {
    const chip =
      target instanceof Element ? target.closest<HTMLElement>("[data-chip-index]") : null;
    if (!chip) return;
    // The index is valid because updateFilterUi numbered the chips in the order of activeChips,
    // and the same filters give the same order again.
    const index = Number(chip.dataset.chipIndex);
    activeChips()[index]?.remove();
    onFiltersChanged();
    const chips = els.activeFiltersRow.querySelectorAll<HTMLElement>("[data-chip-index]");
    // Redrawing removed the clicked chip and the focus with it. The chip that moved up gets the
    // focus, or the last one: after removing index 2 of three chips, that is index 1. With none
    // left, the index is -1 and the search field takes over.
    (chips[Math.min(index, chips.length - 1)] ?? els.navSearch).focus();
  });
}

/** An open panel stands at the end of the page; Tab finds it right after its button all the same. */
function enterByTab(event: KeyboardEvent): void {
  // Shift+Tab keeps its usual way back from the button.
  if (!isTab(event) || event.shiftKey || !searchBox.filterPanelOpen) return;
  event.preventDefault();
  focusableElements(els.searchFilterPanel)[0]?.focus();
}

function leaveByTab(event: KeyboardEvent): void {
  if (!isTab(event)) return;
  const stops = focusableElements(els.searchFilterPanel);
  // Within the panel the browser moves the focus itself; only the first stop backwards and the
  // last one forwards are handled here.
  if (event.target !== (event.shiftKey ? stops[0] : stops.at(-1))) return;
  // Backwards the button is the next stop; forwards the browser goes on from it.
  if (event.shiftKey) event.preventDefault();
  els.searchFilterBtn.focus();
}

/**
 * The number on the button counts chips: a category and two tags make 3, while the status "active"
 * adds none. The row is drawn anew each time, so nothing may hold on to its elements.
 */
export function updateFilterUi(): void {
  const chips = activeChips();
  els.searchFilterBtn.classList.toggle("active", chips.length > 0);
  els.searchFilterCount.textContent = String(chips.length);
  els.searchFilterCount.hidden = chips.length === 0;
  els.activeFiltersRow.hidden = chips.length === 0;
  els.activeFiltersRow.innerHTML = chips
    .map(
      ({ text }, index) =>
        `<button type="button" class="active-filter-chip" data-chip-index="${index}">${escapeHtml(text)} <span class="afc-x">✕</span></button>`,
    )
    .join("");
}

/**
 * Draws the pressed states from the active filters. Labels and tags go through escapeHtml because
 * the result is set as innerHTML. The select stays empty here, as fillCategories adds its options
 * as elements.
 */
function buildFilterPanelHtml({ tags }: FilterOptions): string {
  const { archived } = searchBox.activeFilters;
  const statuses = ARCHIVED_STATUSES.map(
    (status) =>
      `<button type="button" data-archived="${status}" ${pressed(status === archived)}>${escapeHtml(archivedStatusLabel(status))}</button>`,
  );
  return [
    `<div class="filter-group"><div class="filter-label">${escapeHtml(t("search.status"))}</div><div class="filter-statuses" id="filterArchivedStatus" role="group" aria-label="${escapeHtml(t("search.archiveStatus"))}">${statuses.join("")}</div></div>`,
    `<div class="filter-group"><div class="filter-label" id="filterCategoryLabel">${escapeHtml(t("search.category"))}</div><select class="prompt-input" id="filterCategorySelect" aria-labelledby="filterCategoryLabel"></select></div>`,
    `<div class="filter-group"><div class="filter-label">${escapeHtml(t("search.tags"))}</div>${tagsHtml(tags)}</div>`,
    `<button type="button" class="btn" id="searchFilterReset">${escapeHtml(t("search.resetFilters"))}</button>`,
  ].join("");
}

function fillCategories(categories: string[]): void {
  const field = els.searchFilterPanel.querySelector("select");
  // The empty path comes first and stands for no category filter. A chosen category that is no
  // longer among the options leaves every option unmarked.
  const choices = ["", ...categories].map((path) => {
    const isChosen = path === searchBox.activeFilters.category;
    return new Option(path || t("search.statusAll"), path, isChosen, isChosen);
  });
  if (field) offerChoices(field, choices);
}

/**
 * Nine tags get a search field, eight do not. The note that nothing was found is always drawn
 * along with the tags, but hidden until showTagsWith needs it.
 */
function tagsHtml(tags: string[]): string {
  if (tags.length === 0) return `<p class="filter-empty">${escapeHtml(t("search.noTags"))}</p>`;
  const search = `<input type="search" class="field" id="filterTagSearch" autocomplete="off" aria-label="${escapeHtml(t("search.tagFilterAria"))}" placeholder="${escapeHtml(t("search.tagFilterPlaceholder"))}">`;
  const chips = tags.map((tag) => {
    const isChosen = searchBox.activeFilters.tags.includes(tag);
    return `<button type="button" data-filter-tag="${escapeHtml(tag)}" ${pressed(isChosen, "tag-chip")}>${escapeHtml(tag)}</button>`;
  });
  const none = `<p class="filter-empty" id="filterNoTag" role="status" hidden>${escapeHtml(t("dialog.noneFound"))}</p>`;
  return `${tags.length > TAGS_WITHOUT_SEARCH ? search : ""}<div class="filter-tags">${chips.join("")}</div>${none}`;
}

/** Changes only the buttons: a panel drawn anew would lose its scroll position and the focus. */
function press(button: HTMLButtonElement): void {
  const { archived, filterTag } = button.dataset;
  const filters = searchBox.activeFilters;
  if (button.id === "searchFilterReset") {
    // The spread copies only the outer object, so the tags get an array of their own instead of
    // sharing the one in NO_FILTERS.
    searchBox.activeFilters = { ...NO_FILTERS, tags: [] };
    showNoFilters();
    onFiltersChanged();
  } else if (archived) {
    filters.archived = archived as ArchivedStatus;
    // Exactly one status is chosen at a time, so pressing one releases its siblings.
    for (const other of button.parentElement?.children ?? []) setPressed(other, other === button);
    onFiltersChanged();
  } else if (filterTag !== undefined) {
    // Read before the tag is taken out, as it decides whether the tag is added again. With
    // ["wien"] chosen, pressing "teuer" gives ["wien", "teuer"], and pressing "wien" then leaves
    // ["teuer"].
    const isChosen = !filters.tags.includes(filterTag);
    filters.tags = filters.tags.filter((tag) => tag !== filterTag);
    if (isChosen) filters.tags.push(filterTag);
    setPressed(button, isChosen);
    onFiltersChanged();
  }
}

/**
 * Brings the open panel in line with NO_FILTERS without drawing it anew. Setting the select's
 * value by script fires no change event, so press reports the reset just once.
 */
function showNoFilters(): void {
  const panel = els.searchFilterPanel;
  for (const chip of panel.querySelectorAll("[data-filter-tag]")) setPressed(chip, false);
  for (const status of panel.querySelectorAll<HTMLElement>("[data-archived]")) {
    setPressed(status, status.dataset.archived === NO_FILTERS.archived);
  }
  const category = panel.querySelector("select");
  if (category) category.value = NO_FILTERS.category;
}

/**
 * Only hides buttons: a chosen tag stays chosen while it is out of sight. Case and outer spaces do
 * not matter, so " WI " leaves "wien" visible, and an empty text shows all tags again.
 */
function showTagsWith(text: string): void {
  const wanted = text.trim().toLocaleLowerCase("de");
  const chips = [...els.searchFilterPanel.querySelectorAll<HTMLElement>("[data-filter-tag]")];
  for (const chip of chips) {
    chip.hidden = !chip.dataset.filterTag?.toLocaleLowerCase("de").includes(wanted);
  }
  const none = els.searchFilterPanel.querySelector<HTMLElement>("#filterNoTag");
  if (none) none.hidden = chips.some(({ hidden }) => !hidden);
}

/**
 * Lists the category first, then the tags in the order they were chosen, then the status. The
 * remove functions change the filters object read here, and a reset replaces that object, so they
 * should be fetched anew for each use, as the click handler does.
 */
function activeChips(): { text: string; remove: () => void }[] {
  const filters = searchBox.activeFilters;
  const { category, archived } = filters;
  const chips = filters.tags.map((tag) => ({
    text: `${t("search.tags")}: ${tag}`,
    remove: () => {
      filters.tags = filters.tags.filter((other) => other !== tag);
    },
  }));
  if (category) {
    chips.unshift({
      text: `${t("search.category")}: ${category}`,
      remove: () => {
        filters.category = "";
      },
    });
  }
  // "active" is the state without a status filter, so it gets no chip, and removing the status
  // chip returns to it.
  if (archived !== "active") {
    chips.push({
      text: `${t("search.status")}: ${archivedStatusLabel(archived)}`,
      remove: () => {
        filters.archived = "active";
      },
    });
  }
  return chips;
}

function archivedStatusLabel(status: ArchivedStatus): string {
  return t(ARCHIVED_STATUS_LABEL_KEYS[status]);
}

/**
 * Gives the attributes for a button that is still to be drawn: pressed(true, "tag-chip") yields
 * the class "tag-chip active" and aria-pressed "true". setPressed changes the same two on an
 * existing button, so both have to stay in step.
 */
function pressed(isPressed: boolean, className = ""): string {
  return `class="${className}${isPressed ? " active" : ""}" aria-pressed="${isPressed}"`;
}

function setPressed(button: Element, isPressed: boolean): void {
  // Toggling the one class leaves others such as "tag-chip" in place.
  button.classList.toggle("active", isPressed);
  button.setAttribute("aria-pressed", String(isPressed));
}
