/*
 * Holds the table of the icon library and the separate id list together, and pins how search and
 * labels treat the two languages. Adding an icon means changing the table, the id list and the
 * count here.
 */
import { expect, test } from "vitest";
import { resolveIconLibraryPath } from "./icon-ids";
import {
  ICON_CATEGORIES,
  ICON_CATEGORIES_EN,
  ICON_LIBRARY,
  ICON_LIBRARY_EN,
  iconCategoryLabel,
  iconLabel,
  searchIconLibrary,
} from "./icon-library";

const idsFor = (query: string) => searchIconLibrary(query).map(({ id }) => id);

test("every icon has a category, names and words in both languages, and is known from the start", () => {
  expect(new Set(ICON_LIBRARY.map(({ id }) => id)).size).toBe(159);
  for (const { id, category, label, synonyms } of ICON_LIBRARY) {
    const english = ICON_LIBRARY_EN[id];
    const texts = [label, ...synonyms, english?.label, ...(english?.synonyms ?? [])];
    // The id is passed as the message, so a failure names the icon whose text is empty.
    expect(texts.every(Boolean), id).toBe(true);
    expect(ICON_CATEGORIES[category] && ICON_CATEGORIES_EN[category], id).toBeTruthy();
    expect(resolveIconLibraryPath(id)).toBe(`assets/icon-library/${id}.svg`);
  }
});

// Near misses have to fail as well as plain nonsense, because the lookup must not tidy up its
// input.
test.each(["OS/tux", " os/tux", "actions/pencil", "os/../os/tux", "🐧", ""])(
  "%j is no icon of the library",
  (icon) => expect(resolveIconLibraryPath(icon)).toBeNull(),
);

test("icons are found by their names, words and categories in both languages", () => {
  expect(searchIconLibrary(" ")).toEqual(ICON_LIBRARY);
  // The order is that of the table rows, not of relevance.
  expect(idsFor(" LINUX ")).toEqual([
    "os/tux",
    "os/debian",
    "os/ubuntu",
    "os/fedora",
    "os/archlinux",
    "os/opensuse",
    "dev/terminal",
    "dev/terminal-square",
    "dev/gnubash",
    "hardware/raspberrypi",
  ]);
  expect(idsFor("schluessel")).toEqual(["security/key-round"]);
  expect(idsFor("deep learning")).toEqual(["ai/brain-circuit"]);
  // No icon needs this word itself: the category name "Büro & Finanzen" brings in all eight.
  expect(idsFor("Büro")).toHaveLength(8);
  expect(idsFor("office")).toEqual(idsFor("Büro"));
  // The id "media/volume-2" has the digit, but ids are not searched.
  expect(idsFor("2")).toEqual([]);
});

test("only English has names of its own", () => {
  const key = { id: "security/key-round", label: "Schlüssel" };
  expect([iconLabel(key, "en"), iconLabel(key, "fr")]).toEqual(["Round Key", "Schlüssel"]);
  expect(iconCategoryLabel("lifestyle", "en")).toBe("Travel & Lifestyle");
  expect(iconCategoryLabel("lifestyle", "fr")).toBe("Reisen & Leben");
});
