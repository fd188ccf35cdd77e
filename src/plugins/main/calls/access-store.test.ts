/*
 * Takes a small wiki through renames, moves, trash, undo and tag changes, and checks that the
 * rules which hide notes from plugins go along. `start` sets up the wiki, its rules, the request
 * handlers and the plans, and `visible` tells what a plugin would get at that moment. The big
 * table shares one test body that keeps looking while a change is still running, so a gap of a
 * single turn counts as well. The later tests look at the stored rules themselves: after a
 * failure, after moves on another device, and in a wiki that opens in another folder. The rules
 * are kept in the temporary profile, by the folder of the wiki.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { serveRequests } from "../../../bridge/main/test-requests";
import type { ProjectConfig } from "../../../wiki/common/records";
import { setUserDataFolder } from "../../../wiki/main/app-state";
import { keepWikiRules, setEntryRules, withItsRules } from "../../../wiki/main/entry-rules";
import { filesystemRequests } from "../../../wiki/main/filesystem-requests";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { createTestWiki, note, type TestWiki } from "../../../wiki/main/test-wiki";
import { createStructureOps } from "../changes/structure-ops";
import { filterVisible, normalizeRules } from "./access-rules";
import {
  accessRules,
  followMovesElsewhere,
  readAccessRules,
  withCurrentRules,
  writeAccessRules,
} from "./access-store";

const profile = mkdtempSync(join(tmpdir(), "vrelka-access-"));
/**
 * Each of these gets a rule of its own in `start`, so a change to many notes has to carry forty
 * rules along and not just one for their category.
 */
const DIARIES = Array.from({ length: 40 }, (_, day) => `Haus/Offen/Tag ${day}.md`);

beforeAll(() => {
  setUserDataFolder(profile);
  // Registers the hooks through which the wiki reports new paths and tags; the rules could not
  // follow a rename without them.
  setEntryRules(accessRules);
});
afterAll(() => rmSync(profile, { recursive: true }));

/**
 * The word "geheim" marks what must stay hidden: "Konto" is hidden by its category and the diaries
 * by their own rules. "Plan" and "Liste" remain, so a plugin sees exactly two notes at the start.
 */
function start() {
  const secret = note({ title: "x" }, "geheim\n");
  const wiki = createTestWiki({
    ".wiki-config.json": "{}",
    "Haus/Geld/Konto.md": secret,
    "Haus/Offen/Plan.md": note({ title: "Plan" }),
    "Arbeit/Ablage/Liste.md": note({ title: "Liste" }),
    ...Object.fromEntries(DIARIES.map((path) => [path, secret])),
  });
  writeAccessRules(wiki.path, normalizeRules({ folders: ["Haus/Geld"], notes: DIARIES }));
  const answers = filesystemRequests({
    requireOpenWiki: () => wiki.path,
    openFolder: async () => {},
    runExclusiveSyncMutation: (operation) => operation(),
  });
  const request = serveRequests(answers, { requireOpenWiki: () => wiki.path });
  const plans = createStructureOps({ getProjectPath: () => wiki.path });
  return { wiki, request, plans };
}

/**
 * Reads documents and rules anew at each call and without a pause between them, so both belong to
 * the same moment.
 */
const visible = ({ path }: TestWiki) =>
  filterVisible(getSearchDocuments(path), readAccessRules(path));

/**
 * The fallback only satisfies the type checker, since the list has forty entries.
 */
const DIARY = DIARIES[0] ?? "";

type Application = ReturnType<typeof start>;
/**
 * The name completes the title of the test, and the function gets an application of its own.
 */
type Change = [name: string, change: (application: Application) => Promise<unknown>];

