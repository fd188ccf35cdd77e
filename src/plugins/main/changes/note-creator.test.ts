/*
 * Follows a plugin's proposal for a note from the check of its fields through the user's decision
 * to the file in a test wiki. The creator gets its surroundings as functions that read the
 * variables below, so a test can change the decision, the wiki or the write access even while a
 * question is open. `beforeEach` puts all of them back.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createNote } from "../../../wiki/main/notes";
import { createTestWiki, type TestWiki } from "../../../wiki/main/test-wiki";
import type { NoteProposalDecision } from "../../common/records";
import { createPluginNoteCreator, validateProposal } from "./note-creator";

let wiki: TestWiki;
let decision: NoteProposalDecision;
let isWriteEnabled: boolean;
/**
 * No test moves it, so all refusals fall at the same moment and a pause can't run out.
 */
let time: number;
const [asked, onCreated, onFailed] = [vi.fn(), vi.fn(), vi.fn()];

const context = { pluginId: "one", pluginName: "Eins", permissions: [], networkHosts: [] };

beforeEach(() => {
  wiki = createTestWiki({ "A/B/x.md": "" });
  // The empty title leaves the plugin's own in place; "Anders" further down replaces it.
  decision = { approved: true, targetRelPath: "A/B", title: "" };
  [isWriteEnabled, time] = [true, 1];
  for (const spy of [asked, onCreated, onFailed]) spy.mockReset();
});

function makeCreator() {
  const creator = createPluginNoteCreator({
    requestConfirmation: async (request) => {
      // Runs before `decision` is returned, which is where the mocks below change things under an
      // open question.
      asked(request.proposal);
      return decision;
    },
    createNote,
    getProject: () => ({ path: wiki.path, config: null }),
    isWriteEnabled: () => isWriteEnabled,
    onCreated,
    onFailed,
    now: () => time,
  });
  return (fields: object = {}) =>
    creator.request(context, { title: "Neu", body: "Heute: {date}\r\n", ...fields });
}

test("an approved note holds the checked text, its tags and where it comes from", async () => {
  expect(await makeCreator()({ tags: ["#Rot", "rot", 5] })).toEqual({
    created: true,
    title: "Neu",
  });
  // The user is shown the text as checked: line ends unified, "#" gone, "rot" dropped as a repeat
  // of "Rot", the number left out and "KI" put in front.
  expect(asked).toHaveBeenCalledWith({
    title: "Neu",
    body: "Heute: {date}\n",
    tags: ["KI", "Rot"],
  });
  const text = wiki.read("A/B/Neu.md");
  expect(text).toContain("Heute: {date}\n");
  expect(text).toMatch(/origin:\s*\n\s*type: plugin\s*\n\s*pluginId: one/);
  expect(onCreated).toHaveBeenCalledWith(expect.objectContaining({ relPath: "A/B/Neu.md" }));
});

test("a note that can't be created is told to the user; the plugin learns no path", async () => {
  const log = vi.spyOn(console, "error").mockReturnValue();
  // The test wiki has no such folder, so creating fails after the approval.
  decision = { approved: true, targetRelPath: "Gone/C", title: "Anders" };
  await expect(makeCreator()()).rejects.toMatchObject({
    code: "CREATE_FAILED",
    message: "Die Notiz konnte nicht angelegt werden.",
  });
  expect(onFailed).toHaveBeenCalledWith({ pluginName: "Eins", title: "Anders" });
  log.mockRestore();
});

// The first two refusals don't count, as the wiki or the write access changed meanwhile. If either
// did, the pause would begin inside the loop and its last request would be rejected.
test("three refusals bring a pause, but not while write access is off or another wiki is open", async () => {
  const request = makeCreator();
  decision = { approved: false };
  const first = wiki;
  asked.mockImplementationOnce(() => {
    wiki = createTestWiki({});
  });
  expect(await request()).toEqual({ created: false });
  wiki = first;
  asked.mockImplementationOnce(() => {
    isWriteEnabled = false;
  });
  await expect(request()).rejects.toMatchObject({ code: "WRITE_DISABLED" });
  isWriteEnabled = true;
  for (let n = 0; n < 3; n += 1) expect(await request()).toEqual({ created: false });
  await expect(request()).rejects.toMatchObject({ code: "DENIED_RECENTLY" });
});

test("titles and tags hide nothing, and are cut between characters, never within one", () => {
  const rose = "🌹";
  const { title, tags } = validateProposal({
    title: ` a\t\n b\u200b${rose.repeat(70)}`,
    body: "",
    tags: [`x${rose.repeat(30)}`, "a,b\u202e"],
  });
  // A rose takes two UTF-16 units: 3 + 58 × 2 makes 119, and another would make 121. The tag
  // likewise ends at 1 + 19 × 2 = 39.
  expect(title).toBe(`a b${rose.repeat(58)}`);
  expect(tags).toEqual([`x${rose.repeat(19)}`, "a b"]);
  expect(() => validateProposal({ title: "\t ", body: "" })).toThrow("Der Titel fehlt.");
  // "ä" has two bytes in UTF-8, so these 102,401 characters come to 204,802 bytes.
  expect(() => validateProposal({ title: "a", body: "ä".repeat(102_401) })).toThrow("zu groß");
});
