/*
 * Checks which notes the rules hide, and how the rules themselves are cleaned, changed and carried
 * along when an entry moves. Most cases use plain objects with a path and a few fields; where an
 * unreadable head matters, a test wiki supplies real documents. Raw rules go through
 * `normalizeRules` first, as the matching functions expect clean lists.
 */
import { expect, test } from "vitest";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { createTestWiki } from "../../../wiki/main/test-wiki";
import {
  changeRules,
  createPathIndex,
  emptyRules,
  filterVisible,
  isBlocked,
  isCategoryBlockedOrContainsBlocked,
  isFolderBlocked,
  isNewRuleIdle,
  normalizePath,
  normalizeRules,
  rulesAfterMove,
  summarize,
} from "./access-rules";

/**
 * Kinds that a test leaves out become empty lists.
 */
const rules = (fields: object) => normalizeRules(fields);
const note = (relPath: string, fields: object = {}) => ({ relPath, ...fields });

// A simple name hits a folder at any depth, or a category; a rule with a slash counts from the top
// of the wiki only. In the last row no rule is needed: the path is longer than 300 characters,
// can't be checked and therefore counts as hidden.
test.each([
  [{ folders: ["Privat"] }, note("Privat/Konto.md"), true],
  [{ folders: ["Privat"] }, note("A/privat/C/x.md"), true],
  [{ folders: ["Privat"] }, note("Arbeit/Ideen/x.md", { category: "privat" }), true],
  [{ folders: ["Privat"] }, note("Privat2/x.md"), false],
  [{ folders: ["A/Privat"] }, note("a/privat/y/z.md"), true],
  [{ folders: ["A/Privat"] }, note("B/A/Privat/x.md"), false],
  [{ tags: ["##Geheim"] }, note("A/x.md", { tags: ["geheim"] }), true],
  [{ tags: ["geheim"] }, note("A/x.md", { tags: "offen, Geheim" }), true],
  [{ notes: ["A/X.md"] }, note("a/x.md"), true],
  [{ notes: ["A/X.md"] }, note("a/y.md"), false],
  [{}, note(`A/${"x".repeat(300)}.md`), true],
])("%j hides %j: %s", (fields, document, expected) => {
  expect(isBlocked(document, rules(fields))).toBe(expected);
});

test("a note whose head can't be read is hidden as long as a rule needs that head", () => {
  // The bracket in the first note is never closed, so its tags can't be known.
  const wiki = createTestWiki({
    "A/B/kaputt.md": '---\ntags: [privat\ntitle: "x\n---\nText',
    "A/B/gut.md": "---\ntags: [offen]\n---\nText",
  });
  const documents = getSearchDocuments(wiki.path);
  const visible = (fields: object) =>
    filterVisible(documents, rules(fields)).map(({ relPath }) => relPath.slice(4));
  expect(visible({ tags: ["privat"] })).toEqual(["gut.md"]);
  // A rule about paths needs no head, so the broken note stays visible.
  expect(visible({ notes: ["C/x.md"] }).sort()).toEqual(["gut.md", "kaputt.md"]);
});

test("a category with one hidden note in it counts as hidden, and so does what is no path", () => {
  const notes = [note("A/B/x.md", { tags: ["geheim"] }), note("A/C/y.md")];
  const hidden = rules({ tags: ["geheim"] });
  const isHidden = (path: string) => isCategoryBlockedOrContainsBlocked(path, notes, hidden);
  expect([isHidden("a/b"), isHidden("A"), isHidden("A/C")]).toEqual([true, true, false]);
  // True without a single rule, because the path is refused before any rule is looked at.
  expect(isFolderBlocked("", emptyRules())).toBe(true);
});

test("paths and rules are cleaned, and what can't be is dropped", () => {
  expect(normalizePath("A\\B/./c.md/")).toBe("A/B/c.md");
  // A ".." is refused in the middle too, not resolved, and 301 characters are one too many.
  for (const path of ["../a", "a/../b", "a\tb", "a".repeat(301), ""]) {
    expect(normalizePath(path)).toBeNull();
  }
  // "a" and "A" are the same once folded; the first spelling stays.
  expect(normalizeRules({ folders: ["a", "A", ".."] }).folders).toEqual(["a"]);
  expect(normalizeRules([])).toEqual(emptyRules());
});