test.each<Change>([
  ["a category", ({ request }) => request("fs:renameEntry", "Haus/Geld", "Finanzen")],
  ["its main category", ({ request }) => request("fs:renameEntry", "Haus", "Heim")],
  ["a moved category", ({ request }) => request("fs:moveEntry", "Haus/Geld", "")],
  ["a note", ({ request }) => request("fs:renameEntry", DIARY, "Montag")],
  ...["Haus/geld", "haus/Geld"].map(
    (path): Change => [
      `${path}, which differs from a hidden category in the case of letters`,
      ({ wiki, request }) => {
        // Where the file system ignores case this is the hidden category itself, elsewhere a
        // second one beside it. The text is "offen", so seeing this note is no failure.
        wiki.write(`${path}/Liste.md`, "offen");
        return request("fs:renameEntry", path, "Finanzen");
      },
    ],
  ),
  [
    "many notes, and back",
    async ({ request }) => {
      const snapshot = await request("fs:collectNoteSnapshots", DIARIES);
      const { changed, results } = await request("fs:applyBatchMove", snapshot, "Arbeit/Ablage");
      // Without this check the test would also pass if nothing had been moved at all.
      expect(changed).toBe(DIARIES.length);
      await request("fs:undoBatchMove", results as never);
    },
  ],
  ...["", "from the trash"].map(
    (name): Change => [
      `a category with a note that only its head hides ${name}`,
      async ({ wiki, request }) => {
        // These rules hide "Liste" only by the "Privat" in its head, as its path lies in "Arbeit".
        // The rename gives it a head with the new category, so the rule has to pass to its path
        // before that.
        writeAccessRules(wiki.path, normalizeRules({ folders: ["Haus", "Privat"] }));
        wiki.write("Arbeit/Ablage/Liste.md", "---\ncategory: Privat\n---\ngeheim");
        if (!name) return request("fs:renameEntry", "Arbeit", "Firma");
        const { trashRelPath } = await request("fs:deleteEntry", "Arbeit");
        return request("fs:restoreFromTrash", trashRelPath);
      },
    ],
  ),
  [
    "a note from the trash whose name is taken",
    async ({ wiki, request }) => {
      const { trashRelPath } = await request("fs:deleteEntry", DIARY);
      // The former path is taken now, so the diary has to come back under another one, and its
      // rule has to reach that one too.
      wiki.write(DIARY, "neu");
      await request("fs:restoreFromTrash", trashRelPath);
    },
  ],
  ...["Geld", "geld"].map(
    (name): Change => [
      `a category from the trash, after a later one called ${name} got another name`,
      async ({ request }) => {
        const { trashRelPath } = await request("fs:deleteEntry", "Haus/Geld");
        await request("fs:createSubCategory", "Haus", name);
        // The rule goes along to "Finanzen", but the deleted category still needs it at
        // "Haus/Geld", where the last step brings it back.
        await request("fs:renameEntry", `Haus/${name}`, "Finanzen");
        expect(await request("fs:restoreFromTrash", trashRelPath)).toEqual({
          relPath: "Haus/Geld",
        });
      },
    ],
  ),
  [
    "what a plan moved, hidden since, when the plan is taken back",
    async ({ wiki, plans }) => {
      const { relPath } = plans.renameEntry("Arbeit/Ablage", "Archiv");
      // The rule is made only after the plan has moved the category, so it names "Archiv" alone.
      // Taking the plan back must carry it to "Ablage", a place that no rule has named before.
      writeAccessRules(wiki.path, normalizeRules({ folders: ["Haus", relPath] }));
      wiki.write("Arbeit/Archiv/Liste.md", "geheim");
      plans.takeBack(relPath, "Arbeit/Ablage", { kind: "place" });
      expect(visible(wiki)).toEqual([]);
    },
  ],
  [
    "a renamed tag",
    async ({ wiki, request }) => {
      for (const path of ["Haus/Geld/Konto.md", ...DIARIES]) {
        wiki.write(path, "---\ntags: [privat]\n---\ngeheim");
      }
      // Replaces all rules by one for a tag, so nothing but the tag hides these 41 notes. The rule
      // is spelt with a capital and the notes are not.
      writeAccessRules(wiki.path, normalizeRules({ tags: ["Privat"] }));
      const snapshot = await request("fs:collectNotesByTags", ["privat"]);
      const operation = { type: "rename", from: "privat", to: "eigenes" } as const;
      const { changed } = await request("fs:applyTagOperation", operation, snapshot);
      expect(changed).toBe(1 + DIARIES.length);
    },
  ],
  [
    "text that goes beside its note",
    ({ request }) => request("fs:writeNoteAnew", DIARY, "geheim", {}),
  ],
])("a new name opens nothing that is hidden from plugins: %s", async (_name, change) => {
  const application = start();
  let isDone = false;
  // Not awaited yet, so that the loop below can look in between. `finally` sets the flag after a
  // failure too; otherwise the loop would never end.
  const changing = change(application).finally(() => {
    isDone = true;
  });
  // Gathers paths over all looks: a note that was visible for one turn only is still found at the
  // end.
  const seen = new Set<string>();
  const look = () => {
    const read = visible(application.wiki).filter(({ body }) => body.includes("geheim"));
    for (const { relPath } of read) seen.add(relPath);
  };
  // A plugin can ask whenever the change lets others take their turn.
  for (; !isDone; await setImmediate()) look();
  await changing;
  // The change may have ended after the last look of the loop.
  look();
  expect([...seen]).toEqual([]);
});

