/*
 * Runs the note functions on temporary wikis that createTestWiki fills from a record of paths and
 * texts. Many tests compare the stored file as well as the answer, because a note from another
 * program must keep whatever the caller did not change. Versions that one call answers go into
 * later saves, which is how a conflict is provoked. The last test writes the same note twice, and
 * its second half depends on the first.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import { tMain } from "../../i18n/main/i18n-main";
import { NOTE_CONFLICT_MARKER } from "../common/notes";
import { noteBodyVersion, readNoteRaw, writeNoteRaw } from "./note-files";
import {
  createMainCategory,
  createNote,
  createSubCategory,
  readNote,
  resolveTemplateVariables,
  writeNote,
  writeNoteAnew,
} from "./notes";
import { createTestWiki } from "./test-wiki";

const NOTE = "A/B/n.md";
const wikiWith = (text: string) => createTestWiki({ [NOTE]: text });
/**
 * Hands back the result when nothing throws, so a call that wrongly succeeds does not match the
 * expected code. An error without a code yields its message.
 */
const codeOf = (run: () => unknown) => {
  try {
    return run();
  } catch (error) {
    return (error as { code?: string }).code ?? (error as Error).message;
  }
};

describe("reading", () => {
  // The columns are name, stored text, expected front matter and expected body. In the second row
  // three line breaks follow the closing hyphens: two belong to the separation and one stays in
  // the body. Tags lose outer blanks and empty parts; 5 becomes a text, while a map and null are
  // dropped.
  it.each([
    ["front matter and text", "---\na: 1\n---\nText", { a: 1 }, "Text"],
    ["one empty line between them", "---\na: 1\n---\n\n\nText", { a: 1 }, "\nText"],
    ["Windows line breaks", "---\r\na: 1\r\n---\r\n\r\nText\r\n", { a: 1 }, "Text\r\n"],
    ["a byte-order mark", "\ufeff---\na: 1\n---\nText", { a: 1 }, "Text"],
    ["no front matter", "\nText", {}, "Text"],
    ["an empty block", "---\n---\nText", {}, "Text"],
    ["nothing", "", {}, ""],
    ["a line of five hyphens", "-----\na: 1\n-----\n", {}, "-----\na: 1\n-----\n"],
    ["a block that never closes", "---\na: 1\n", {}, "---\na: 1\n"],
    ["a sentence between rules", "---\nEinleitung\n---\nText", {}, "---\nEinleitung\n---\nText"],
    ["tags as a text", "---\ntags: a, b,,c\n---\n", { tags: ["a", "b", "c"] }, ""],
    ["odd tags", "---\ntags: [' a ', '', 5, {x: y}, ~]\n---\n", { tags: ["a", "5"] }, ""],
    ["a number for tags", "---\ntags: 5\n---\n", { tags: [] }, ""],
  ])("%s", (_name, text, frontmatter, body) => {
    const wiki = wikiWith(text);
    const version = noteBodyVersion(body);
    expect(readNote(wiki.path, NOTE)).toEqual({ relPath: NOTE, frontmatter, body, version });
  });

  it("shows a note with broken front matter whole and never writes it", () => {
    const text = "---\na: 1\n  b: 2\n---\nText";
    const wiki = wikiWith(`\ufeff${text}`);
    expect(readNote(wiki.path, NOTE)).toMatchObject({
      frontmatter: {},
      body: text,
      invalidFrontmatter: true,
      frontmatterError: expect.stringContaining("line"),
    });
    // The version is wrong too, but the front matter is checked first, so the caller is not told
    // of a conflict.
    expect(codeOf(() => writeNote(wiki.path, NOTE, "x", null, "old"))).toBe("INVALID_FRONTMATTER");
    expect(codeOf(() => writeNoteRaw(join(wiki.path, NOTE), {}, "x"))).toBe("INVALID_FRONTMATTER");
    expect(wiki.read(NOTE)).toBe(`\ufeff${text}`);
  });

  it.each([
    ["in another encoding", "notUtf8", "---\ntitle: Caf\xe9\n---\n", "Text"],
    ["with a NUL character", "holdsNul", "---\ntitle: Beet\n---\n", "Te\0xt"],
  ] as const)("shows a note %s and never writes it", (_name, damage, head, body) => {
    const wiki = wikiWith("");
    // In latin1 each character becomes one byte, so the é is stored as a lone E9, which is not
    // valid UTF-8.
    const bytes = Buffer.from(head + body, "latin1");
    writeFileSync(join(wiki.path, NOTE), bytes);
    // Here the head is cut off although the front matter counts as invalid, unlike the broken
    // block above, whose whole text becomes the body.
    const shown = { body, damage, invalidFrontmatter: true };
    expect(readNote(wiki.path, NOTE)).toMatchObject(shown);
    expect(() => writeNote(wiki.path, NOTE, "x")).toThrow(
      expect.objectContaining({
        code: "INVALID_FRONTMATTER",
        message: tMain(`err.fs.${damage}`),
      }),
    );
    expect(readFileSync(join(wiki.path, NOTE))).toEqual(bytes);
  });

  it("refuses front matter that is a program", () => {
    const wiki = wikiWith("---js\n{ a: 1 }\n---\nText");
    // A language name after the hyphens makes even reading throw, instead of showing the note as
    // damaged.
    expect(() => readNote(wiki.path, NOTE)).toThrow("Frontmatter-Engine nicht erlaubt.");
    expect(() => writeNote(wiki.path, NOTE, "x")).toThrow("Frontmatter-Engine nicht erlaubt.");
  });
});

