// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import { returnFocus } from "../../frame/page/focus";
import { setProject } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { SearchAnswer, SearchOptions } from "../common/channels";
import { NO_FILTERS } from "../common/search-filters";
import { highlightTerm } from "./highlight";
import { searchBox } from "./search-box";

/**
 * Runs the title bar's search in a jsdom page, with the bridge, the router, the editor and the
 * storing of settings replaced. Typing, clicks and keys go in as events, and the tests then read
 * the page, `searchBox` and the three records here. The page and `searchBox` are shared by all
 * tests, so `beforeEach` brings them back to an empty field and a closed list. `config` is both
 * what the page reads its settings from and what the mocked storing writes to.
 */
const config: { searchHistory?: string[] } = {};
const opened: string[] = [];
/**
 * Unlike `opened`, this isn't emptied between tests, so an exact comparison fits only the first
 * test that opens a note.
 */
const sought: string[] = [];

vi.mock("../../frame/page/filesystem", async (original) => ({
  ...(await original<object>()),
  // Async because the history calls `catch` on the result. The value is still written during the
  // call, so a test can read it right after a key press.
  setProjectSetting: async (key: "searchHistory", value: string[]) => {
    config[key] = value;
  },
}));
vi.mock("../../frame/page/routes/router", () => ({
  // `push` returns the new length, so this records the hash and resolves to true.
  navigateTo: async (hash: string) => opened.push(hash) > 0,
}));
vi.mock("../../editor/page/open-text", () => ({
  // Names note 0 as the open one, which is the first result of "uber" and "bahn".
  getOpenRelPath: () => "Reise/Bahn/0.md",
  jumpToMatchInEditor: (query: string) => sought.push(query),
}));

/**
 * 45 notes make two pages. Only notes 0 and 1 have tags: both "gelb", and each its own "t0" or
 * "t1". The angle brackets and the umlaut in the titles exercise escaping and folding.
 */
const notes = Array.from({ length: 45 }, (_, index) => ({
  relPath: `Reise/Bahn/${index}.md`,
  title: `Über <${index}>`,
  snippet: "Text",
  tags: index < 2 ? ["gelb", `t${index}`] : [],
  icon: "",
  categoryPath: "Reise / Bahn",
}));

/** The last note is archived. */
async function searchWithDetails(
  query: string,
  limit: number,
  { fields, filters }: Required<SearchOptions>,
): Promise<SearchAnswer> {
  // "bahn" stands only in the category, so it is found when several fields are searched and not in
  // the title alone. An empty query finds all that pass the filters.
  const isFound = query === "uber" || (query === "bahn" && fields.length > 1) || query === "";
  const found = notes.filter(
    ({ tags }, index) =>
      isFound &&
      (index < 44 || filters.archived === "all") &&
      filters.tags.every((tag) => tags.includes(tag)),
  );
  // Without the archived note 44 are found: a limit of 30 leaves more, a limit of 60 doesn't.
  return { results: found.slice(0, limit), hasMore: found.length > limit };
}

const search = {
  searchWithDetails,
  getFilterOptions: async () => ({ categories: ["Reise / Bahn"], tags: ["gelb", "t0", "t1"] }),
};
vi.mock("../../bridge/page/api", () => ({ vrelkaAPI: { search } }));

/**
 * The cast hides a null: a wrong selector shows up as an error where the element is used.
 */
const $ = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector<Found>(selector) as Found;
const shown = () => ({
  open: !$("#searchDropdown").hidden && searchBox.searchDropdownOpen,
  results: document.querySelectorAll(".search-result").length,
});

/** Until the list shows the answer to what was asked last. */
async function answered(): Promise<void> {
  // A loop, since another search may have taken the place of the awaited one. Returns at once when
  // none is under way.
  while (searchBox.answerUnderWay) await searchBox.answerUnderWay;
}

async function type(text: string): Promise<void> {
  $<HTMLInputElement>("#navSearch").value = text;
  // Setting `value` by script fires no event, so it is sent by hand.
  $("#navSearch").dispatchEvent(new Event("input", { bubbles: true }));
  await answered();
}

async function click(selector: string): Promise<void> {
  $(selector).click();
  await answered();
}

function press(key: string): void {
  $("#navSearch").dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
}

beforeAll(async () => {
  loadMainWindowPage();
  // jsdom has neither `scrollIntoView` nor `matchMedia`; here every media query counts as met.
  Element.prototype.scrollIntoView = () => {};
  vi.stubGlobal("matchMedia", () => ({ matches: true }));
  setProject({ path: "/wiki", config });
  // `vi.mock` is hoisted above the constants, and the factory of the api reads `search` when it
  // runs. The import that reaches it therefore waits until they are set.
  const { wireTitleBarSearch } = await import("./title-bar-search");
  wireTitleBarSearch();
});

beforeEach(async () => {
  // A fresh `tags` array keeps a test from changing the one in `NO_FILTERS`.
  searchBox.activeFilters = { ...NO_FILTERS, tags: [] };
  await type("");
  document.body.click();
  // Emptied after the click, as closing a list may store a term.
  config.searchHistory = [];
  opened.length = 0;
});

it("shows results in pages and opens one by keys", async () => {
  await type("uber");
  expect(shown()).toEqual({ open: true, results: 30 });
  expect($(".search-results-group-count").textContent).toBe("30+");
  expect($(".search-result-title mark").textContent).toBe("Über");
  await click("#searchResultsMore");
  // The second page brings the remaining 14 of the 44 notes.
  expect(shown()).toEqual({ open: true, results: 44 });
  expect(document.activeElement).toBe($("#navSearch"));

  press("ArrowUp");
  press("ArrowDown");
  press("ArrowUp");
  expect($("#navSearch").getAttribute("aria-activedescendant")).toBe("search-option-0");
  press("Enter");
  await vi.waitFor(() => expect(sought).toEqual(["uber"]));
  expect(opened).toEqual(["#note/Reise%2FBahn%2F0.md"]);
  expect($<HTMLInputElement>("#navSearch").value).toBe("");
  expect(shown().open).toBe(false);
});

