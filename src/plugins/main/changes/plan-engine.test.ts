/*
 * Runs plans of a plugin from proposal to undo against a wiki in real files, with only the user
 * and the window played by the test. Each test proposes actions, lets decide answer the dialog,
 * and then compares the statuses, the request that was shown and the files on disk. The variables
 * below are shared between the tests and the services in start, which read them at each call, so a
 * test can change them even while a dialog is open. They are reset before each test. Time stands
 * still unless a test moves it, which is how limits per hour and pauses are reached without
 * waiting.
 */
import { beforeEach, expect, test } from "vitest";
import { readProjectConfig } from "../../../wiki/main/project";
import { createTestWiki, type TestWiki } from "../../../wiki/main/test-wiki";
import type { PlanAppliedInfo, PlanApprovalRequest, PlanDecision } from "../../common/records";
import { normalizeRules } from "../calls/access-rules";
import { type Disk, everything, startPlans } from "./test-plans";

/**
 * The wiki of the running test; openPath is what the engine takes for the open one, and the two
 * differ once a test switches.
 */
let wiki: TestWiki;
let shown: PlanApprovalRequest | undefined;
let applied: PlanAppliedInfo | undefined;
/**
 * Handed to every start within a test, so a second engine finds what the first has recorded.
 */
let disk: Disk;
/** What the user does with the dialog. */
let decide: (request: PlanApprovalRequest) => number[] | PlanDecision;
let isWriteEnabled: boolean;
let isQuick: boolean;
let isDirty: boolean;
/** What the window finds once the plan that it was asked about is over. */
let settled: Promise<string>;
let openPath: string;
let time: number;

/**
 * Each call builds a new engine with counters of its own, as after a restart of the application.
 */
function start() {
  const plans = startPlans(() => openPath, disk, {
    isQuickEdit: () => isQuick,
    async hasOpenDirty(_, planId) {
      // The plan is already known as unsettled when the window is asked, so this promise completes
      // only after the note was written, and reads the new text.
      settled = plans.whenSettled(planId).then(() => wiki.read("A/B/y.md"));
      return isDirty;
    },
    isWriteEnabled: () => isWriteEnabled,
    getRules: () => normalizeRules({ tags: ["geheim"] }),
    requestApproval: async (request) => {
      shown = request;
      const decision = decide(request);
      // A plain list of indexes is short for a decision that approves them and has nothing else to
      // say.
      return Array.isArray(decision) ? { approved: decision } : decision;
    },
    onApplied: (info) => {
      applied = info;
    },
    now: () => time,
  });
  // Takes back the plan that was reported last, so a plan must have been applied before.
  return { ...plans, undo: () => plans.undo(applied?.planId) };
}

beforeEach(() => {
  [shown, applied, disk] = [undefined, undefined, {}];
  [isWriteEnabled, isQuick, isDirty, decide, time] = [true, false, false, everything, Date.now()];
  // The link in y differs from the title of x in case and has its own label, and z carries the tag
  // that the rules above hide. Several tests depend on these three notes lying together in A/B.
  wiki = createTestWiki({
    ".wiki-config.json": JSON.stringify({ schemaVersion: 1, wikiName: "Test" }),
    "A/B/x.md": "---\ntitle: Was tun?\n---\nText\n",
    "A/B/y.md": "Siehe [[was tun?|dort]].\n- [ ] Aufgabe\n",
    "A/B/z.md": "---\ntags: [Geheim]\n---\nText\n",
    "A/C/w.md": "Text\n",
  });
  openPath = wiki.path;
});