describe("saving", () => {
  // Parsing these values and writing them anew could change them: 01067 can lose its zero and 1.10
  // its last digit, and the comment would go. The body holds $& and $1, which a replacement by
  // string would expand.
  const foreign = `---
# Aus einem anderen Programm
plz: 01067
v: 1.10
d: 2024-01-05
f: yes
leer:
"": ohne Namen
tags: 5
nested: { b: [1, 007],   a: ~ }
modified: 2020-01-01
---

--- Text $& \`$1\`
`;

  it("pins a foreign note without changing anything else", () => {
    const wiki = wikiWith(foreign);
    const before = readNote(wiki.path, NOTE);
    const written = writeNote(wiki.path, NOTE, null, { pinned: true });
    expect(written.version).toBe(before.version);
    expect(written.frontmatter).toEqual({
      ...before.frontmatter,
      modified: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]+Z$/),
      pinned: true,
    });
    // A changed key keeps its line and a new one goes to the end. The line tags: 5 stays as well,
    // although reading answers an empty list for it.
    expect(wiki.read(NOTE)).toBe(
      foreign.replace(
        "modified: 2020-01-01",
        `modified: "${written.frontmatter.modified}"\npinned: true`,
      ),
    );
    // In the file leer holds null already; a null in the patch must still remove the key.
    writeNote(wiki.path, NOTE, undefined, { pinned: null, leer: null });
    expect(wiki.read(NOTE)).not.toMatch(/pinned|leer/);
  });

  it.each([
    "",
    "\n",
    "\n\nText",
    "---\na: 1\n---\n",
    "---\n",
    "\ufeffText",
    "\r\nText",
    "$& $1 $$",
  ])("keeps the text %j exactly", (body) => {
    for (const text of ["", "Text", "\nText", "---\na: 1\n---", "---\r\na: 1\r\n---\r\n\r\nText"]) {
      const wiki = wikiWith(text);
      const { version } = writeNote(wiki.path, NOTE, body);
      expect(readNote(wiki.path, NOTE)).toMatchObject({ body, version });
      // writeNote takes its version from the file it reads back, so this equality shows that no
      // character of the body changed on the way.
      expect(version).toBe(noteBodyVersion(body));
    }
  });

  it("turns tags that were a text into a list", () => {
    const wiki = wikiWith("---\ntags: a, b\n---\n");
    writeNote(wiki.path, NOTE, null, { title: "x" });
    expect(wiki.read(NOTE)).toContain("tags:\n  - a\n  - b\n");
  });

  it("refuses to overwrite a text that the caller has not seen", () => {
    const wiki = wikiWith("Text");
    const { version } = readNote(wiki.path, NOTE);
    // Pinning changes no text, so the same version still serves for the next save. That one
    // replaces the text, and from then on the version is outdated.
    writeNote(wiki.path, NOTE, null, { pinned: true }, version);
    const next = writeNote(wiki.path, NOTE, "Neu", null, version);
    const message = NOTE_CONFLICT_MARKER + tMain("err.fs.noteConflict");
    expect(() => writeNote(wiki.path, NOTE, "Alt", null, version)).toThrow(message);
    expect(codeOf(() => writeNote(wiki.path, NOTE, "Alt", null, ""))).toBe("NOTE_CONFLICT");
    writeNote(wiki.path, NOTE, "Ende", null, next.version);
    expect(readNote(wiki.path, NOTE).body).toBe("Ende");
  });

  it("never creates a note", () => {
    expect(codeOf(() => writeNote(createTestWiki().path, NOTE, "x"))).toBe("ENOENT");
  });

  it("keeps the key __proto__ of a foreign note", () => {
    // Assigning to __proto__ on a plain object would set its prototype and lose the key. writeNote
    // goes through a Map and Object.fromEntries, which makes it an own property.
    const wiki = wikiWith("---\n__proto__: x\nconstructor: y\n---\n");
    writeNote(wiki.path, NOTE, null, { pinned: true });
    expect(wiki.read(NOTE)).toMatch(/^---\n__proto__: x\nconstructor: y\npinned: true\nmodified: /);
    expect(Object.keys(readNoteRaw(join(wiki.path, NOTE)).frontmatter)).toContain("__proto__");
  });
});

