/*
 * Hands over typed text for a note in a real wiki folder, lets something happen to the note or its
 * wiki, then ends the page and looks at what lies on disk. The text under test sits in one module
 * variable that all tests share, and each test leaves it empty again through `saveUnsavedText`.
 */
import { renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import { setUserDataFolder } from "./app-state";
import { readNote, writeNote } from "./notes";
import { forgetNoteBeside, listNotesBeside } from "./notes-beside";
import { createTestWiki, note, type TestWiki } from "./test-wiki";
import {
  forgetUnsavedText,
  keepUnsavedText,
  moveUnsavedText,
  saveTextOfBefore,
  saveUnsavedText,
  settleUnsavedText,
} from "./unsaved-text";

const NOTE = "A/B/n.md";
const CONFIG = ".wiki-config.json";

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});

/**
 * Takes the version stored at the moment of the call, so a later change by others no longer
 * matches it.
 */
const keep = ({ path }: TestWiki, body: string) =>
  keepUnsavedText(path, NOTE, body, readNote(path, NOTE).version);

/** As the page saves, with `meanwhile` while the save is on its way. */
const save = ({ path }: TestWiki, body: string, meanwhile = () => {}) =>
  settleUnsavedText(path, NOTE, async () => {
    // The version is read before `meanwhile` runs: text handed over in between has to go on from
    // the save that is still under way.
    const { version } = readNote(path, NOTE);
    meanwhile();
    return writeNote(path, NOTE, body, null, version);
  });

it.each<[string, (wiki: TestWiki) => unknown, Record<string, string>]>([
  ["into its note", () => {}, { [NOTE]: "typed" }],
  ["nowhere once it is given up", forgetUnsavedText, { [NOTE]: "old" }],
  ["nowhere once it is saved", (wiki) => save(wiki, "newer"), { [NOTE]: "newer" }],
  [
    "over a save that it goes on from",
    (wiki) => save(wiki, "typed", () => keep(wiki, "typed on")),
    { [NOTE]: "typed on" },
  ],
  [
    "beside a note that another program has changed",
    (wiki) => wiki.write(NOTE, "theirs"),
    { [NOTE]: "theirs", "A/B/n 2.md": "typed" },
  ],
  [
    "once, where the note holds it already",
    (wiki) => wiki.write(NOTE, "typed"),
    { [NOTE]: "typed" },
  ],
  [
    "into a note that moved with its folder",
    ({ path }) => {
      renameSync(join(path, "A/B"), join(path, "A/C"));
      // The path "A/B/n.md" keeps its "/n.md" and becomes "A/C/n.md"; with the old path the text
      // would be written back into "A/B".
      moveUnsavedText(path, "A/B", "A/C");
    },
    { "A/C/n.md": "typed" },
  ],
  [
    "into its note again, where another device has deleted that",
    ({ path }) => rmSync(join(path, "A/B"), { recursive: true }),
    { [NOTE]: "typed" },
  ],
])("writes unsaved text %s", async (_where, happens, expected) => {
  const wiki = createTestWiki({ [CONFIG]: "{}", [NOTE]: note({ title: "Name" }, "old") });
  keep(wiki, "typed");
  await happens(wiki);
  saveUnsavedText();
  // The first call has already taken the text out of memory, so the second must not add another
  // copy.
  saveUnsavedText();
  const files = wiki.files().map((relPath) => [relPath, readNote(wiki.path, relPath).body]);
  expect(Object.fromEntries(files)).toEqual(expected);
});

it("waits with the text for a wiki that is out of reach, and writes it once", () => {
  const wiki = createTestWiki({ [CONFIG]: "{}", [NOTE]: "old" });
  setUserDataFolder(createTestWiki().path);
  keep(wiki, "typed");
  // Without its folder the wiki can't be written to, so the text goes to the waiting list in the
  // app's state.
  renameSync(wiki.path, `${wiki.path}-away`);
  saveUnsavedText();
  saveTextOfBefore(wiki.path);
  renameSync(`${wiki.path}-away`, wiki.path);
  // The attempt before failed and left the text on the list; this one writes it and clears the
  // list.
  saveTextOfBefore(wiki.path);
  expect(readNote(wiki.path, NOTE).body).toBe("typed");
  // If the text still waited, its old version would no longer match and a second note would appear
  // beside this one.
  wiki.write(NOTE, "newer");
  saveTextOfBefore(wiki.path);
  expect(wiki.files()).toEqual([NOTE]);
  expect(wiki.read(NOTE)).toBe("newer");
});

it("keeps tags and title of a note that is gone, and names it until the user has answered", () => {
  const wiki = createTestWiki({ [CONFIG]: "{}", [NOTE]: note({ title: "Name", tags: "[a]" }) });
  setUserDataFolder(join(wiki.path, ".profile"));
  keep(wiki, "typed");
  // From here on, title and tags can come only from the front matter that was taken at the
  // handover.
  rmSync(join(wiki.path, NOTE));
  saveUnsavedText();
  expect(readNote(wiki.path, NOTE).frontmatter).toMatchObject({ title: "Name", tags: ["a"] });
  // The note is back under its own path, yet still listed, because it had to be written anew.
  expect([listNotesBeside(wiki.path), listNotesBeside("/other")]).toEqual([[NOTE], []]);
  forgetNoteBeside(wiki.path, NOTE);
  expect(listNotesBeside(wiki.path)).toEqual([]);
});
