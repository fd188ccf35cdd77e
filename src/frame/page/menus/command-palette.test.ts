// @vitest-environment jsdom
import { expect, test } from "vitest";
import { finish } from "../../../basics/common/steps";
import { createPaletteState, findEntries, type PaletteEntry } from "./command-palette";

/**
 * Checks how palette entries are matched, ranked and selected, without building the dialog. The
 * helper find runs the stepwise search to its end with finish, so the tests see the whole result
 * at once. The shared entries are listed in no sorted order, so a right order can only come from
 * the search.
 */
const entry = (title: string, more: Partial<PaletteEntry> = {}): PaletteEntry => ({
  id: title,
  title,
  source: "App",
  description: "",
  run: () => {},
  ...more,
});
const plugin = { source: "Aufgabenplaner", isFromPlugin: true };

const entries = [
  entry("Aufgabe anlegen", plugin),
  entry("Panel öffnen: Tafel", plugin),
  entry("Übersicht öffnen"),
  entry("Neue Notiz anlegen", { description: "Auf der grünen Wiese" }),
  entry("Archiv öffnen"),
  entry("Große Straße", { source: "Notiz" }),
];
const find = (query: string, all = entries, limit = 50) => finish(findEntries(all, query, limit));
const titles = (query: string) => find(query).map(({ title }) => title);

// Blanks leave no words to look for, so nothing is scored. "Übersicht" sorts as if written with U
// and comes last.
test("an empty query shows all by title", () => {
  expect(titles("  ")).toEqual([
    "Archiv öffnen",
    "Aufgabe anlegen",
    "Große Straße",
    "Neue Notiz anlegen",
    "Panel öffnen: Tafel",
    "Übersicht öffnen",
  ]);
  expect(find("", entries, 2)).toHaveLength(2);
});

// For "a" the scores are 0 for the titles starting with it, 1 for "anlegen", 2 inside "Große
// Straße" and "Panel", and 3 for "Übersicht öffnen", found only through its source "App".
test.each([
  ["case and accents don't count", "UBER", ["Übersicht öffnen"]],
  ["ß is ss", "strasse", ["Große Straße"]],
  ["every word must be found", "neu tafel", []],
  ["words may be found in different places", "wiese neu", ["Neue Notiz anlegen"]],
  ["a plugin's name lists what it offers", "planer", ["Aufgabe anlegen", "Panel öffnen: Tafel"]],
  [
    "the start of a title, of its words, its inside, then the source and the description",
    "a",
    [
      "Archiv öffnen",
      "Aufgabe anlegen",
      "Neue Notiz anlegen",
      "Große Straße",
      "Panel öffnen: Tafel",
      "Übersicht öffnen",
    ],
  ],
])("search: %s", (_, query, found) => {
  expect(titles(query)).toEqual(found);
});

// Both score 1, as "settings" starts a word in each, so the length decides: 13 against 20
// characters.
test("of equal finds the shorter one comes first", () => {
  const found = find(
    "settings",
    ["Open backup settings", "Open settings"].map((title) => entry(title)),
  );
  expect(found[0]?.title).toBe("Open settings");
});

// Both titles start with the word and are equally long; by title alone "Notiz A" would win.
test("at equal finds the application comes before plugins", () => {
  const same = [entry("Notiz A", plugin), entry("Notiz B")];
  expect(find("notiz", same).map(({ title }) => title)).toEqual(["Notiz B", "Notiz A"]);
});

test("the selection wraps around and starts anew with every query", () => {
  const state = createPaletteState();
  state.show(find(""));
  // From 0 of six results, −1 wraps to 5.
  state.move(-1);
  expect(state.selected()?.title).toBe("Übersicht öffnen");
  state.move(1);
  expect(state.selectedIndex).toBe(0);
  state.select(2);
  // An index outside the results is ignored, and the selection stays.
  state.select(99);
  expect(state.selectedIndex).toBe(2);
  state.show(find("anlegen"));
  expect(state.selected()?.title).toBe("Neue Notiz anlegen");
  state.show(find("nirgends"));
  state.move(1);
  expect([state.selectedIndex, state.selected()]).toEqual([-1, null]);
});
