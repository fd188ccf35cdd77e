/*
 * Runs plans against temporary wikis and checks that taking them back restores what the user sees.
 * Two tests draw wikis and actions from a seed and compare the whole visible state before and
 * after, while the others build small wikis by hand for one situation each, such as later plans,
 * foreign changes or a full disk. Each test goes through startPlans, which gets the wiki, a disk
 * for the records and the answers to the approval request. Starting it again with the same disk
 * stands for a restart, so an undo then has just the recorded state to work from.
 */
import { renameSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readNote } from "../../../wiki/main/notes";
import { requireProjectConfig } from "../../../wiki/main/project";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import { createTestWiki, type TestWiki } from "../../../wiki/main/test-wiki";
import { emptyTrash } from "../../../wiki/main/trash";
import { validatePlan } from "./plan-format";
import { type Disk, everything, startPlans } from "./test-plans";

/**
 * Two parents with two children each. createRandomWiki deals out the notes by position here, and
 * its icons and child order name these same folders, so a change has to be made there too.
 */
const CATEGORIES = ["A/B", "A/C", "D/E", "D/F"];
const TITLES = ["Alt", "Brot", "Café", "Dach", "Eis", "Farn", "Gras", "Hut", "Igel", "Klee"];

/** The same numbers for the same seed. */
function createRandom(seed: number) {
  // Seed 1 starts at 7920, and the first draw moves it to 382306320, so below(4) gives 0. The
  // start must not be a multiple of the modulus, since a state of 0 would stay 0. The products
  // stay below 2^53 and are thus exact.
  let state = seed * 7919 + 1;
  const below = (count: number) => {
    state = (state * 48271) % 2147483647;
    return state % count;
  };
  // The list must not be empty: below(0) is NaN, and the cast would hide the undefined that comes
  // out.
  return { below, one: <Item>(list: readonly Item[]) => list[below(list.length)] as Item };
}
type Random = ReturnType<typeof createRandom>;

function createRandomWiki({ one, below }: Random): TestWiki {
  const notes = TITLES.map((title, place) => {
    // Up to three lines, each with one link that has its own label and one in lower case, so that
    // a rename has to deal with both spellings. The order of draws is part of what a seed means:
    // moving one changes each wiki that follows.
    const links = Array.from(
      { length: below(4) },
      () => `[[${one(TITLES)}|dort]] und [[${one(TITLES).toLowerCase()}]]\n`,
    );
    const head = below(2) ? `---\ntitle: ${title}\npinned: true\n---\n` : "";
    // Place 0, 4 and 8 fall into the first category, so Alt, Eis and Igel share "A/B". The child
    // order below names Eis.md and Alt.md there.
    return [`${CATEGORIES[place % 4]}/${title}.md`, `${head}# ${title}\n${links.join("")}`];
  });
  // Icons, order, collapsed groups and scroll positions are all kept by path. A rename or move
  // that forgets one of them, or an undo that doesn't bring it back, shows up in stateOf.
  const config = {
    schemaVersion: 1,
    wikiName: "Test",
    categoryIcons: { "A/B": "b", D: "d", "D/E": "e" },
    childOrder: { "": ["D", "A"], A: ["C", "B"], D: ["E", "F"], "A/B": ["Eis.md", "Alt.md"] },
    savedCollapsedGroups: ["A/B", "D"],
    noteScrollPositions: Object.fromEntries(notes.map(([path]) => [path, { editor: 9 }])),
  };
  const files = { ".wiki-config.json": JSON.stringify(config), ...Object.fromEntries(notes) };
  return createTestWiki(files);
}

