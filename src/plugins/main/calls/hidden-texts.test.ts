/*
 * Hands texts to `followHiddenTexts` as if another device had sent them, and checks whether a rule
 * hides the path they are meant for. The callback hears of a text before it is written and only
 * changes rules, so the tests write the file themselves where a later step needs it. The rules go
 * into a temporary profile. What was known of a wiki outlives a single callback, which the second
 * test relies on.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { setUserDataFolder } from "../../../wiki/main/app-state";
import { createTestWiki, note } from "../../../wiki/main/test-wiki";
import { deleteEntry } from "../../../wiki/main/trash";
import { isBlocked, normalizeRules } from "./access-rules";
import { readAccessRules, writeAccessRules } from "./access-store";
import { followHiddenTexts } from "./hidden-texts";

const profile = mkdtempSync(join(tmpdir(), "vrelka-hidden-"));
beforeAll(() => setUserDataFolder(profile));
afterAll(() => rmSync(profile, { recursive: true }));

/**
 * Takes one digit, as the text has room for no more. Notes made with different digits can be told
 * apart by their time alone.
 */
const at = (second: number) => ({ created: `2026-12-31T10:00:0${second}.123Z` });
/**
 * Shared by several notes, so it tells none of them apart.
 */
const IMPORTED = { created: "2026-12-31T10:00:09.000Z" };

// The last column says whether the path must be hidden afterwards. A time that only hidden notes
// have is enough, even with a new body. The time of the imported notes also belongs to a visible
// one, so there time and body together decide: "geheim" is recognized and "offen" is not.
test.each<[string, string, string, boolean]>([
  [
    "a hidden note with a new name and more text",
    "Haus/Neu/a.md",
    note(at(1), "Konto, mehr"),
    true,
  ],
  ["one in the place of another note", "Haus/Offen/Plan.md", note(at(1), "Konto"), true],
  ["one that was deleted here", "Haus/Neu/b.md", note(at(2), "Brief"), true],
  ["one whose head tells no time", "Haus/Neu/c.md", "Tagebuch", true],
  ["another note that has changed", "Haus/Offen/Plan.md", note(at(3), "Plan, mehr"), false],
  ["one that has lost the tag which hid it", "Haus/Offen/frei.md", note(at(4), "frei"), false],
  ["one of many that were made at once", "Haus/Offen/d.md", note(IMPORTED, "offen"), false],
  ["the hidden one of them", "Haus/Offen/e.md", note(IMPORTED, "geheim"), true],
])("a text from another device, %s", async (_what, relPath, text, isHidden) => {
  const wiki = createTestWiki({
    "Haus/Geld/Konto.md": note(at(1), "Konto"),
    "Haus/Geld/Brief.md": note(at(2), "Brief"),
    "Haus/Geld/Import.md": note(IMPORTED, "geheim"),
    "Haus/Offen/Tagebuch.md": "Tagebuch",
    "Haus/Offen/Plan.md": note(at(3), "Plan"),
    "Haus/Offen/Import.md": note(IMPORTED, "offen"),
    "Haus/Offen/frei.md": note({ ...at(4), tags: "[privat]" }, "frei"),
  });
  const notes = ["Haus/Offen/Tagebuch.md"];
  writeAccessRules(wiki.path, normalizeRules({ folders: ["Haus/Geld"], tags: ["privat"], notes }));
  // Its text is now found in the trash only, under a former path that the rule for the category
  // still covers.
  deleteEntry(wiki.path, "Haus/Geld/Brief.md");
  await followHiddenTexts(wiki.path)(relPath, Buffer.from(text));
  // Asks with the path alone, so only a rule for a folder or a note counts here, not a tag in the
  // text.
  expect(isBlocked({ relPath }, readAccessRules(wiki.path))).toBe(isHidden);
});

test("a hidden text that was away for a while comes back hidden", async () => {
  const wiki = createTestWiki({ "Haus/Geld/Konto.md": note(at(1), "Konto") });
  writeAccessRules(wiki.path, normalizeRules({ folders: ["Haus/Geld"] }));
  await followHiddenTexts(wiki.path)("Haus/Geld/Konto.md", Buffer.from("anderes"));
  // Now the text of "Konto" is nowhere in the wiki; only what the first callback remembered can
  // still recognize it.
  wiki.write("Haus/Geld/Konto.md", "anderes");
  const relPath = "Haus/Offen/Giro.md";
  await followHiddenTexts(wiki.path)(relPath, Buffer.from(note(at(1), "Konto")));
  expect(isBlocked({ relPath }, readAccessRules(wiki.path))).toBe(true);
});

test("what another device adds to a category that it is renaming is hidden like the others", async () => {
  const wiki = createTestWiki({ "Haus/Geld/Konto.md": note(at(1), "Konto") });
  // The first one may have been known by its size already.
  writeAccessRules(
    wiki.path,
    normalizeRules({ folders: ["Haus/Geld"], notes: ["Haus/Bank/Giro.md"] }),
  );
  // One callback for both texts, because it keeps in mind which folders were new.
  const follow = followHiddenTexts(wiki.path);
  await follow("Haus/Bank/neu.md", Buffer.from("neu"));
  // From here on the folder exists, so only the callback still knows that "Bank" came with these
  // texts.
  wiki.write("Haus/Bank/neu.md", "neu");
  // "Giro" has a rule of its own already, but its known text must still hide the whole new
  // category, and with it the note that came before.
  await follow("Haus/Bank/Giro.md", Buffer.from(note(at(1), "Konto")));
  expect(isBlocked({ relPath: "Haus/Bank/neu.md" }, readAccessRules(wiki.path))).toBe(true);
});
