// The pictures of the icon library: the wiki's favourites, those that were used last, and all by
// category.

import { element } from "../../../frame/page/element";
import { setProjectSetting } from "../../../frame/page/filesystem";
import { wikiSetting } from "../../../frame/page/live-config";
import { getLanguage, t } from "../../../i18n/page/i18n";
import type { IconLibraryEntry } from "../../common/icon-library";
import type { PickerActions, PickerSection, PickerTab } from "./picker-tab";

/**
 * Describes the library tab to the picker and keeps the lists of favourites and recently used
 * icons while the picker is open. A click changes these local lists first, then stores them
 * without waiting, and then asks the picker to redraw. The sections are computed from the lists at
 * each call, so a redraw shows the new state. One icon can therefore appear in several sections at
 * once.
 */
type Library = typeof import("../../common/icon-library");

const MOST_RECENT = 12;

export function createLibraryTab(library: Library, actions: PickerActions): PickerTab {
  const { ICON_CATEGORIES, ICON_LIBRARY, iconCategoryLabel, iconLabel } = library;
  const language = getLanguage();
  let favourites = wikiSetting("iconFavorites");
  let recent = wikiSetting("iconRecent");

  const cell = (entry: IconLibraryEntry) => {
    const { id } = entry;
    const label = iconLabel(entry, language);
    const icon = iconButton(id, label);
    const star = starButton(id, label, favourites.includes(id));
    icon.addEventListener("click", () => {
      // The chosen icon moves to the front without appearing twice: choosing c in a, b, c gives c,
      // a, b. What exceeds twelve drops off the end.
      recent = [id, ...recent.filter((other) => other !== id)].slice(0, MOST_RECENT);
      void storeIds(favourites, recent);
      // Only the pills are redrawn, so that the icons do not shift under the pointer; the section
      // itself follows with the next drawing of the results.
      actions.showPills();
      // The id serves where an icon is selected for an entry, the Markdown picture where it is
      // inserted into a note.
      actions.choose(id, `![${label}](icon:${id})`);
    });
    star.addEventListener("click", () => {
      const others = favourites.filter((other) => other !== id);
      // Works as a switch: a favourite is taken out, another icon is added at the end.
      favourites = favourites.includes(id) ? others : [...others, id];
      void storeIds(favourites, recent);
      // The star is passed along so that the picker can find its successor and keep it in place.
      actions.showSections(star);
    });
    const data = { "data-icon-id": id, "data-label": label };
    const tile = element("div", { class: "icon-lib-btn", ...data }, icon, star);
    // Of all the stars, the Tab key reaches the one beside the focused icon.
    tile.addEventListener("focusin", () => {
      star.tabIndex = 0;
    });
    tile.addEventListener("focusout", () => {
      star.tabIndex = -1;
    });
    return tile;
  };
  const ownSection = (id: string, heading: string, ids: readonly string[]): PickerSection[] => {
    // Stored ids that the library doesn't know are skipped, and the order of the list is kept.
    const entries = ids.flatMap((wanted) => ICON_LIBRARY.find(({ id }) => id === wanted) ?? []);
    // An empty list gives no section, and so no pill either.
    return entries.length > 0 ? [{ id, heading, cells: () => entries.map(cell) }] : [];
  };
  const categorySection = (id: string): PickerSection => {
    const entries = ICON_LIBRARY.filter(({ category }) => category === id);
    // A category without a label in this language is shown by its id.
    const heading = iconCategoryLabel(id, language) ?? id;
    return { id, heading, count: entries.length, cells: () => entries.map(cell) };
  };

  return {
    label: t("app.icons.tabLibrary"),
    searchHint: t("app.icons.searchLibrary"),
    pillAttribute: "data-cat",
    headingClass: "icon-picker-section-label",
    gridClass: "icon-picker-grid",
    sections: () => [
      ...ownSection("fav", t("app.icons.favourites"), favourites),
      ...ownSection("recent", t("app.icons.recent"), recent),
      ...Object.keys(ICON_CATEGORIES).map(categorySection),
    ],
    search: (query) => library.searchIconLibrary(query).map(cell),
  };
}

function iconButton(id: string, label: string): HTMLButtonElement {
  const picture = { class: "lib-icon", src: `assets/icon-library/${id}.svg`, alt: "" };
  const look = { type: "button", class: "icon-lib-choice", "aria-label": label };
  return element("button", look, element("img", picture));
}

function starButton(id: string, label: string, isFavourite: boolean): HTMLButtonElement {
  // Cuts off signs before the first letter, so that "★ Favourites" is read out as "Favourites".
  const name = t("app.icons.favourites").replace(/^\P{L}+/u, "");
  return element(
    "button",
    {
      type: "button",
      class: isFavourite ? "icon-fav-star active" : "icon-fav-star",
      tabindex: -1,
      "data-fav-toggle": id,
      "aria-label": `${label}: ${name}`,
      "aria-pressed": String(isFavourite),
    },
    isFavourite ? "★" : "☆",
  );
}

/**
 * The caller doesn't wait for this, so errors are caught here and logged; the open picker goes on
 * with its own lists.
 */
async function storeIds(favourites: readonly string[], recent: readonly string[]): Promise<void> {
  try {
    await setProjectSetting("iconFavorites", favourites);
    await setProjectSetting("iconRecent", recent);
  } catch (error) {
    const failed = "[Vrelka Wiki] Icon-Favoriten/Verlauf konnten nicht gespeichert werden:";
    console.error(failed, error);
  }
}