// Each row has the rules, the old path, the new path and the folders expected. In the row from
// "Heim" to "Haus" the rule "/Heim" first becomes "/Haus", which then drops out because the simple
// name "Haus" covers it already.
test.each([
  // What names the entry, or anything in it, goes along, whatever its letters.
  [["haus/geld", "Haus/Geld2"], "Haus/Geld", "Haus/Finanzen", ["Haus/Finanzen", "Haus/Geld2"]],
  [["Haus/Geld"], "Haus", "Heim", ["Heim/Geld"]],
  // A simple name stays for the others that have it, and the entry gets a rule of its own.
  [["Geld"], "Haus/Geld", "Haus/Finanzen", ["Geld", "Haus/Finanzen"]],
  [["Geld"], "Haus/Geld", "Arbeit/Geld", ["Geld"]],
  [["Haus"], "Haus", "Heim", ["Haus", "/Heim"]],
  [["Haus", "/Heim"], "Heim", "Haus", ["Haus"]],
  [["Haus", "/Heim"], "Heim", "Arbeit/Heim", ["Haus", "Arbeit/Heim"]],
])("rules %j after %s became %s: %j", (folders, from, to, expected) => {
  // With `keepsFormer` true, a rule that follows the entry would stand beside its old form instead
  // of replacing it.
  const moved = rulesAfterMove(rules({ folders }), from, to, { keepsFormer: false });
  expect(moved.folders).toEqual(expected);
});

test("a main category that got its rule by a new name hides no other folder so called", () => {
  const heim = { folders: ["/Heim"] };
  expect(isBlocked(note("heim/x.md"), rules(heim))).toBe(true);
  // The slash keeps the rule out of the simple names, so neither a deeper folder nor a category
  // field matches it.
  expect(isBlocked(note("A/Heim/x.md", { category: "Heim" }), rules(heim))).toBe(false);
});

test("rules that followed an entry outlast the limit and what the settings page still showed", () => {
  const notes = Array.from({ length: 100 }, (_, index) => `A/${index}.md`);
  const shown = rules({ notes });
  // 101 entries, one above the limit. The last one is not among those shown, so its absence from
  // what the user sends doesn't count as a removal.
  const stored = rules({ notes: [...notes, "B/gefolgt.md"] });
  const save = (wanted: object) => changeRules(stored, shown, { ...shown, ...wanted });
  expect(save({ notes: notes.slice(1) })?.notes).toEqual([...notes.slice(1), "B/gefolgt.md"]);
  // An addition is measured against the limit: 101 stored and one new make 102, and nothing is
  // changed. Taking entries away is not refused for their number.
  expect(save({ notes: [...notes, "C/neu.md"] })).toBeUndefined();
  // A slash typed by the user is removed, since only a rule that followed a move may stand for one
  // main category alone.
  expect(save({ folders: ["/Privat"] })?.folders).toEqual(["Privat"]);
});

test("a path finds its note in any letter case, unless that would be a guess", () => {
  const one = note("Alle/Notizen/x.md");
  const other = note("Alle/NOTIZEN/x.md");
  expect(createPathIndex([one]).get("alle/notizen/x.md")).toBe(one);
  // Both notes fold to the same path and neither is spelled as asked, so the answer is null rather
  // than either of them.
  expect(createPathIndex([one, other]).get("alle/notizen/x.md")).toBeNull();
  expect(createPathIndex([one, other]).get("Alle/NOTIZEN/x.md")).toBe(other);
});

test("the overview names every folder and tag once, and counts what is hidden", () => {
  const notes = [note("B/C/x.md", { tags: ["#Eins", "zwei"] }), note("Ä/y.md", { tags: "eins" })];
  // "#Eins" and "eins" make one tag in the first spelling. "Ä" comes before "B" by German sorting;
  // by character codes it would come last.
  expect(summarize(notes, rules({ folders: ["C"] }))).toEqual({
    folders: ["Ä", "B", "B/C"],
    tags: ["Eins", "zwei"],
    totalCount: 2,
    blockedCount: 1,
  });
});

test("a new rule that hides no note is noticed, also beside others and notes nobody can read", () => {
  const wiki = createTestWiki({
    "Privat/Bank/Konto.md": "",
    "A/B/kaputt.md": '---\ntags: [privat\ntitle: "x\n---\nText',
  });
  const documents = getSearchDocuments(wiki.path);
  const old = { folders: ["Privat"] };
  const isIdle = (fields: object) =>
    isNewRuleIdle(documents, rules({ ...old, ...fields }), rules(old));
  expect(isIdle({ notes: ["Privat/Bank/Konto"] })).toBe(true);
  // The broken note would be hidden by any tag rule, but that doesn't make this one useful: no
  // note is known to have the tag.
  expect(isIdle({ tags: ["geheim"] })).toBe(true);
  expect(isIdle({ notes: ["Privat/Bank/Konto.md"] })).toBe(false);
  // Taking a rule away adds none, so there is nothing to warn about.
  expect(isIdle({ folders: [] })).toBe(false);
});