test("what changed since the user saw it stays, the rest of the plan is carried out", async () => {
  const { propose } = start();
  // Runs between working out and carrying out, so the edit of y meets another text than the one
  // that was shown.
  decide = (request) => {
    wiki.write("A/B/y.md", "Neu geschrieben\n");
    return everything(request);
  };
  const edit = { type: "edit", path: "A/B/y.md", find: "Siehe", replace: "Vgl." };
  expect(await propose({ type: "move", path: "A/B/x.md", target: "A/C" }, edit)).toEqual([
    "applied",
    "conflict",
  ]);
  expect(wiki.read("A/B/y.md")).toBe("Neu geschrieben\n");
  // The move counts as applied although the edit failed, and what was done can still be taken
  // back.
  expect(applied).toMatchObject({
    applied: 1,
    failed: ["y"],
    canUndo: true,
    changed: [{ relPath: "A/C/x.md", oldRelPath: "A/B/x.md" }],
  });
});

test("a whole plan can be taken back, also when the application was closed in between", async () => {
  // The time of the last change is written anew by each step, so its line is left out of the
  // comparison.
  const before = wiki.files().map((file) => [file, wiki.read(file).replace(/modified: .*\n/, "")]);
  expect(
    await start().propose(
      { type: "rename", path: "A/B/x.md", newName: "Neu" },
      { type: "append", path: "A/C/w.md", text: "mehr" },
      { type: "move", path: "A/C", target: "D" },
    ),
  ).toEqual(["applied", "applied", "target-not-found"]);
  // The third action was refused and is not shown, yet keeps index 2. The update of the link in y
  // is added behind the actions as 3 and points to the rename it follows.
  expect(shown?.items).toMatchObject([{ index: 0 }, { index: 1 }, { index: 3, linksOf: [0] }]);
  expect(wiki.read("A/B/y.md")).toContain("[[Neu|dort]]");
  wiki.write("A/C/w.md", "Von Hand geschrieben\n");
  // A second engine with the same disk stands for the restart. The note written by hand is left
  // alone and named with its reason, while the rename is taken back.
  expect(await start().undo()).toMatchObject({
    undone: 1,
    left: [{ title: "w", reason: "changed" }],
  });
  expect(wiki.read("A/C/w.md")).toBe("Von Hand geschrieben\n");
  const after = new Map(
    wiki.files().map((file) => [file, wiki.read(file).replace(/modified: .*\n/, "")]),
  );
  for (const [file = "", text] of before) {
    // Without its line for the time, a note that had no front matter may keep an empty block,
    // which is removed before comparing.
    if (file !== "A/C/w.md") expect(after.get(file)?.replace(/^---\n---\n/, "")).toBe(text);
  }
});

test.each([
  ["the inbox", "incoming/.vrelka-wiki-incoming", ["not-found", "target-not-found"]],
  ["a user's own category of that name", "incoming/Eigenes/n.md", ["applied", "applied"]],
])("plans reach %s as it should be", async (_name, file, [source, target]) => {
  // This file decides the case: with the marker in it the folder is the inbox and out of reach,
  // with an ordinary note it is a category like others.
  wiki.write(file, "");
  wiki.write("incoming/files/clip.json", "{}");
  const { propose } = start();
  // Carried out one after the other, so the order counts: the rename comes last, because the paths
  // before it would no longer exist.
  const plans = [
    [{ type: "move", path: "A/C/w.md", target: "incoming/files" }, target],
    [{ type: "create-category", parent: "incoming", name: "Neu" }, source],
    [{ type: "delete", path: "incoming/files" }, source],
    [{ type: "rename", path: "incoming", newName: "Eingang" }, source],
  ] as const;
  for (const [action, expected] of plans) expect(await propose(action)).toEqual([expected]);
});

test("the notes of a renamed category name it, also once that is taken back", async () => {
  wiki.write("A/C/w.md", "---\ncategory: C\nmainCategory: A\n---\nText\n");
  const { propose, undo } = start();
  await propose({ type: "rename", path: "A/C", newName: "Neu" });
  expect(wiki.read("A/Neu/w.md")).toContain("category: Neu");
  await undo();
  expect(wiki.read("A/C/w.md")).toContain("category: C");
  // The configuration ends as it began, so the rename leaves nothing behind in it.
  expect(readProjectConfig(wiki.path)).toEqual({ schemaVersion: 1, wikiName: "Test" });
});

