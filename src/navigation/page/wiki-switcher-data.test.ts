// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { KnownWikiStatus, KnownWikiView } from "../../wiki/common/known-wiki-records";
import { buildWikiForgetMenuHtml, buildWikiSwitcherMenuHtml } from "./wiki-switcher-data";

/**
 * Checks the markup of both menus by parsing it in jsdom and comparing the text of its buttons, in
 * which tick, name and hint run together. The wiki at "/offen" counts as the open one.
 */
const wiki = (name: string, path: string, status: KnownWikiStatus = "ok"): KnownWikiView => ({
  name,
  path,
  status,
  isCurrent: path === "/offen",
  lastOpened: null,
});

function texts(html: string): (string | null)[] {
  const menu = document.createElement("div");
  menu.innerHTML = html;
  return [...menu.querySelectorAll("button")].map(({ textContent }) => textContent);
}

test("wikis of one name are told apart, and the open one can't be removed", () => {
  const wikis = [
    wiki("Notizen", "/offen"),
    wiki("Notizen", "D:\\Archiv\\Arbeit\\"),
    wiki("Notizen", "/weg", "missing"),
    wiki("constructor", '/a"b', "invalid"),
    wiki("<b>Fett</b>", "/fett"),
    wiki("", "/ohne/Namen"),
  ];
  const others = [
    "NotizenArbeit",
    "Notizennicht gefunden",
    "constructornicht lesbar",
    "<b>Fett</b>",
    "Namen",
  ];
  expect(texts(buildWikiSwitcherMenuHtml(wikis))).toEqual([
    "✓Notizenoffen",
    ...others,
    "Weiteren Wiki-Ordner öffnen …",
    "Aus Liste entfernen …",
  ]);
  expect(texts(buildWikiForgetMenuHtml(wikis))).toEqual(others);
});

// The outer brackets hold the cases and the next ones the arguments, so each case passes one list:
// first an empty one, then one with only the open wiki.
test.each([[[]], [[wiki("Notizen", "/offen")]]])(
  "without other wikis nothing can be removed",
  (wikis) => {
    expect(texts(buildWikiSwitcherMenuHtml(wikis)).at(-1)).toBe("Weiteren Wiki-Ordner öffnen …");
  },
);