// The first move loses its common end "Konto.md" and counts as "Haus/Geld" becoming
// "Haus/Finanzen". The second loses "Geld/Konto.md", which leaves "Haus" becoming "Heim", and so
// the rule reaches "Heim/Geld".
test.each([
  // Of a renamed category, something not yet sent may have been left behind.
  [[{ oldRelPath: "Haus/Geld/Konto.md", newRelPath: "Haus/Finanzen/Konto.md" }], "Haus/Finanzen"],
  [[{ oldRelPath: "Haus/Geld/Konto.md", newRelPath: "Heim/Geld/Konto.md" }], "Heim/Geld"],
  [[{ oldRelPath: "Haus", newRelPath: "Heim" }], "Heim/Geld"],
])("what another device moves as %j is hidden in %s before it arrives", (moves, folder) => {
  const { wiki } = start();
  followMovesElsewhere(wiki.path, moves);
  // The former folder keeps its rule, because nothing has been moved here yet.
  expect(readAccessRules(wiki.path).folders).toEqual(["Haus/Geld", folder]);
});

test("a rule follows to the new name alone, and one whose note is gone stays", async () => {
  const { wiki, request } = start();
  writeAccessRules(wiki.path, normalizeRules({ folders: ["Haus/Geld"], notes: [DIARY] }));
  // Only the case of a letter changes, and still just one rule may be left, in the new spelling.
  await request("fs:renameEntry", "Haus/Geld", "geld");
  expect(readAccessRules(wiki.path).folders).toEqual(["Haus/geld"]);
  await request("fs:renameEntry", "Haus/geld", "Finanzen");
  // The note can come back from the trash, so its rule has to outlive it.
  await request("fs:deleteEntry", DIARY);
  expect(readAccessRules(wiki.path)).toEqual({
    ...{ folders: ["Haus/Finanzen"], tags: [], notes: [DIARY] },
  });
});

test("a move that fails leaves the rules as they were", () => {
  const { wiki } = start();
  const rules = normalizeRules({ folders: ["Geld"], notes: ["Haus/Geld/Konto.md"] });
  writeAccessRules(wiki.path, rules);
  const fail = () => {
    throw new Error("schreibgeschützt");
  };
  // The error has to reach the caller, and whatever was added for "Haus/Neu" has to be gone
  // afterwards.
  expect(() => withItsRules(wiki.path, "Haus/Geld", "Haus/Neu", fail)).toThrow("schreibgeschützt");
  expect(readAccessRules(wiki.path)).toEqual(rules);
});

test("what another device still sends to the old name of a category is hidden there", async () => {
  const { wiki, request } = start();
  // With sync set up, the rule for the old name has to stay beside the new one; without it, as in
  // the tests above, the rule leaves the old name.
  wiki.write(".wiki-config.json", '{"sync":{"url":"https://example.org/wiki"}}');
  await request("fs:renameEntry", "Haus/Geld", "Finanzen");
  wiki.write("Haus/Geld/neu.md", "geheim");
  expect(visible(wiki).map(({ relPath }) => relPath)).not.toContain("Haus/Geld/neu.md");
});

test("a wiki that opens in another folder hides there what it has ever hidden, and no other wiki does", async () => {
  const { wiki, request } = start();
  // A wiki is recognized by the time it was made, whatever folder it lies in.
  const [own, other] = [{ created: "2026-01-02T03:04:05.678Z" }, { created: "2026-02-03" }];
  keepWikiRules(wiki.path, own);
  await request("fs:renameEntry", "Haus/Geld", "Finanzen");
  const foldersIn = (folder: string, config: ProjectConfig) => {
    keepWikiRules(folder, config);
    return readAccessRules(folder).folders;
  };
  // This folder has no rules yet, so it takes those stored for the same wiki: the present ones
  // first, then those for places that entries have left.
  expect(foldersIn("/backup", own)).toEqual(["Haus/Finanzen", "Haus/Geld"]);
  expect(foldersIn("/other", other)).toEqual([]);
  // Its folder has gone elsewhere, and another wiki came in its place.
  writeAccessRules("/backup", normalizeRules({}));
  // The entry for this folder is set aside under the time of the first wiki. As the rules of
  // "/backup" have just been emptied, "/elsewhere" can only get "Haus/Finanzen" from there.
  foldersIn(wiki.path, other);
  expect(foldersIn("/elsewhere", own)).toContain("Haus/Finanzen");
});

test("whoever read the notes while an entry moved on with its rules reads them again", async () => {
  const { wiki, request } = start();
  let reads = 0;
  const answer = await withCurrentRules(async () => {
    const rules = readAccessRules(wiki.path);
    reads += 1;
    // Only in the first round: a rename in each round would make `withCurrentRules` ask for ever.
    if (reads === 1) await request("fs:renameEntry", "Haus/Geld", "Finanzen");
    return filterVisible(getSearchDocuments(wiki.path), rules).length;
  });
  // Two rounds, and the two open notes. The rules read before the rename would have let "Konto"
  // through as a third.
  expect([reads, answer]).toEqual([2, 2]);
});