function createRandomActions({ one }: Random, wiki: TestWiki): object[] {
  const notes = wiki.files();
  // The first kind mostly picks a title that exists already, to provoke clashes, while the second
  // takes a fresh one. `n` is the number of the attempt, so names made from it don't repeat within
  // a plan.
  const kinds = [
    (n: number) => ({ type: "rename", path: one(notes), newName: one([`Neu ${n}`, ...TITLES]) }),
    (n: number) => ({ type: "rename", path: one(notes), newName: `Neu ${n}` }),
    (n: number) => ({ type: "rename", path: one(CATEGORIES), newName: `Ordner ${n}` }),
    () => ({ type: "move", path: one(notes), target: one(CATEGORIES) }),
    () => ({ type: "move", path: one(CATEGORIES), target: one(["A", "D"]) }),
    () => ({ type: "append", path: one(notes), text: `Siehe [[${one(TITLES)}]]` }),
    () => ({ type: "replace", path: one(notes), body: "Neu\n" }),
    () => ({ type: "delete", path: one([...notes, ...CATEGORIES]) }),
    (n: number) => ({ type: "create-category", name: `Leer ${n}`, parent: one(["", "A"]) }),
    () => ({ type: one(["pin", "unpin", "archive"]), path: one(notes) }),
    (n: number) => ({ type: "save-template", path: one(notes), name: `Vorlage ${n}` }),
  ];
  const actions: object[] = [];
  // Makes up to 40 attempts for at most 20 actions, so that many refusals can't keep the loop
  // going. A plan may thus be shorter.
  for (let n = 0; n < 40 && actions.length < 20; n += 1) {
    const action = one(kinds)(n);
    try {
      // Validates the candidate together with those kept so far, since an action can be fine alone
      // and still conflict with an earlier one. It throws before the push, so the kept list stays
      // valid.
      validatePlan({ actions: [...actions, action] });
      actions.push(action);
    } catch {
      // It doesn't go together with those before.
    }
  }
  return actions;
}

/** What the user sees of the wiki. */
function stateOf({ path }: TestWiki) {
  const config = requireProjectConfig(path);
  // A config without templates and one with an empty list compare as equal, as the user sees no
  // difference.
  const { categoryIcons, childOrder, noteScrollPositions, customTemplates = [] } = config;
  // A set, because the order in which groups were collapsed may differ after an undo without being
  // visible.
  const collapsed = new Set(config.savedCollapsedGroups as string[]);
  const notes = getSearchDocuments(path).map(({ relPath, title, body }) => {
    // The marks are read from the file itself. The archive time is not part of the comparison.
    const { pinned, archived } = readNote(path, relPath).frontmatter;
    return { relPath, title, body, pinned, archived };
  });
  const settings = { categoryIcons, childOrder, noteScrollPositions, collapsed, customTemplates };
  return { notes, ...settings };
}

const CONFIG = {
  ".wiki-config.json": JSON.stringify({ schemaVersion: 1, wikiName: "Test" }),
};
const textOf = ({ path }: TestWiki, relPath: string) => readNote(path, relPath).body;

const approveAll: Parameters<typeof startPlans>[2] = {
  requestApproval: async (request) => ({ approved: everything(request) }),
};

/** A sudden end leaves an earlier one of its states. */
function createDisk(): Disk & { states: unknown[] } {
  // Each write is kept instead of replacing the one before, so a test can go back to what was on
  // the disk at an earlier moment.
  const states: unknown[] = [];
  return {
    states,
    get stored() {
      return states.at(-1);
    },
    // Assigning an older state appends it again, which makes it the latest one without losing the
    // history.
    set stored(state) {
      states.push(state);
    },
  };
}

test("whatever a plan changed is as before once it is taken back, also days later", async () => {
  // SEED and PLANS narrow or widen the run: SEED=40 with PLANS=1 repeats seed 40 alone, while the
  // defaults cover seeds 1 to 15. The failure message starts with the seed for this purpose.
  const first = Number(process.env.SEED ?? 1);
  for (let seed = first; seed < first + Number(process.env.PLANS ?? 15); seed += 1) {
    const random = createRandom(seed);
    const wiki = createRandomWiki(random);
    const before = stateOf(wiki);
    const disk = createDisk();
    // Each call builds the plans anew on the same wiki and disk, as a later start of the program
    // would.
    const start = () =>
      startPlans(() => wiki.path, disk, {
        // Each item is approved with a chance of 7 in 8, so undo also meets plans that were
        // carried out in part. The draws come from the same generator and repeat with the seed.
        requestApproval: async ({ items }) => ({
          approved: items.filter(() => random.below(8) > 0).map(({ index }) => index),
        }),
      });
    const { propose, getApplied } = start();
    const actions = createRandomActions(random, wiki);
    await propose(...actions);
    const plan = `${seed}: ${JSON.stringify(actions)}`;
    // Without this, a plan that changed nothing would pass the comparison below and prove nothing.
    expect(stateOf(wiki), plan).not.toEqual(before);
    // Undone by a fresh start, which has to find everything it needs on the disk. An empty `left`
    // means that nothing had to be skipped.
    expect(await start().undo(getApplied()?.planId), plan).toMatchObject({ left: [] });
    expect(stateOf(wiki), plan).toEqual(before);
  }
});

