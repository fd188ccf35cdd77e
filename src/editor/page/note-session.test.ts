// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { WrittenNote } from "../../wiki/common/records";
import { connectEditor } from "./editor-services";
import {
  beginSession,
  endSession,
  getOpenRelPath,
  isDirty,
  noteTextChanged,
  retargetOpenNote,
  saveNow,
  saveUntilClean,
  setAutoSaveSeconds,
} from "./note-session";

/**
 * One call of saveNote, held open until the test ends it with `succeed` or `fail`, so that a test
 * decides what happens while a save runs.
 */
interface Write {
  relPath: string;
  body: string;
  expectedVersion: string | null;
  succeed: (version: string) => Promise<void>;
  fail: (error: Error) => Promise<void>;
}

let writes: Write[];
let text: string;
/** What would be written if the page ended now, with the version that it goes on from. */
let kept: unknown[] | null;
const onSaved = vi.fn();
const onSaveError = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "error").mockImplementation(() => {});
  onSaved.mockClear();
  onSaveError.mockClear();
  writes = [];
  kept = null;
  connectEditor({
    async keepUnsavedText(_relPath, body, version) {
      kept = [body, version];
    },
    async forgetUnsavedText() {
      kept = null;
    },
    readNote: () => Promise.reject(new Error("not read here")),
    // The write is recorded before saveNow returns, since save runs up to this call without a
    // pause: a test can look at it right after asking.
    saveNote: (relPath, body, _patch, expectedVersion) =>
      new Promise<WrittenNote>((resolve, reject) => {
        writes.push({
          relPath,
          body,
          expectedVersion,
          succeed: async (version) => {
            resolve({ relPath, frontmatter: {}, version });
            // Moves no time, but lets the waiting promise steps run: afterwards the save has ended
            // and a follow-up save has already recorded its write.
            await vi.advanceTimersByTimeAsync(0);
          },
          fail: async (error) => {
            reject(error);
            await vi.advanceTimersByTimeAsync(0);
          },
        });
      }),
  });
});