describe("creating", () => {
  it("makes categories under free, safe names", () => {
    const { path } = createTestWiki({ "A/B/n.md": "" });
    expect(createMainCategory(path, "Rezepte")).toEqual({ relPath: "Rezepte", name: "Rezepte" });
    expect(createMainCategory(path, "Rezepte").relPath).toBe("Rezepte 2");
    expect(createMainCategory(path).name).toBe("Neues Thema");
    // A name of blanks is not empty, so the default is not taken and sanitizeName supplies its
    // own. The empty name below does get the default.
    expect(createMainCategory(path, "   ").name).toBe("Unbenannt");
    expect(createSubCategory(path, "A", "constructor").relPath).toBe("A/constructor");
    expect(createSubCategory(path, "A", "").name).toBe("Neue Unterkategorie");
    for (const parent of ["A/B", "A/B/n.md", "gone"]) {
      expect(() => createSubCategory(path, parent, "x")).toThrow(tMain("err.fs.invalidMain"));
    }
    // The root is refused earlier, when the path is resolved, hence the other message.
    expect(() => createSubCategory(path, "", "x")).toThrow(tMain("err.fs.invalidWikiPath"));
  });

  it("makes notes only in a sub-category, under a free name and with the title as typed", () => {
    const { path } = createTestWiki({ "A/B/n.md": "" });
    const first = createNote(path, "A/B", " Plan: Q1/Q2 ");
    expect(first).toEqual({
      relPath: "A/B/Plan Q1Q2.md",
      frontmatter: {
        title: "Plan: Q1/Q2",
        tags: [],
        category: "B",
        mainCategory: "A",
        created: expect.any(String),
        modified: first.frontmatter.created,
      },
    });
    expect(readNote(path, first.relPath)).toMatchObject({ ...first, body: "# Plan: Q1/Q2\n\n" });
    expect(createNote(path, "A/B", "Plan: Q1/Q2").relPath).toBe("A/B/Plan Q1Q2 2.md");
    expect(createNote(path, "A/B", "  ").relPath).toBe("A/B/Neue Notiz.md");
    for (const place of ["A", "A/B/n.md", "A/gone"]) {
      expect(() => createNote(path, place, "x")).toThrow(tMain("err.fs.noteOnlyInSub"));
    }
  });

  it("takes tags, extra front matter and a literal text", () => {
    const { path } = createTestWiki({ "A/B/n.md": "" });
    const origin = { type: "web", url: "https://example.org/?a=1" };
    // Tags are trimmed before duplicates go, so the two forms of a count once. The number 5 is
    // dropped here, whereas reading turns it into a text.
    const { relPath, frontmatter } = createNote(path, "A/B", "x", "{title}", {
      literalBody: true,
      tags: ["a", " ", "a ", "b", 5],
      frontmatterPatch: { origin, title: "no", tags: ["no"] },
    });
    expect(Object.keys(frontmatter)[0]).toBe("origin");
    expect(readNote(path, relPath)).toMatchObject({
      frontmatter: { origin, title: "x", tags: ["a", "b"] },
      body: "{title}",
    });
  });

  it("fills in template variables", () => {
    // Months count from 0, so this is 5 January in local time; its single digits exercise the
    // padding.
    vi.useFakeTimers({ now: new Date(2025, 0, 5, 9, 7) });
    const template = "Erstellt am {date} um {time}: {title} {foo} {year}";
    expect(resolveTemplateVariables(template, "$& Idee")).toBe(
      "Erstellt am 05.01.2025 um 09:07: $& Idee {foo} 2025",
    );
    vi.useRealTimers();
  });
});

it("text that its note can't take comes into its place, or beside what stands there", () => {
  const wiki = createTestWiki({ "A/B/other.md": "" });
  const header = { title: "Rosen", tags: ["garten"], created: "2025" };
  const write = () => writeNoteAnew(wiki.path, "C/D/n.md", "Text", header);
  expect(write()).toMatchObject({
    relPath: "C/D/n.md",
    frontmatter: header,
    version: noteBodyVersion("Text"),
  });
  // The same call now finds its place taken, so the number goes to the file name and to the title.
  expect(write()).toMatchObject({
    relPath: "C/D/n 2.md",
    frontmatter: { ...header, title: "Rosen 2" },
  });
});