test("a plan or an undo that ended suddenly can be taken back whole", async () => {
  for (let seed = 1; seed < 1 + Number(process.env.PLANS ?? 8); seed += 1) {
    const random = createRandom(seed);
    const wiki = createRandomWiki(random);
    const before = stateOf(wiki);
    const disk = createDisk();
    const start = () => startPlans(() => wiki.path, disk, approveAll);
    // Two notes for one place would end with one of them left alone, and named.
    const actions = createRandomActions(random, wiki).filter(
      (action) =>
        !("newName" in action && TITLES.includes(`${action.newName}`)) &&
        !("type" in action && action.type === "save-template"),
    );
    const { propose, getApplied } = start();
    await propose(...actions);
    // Kept from the first start, since both rounds below undo the same plan by its id.
    const id = getApplied()?.planId;
    // The first round restores the first record, while the wiki already has the whole plan's
    // changes. The second restores the last but one, from before the undo finished, while the wiki
    // is already back. The index is worked out before the setter appends: with 6 states it picks
    // number 4. Undo must therefore cope with steps that are done but not recorded as such.
    for (const end of ["of the plan", "of the undo"]) {
      const what = `${seed}, end ${end}: ${JSON.stringify(actions)}`;
      // What was recorded before anything happened.
      disk.stored = disk.states[end === "of the plan" ? 0 : disk.states.length - 2];
      expect(await start().undo(id), what).toMatchObject({ left: [] });
      expect(stateOf(wiki), what).toEqual(before);
    }
  }
});

test("a rename is taken back with its links, however many, and the rest of its plan stays", async () => {
  // 35 notes that each link to both renamed notes, in a folder that is renamed as well, so the
  // undo of the links has to find them under another path.
  const linking = Array.from({ length: 35 }, (_, n) => [`A/B/${n}.md`, "[[Alt]] und [[X]]\n"]);
  const wiki = createTestWiki({
    ...CONFIG,
    ...Object.fromEntries(linking),
    "A/C/Alt.md": "[[1]]\n",
    "A/C/X.md": "Text\n",
  });
  const { propose, undo, activity } = startPlans(() => wiki.path, {}, approveAll);
  await propose(
    { type: "rename", path: "A/C/Alt.md", newName: "Neu" },
    { type: "rename", path: "A/C/X.md", newName: "Y" },
    { type: "rename", path: "A/B", newName: "Z" },
    { type: "pin", path: "A/B/34.md" },
  );
  // One note got both new titles and lies in the renamed folder, so the three renames worked
  // together.
  expect(textOf(wiki, "A/Z/34.md")).toBe("[[Neu]] und [[Y]]\n");
  const [plan] = activity.list();
  expect(plan?.lines.map(({ title, newTitle, relPath }) => [title, newTitle, relPath])).toEqual([
    ["34", undefined, "A/Z/34.md"],
    ["Alt", "Neu", "A/C/Neu.md"],
    ["X", "Y", "A/C/Y.md"],
    ["B", "Z", "A/Z"],
  ]);
  // The number is the action's place in the proposal, not the row in the list above: 3 is the pin,
  // which the list shows first, and 0 the rename of Alt.
  expect(await undo(plan?.id, 3)).toMatchObject({ undone: 1, left: [] });
  expect(await undo(plan?.id, 0)).toMatchObject({ undone: 1, left: [] });
  // Just the link to Alt goes back. The one to Y stays, since that rename is still in force, and
  // so does the folder's new name.
  expect(textOf(wiki, "A/Z/34.md")).toBe("[[Alt]] und [[Y]]\n");
  // Without a number the rest is taken back. Two of the four actions were undone already, which
  // leaves the renames of X and of the folder.
  expect(await undo(plan?.id)).toMatchObject({ ok: true, undone: 2, left: [] });
  expect(textOf(wiki, "A/B/34.md")).toBe("[[Alt]] und [[X]]\n");
  expect(activity.list().map(({ canUndo }) => canUndo)).toEqual([false, false, false, false]);
  // With nothing left to undo the call answers `ok: false` instead of throwing.
  expect(await undo(plan?.id)).toEqual({ ok: false, undone: 0, left: [], moved: [] });
});

