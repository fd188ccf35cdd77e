/*
 * Checks that the text tables agree with one another and with the markup that uses them.
 * `placeholdersByKey` flattens a nested table to dotted keys, which the first two groups of tests
 * compare. The last test goes the other way, from the HTML files on disk to the German table of
 * the pages.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { findMessage, type MessageTable } from "./common/messages";
import { DICTIONARIES as MAIN } from "./main/i18n-main";
import { DICTIONARIES as PAGES } from "./page/i18n";

function placeholdersByKey(table: MessageTable, path = ""): Record<string, string> {
  const found: Record<string, string> = {};
  for (const [name, value] of Object.entries(table)) {
    const key = path + name;
    if (typeof value === "string") {
      // Sorting lets the languages order their placeholders differently, but repeats still count:
      // "{b} {a} {a}" becomes "{a} {a} {b}".
      found[key] = (value.match(/\{\w+\}/g) ?? []).sort().join(" ");
    } else {
      Object.assign(found, placeholdersByKey(value, `${key}.`));
    }
  }
  return found;
}

test.each([
  ["back end", MAIN],
  ["pages", PAGES],
])("German and English have the same keys and placeholders: %s", (_name, { de, en }) => {
  expect(placeholdersByKey(en)).toEqual(placeholdersByKey(de));
});

/** It shows how a language is made, and whoever adds a text translates it there too. */
test.each([
  ["main", MAIN.de],
  ["app", PAGES.de],
])("the French example has every text: %s.json", (name, de) => {
  const path = new URL(`../../examples/sprache-fr/locales/${name}.json`, import.meta.url);
  const french: object = JSON.parse(readFileSync(path, "utf8"));
  // The example is flat, with dotted keys at its top level. Surplus keys and differing
  // placeholders pass here.
  const missing = Object.keys(placeholdersByKey(de)).filter((key) => !Object.hasOwn(french, key));
  expect(missing).toEqual([]);
});

test("every text that a page document names exists", () => {
  const folder = new URL("../pages/", import.meta.url);
  const documents = readdirSync(folder).filter((name) => name.endsWith(".html"));
  const markup = documents.map((name) => readFileSync(new URL(name, folder), "utf8")).join("");
  const keys = [...markup.matchAll(/data-i18n(?:-\w+)?="([^"]*)"/g)].map((match) => match[1] ?? "");
  // Without this, a pattern that matches nothing would let the next check pass on an empty list.
  expect(keys.length).toBeGreaterThan(0);
  expect(keys.filter((key) => findMessage(PAGES.de, key) === undefined)).toEqual([]);
});