test("links follow a renamed note: fifty of them, and never a shared or impossible title", async () => {
  for (let n = 0; n < 51; n += 1) wiki.write(`A/C/${n}.md`, "[[w]]\n");
  const { propose } = start();
  const rename = { type: "rename", path: "A/C/w.md" };
  // Nothing is approved, so the note keeps its name and the next proposal starts from the same
  // files.
  decide = () => [];
  await propose({ ...rename, newName: "Neu" });
  // The rename and fifty updates make 51; the link of the last note is only mentioned in the
  // warning, as one more.
  expect(shown?.items).toHaveLength(51);
  expect(shown?.items[0]?.warnings).toMatchObject([
    { message: expect.stringMatching(/^Weitere 1 /) },
  ]);
  // Brackets can't stand in the title of a link, so only the rename itself is offered.
  await propose({ ...rename, newName: "Plan [2025]" });
  expect(shown?.items).toHaveLength(1);
  // Now two notes answer to this title, as case doesn't count, and a link to it can't be assigned
  // to one of them.
  wiki.write("A/B/w.md", "---\ntitle: W\n---\n");
  time += 3_600_001;
  await propose({ ...rename, newName: "Neu" });
  expect(shown?.items).toMatchObject([{ warnings: [{ code: "links-not-updated" }] }]);
});

test("links follow in a note that gets another name or place by the same plan", async () => {
  wiki.write("A/C/w.md", "[[Was tun?]]\n");
  const { propose, undo } = start();
  // The notes with the links are themselves renamed or moved with their category, so the updates
  // must find them in their new places.
  expect(
    await propose(
      { type: "rename", path: "A/B/x.md", newName: "Neu" },
      { type: "rename", path: "A/B/y.md", newName: "Auch neu" },
      { type: "rename", path: "A/C", newName: "D" },
    ),
  ).toEqual(["applied", "applied", "applied"]);
  // Three actions and two updates of links. The undo below counts three, as the updates go along
  // with their rename.
  expect(applied).toMatchObject({ applied: 5, failed: [] });
  expect(wiki.read("A/B/Auch neu.md")).toContain("[[Neu|dort]]");
  expect(wiki.read("A/D/w.md")).toContain("[[Neu]]");
  expect(await undo()).toMatchObject({ undone: 3, left: [] });
  expect(wiki.read("A/B/y.md")).toContain("[[was tun?|dort]]");
});

test("no link is led to another note that has the new title, or keeps it", async () => {
  const { propose } = start();
  const taken = { type: "rename", path: "A/B/x.md", newName: "w" };
  const freed = { type: "rename", path: "A/C/w.md", newName: "v" };
  // Each round of the loop is refused, so the title stays taken for the next one.
  decide = () => [];
  // Whatever can't be seen in it.
  for (const newName of ["w", "w\u200b", "w\u200d"]) {
    // The last two names end in a character without width. They look like "w" and must be treated
    // as the title that is taken.
    await propose({ ...taken, newName });
    expect(shown?.items).toMatchObject([
      { warnings: [{ message: expect.stringMatching(/auch „w\u200d?“/) }] },
    ]);
  }
  // The three refusals above have brought a pause, which has to be over before the next proposal.
  time += 3_600_001;
  // Approves the first rename and the update of the link, but not the rename that would have freed
  // the title.
  decide = (request) => everything(request).filter((index) => index !== 1);
  await propose(taken, freed);
  // No warning is shown, since within the plan the title becomes free. As that part is refused,
  // the update fails below and the link stays with its old target.
  expect(shown?.items).toMatchObject([{ warnings: [] }, {}, { linksOf: [0] }]);
  expect(applied).toMatchObject({ applied: 1, failed: ["y"] });
  expect(wiki.read("A/B/y.md")).toContain("[[was tun?|dort]]");
});