test("a plan can be taken back after later ones have moved and renamed what it changed", async () => {
  const wiki = createTestWiki({
    ...CONFIG,
    "A/B/Alt.md": "Text\n",
    "A/B/x.md": "[[Alt]]\n",
    "A/B/y.md": "alt\n",
    "A/B/Weg.md": "Text\n",
  });
  const { propose, getApplied, undo } = startPlans(() => wiki.path, {}, approveAll);
  await propose(
    { type: "rename", path: "A/B/Alt.md", newName: "Neu" },
    { type: "append", path: "A/B/y.md", text: "neu" },
    { type: "delete", path: "A/B/Weg.md" },
  );
  const first = getApplied()?.planId;
  // Takes the path of the deleted note, so that it can't come back under its old name.
  wiki.write("A/B/Weg.md", "Eine andere Notiz\n");
  // The first plan recorded paths in A/B, which no longer exist after this. The next plan also
  // gives y.md the name "Weg 2", the first free number for the note that is to come back.
  await propose({ type: "rename", path: "A/B", newName: "Z" });
  await propose({ type: "rename", path: "A/Z/y.md", newName: "Weg 2" });
  const { left, moved } = await undo(first);
  expect(left).toEqual([]);
  // The page lets the editor follow these: the other note is not the one that came back.
  expect(moved.map(({ oldRelPath, relPath }) => [oldRelPath, relPath])).toEqual([
    ["A/Z/Neu.md", "A/Z/Alt.md"],
  ]);
  const texts = getSearchDocuments(wiki.path).map(({ relPath, body }) => [relPath, body]);
  // The deleted note returns in the folder's present place as "Weg 3", since "Weg" and "Weg 2" are
  // taken. The note now called "Weg 2" gets its old text but keeps its later name.
  expect(texts).toEqual([
    ["A/Z/Alt.md", "Text\n"],
    ["A/Z/Weg 2.md", "alt\n"],
    ["A/Z/Weg 3.md", "Text\n"],
    ["A/Z/Weg.md", "Eine andere Notiz\n"],
    ["A/Z/x.md", "[[Alt]]\n"],
  ]);
  // Without an id the latest plan that can still be undone is taken, here the rename of y.md. The
  // folder keeps its later name.
  expect(await undo()).toMatchObject({ undone: 1, left: [] });
  expect(textOf(wiki, "A/Z/y.md")).toBe("alt\n");
});

test("what was changed since stays as it is, and is named", async () => {
  const wiki = createTestWiki({
    ...CONFIG,
    "A/B/Alt.md": "Text\n",
    "A/B/Link.md": "[[Alt]]\n",
    "A/B/Liste.md": "alt\n",
    "A/C/Weg.md": "Text\n",
    "A/D/n.md": "Text\n",
    "A/E/n.md": "Text\n",
  });
  const { propose, undo } = startPlans(() => wiki.path, {}, approveAll);
  // Six actions, most of which are disturbed below, each in its own way. The move of A/E/n.md is
  // left alone, to show that it is still undone next to the others.
  await propose(
    { type: "rename", path: "A/B/Alt.md", newName: "Neu" },
    { type: "append", path: "A/B/Liste.md", text: "neu" },
    { type: "delete", path: "A/C/Weg.md" },
    { type: "create-category", parent: "A", name: "Voll" },
    { type: "rename", path: "A/D", newName: "Ordner" },
    { type: "move", path: "A/E/n.md", target: "A/C" },
  );
  // A new note at the old path of the renamed one, which forces its file to take a number on the
  // way back.
  wiki.write("A/B/Alt.md", "Eine andere Notiz\n");
  wiki.write("A/B/Link.md", "[[Neu]] geändert\n");
  wiki.write("A/B/Liste.md", "geändert\n");
  wiki.write("A/Voll/n.md", "Text\n");
  // Creates the folder A/D again, so the renamed folder can't have its old name back.
  wiki.write("A/D/m.md", "Text\n");
  // Removes the deleted note for good, which leaves the undo nothing to restore it from.
  emptyTrash(wiki.path);
  const { undone, left } = await undo();
  // The renames of Alt and D and the move. D counts as undone and is named in `left` as well,
  // because it came back as "D 2". With the link update, which is no action of its own, `left` has
  // five entries.
  expect(undone).toBe(3);
  // Sorted, as the order of the entries is not what is tested.
  expect(left.map(({ title, reason }) => `${title}: ${reason}`).sort()).toEqual([
    "D: renamed",
    "Link: links",
    "Liste: changed",
    "Voll: changed",
    "Weg: changed",
  ]);
  // Only the file takes a number, since links go by the title.
  expect(getSearchDocuments(wiki.path).map(({ relPath, title }) => [relPath, title])).toEqual([
    ["A/B/Alt 2.md", "Alt"],
    ["A/B/Alt.md", "Alt"],
    ["A/B/Link.md", "Link"],
    ["A/B/Liste.md", "Liste"],
    ["A/D/m.md", "m"],
    ["A/D 2/n.md", "n"],
    ["A/E/n.md", "n"],
    ["A/Voll/n.md", "n"],
  ]);
});

