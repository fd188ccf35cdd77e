// The picker's surface: tabs, a search field, pills that narrow the sections down, and the icons.
import { announceStatus } from "../../../frame/page/announce";
import { element } from "../../../frame/page/element";
import { t } from "../../../i18n/page/i18n";
import { followArrowKeys } from "../arrow-keys";
import type { PickerRedrawing, PickerSection, PickerTab } from "./picker-tab";

/**
 * Builds the picker's surface and redraws it when a tab, a pill or the search text changes. The
 * current tab and the active pill are shared by the inner functions, which ask the tab for its
 * sections or matches and replace what is shown. The tabs in turn get two of these functions, so
 * that a choice or a new favourite can cause a redraw. A search covers the whole tab and ignores
 * the active pill.
 */
const ALL = "all";

export function buildPicker(
  createTabs: (redrawing: PickerRedrawing) => Record<"library" | "emoji", PickerTab>,
) {
  const search = element("input", {
    type: "text",
    class: "icon-picker-search prompt-input",
    autocomplete: "off",
  });
  const pills = element("div", { class: "icon-picker-pills" });
  const results = element("div", { class: "icon-picker-results" });
  const pillsDrawn = followArrowKeys(pills);
  const resultsDrawn = followArrowKeys(results, ".icon-lib-choice, .emoji-btn");
  // The tabs may keep these functions but must not call them while being created: they read tab
  // and active, which are set only below.
  const tabs = createTabs({ showPills, showSections });
  let tab = tabs.library;
  let active = ALL;

  const tabButtons = Object.entries(tabs).map(([name, candidate]) => {
    const button = element("button", { type: "button", "data-tab": name }, candidate.label);
    button.addEventListener("click", () => {
      openTab(candidate);
      search.focus();
    });
    return button;
  });
  search.addEventListener("input", showResults);
  // It has only one line.
  pills.addEventListener("wheel", (event) => {
    // Without this the wheel could also scroll what lies around the pills; here both directions
    // move them sideways.
    event.preventDefault();
    pills.scrollLeft += event.deltaY + event.deltaX;
  });
  openTab(tabs.library);
  // Replaces the hint that openTab has just set; the tab's own hint appears once a tab is clicked.
  setHint(t("app.icons.searchPlaceholder"));

  function openTab(next: PickerTab): void {
    tab = next;
    active = ALL;
    search.value = "";
    setHint(tab.searchHint);
    // The open tab is recognised by its label, so the labels must differ.
    for (const button of tabButtons) setActive(button, button.textContent === tab.label);
    showPills();
    showResults();
  }

  function setHint(hint: string): void {
    search.placeholder = hint;
    search.setAttribute("aria-label", hint);
  }

  function showPills(): void {
    const sections = tab.sections();
    // The active section can vanish, for instance when its last favourite is removed; then
    // everything is shown.
    if (!sections.some(({ id }) => id === active)) active = ALL;
    pills.replaceChildren(...[{ id: ALL, heading: t("app.icons.all") }, ...sections].map(pill));
    // The arrow keys must be told of the new buttons after each drawing.
    pillsDrawn();
  }

  function pill({
    id,
    heading,
    shortName = heading,
  }: Pick<PickerSection, "id" | "heading" | "shortName">) {
    const look = { type: "button", class: "icon-picker-pill", [tab.pillAttribute]: id };
    const button = element("button", look, shortName);
    setActive(button, id === active);
    button.addEventListener("click", () => {
      active = id;
      search.value = "";
      showPills();
      showResults();
      // The clicked pill has been replaced by a new one, which takes over the focus.
      pills.querySelector<HTMLElement>(".active")?.focus();
    });
    return button;
  }

  function showResults(): void {
    const query = search.value.trim();
    // A query of nothing but spaces counts as empty and brings the sections back.
    results.replaceChildren(...(query ? [matches(query)] : shownSections()));
    results.scrollTop = 0;
    resultsDrawn();
  }

  function matches(query: string): HTMLElement {
    const found = tab.search(query);
    if (found.length > 0) return element("div", { class: tab.gridClass }, ...found);
    const none = t("app.wikilink.noMatches", { query });
    announceStatus(none);
    return element("p", { class: "emoji-empty" }, none);
  }

  function shownSections(): HTMLElement[] {
    const sections = tab.sections().filter(({ id }) => active === ALL || active === id);
    return sections.map(({ heading, count, cells }) => {
      // Sections without a count, or with a count of zero, show no number.
      const number = count
        ? [" ", element("span", { class: "icon-picker-count" }, `${count}`)]
        : [];
      return element(
        "div",
        { role: "group", "aria-label": heading },
        element("div", { class: tab.headingClass }, heading, ...number),
        element("div", { class: tab.gridClass }, ...cells()),
      );
    });
  }

  /** Sections come and go above it. */
  function showSections(star: HTMLElement): void {
    // Measured before the redraw, which takes this star out of the document.
    const { top } = star.getBoundingClientRect();
    const { favToggle = "" } = star.dataset;
    const sections = [...results.children];
    // Counted from the end, since sections appear and vanish at the front: the fourth of five
    // gives -2, and with a new section before it, -2 finds the same one among six.
    const fromEnd = sections.findIndex((section) => section.contains(star)) - sections.length;
    showPills();
    showResults();
    const section = [...results.children].at(fromEnd);
    const same = section?.querySelector<HTMLElement>(`[data-fav-toggle="${favToggle}"]`);
    // Scrolls by as much as the star has shifted: from 200 to 260 means 60 further down, so it
    // stays under the pointer.
    if (same) results.scrollTop += same.getBoundingClientRect().top - top;
    // Its icon first, which becomes the tab stop.
    const icon = (same?.parentElement ?? results).querySelector("button");
    // Focusing must not scroll, or the position just restored would be lost. If the star is gone,
    // the first button among the results takes the focus.
    for (const button of [icon, same]) button?.focus({ preventScroll: true });
  }

  const tabBar = element("div", { class: "icon-picker-tabs" }, ...tabButtons);
  const surface = element(
    "div",
    { class: "icon-picker", role: "dialog" },
    tabBar,
    search,
    pills,
    results,
  );
  // The caller needs the search field for the focus and the results for the enlarged preview.
  return { surface, search, results };
}

function setActive(button: HTMLElement, isActive: boolean): void {
  button.classList.toggle("active", isActive);
  button.setAttribute("aria-pressed", String(isActive));
}
