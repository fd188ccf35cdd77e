/*
 * Runs the activity store against a disk and a wiki path held in memory. `makeStore` gives a test
 * the store, the switches for a full disk and another wiki, and short ways to record plans and
 * read the list. The tests go through the limits of what can be undone, a disk that fills up
 * midway, and the reading of old records. Expected lists run from the newest plan to the oldest.
 */
import { expect, test } from "vitest";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import { createActivityStore } from "./activity-store";
import type { RecordedChange } from "./recorded-plan";
import { MAX_UNDO_BYTES } from "./text-undo";

/**
 * The default "damaged" has no `plans`, so the store starts by reading it as an old record and
 * finds nothing in it.
 */
function makeStore(stored: unknown = "damaged") {
  const disk = { stored, isFull: false, writes: 0 };
  let wiki: string | null = "/a";
  let count = 0;
  // Another store on the same disk, as after a restart: it sees what was written, not what the
  // first one still holds in memory.
  const start = () =>
    createActivityStore({
      read: () => disk.stored,
      write(next) {
        // Throws before anything changes, so a failed write leaves the stored state and the count
        // as they were.
        if (disk.isFull) throw new Error("ENOSPC");
        disk.stored = JSON.parse(JSON.stringify(next));
        disk.writes += 1;
      },
      getProjectPath: () => wiki,
    });
  const store = start();
  const textChange = (title: string, before = "alt", index = 0): RecordedChange => ({
    ...{ index, action: "note.edit", title, relPath: `A/B/${title}.md` },
    undo: { kind: "text", parts: [{ at: 0, length: 3, before }], before: "v0", after: "v1" },
  });
  const record = (title: string, { quick = false, before = "alt", changes = 1 } = {}) => {
    const list = Array.from({ length: changes }, (_, index) => textChange(title, before, index));
    count += 1;
    const id = `p${count}`;
    const origin = { id, pluginId: "one", pluginName: "Eins", ...(quick && { quick }) };
    // The clone equals the expected list without being the same object, so the store compares by
    // content and skips a second write.
    return store.recordPlan(origin, list, () => structuredClone(list)) ? id : null;
  };
  const open = (path: string | null) => {
    wiki = path;
  };
  const titles = () => store.list().map(({ lines }) => lines[0]?.title);
  const undoable = () =>
    store.list().flatMap(({ canUndo, lines }) => (canUndo ? lines[0]?.title : []));
  return { disk, start, store, textChange, record, open, titles, undoable };
}

test("thirty plans can be taken back however much each changed, and as many quick ones", () => {
  const { store, record, titles, undoable } = makeStore();
  // Limits count plans, not changes: of 40 plans the last 30 stay undoable, 10 to 39, whatever the
  // quick ones after them do.
  for (let n = 0; n < 40; n += 1) record(`plan ${n}`, { changes: 3 });
  for (let n = 0; n < 200; n += 1) record(`quick ${n}`, { quick: true });
  expect(undoable()).toHaveLength(60);
  expect(undoable().at(-1)).toBe("plan 10");
  for (let n = 0; n < 25; n += 1) {
    store.log(
      { pluginId: "one", pluginName: "" },
      { action: "note.create", title: `${n}`, relPath: "" },
    );
  }
  // The 60 undoable plans and the last 20 of the 25 logged ones; logs 0 to 4 can't be undone and
  // drop out of the list.
  expect(titles()).toHaveLength(80);
  expect(store.list()[0]).toMatchObject({
    pluginName: "",
    canUndo: false,
    lines: [{ title: "24" }],
  });
});