// Ending the session doesn't end a running save, and that state outlives a test: a write left open
// would hold up the first save of the next test. The session ends before the real clock returns,
// because its timers belong to the fake one.
afterEach(() => {
  endSession();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Without a delay no save starts by itself. Every note begins at version "1", so a later number in
 * a write comes from a save.
 */
function open(relPath: string, autosaveSeconds = 0): void {
  endSession();
  const reports = { onSaved, onSaveError };
  beginSession({ relPath, version: "1", readText: () => text, reports }, autosaveSeconds);
}

function type(newText: string): void {
  text = newText;
  noteTextChanged();
}

/** The write at this place in order; there must be one. */
function write(index: number): Write {
  const found = writes[index];
  if (!found) throw new Error(`only ${writes.length} writes`);
  return found;
}

it("joins a request to the save that runs and writes once", async () => {
  open("a.md");
  expect(await saveNow()).toBeNull();
  type("neu");
  // The second request gets the running save's promise and asks for a follow-up, which finds
  // nothing unsaved and writes nothing.
  const both = Promise.all([saveNow(), saveNow()]);
  await write(0).succeed("2");
  const [first, second] = await both;
  expect(first).toMatchObject({ version: "2" });
  expect(second).toBe(first);
  expect(writes).toHaveLength(1);
  expect(onSaved).toHaveBeenCalledOnce();
  expect(isDirty()).toBe(false);
});

it("keeps text typed during a save unsaved and writes it once more, without a conflict", async () => {
  open("a.md");
  type("eins");
  void saveNow();
  type("zwei");
  void saveNow();
  void saveNow();
  await write(0).succeed("2");
  expect(isDirty()).toBe(true);
  expect(onSaved).not.toHaveBeenCalled();
  // The first save ended with an older revision, so the note stayed unsaved, but its version moved
  // on to "2". Both later requests share one follow-up.
  expect(write(1)).toMatchObject({ body: "zwei", expectedVersion: "2" });
  await write(1).succeed("3");
  expect(writes).toHaveLength(2);
  expect(isDirty()).toBe(false);
});

it("hands unsaved text over while one types, and names the version that it goes on from", async () => {
  open("a.md");
  type("eins");
  await vi.advanceTimersByTimeAsync(900);
  type("zwei");
  expect(kept).toBeNull();
  // 1000 ms after the first change: the second one, at 900 ms, did not put the handing over off.
  await vi.advanceTimersByTimeAsync(100);
  expect(kept).toEqual(["zwei", "1"]);

  void saveNow();
  type("drei");
  await write(0).succeed("2");
  // Handed over again as soon as the save ends, without a wait, because the text now goes on from
  // version "2".
  expect(kept).toEqual(["drei", "2"]);
  void saveNow();
  await write(1).succeed("3");
  expect(kept).toBeNull();
});

it("reports a conflict, keeps the text unsaved and never overwrites the other version", async () => {
  open("a.md");
  const conflict = Object.assign(new Error("geändert"), { code: "NOTE_CONFLICT" });
  for (const attempt of [0, 1]) {
    type("mein Text");
    const saved = saveNow();
    await write(attempt).fail(conflict);
    expect(await saved).toBeNull();
    // A failed save leaves the version as it was, so the second attempt is refused like the first.
    expect(write(attempt).expectedVersion).toBe("1");
  }
  expect(onSaveError.mock.calls).toEqual([[conflict], [conflict]]);
  expect(isDirty()).toBe(true);
});

it.each(["succeed", "fail"] as const)(
  "lets a save that ends after a switch (%s) touch nothing of the next note",
  async (ending) => {
    open("a.md");
    type("alt");
    void saveNow();
    open("b.md");
    type("neu");
    // This first waits for the save of a.md. Even if that fails, it doesn't count as a failure of
    // b.md, and the loop goes on.
    const clean = saveUntilClean();
    if (ending === "succeed") await write(0).succeed("9");
    else await write(0).fail(new Error("voll"));
    expect(onSaved).not.toHaveBeenCalled();
    expect(onSaveError).not.toHaveBeenCalled();
    expect(write(1)).toMatchObject({ relPath: "b.md", body: "neu", expectedVersion: "1" });
    await write(1).succeed("2");
    expect(await clean).toBe(true);
    expect(writes).toHaveLength(2);
  },
);

it("saves until nothing is unsaved, and says when that did not succeed", async () => {
  open("a.md");
  expect(await saveUntilClean()).toBe(true);
  type("eins");
  const clean = saveUntilClean();
  type("zwei");
  // The text changed during this write, so saveUntilClean takes a second round, which joins the
  // follow-up or starts the save itself.
  await write(0).succeed("2");
  await write(1).succeed("3");
  expect(await clean).toBe(true);

  type("drei");
  const failed = saveUntilClean();
  await write(2).fail(new Error("voll"));
  expect(await failed).toBe(false);

  // "drei" is still unsaved and is written once more. The write succeeds, but the answer is false
  // because another note is open by then.
  const overtaken = saveUntilClean();
  open("b.md");
  await write(3).succeed("4");
  expect(await overtaken).toBe(false);
});

it("saves by itself, at the latest so long after the first unsaved change as is set now", async () => {
  open("a.md", 30);
  // Fifteen changes, two seconds apart, fill exactly 30 seconds. If each change restarted the
  // delay, nothing would be written yet.
  for (let second = 0; second <= 28; second += 2) {
    type(`${text}a`);
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(writes).toHaveLength(1);
  await write(0).succeed("2");
  expect(onSaved).toHaveBeenCalledOnce();

  // The delay begins anew with the next change, also when the user has saved meanwhile.
  type("b");
  await vi.advanceTimersByTimeAsync(20_000);
  void saveNow();
  await write(1).succeed("3");
  type("c");
  // A timer left over from "b" would have fired 10 seconds after "c".
  await vi.advanceTimersByTimeAsync(29_000);
  expect(writes).toHaveLength(2);
  // The planned save starts its wait anew from here with 10 seconds, not from the change 29
  // seconds ago.
  setAutoSaveSeconds(10);
  await vi.advanceTimersByTimeAsync(10_000);
  await write(2).succeed("4");

  type("d");
  // Takes back the save planned for "d", and the change to "e" plans none.
  setAutoSaveSeconds(0);
  type("e");
  await vi.advanceTimersByTimeAsync(400_000);
  expect(writes).toHaveLength(3);

  // A new delay plans no save by itself.
  setAutoSaveSeconds(5);
  // "e" is still unsaved, but only a further change or a failed save would start the timer.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(writes).toHaveLength(3);
});

it("tries again by itself after a failure, as when a drive was away", async () => {
  open("a.md", 30);
  type("eins");
  for (const attempt of [0, 1, 2]) {
    // The timer is cleared before it saves, so each failure can start a new one: attempts come at
    // 30, 60 and 90 seconds.
    await vi.advanceTimersByTimeAsync(30_000);
    if (attempt < 2) await write(attempt).fail(new Error("kein Laufwerk"));
    else await write(attempt).succeed("2");
  }
  expect(isDirty()).toBe(false);
  // The second failure has the same message as the first and is not logged again.
  expect(console.error).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(90_000);
  expect(writes).toHaveLength(3);
});

it("follows a renamed note and saves it under its new path", async () => {
  open("a.md");
  type("Text");
  expect(retargetOpenNote("other.md", "c.md")).toBe(false);
  expect(retargetOpenNote("a.md", "b.md")).toBe(true);
  expect(getOpenRelPath()).toBe("b.md");
  void saveNow();
  expect(write(0)).toMatchObject({ relPath: "b.md", expectedVersion: "1" });
  await write(0).succeed("2");
});
