/*
 * Runs the store against a variable in memory instead of real storage. Each test gets its own
 * `makeStore`, whose closures share that variable and the path of the open wiki: what one call
 * writes, the next one reads, and `open` changes the wiki for all later calls. The tests record
 * changes through `record` and then look at the listed lines, the answers of `undo` or the number
 * of writes.
 */
import { expect, test, vi } from "vitest";
import { createActivityStore, MAX_UNDO_BYTES, type TextChange } from "./activity-store";

function makeStore() {
  // Not a record, so every test also shows that unusable stored data is taken as an empty
  // activity.
  let stored: unknown = "damaged";
  let wiki: string | null = "/a";
  const write = vi.fn((next: unknown) => {
    stored = next;
  });
  const store = createActivityStore({ read: () => stored, write, getProjectPath: () => wiki });
  const record = (title: string, fields: Partial<TextChange> = {}) =>
    store.recordChange({
      planId: "p1",
      pluginId: "one",
      pluginName: "Eins",
      relPath: `A/B/${title}.md`,
      title,
      type: "edit",
      before: "alt",
      afterVersion: "v1",
      ...fields,
    });
  const open = (path: string | null) => {
    wiki = path;
  };
  // 300 is more than the log can hold, so no line is cut off here. A line whose old state was
  // dropped has null as its `undoId`.
  const kept = () => store.list(300).filter(({ undoId }) => undoId !== null);
  return { store, record, open, write, kept };
}

test("quick changes have thirty places of their own, and the log holds the newest 200 lines", () => {
  const { store, record, kept } = makeStore();
  for (let n = 0; n < 40; n += 1) record(`quick ${n}`, { quick: true });
  for (let n = 0; n < 40; n += 1) record(`plan ${n}`);
  expect(kept()).toHaveLength(60);
  // The list starts with the newest, so the last one is the oldest kept: of 40 quick changes the
  // first ten, 0 to 9, are gone.
  expect(kept().at(-1)?.title).toBe("quick 10");
  for (let n = 0; n < 150; n += 1) {
    store.log({ pluginId: "one", action: "note.create", title: `${n}` });
  }
  expect(store.list(300)).toHaveLength(200);
  expect(store.list()[0]).toMatchObject({ title: "149", pluginName: "one", undoId: null });
});

test("old texts have five megabytes together: quick changes go first, then the oldest", () => {
  const { record, kept } = makeStore();
  // Each "x" is one byte, so two halves fill the limit exactly and a third one exceeds it.
  const half = "x".repeat(MAX_UNDO_BYTES / 2);
  record("first", { before: half });
  record("quick", { before: half, quick: true });
  record("second", { before: half });
  expect(kept().map(({ title }) => title)).toEqual(["second", "first"]);
  record("third", { before: half });
  expect(kept().map(({ title }) => title)).toEqual(["third", "second"]);
  expect(record("large", { before: "x".repeat(MAX_UNDO_BYTES + 1) })).toBeNull();
});

test("an undo leaves alone what was changed, moved or belongs to another wiki", () => {
  const { store, record, open } = makeStore();
  const note = { body: "neu", version: "v1" };
  const services = { readNote: () => note, writeNote: vi.fn() };
  const [first = "", second = ""] = [record("a") ?? "", record("b") ?? ""];
  open("/b");
  expect(store.list()).toEqual([]);
  expect(store.undo(first, services)).toEqual({ ok: false, reason: "changed" });
  open("/a");
  // The note now differs from the `afterVersion` "v1" that was recorded, as if somebody had edited
  // it since.
  note.version = "v2";
  expect(store.undo(first, services)).toEqual({ ok: false, reason: "changed" });
  expect(services.writeNote).not.toHaveBeenCalled();
  note.version = "v1";
  expect(store.undo(first, services)).toEqual({ ok: true, title: "a" });
  expect(services.writeNote).toHaveBeenCalledWith("A/B/a.md", "alt", "v1");
  expect(store.undo(first, services)).toEqual({ ok: false, reason: "gone" });
  const readNote = () => {
    throw new Error("gone");
  };
  expect(store.undo(second, { ...services, readNote })).toEqual({ ok: false, reason: "missing" });
});

test("changes recorded together are stored in one write", () => {
  const { store, record, write, kept } = makeStore();
  store.together(() => {
    for (let n = 0; n < 20; n += 1) record(`${n}`);
  });
  expect(write).toHaveBeenCalledOnce();
  expect(kept()).toHaveLength(20);
});