test("link updates depend on their rename", async () => {
  // Approves only the update of the link and not index 0, the rename that it needs.
  decide = ({ items }) => everything({ items } as PlanApprovalRequest).filter((index) => index > 0);
  const { propose } = start();
  expect(await propose({ type: "rename", path: "A/B/x.md", newName: "Neu" })).toEqual(["denied"]);
  expect(wiki.read("A/B/y.md")).toContain("[[was tun?|dort]]");
});

test("a ticked task passes without a question only as long as nobody is writing in the note", async () => {
  const tick = {
    type: "edit",
    path: "A/B/y.md",
    changes: [{ line: 1, find: "- [ ] Aufgabe", replace: "- [x] Aufgabe" }],
  };
  isQuick = true;
  isDirty = true;
  decide = () => [];
  // The setting alone isn't enough: with unsaved writing the dialog opens, and here it refuses.
  expect(await start().propose(tick)).toEqual(["denied"]);
  shown = undefined;
  isDirty = false;
  expect(await start().propose(tick)).toEqual(["applied"]);
  // Cleared before the second try, so undefined proves that no dialog was opened.
  expect(shown).toBeUndefined();
  expect(await settled).toContain("- [x] Aufgabe");
});

test("hidden notes and the categories around them can't be reached", async () => {
  const { propose } = start();
  // The category itself isn't hidden, but it holds z, and deleting it would touch that note.
  expect(await propose({ type: "delete", path: "A/B" }, { type: "pin", path: "A/B/z.md" })).toEqual(
    ["not-found", "not-found"],
  );
  // With every action refused there is nothing to ask about.
  expect(shown).toBeUndefined();
});

test("marks and templates are set and taken back", async () => {
  const { propose, undo } = start();
  const results = await propose(
    { type: "archive", path: "A/B/x.md" },
    { type: "save-template", path: "A/C/w.md", name: "Vorlage" },
  );
  expect(results).toEqual(["applied", "applied"]);
  expect(wiki.read("A/B/x.md")).toContain("archived: true");
  expect(readProjectConfig(wiki.path)?.customTemplates).toMatchObject([
    { label: "Vorlage", body: "Text\n", custom: true },
  ]);
  expect(await undo()).toMatchObject({ undone: 2, left: [] });
  expect(wiki.read("A/B/x.md")).not.toContain("archived");
  expect(readProjectConfig(wiki.path)?.customTemplates).toEqual([]);
  // The window shows such a note as pinned too.
  wiki.write("A/C/w.md", "---\npinned: ja\n---\n");
  // A plan that would change nothing is answered without being carried out.
  expect(await propose({ type: "pin", path: "A/C/w.md" })).toEqual(["no-change"]);
});

test("three refusals bring a pause; a switch of the wiki or of write access is no refusal", async () => {
  const { propose } = start();
  const pin = { type: "pin", path: "A/B/x.md" };
  decide = () => {
    // The user approves, but by then another wiki is open, so the approval must not reach either
    // of them.
    openPath = createTestWiki({}).path;
    return [0];
  };
  expect(await propose(pin)).toEqual(["denied"]);
  openPath = wiki.path;
  decide = () => {
    // Nothing is approved and write access is gone, which is reported as such and not counted as a
    // refusal.
    isWriteEnabled = false;
    return [];
  };
  expect(await propose(pin)).toEqual(["write-disabled"]);
  // Even a proposal without any action gets this error, as write access is asked for before the
  // plan is checked.
  await expect(propose()).rejects.toMatchObject({ code: "WRITE_DISABLED" });
  isWriteEnabled = true;
  decide = () => [];
  // All three are still answered with a refusal; only the next proposal meets the pause.
  for (let n = 0; n < 3; n += 1) expect(await propose(pin)).toEqual(["denied"]);
  await expect(propose(pin)).rejects.toMatchObject({ code: "DENIED_RECENTLY" });
  // Ten minutes and a millisecond end the pause, but not the hour that the proposals are counted
  // in.
  time += 600_001;
  // Five proposals were admitted before: the switch of the wiki, the lost write access and three
  // refusals. These five make ten, the limit per hour, so the next is refused. Pinning and
  // unpinning take turns so that each one changes something.
  for (let n = 0; n < 5; n += 1) {
    decide = everything;
    await propose({ type: n % 2 ? "unpin" : "pin", path: "A/B/x.md" });
  }
  await expect(propose(pin)).rejects.toMatchObject({ code: "RATE_LIMITED" });
});