it("opens by Enter what the field says, though the list still shows an older answer", async () => {
  await type("uber");
  // Not awaited: the event goes out during the call, so Enter meets the new text in the field and
  // the 30 old results in the list.
  void type("Ein Wort ohne Treffer");
  press("Enter");
  await answered();
  expect(opened).toEqual([]);
  // Who types on after Enter has changed their mind.
  void type("uber");
  press("Enter");
  void type("Ein Wort ohne Treffer");
  await answered();
  expect(opened).toEqual([]);
  void type("bahn");
  press("Enter");
  await vi.waitFor(() => expect(opened).toEqual(["#note/Reise%2FBahn%2F0.md"]));
});

it("remembers a term once its results are left", async () => {
  for (const term of ["Linux", "linux", "Linux"]) {
    await type(term);
    // On the third round "linux" is still in front; "Linux" moves there only with Escape, which
    // gives two entries instead of three.
    expect(config.searchHistory?.[0]).not.toBe(term);
    press("Escape");
  }
  expect(config.searchHistory).toEqual(["Linux", "linux"]);
  await type("");
  expect(
    Array.from(document.querySelectorAll(".search-history-item"), (i) => i.textContent),
  ).toEqual(["Linux", "linux"]);
  const field = $("#navSearch");
  for (const [comeBack, opens] of [
    [() => returnFocus(field), false],
    [() => field.focus(), true],
  ] as const) {
    press("Escape");
    // Focusing an element that already has the focus fires no event, so it has to lose it first.
    field.blur();
    comeBack();
    expect(shown().open).toBe(opens);
  }
  await click(".search-history-item");
  expect($<HTMLInputElement>("#navSearch").value).toBe("Linux");
  expect($(".search-dropdown-empty").textContent).toBe("Keine Treffer für „Linux“");
});

it("a closed list stays closed when notes change, also under the cursor", async () => {
  const { searchFeatures } = await import("./title-bar-search");
  await type("bahn");
  $("#navSearch").focus();
  searchFeatures.refreshSearchDropdownForCurrentQuery();
  await answered();
  expect(shown().open).toBe(true);
  press("Escape");
  // The list was closed by Escape, so the same call that kept it open above must now do nothing.
  searchFeatures.refreshSearchDropdownForCurrentQuery();
  await answered();
  expect(shown().open).toBe(false);
});

it("searches within a scope without closing the list", async () => {
  await type("bahn");
  expect(shown().results).toBe(30);
  await click('[data-search-scope-pill="title"]');
  expect(shown()).toEqual({ open: true, results: 0 });
  expect($<HTMLSelectElement>("#searchScope").value).toBe("title");
  // `beforeEach` doesn't reset the scope, so the test puts it back for those that follow.
  $('[data-search-scope-pill="all"]').click();
});

it("narrows by filters, which show as chips", async () => {
  $("#searchFilterBtn").click();
  await vi.waitFor(() => expect($("#searchFilterPanel").hidden).toBe(false));
  $('[data-filter-tag="gelb"]').click();
  expect($("#searchFilterPanel").hidden).toBe(false);
  // While the panel is open a chosen tag changes only the count; the two notes with "gelb" are
  // listed once the panel closes.
  expect(shown().open).toBe(false);
  expect($("#searchFilterCount").textContent).toBe("1");
  await click("#searchFilterBtn");
  expect(shown()).toEqual({ open: true, results: 2 });

  $("#searchFilterBtn").click();
  await vi.waitFor(() => expect($("#searchFilterPanel").hidden).toBe(false));
  $('[data-filter-tag="t1"]').click();
  $('[data-archived="all"]').click();
  // A click within the search's own area leaves the panel open, and only the one on the body
  // closes it.
  $(".search-wrap").click();
  expect(searchBox.filterPanelOpen).toBe(true);
  document.body.click();
  await answered();
  expect(searchBox.filterPanelOpen).toBe(false);
  expect($("#activeFiltersRow").textContent).toBe("Tags: gelb ✕Tags: t1 ✕Status: Alle ✕");
  expect(shown().results).toBe(1);
  await click('[data-chip-index="0"]');
  // The chips are numbered anew after each removal, so index 0 is first "gelb", then "t1". The
  // status filter remains and lets all 45 notes through, of which 30 are shown.
  await click('[data-chip-index="0"]');
  expect(shown()).toEqual({ open: true, results: 30 });
  await click('[data-chip-index="0"]');
  expect(shown().open).toBe(false);
  expect($("#activeFiltersRow").hidden).toBe(true);
});

// The second row checks that marks fall on the original text, where the emoji takes two code units
// and the first "Ü" is a letter plus a combining sign. In the third "ß" is not folded to "ss", and
// in the fourth the words are sought as one whole, not singly.
it.each([
  ["Über <b>", "uber", "<mark>Über</mark> &lt;b&gt;"],
  ["🚀 U\u0308b üb", "ÜB", "🚀 <mark>U\u0308b</mark> <mark>üb</mark>"],
  ["Straße", "strasse", "Straße"],
  ["a b", "b a", "a b"],
])("marks in %j what matches %j", (text, query, markup) => {
  expect(highlightTerm(text, query)).toBe(markup);
});
