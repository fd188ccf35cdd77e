/*
 * Checks the back end's translations against the built-in German and English tables plus one small
 * French pack, and then how a page's choice of language is applied and stored. The language, packs
 * and listeners are module state in i18n-main, so every test shares them and starts from a reset.
 * A pack has to be installed before its language is set, since an unknown language falls back to
 * German.
 */
import { beforeEach, expect, test, vi } from "vitest";
import {
  getPluginTexts,
  getSpellcheckLanguage,
  onMainLanguageChange,
  setLanguagePacks,
  setMainLanguage,
  tMain,
} from "./i18n-main";
import { chooseLanguage } from "./language-requests";

const french = {
  code: "fr",
  entries: { "menu.quit": "Quitter" },
  pluginEntries: {
    "tasks.manifest.name": "Tâches",
    "tasks.ui.list.title": "Liste",
    "t.manifest.name": "zu kurz",
  },
  locale: "fr-FR",
};

beforeEach(() => {
  setLanguagePacks([]);
  setMainLanguage("de");
});

// The French pack lacks menu.edit, so German answers, not English. A key that names a group, such
// as err.perm.notes, or an inherited property, such as constructor, comes back unchanged.
test.each([
  ["de", "menu.quit", undefined, "Beenden"],
  ["en", "menu.quit", undefined, "Quit"],
  ["fr", "menu.quit", undefined, "Quitter"],
  ["fr", "menu.edit", undefined, "Bearbeiten"],
  ["en", "dialog.openFallback", { name: "{name}" }, "Open “{name}”"],
  ["en", "dialog.restoreCorruptMsg", {}, "{count} file(s) in the backup are damaged."],
  ["de", "err.perm.notes", undefined, "err.perm.notes"],
  ["de", "constructor", undefined, "constructor"],
  ["de", "menu.toString.name", undefined, "menu.toString.name"],
])("%s: %s with %o", (language, key: string, parameters, text) => {
  setLanguagePacks([french]);
  setMainLanguage(language);
  expect(tMain(key, parameters)).toBe(text);
});

test("listeners hear of changes, and of German when the language's pack is gone", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const heard: string[] = [];
  // Runs first, since a Set keeps insertion order; the recorder below is still reached because
  // each listener's error is caught separately.
  const stopFailing = onMainLanguageChange(() => {
    throw new Error("kaputt");
  });
  const stop = onMainLanguageChange((language) => heard.push(language));
  setLanguagePacks([french]);
  setMainLanguage("fr");
  setMainLanguage("fr");
  setLanguagePacks([french]);
  // A pack coded en is skipped because en is built in. That leaves fr unsupported, so the third
  // entry heard is de.
  setLanguagePacks([{ ...french, code: "en" }]);
  stop();
  stopFailing();
  setMainLanguage("en");
  expect(heard).toEqual(["fr", "fr", "de"]);
  expect(tMain("menu.quit")).toBe("Quit");
});

test("a pack brings texts for plugins and its own spelling", () => {
  setLanguagePacks([french]);
  expect(getPluginTexts("tasks", "manifest")).toEqual({});
  setMainLanguage("fr");
  expect(getPluginTexts("tasks", "manifest")).toEqual({ name: "Tâches" });
  expect(getPluginTexts("tasks", "ui")).toEqual({ "list.title": "Liste" });
  expect("toString" in getPluginTexts("tasks", "ui")).toBe(false);
  expect(getPluginTexts("t", "manifest")).toEqual({});
  expect(getSpellcheckLanguage()).toBe("fr-FR");
  expect(getSpellcheckLanguage("en")).toBe("en-GB");
});

test("the pages' choice is remembered once and refused when unknown", () => {
  const state: { language?: string } = { language: "de" };
  const writeAppState = vi.fn((partial: { language: string }) => Object.assign(state, partial));
  const choose = (language: unknown) =>
    chooseLanguage(language, { readAppState: () => state, writeAppState });
  expect(choose("en")).toEqual({ ok: true, language: "en" });
  expect(choose("en")).toEqual({ ok: true, language: "en" });
  expect(choose("xx")).toEqual({ ok: false, language: "en" });
  expect(choose(undefined)).toEqual({ ok: false, language: "en" });
  // The second choice found en already stored, and refused ones return before saving.
  expect(writeAppState.mock.calls).toEqual([[{ language: "en" }]]);
});