test("old texts have five megabytes together: quick plans go first, then the oldest, each whole", () => {
  const { record, undoable } = makeStore();
  const half = "x".repeat(MAX_UNDO_BYTES / 2);
  record("first", { before: half });
  record("quick", { before: half, quick: true });
  record("second", { before: half });
  // Three halves exceed the limit by one half. The quick plan gives way although "first" is older.
  expect(undoable()).toEqual(["second", "first"]);
  // One character less in both texts puts this plan just under the limit by itself, so "first" and
  // "second" must both go.
  record("third", { before: half.slice(1), changes: 2 });
  expect(undoable()).toEqual(["third"]);
  // Three halves can never fit. Such a plan loses its undo before the total is taken, so "third"
  // needn't make room.
  record("too large", { before: half, changes: 3 });
  expect(undoable()).toEqual(["third"]);
});

test("what can't be recorded is not carried out, and what came of it is kept until it can be stored", () => {
  const { disk, start, store, textChange, record, open, undoable } = makeStore();
  record("first");
  expect(disk.writes).toBe(1);
  disk.isFull = true;
  expect(record("second")).toBeNull();
  disk.isFull = false;
  const moved = { ...textChange("third"), newPath: "C/D/third.md" };
  // The expected change is stored first, then the disk fills while the plan is carried out. The
  // differing result stays in memory, and "fourth" later writes it along with itself.
  store.recordPlan({ id: "p", pluginId: "", pluginName: "" }, [textChange("third")], () => {
    disk.isFull = true;
    return [moved];
  });
  expect(store.list()[0]?.lines[0]?.relPath).toBe("C/D/third.md");
  disk.isFull = false;
  record("fourth");
  expect(start().list()[1]?.lines[0]?.relPath).toBe("C/D/third.md");
  expect(undoable()).toEqual(["fourth", "third", "first"]);
  open("/b");
  expect([store.list(), store.findWithLater("p")]).toEqual([[], []]);
});

// In p2 the link edit "y" belongs to the rename "x": it is kept for the undo but not listed. Plans
// without a usable undo, as "dropped" and "cut", stay listed with `canUndo` false.
test("the records of earlier versions are read, and a plan of which a part was dropped stays", () => {
  const at = (second: number) => `2026-01-02T03:04:0${second}.000Z`;
  const own = { pluginId: "one", pluginName: "Eins", projectPath: "/a" };
  const entry = (id: string, planId: string, second: number, more: object) => ({
    ...{ id, planId, at: at(second), title: id, relPath: `A/B/${id}.md`, ...own },
    ...{ type: "edit", before: "", afterVersion: "", ...more },
  });
  const rename = { kind: "structure", type: "note.rename", newName: "Neu", oldTitle: "Alt" };
  const link = { before: "[[alt]]", afterVersion: noteBodyVersion("[[Neu]]") };
  const line = (title: string, second: number, undoId?: string) => ({
    ...{ at: at(second), action: "note.edit", title, relPath: "A/B/x.md", undoId, ...own },
  });
  const { store } = makeStore({
    log: [line("dropped", 1, "gone"), line("cut", 1, "cut"), line("x", 5, "x"), line("new", 7)],
    undo: [
      entry("cut", "p1", 1, link),
      entry("x", "p2", 5, { ...rename, newPath: "A/B/Neu.md" }),
      entry("y", "p2", 5, link),
      entry("z", "p2", 5, { before: "old", afterVersion: "v" }),
    ],
  });
  expect(
    store.list().map(({ canUndo, lines }) => [canUndo, lines.map(({ title }) => title)]),
  ).toEqual([
    [false, ["new"]],
    [true, ["x", "z"]],
    [false, ["cut"]],
    [false, ["dropped"]],
  ]);
  // The old entry holds the earlier text but no version of it, so that version is worked out from
  // "old".
  expect(store.findWithLater("p2")[0]?.changes).toMatchObject([
    { newTitle: "Neu", undo: { kind: "place", retitled: { from: "Alt", to: "Neu" } } },
    { undo: { parts: [{ at: 0, length: 7, before: "[[alt]]", rename: 0 }] } },
    { undo: { parts: [{ before: "old" }], before: noteBodyVersion("old"), after: "v" } },
  ]);
});
