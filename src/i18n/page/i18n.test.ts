// @vitest-environment jsdom
import { beforeEach, expect, test } from "vitest";
import {
  applyI18n,
  countLabel,
  getDateLocale,
  getSupportedLanguages,
  initI18n,
  registerLanguagePacks,
  setLanguage,
  t,
  tLines,
} from "./i18n";

/**
 * Leaves out `common.close`, so that text has to come from German. The plain key serves as the
 * plural, and only the form for one has a key of its own.
 */
const french = {
  code: "fr",
  appEntries: {
    "common.cancel": "Annuler",
    "app.trash.selectedCount": "{count} sélectionnés",
    "app.trash.selectedCount.one": "{count} sélectionné",
  },
};
/**
 * The listener stays for the whole file, so the tests share this list. It records the announced
 * languages in order, repeated ones included.
 */
const heard: string[] = [];
document.addEventListener("vrelka-wiki:language-changed", (event) => {
  heard.push(event.detail.language);
});

// The pack comes first, because `setLanguage` turns an unregistered code into German. Emptying
// `heard` comes last, since both calls before it can announce a language, and they do so
// synchronously.
beforeEach(() => {
  registerLanguagePacks([french]);
  setLanguage("de");
  heard.length = 0;
});

// A count of 5 tries `.other` in vain and ends at the plain key. The text "1" is no number, so `t`
// skips the plural forms and only fills the placeholder: "1 sélectionnés". `constructor` is a name
// that plain objects inherit, and it must not pass for a text.
test.each([
  ["en", "common.cancel", undefined, "Cancel"],
  ["fr", "common.cancel", undefined, "Annuler"],
  ["fr", "common.close", undefined, "Schließen"],
  ["fr", "app.trash.selectedCount", { count: 1 }, "1 sélectionné"],
  ["fr", "app.trash.selectedCount", { count: 5 }, "5 sélectionnés"],
  ["fr", "app.trash.selectedCount", { count: "1" }, "1 sélectionnés"],
  ["de", "app.trash.selectedCount", { count: 3 }, "3 ausgewählt"],
  ["de", "app.batch", { count: 3 }, "app.batch"],
  ["de", "constructor", undefined, "constructor"],
])("%s: %s with %o", (language, key: string, parameters, text) => {
  setLanguage(language);
  expect(t(key, parameters)).toBe(text);
});

test("marked elements follow the language, the root itself does not", () => {
  document.body.innerHTML = `<p data-i18n="common.close"><b></b></p>
    <input data-i18n-title="common.ok" data-i18n-aria="common.cancel" data-i18n-placeholder="no.key">`;
  setLanguage("en");
  expect(document.documentElement.lang).toBe("en");
  // The `<b>` is gone because the text replaces the whole content of the element.
  expect(document.querySelector("p")?.innerHTML).toBe("Close");
  const input = document.querySelector("input");
  expect([input?.title, input?.ariaLabel, input?.placeholder]).toEqual(["OK", "Cancel", "no.key"]);
  // `querySelectorAll` finds only descendants, so a marked element that is itself the root keeps
  // its content.
  const paragraph = document.querySelector("p") as Element;
  paragraph.textContent = "mine";
  applyI18n(paragraph);
  expect(paragraph.textContent).toBe("mine");
});

test("the language at start is the preferred one, else the stored one, else German", () => {
  localStorage.setItem("vk-language", "en");
  expect(initI18n(undefined)).toBe("en");
  expect(initI18n("fr")).toBe("fr");
  // Neither "yy" nor the stored "xx" is supported, so `setLanguage` falls back to German and
  // overwrites the stored value with it.
  localStorage.setItem("vk-language", "xx");
  expect(initI18n("yy")).toBe("de");
  expect(localStorage.getItem("vk-language")).toBe("de");
  expect(heard).toEqual(["en", "fr", "de"]);
});

test("German takes over when the language's pack is gone", () => {
  setLanguage("fr");
  expect(getDateLocale()).toBe("fr");
  expect(registerLanguagePacks([french])).toEqual({ removedActive: false });
  // A pack can't replace a built-in language: the entry for "en" is skipped. That leaves no packs,
  // so the active "fr" is lost.
  expect(registerLanguagePacks([{ ...french, code: "en" }])).toEqual({ removedActive: true });
  expect(registerLanguagePacks([french])).toEqual({ removedActive: false });
  // The first "fr" comes from the choice, the second from registering the active pack again, and
  // "de" from its loss. The last registration is silent, as German is no pack.
  expect(heard).toEqual(["fr", "fr", "de"]);
  expect(getSupportedLanguages().map((language) => language.code)).toEqual(["de", "en", "fr"]);
});

test("counts take the word of the language", () => {
  expect(countLabel(1, "Notiz", "Notizen")).toBe("1 Notiz");
  expect(countLabel(0, "Notiz", "Notizen")).toBe("0 Notizen");
  // The language given here outranks the current German, and French takes the singular for zero.
  expect(countLabel(0, "note", "notes", "fr-CA")).toBe("0 note");
});

test("a text with a break comes in lines", () => {
  expect(tLines("home.noTagsHint")).toEqual([
    "Füge Tags zu Notizen hinzu,",
    "um dein Wissen schneller zu finden.",
  ]);
});
