/*
 * An exact match regardless of case wins, then a regional variant of the same base language; "frr"
 * is none of "fr".
 */
import { expect, test } from "vitest";
import { matchSpellCheckLanguage } from "./spell-check";

test.each([
  ["en-GB", ["de-DE", "en-US"], "en-US"],
  ["EN-us", ["en-GB", "en-US"], "en-US"],
  ["", ["de-DE"], "de-DE"],
  ["fr", ["de-DE", "frr"], undefined],
  [" fr ", [], "fr"],
])("for %j the checker takes of %j the language %j", (code, available, language) => {
  expect(matchSpellCheckLanguage(code, available)).toBe(language);
});