test("on a full disk nothing is changed, and an undo that fails can be tried again", async () => {
  const wiki = createTestWiki({ ...CONFIG, "A/B/x.md": "alt\n" });
  const disk: Disk = { isFull: true };
  const { propose, getApplied, undo, activity } = startPlans(() => wiki.path, disk, approveAll);
  const edit = { type: "replace", path: "A/B/x.md", body: "neu\n" };
  // The record has to be stored before the wiki is touched. When that fails, the action ends as an
  // error and the note keeps its text.
  expect(await propose(edit)).toEqual(["error"]);
  expect(getApplied()).toMatchObject({ applied: 0, failed: ["x"], isUnrecorded: true });
  expect([wiki.read("A/B/x.md"), activity.list()]).toEqual(["alt\n", []]);
  disk.isFull = false;
  await propose(edit);
  // Full again after the plan was carried out, so this time the undo is what can't be recorded. It
  // must leave the plan undoable, which the second attempt shows.
  disk.isFull = true;
  expect(await undo()).toMatchObject({ undone: 0, left: [{ title: "x", reason: "failed" }] });
  disk.isFull = false;
  expect(await undo()).toMatchObject({ undone: 1, left: [] });
  expect(textOf(wiki, "A/B/x.md")).toBe("alt\n");
});

test("a text that was changed right before a sudden end can be taken back", async () => {
  const wiki = createTestWiki({ ...CONFIG, "A/B/x.md": "alt\n", "A/C/y.md": "Text\n" });
  const disk = createDisk();
  const { propose, getApplied } = startPlans(() => wiki.path, disk, approveAll);
  await propose(
    { type: "append", path: "A/B/x.md", text: "neu" },
    { type: "rename", path: "A/B", newName: "Z" },
    { type: "delete", path: "A/C/y.md" },
  );
  // As if nothing after the text had happened.
  renameSync(join(wiki.path, "A/Z"), join(wiki.path, "A/B"));
  // Starts from the first record, which knows nothing of how far the plan got. The text is
  // changed, the folder has its old name again and y.md is still deleted, yet all three actions
  // count as undone.
  const { undo } = startPlans(() => wiki.path, { stored: disk.states[0] }, approveAll);
  expect(await undo(getApplied()?.planId)).toMatchObject({ undone: 3, left: [] });
  expect(textOf(wiki, "A/B/x.md")).toBe("alt\n");
});

test("texts that are too large for an undo are no surprise, and cost no other plan its own", async () => {
  // Two MiB per note, so the three together come to about 6 MiB of text.
  const large = "x".repeat(2 * 1024 * 1024);
  const names = ["x", "y", "z"];
  const wiki = createTestWiki({
    ...CONFIG,
    ...Object.fromEntries(names.map((name) => [`A/B/${name}.md`, `${large}${name}\n`])),
  });
  const asked: boolean[] = [];
  const { propose, getApplied, activity } = startPlans(
    () => wiki.path,
    {},
    {
      // Notes what the user was told about undo at the moment of asking, to compare it with what
      // held true afterwards.
      requestApproval: async (request) => {
        asked.push(request.canUndo);
        return { approved: everything(request) };
      },
    },
  );
  const change = (type: string, more: object) =>
    propose(...names.map((name) => ({ type, path: `A/B/${name}.md`, ...more })));
  // An append changes a few characters at the end, and the undo keeps just the changed part, so
  // this fits. The replace after it would have to keep the three whole texts.
  await change("append", { text: "Ende" });
  await change("replace", { body: "neu\n" });
  expect([asked, getApplied()?.canUndo]).toEqual([[true, false], false]);
  // Newest first: the replace can't be undone, but the append before it still can, so its record
  // was not dropped to make room.
  expect(activity.list().map(({ canUndo }) => canUndo)).toEqual([false, true]);
});