test("of lines of megabytes the dialog shows where they change", async () => {
  const names = Array.from({ length: 20 }, (_, n) => `A/B/long ${n}.md`);
  for (const name of names) wiki.write(name, `${"e".repeat(1000)}x\n`);
  decide = () => [];
  // Each of the 1000 letters becomes 2000, so every one of the twenty notes would grow to two
  // million characters. The whole request must stay below one million.
  const changes = [
    { find: "e", replace: "f".repeat(2000), all: true },
    { find: "x", replace: "the end" },
  ];
  await start().propose(...names.map((path) => ({ type: "edit", path, changes })));
  expect(shown?.items).toHaveLength(20);
  expect(JSON.stringify(shown).length).toBeLessThan(1_000_000);

  wiki.write("A/B/one.md", `${"e".repeat(1_000_000)}x${"e".repeat(1_000_000)}\n`);
  time += 3_600_000;
  await start().propose({ type: "edit", path: "A/B/one.md", find: "x", replace: "here" });
  // Of the million letters before the change a hundred are shown, with the replacement behind them
  // and dots at both ends for what was cut.
  expect(shown?.items[0]?.diff?.added[0]).toMatch(/^… e{100}heree+ …$/);
});

test("notes that can't be saved end as conflicts, and asking again after more was written is no new plan", async () => {
  const { propose } = start();
  const pins = ["A/B/x.md", "A/C/w.md"].map((path) => ({ type: "pin", path }));
  // Both items are reported as not saved, so the user has refused none of them.
  decide = () => ({ approved: [], unsaved: [0, 1] });
  // Four rounds, where three refusals would have brought a pause.
  for (let n = 0; n < 4; n += 1) expect(await propose(...pins)).toEqual(["conflict", "conflict"]);
  const edit = { type: "edit", path: "A/C/w.md", find: "Text", replace: "Wort" };
  let asked = 0;
  // Nineteen times the note changes while the dialog is open, and the plan is worked out again.
  // Twenty questions are more than the ten plans allowed per hour, so they must count as one. The
  // unsaved index 1 at the end belongs to no item and changes nothing.
  decide = (request) => {
    asked += 1;
    if (asked === 20) return { approved: everything(request), unsaved: [1] };
    wiki.write("A/C/w.md", `Text ${asked}\n`);
    return { approved: [], isOutdated: true };
  };
  expect(await propose(edit)).toEqual(["applied"]);
  // The edit was made on the text as last written, not on the one that was proposed against.
  expect(wiki.read("A/C/w.md")).toContain("Wort 19\n");
});

test("while the dialog is open, it can ask for the places that it leaves out", async () => {
  wiki.write("A/C/w.md", "[[Was tun?]]\n\n\n\n\n\n".repeat(40));
  const { propose, moreChanges } = start();
  // Index 2 is the update in w, behind the rename and the update in y. The start of 60 skips the
  // lines that were already fetched.
  const rest = (start = 60) => moreChanges(shown?.planId, 2, start).lines.length;
  const counts: number[] = [];
  decide = () => {
    counts.push(rest(0), rest());
    return [];
  };
  await propose({ type: "rename", path: "A/B/x.md", newName: "Neu" });
  // Seven lines for each of the 40 places, less three, are 277 from the start and 217 behind the
  // first 60. The last call comes after the dialog was closed and finds nothing.
  expect([...counts, rest()]).toEqual([40 * 7 - 3, 40 * 7 - 3 - 60, 0]);
  // There may be a thousand such notes.
  expect(shown?.items[2]?.diff?.shown).toEqual({ lines: [], places: 40, placesLeft: 40 });
});
