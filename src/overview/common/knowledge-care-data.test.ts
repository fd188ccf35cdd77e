/*
 * Runs the whole search for care issues over little wikis given as titles and texts. Each entry
 * becomes a note and a document with the same path, by which the search joins the two. Notes get a
 * tag unless a test overrides it, so that they don't turn up as untagged by accident.
 */
import { expect, test } from "vitest";
import type { FrontMatter, NoteNode, SearchDocument } from "../../wiki/common/records";
import { buildKnowledgeCareViewModel } from "./knowledge-care-data";

/** Notes by title: their text, and front matter beside tags. */
function careOf(wiki: Record<string, string | [body: string, frontmatter: FrontMatter]>) {
  const notes: NoteNode[] = [];
  const documents: SearchDocument[] = [];
  for (const [title, given] of Object.entries(wiki)) {
    const [body, frontmatter] = typeof given === "string" ? [given, {}] : given;
    const name = `${title}.md`;
    // The folder right above the file, "Alt", serves as category when the front matter names none.
    const relPath = `Projekte/Alt/${name}`;
    notes.push({
      type: "note",
      name,
      relPath,
      frontmatter: { title, tags: ["a"], ...frontmatter },
    });
    documents.push({ relPath, title, body } as SearchDocument);
  }
  return buildKnowledgeCareViewModel({ notes, documents });
}

test.each([
  ["another spelling of the title", "[[anna ]] und [[Anna|sie]]", []],
  ["code, also after a fence that stays open", "`[[Plan]]`\n```\n[[Plan]]", []],
  ["no target or no text", "[[ ]] [[A|]] [[]]", []],
  ["one target in three forms", "[[Plan]] [[plan|den Plan]] [[Plan]]", ["[[Plan]] Plan"]],
  ["a bar in the text", "[[Weg|B|C]]", ["[[Weg|B|C]] B|C"]],
])("links of a note: %s", (_case, body, broken) => {
  // Anna is the only note, so links to her are known. Spellings of one missing target merge into
  // the first.
  const { brokenLinks } = careOf({ Anna: body });
  expect(brokenLinks.map(({ syntax, displayText }) => `${syntax} ${displayText}`)).toEqual(broken);
});

test("the most needed missing notes come first", () => {
  // "plan" and "Plan" are one target needed by two notes, so both entries lead with 2, ordered by
  // source title.
  const { brokenLinks } = careOf({ C: "[[Plan]]", B: "[[Ablage]]", A: "[[plan]] [[Zeit]]" });
  expect(
    brokenLinks.map(({ target, sourceTitle, targetNoteCount }) => [
      target,
      sourceTitle,
      targetNoteCount,
    ]),
  ).toEqual([
    ["plan", "A", 2],
    ["Plan", "C", 2],
    ["Ablage", "B", 1],
    ["Zeit", "A", 1],
  ]);
});

test("archived notes are known targets, and are not listed", () => {
  // The missing tags and broken link of "Alt" go unlisted, yet the link from "Neu" finds it.
  const care = careOf({ Alt: ["[[Fehlt]]", { archived: true, tags: [] }], Neu: "[[Alt]]" });
  expect(care).toEqual({ brokenLinks: [], notesWithoutTags: [], emptyNotes: [] });
});

test("notes without tags and without text are listed by title", () => {
  const care = careOf({
    "Notiz 10": ["\n \n", { tags: [" "] }],
    "notiz 2": ["", { tags: "kein", category: "Eigene" }],
    "Notiz 1": "# Text",
  });
  // One list serves both checks: a blank tag or a tag text outside a list counts as no tag, and
  // white space as no text.
  const expected = [
    { relPath: "Projekte/Alt/notiz 2.md", title: "notiz 2", category: "Eigene" },
    { relPath: "Projekte/Alt/Notiz 10.md", title: "Notiz 10", category: "Alt" },
  ];
  expect(care).toEqual({ brokenLinks: [], notesWithoutTags: expected, emptyNotes: expected });
});
