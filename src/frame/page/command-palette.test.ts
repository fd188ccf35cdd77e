/*
 * Checks how palette entries are listed, searched, ranked and selected, without any page element.
 * Most tests share one set of two plugin and five built-in entries, of which one is unavailable
 * and one appears only in a search. Expected lists are compared in order, so they check the
 * ranking as well as the finds.
 */
import { expect, test } from "vitest";
import {
  buildPaletteEntries,
  createPaletteState,
  matchEntries,
  type PaletteBuiltin,
} from "./command-palette";

const builtin = (title: string, more: Partial<PaletteBuiltin> = {}): PaletteBuiltin => ({
  id: title,
  title,
  run: () => {},
  ...more,
});
const plugin = { pluginId: "p", pluginName: "Aufgabenplaner", where: ["palette"] };

/**
 * "Ansicht wechseln" is unavailable. It would start with "a" like the first finds below, so its
 * absence from that search shows that it was left out.
 */
const entries = buildPaletteEntries({
  pluginCommands: [{ ...plugin, id: "new", title: "Aufgabe anlegen" }],
  pluginPanels: [{ ...plugin, id: "board", title: "Tafel" }],
  builtins: [
    builtin("Übersicht öffnen"),
    builtin("Neue Notiz anlegen", { description: "Auf der grünen Wiese" }),
    builtin("Archiv öffnen"),
    builtin("Ansicht wechseln", { available: () => false }),
    builtin("Große Straße", { source: "Notiz", searchOnly: true }),
  ],
});
const titles = (query: string) => matchEntries(entries, query).map(({ title }) => title);

test("an empty query shows the available commands by title, and no notes", () => {
  // Blanks are trimmed away and leave no words. "Große Straße" is missing as `searchOnly`, and "Ü"
  // sorts as "U", after "P".
  expect(titles("  ")).toEqual([
    "Archiv öffnen",
    "Aufgabe anlegen",
    "Neue Notiz anlegen",
    "Panel öffnen: Tafel",
    "Übersicht öffnen",
  ]);
  expect(matchEntries(entries, "", 2)).toHaveLength(2);
});

// In the search for "a", "Archiv öffnen" scores 0, "Neue Notiz anlegen" 1 for a later word, and
// "Große Straße" and "Panel öffnen: Tafel" 2 for a letter inside; the built-in one of these two
// goes first.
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

test("at equal finds the application comes before plugins", () => {
  const same = buildPaletteEntries({
    pluginCommands: [{ ...plugin, id: "a", title: "Notiz A" }],
    builtins: [builtin("Notiz B")],
  });
  // Both titles start with the word and score 0, so only the origin decides, against the alphabet.
  expect(matchEntries(same, "notiz").map(({ kind }) => kind)).toEqual(["builtin", "plugin"]);
});

test("the selection wraps around and starts anew with every query", () => {
  const state = createPaletteState(entries);
  // From index 0 among five results, −1 wraps to 4, the last entry.
  state.move(-1);
  expect(state.selected()?.title).toBe("Übersicht öffnen");
  state.move(1);
  expect(state.selectedIndex).toBe(0);
  state.select(2);
  // No result has the index 99, so the selection stays at 2.
  state.select(99);
  expect(state.selectedIndex).toBe(2);
  state.setQuery("anlegen");
  expect(state.selected()?.title).toBe("Neue Notiz anlegen");
  state.setQuery("nirgends");
  // With no results a move must do nothing; a remainder by zero would make the index NaN.
  state.move(1);
  expect([state.selectedIndex, state.selected()]).toEqual([-1, null]);
});
