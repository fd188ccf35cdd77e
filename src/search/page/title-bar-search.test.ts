// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import { setProject } from "../../frame/page/app-state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { SearchDocument } from "../../wiki/common/records";
import { highlightTerm } from "./highlight";
import { searchBox } from "./search-box";
import { NO_FILTERS } from "./search-filters";

const config: { searchHistory?: string[] } = {};
const opened: string[] = [];
const sought: string[] = [];

vi.mock("../../frame/page/filesystem", async (original) => ({
  ...(await original<object>()),
  getSearchDocuments: async () => documents,
  setProjectSetting: async (key: "searchHistory", value: string[]) => {
    config[key] = value;
  },
}));
vi.mock("../../frame/page/router", () => ({
  navigateTo: async (hash: string) => opened.push(hash) > 0,
}));
vi.mock("../../editor/page/editor", () => ({
  getOpenRelPath: () => "Reise/Bahn/0.md",
  jumpToMatchInEditor: (query: string) => sought.push(query),
}));

const documents = Array.from({ length: 45 }, (_, index) => ({
  relPath: `Reise/Bahn/${index}.md`,
  title: `Über <${index}>`,
  body: "Text",
  tags: index < 2 ? ["gelb", `t${index}`] : [],
  icon: "",
  categoryPath: "Reise / Bahn",
  archived: index === 44,
})) as unknown as SearchDocument[];

const $ = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector<Found>(selector) as Found;
const shown = () => ({
  open: !$("#searchDropdown").hidden && searchBox.searchDropdownOpen,
  results: document.querySelectorAll(".search-result").length,
});

function type(text: string): void {
  $<HTMLInputElement>("#navSearch").value = text;
  $("#navSearch").dispatchEvent(new Event("input", { bubbles: true }));
}

function press(key: string): void {
  $("#navSearch").dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
}

beforeAll(async () => {
  loadMainWindowPage();
  Element.prototype.scrollIntoView = () => {};
  vi.stubGlobal("matchMedia", () => ({ matches: true }));
  setProject({ path: "/wiki", config });
  const { searchFeatures, wireTitleBarSearch } = await import("./title-bar-search");
  wireTitleBarSearch();
  await searchFeatures.rebuildIndex();
});

beforeEach(() => {
  searchBox.activeFilters = { ...NO_FILTERS, tags: [] };
  type("");
  document.body.click();
  config.searchHistory = [];
  opened.length = 0;
});

it("shows results in pages and opens one by keys", async () => {
  type("uber");
  expect(shown()).toEqual({ open: true, results: 30 });
  expect($(".search-results-group-count").textContent).toBe("30+");
  expect($(".search-result-title mark").textContent).toBe("Über");
  $("#searchResultsMore").click();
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

it("remembers a term once its results are left", () => {
  for (const term of ["Linux", "linux", "Linux"]) {
    type(term);
    expect(config.searchHistory?.[0]).not.toBe(term);
    press("Escape");
  }
  expect(config.searchHistory).toEqual(["Linux", "linux"]);
  type("");
  expect(
    Array.from(document.querySelectorAll(".search-history-item"), (i) => i.textContent),
  ).toEqual(["Linux", "linux"]);
  $(".search-history-item").click();
  expect($<HTMLInputElement>("#navSearch").value).toBe("Linux");
  expect($(".search-dropdown-empty").textContent).toBe("Keine Treffer für „Linux“");
});

it("shows new results only to those who are still searching", async () => {
  const { searchFeatures } = await import("./title-bar-search");
  type("bahn");
  $("#navSearch").focus();
  press("Escape");
  searchFeatures.refreshSearchDropdownForCurrentQuery();
  expect(shown().open).toBe(true);
  press("Escape");
  $("#navSearch").blur();
  searchFeatures.refreshSearchDropdownForCurrentQuery();
  expect(shown().open).toBe(false);
});

it("searches within a scope without closing the list", () => {
  type("bahn");
  expect(shown().results).toBe(30);
  $('[data-search-scope-pill="title"]').click();
  expect(shown()).toEqual({ open: true, results: 0 });
  expect($<HTMLSelectElement>("#searchScope").value).toBe("title");
  $('[data-search-scope-pill="all"]').click();
});

it("narrows by filters, which show as chips", () => {
  $("#searchFilterBtn").click();
  $('[data-filter-tag="gelb"]').click();
  expect($("#searchFilterPanel").hidden).toBe(false);
  expect(shown().open).toBe(false);
  expect($("#searchFilterCount").textContent).toBe("1");
  $("#searchFilterBtn").click();
  expect(shown()).toEqual({ open: true, results: 2 });

  $("#searchFilterBtn").click();
  $('[data-filter-tag="t1"]').click();
  $('[data-archived="all"]').click();
  document.body.click();
  expect(searchBox.filterPanelOpen).toBe(false);
  expect($("#activeFiltersRow").textContent).toBe("Tags: gelb ✕Tags: t1 ✕Status: Alle ✕");
  expect(shown().results).toBe(1);
  $('[data-chip-index="0"]').click();
  $('[data-chip-index="0"]').click();
  expect(shown()).toEqual({ open: true, results: 30 });
  $('[data-chip-index="0"]').click();
  expect(shown().open).toBe(false);
  expect($("#activeFiltersRow").hidden).toBe(true);
});

it.each([
  ["Über <b>", "uber", "<mark>Über</mark> &lt;b&gt;"],
  ["🚀 U\u0308b üb", "ÜB", "🚀 <mark>U\u0308b</mark> <mark>üb</mark>"],
  ["Straße", "strasse", "Straße"],
  ["a b", "b a", "a b"],
])("marks in %j what matches %j", (text, query, markup) => {
  expect(highlightTerm(text, query)).toBe(markup);
});
