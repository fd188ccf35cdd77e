// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { navigateTo } from "../../frame/page/routes/router";
import { els, setProject, setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { wireBatchButtons } from "./selection-batch";
import { selectNote } from "./selection-checkbox";
import { enterSelectionMode } from "./selection-mode";
import { getSelectedRelPaths, isSelectionMode } from "./selection-state";
import { folder, note } from "./test-tree";

/**
 * Runs the batch buttons against a faked file bridge that keeps a version for each note. Before
 * each test both notes are ticked and the first one is open, so a batch has to deal with an open
 * note as well. The tests press a button, answer the dialogs in their order and compare the bridge
 * calls, the session, the route and the selection.
 */
const fs = vi.hoisted(() => {
  const fs = {
    listTree: vi.fn(),
    listTrash: async () => [],
    stored: { "A/S/1.md": "v1", "A/S/2.md": "v1" } as Record<string, string>,
    // Looks up the versions at the time of the call, so a snapshot taken after a save carries v2.
    collectNoteSnapshots: async (paths: string[]) =>
      paths.map((relPath) => ({ relPath, bodyVersion: fs.stored[relPath] })),
    applyBatchMove: vi.fn(),
    applyBatchArchive: vi.fn(),
    applyBatchTrash: vi.fn(),
  };
  // Done inside vi.hoisted, so the bridge is there before the imported modules load.
  Object.assign(window, { vrelkaAPI: { fs } });
  return fs;
});

const tree = [folder("A", folder("A/S", note("A/S/1.md"), note("A/S/2.md")), folder("A/T"))];
const runBackupBeforeTagBatch = vi.fn();
const saveNote = vi.fn(async (relPath: string) => {
  // Saving raises the stored version, so the first snapshot becomes outdated for the open note.
  fs.stored[relPath] = "v2";
  return { relPath, frontmatter: {}, version: "v2" };
});

loadMainWindowPage();
// isHeld searches inside the content area, so there has to be a child that can become inert.
els.contentScroll.append(document.createElement("div"));
const isHeld = () => els.contentScroll.querySelector("[inert]") !== null;
connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote });
connectFeatures({ overview: { runBackupBeforeTagBatch } });
// Wired once and not before each test, since a second listener would run each batch twice.
wireBatchButtons();

beforeEach(async () => {
  vi.clearAllMocks();
  fs.listTree.mockResolvedValue(tree);
  setTree(tree);
  // Without a backup folder the buttons would stop at the question for one.
  setProject({ path: "/wiki", config: { backupPath: "/sicher" } });
  await navigateTo("#note/A%2FS%2F1.md");
  const open = { relPath: "A/S/1.md", version: "v1", readText: () => "neu", reports: {} };
  session.beginSession(open, 0);
  enterSelectionMode();
  selectNote("A/S/1.md", true);
  selectNote("A/S/2.md", true);
});

/** Answers the next dialog and tells what it said. */
async function answerDialog(): Promise<string> {
  const message = await vi.waitFor(() => {
    const dialog = document.querySelector(".prompt-modal");
    if (!dialog) throw new Error("No dialog");
    // A dialog without a message, as the picker may be, gives an empty string instead of failing.
    return dialog.querySelector(".dialog-message")?.textContent ?? "";
  });
  document.querySelector<HTMLElement>('.prompt-modal [data-action="ok"]')?.click();
  return message;
}

test("without a backup nothing changes", async () => {
  runBackupBeforeTagBatch.mockResolvedValue({ ok: false, message: "Kein Ziel." });
  els.btnBatchArchive.click();
  // The first dialog is the confirmation with the count, the second tells why the backup failed.
  expect(await answerDialog()).toMatch(/\n2 Notizen ausgewählt\.$/);
  expect(await answerDialog()).toMatch(/^Kein Ziel\.\n/);
  expect(fs.applyBatchArchive).not.toHaveBeenCalled();
  // The ticks survive, so the user can try again.
  expect([getSelectedRelPaths().length, isSelectionMode()]).toEqual([2, true]);
  // The button shows the running backup, so its caption has to be back afterwards.
  expect(els.btnBatchArchive.textContent).toBe("Archivieren");
});

test("without a folder for backups nothing is asked but for that", async () => {
  setProject({ path: "/wiki", config: {} });
  els.btnBatchMove.click();
  await vi.waitUntil(() => document.querySelector(".prompt-modal"));
  // The folder is asked for before the batch begins, so this dialog comes ahead of the choice of a
  // target.
  expect(document.querySelector(".dialog-message")?.textContent).toContain("Backup-Ordner");
  document.querySelector<HTMLElement>('.prompt-modal [data-action="cancel"]')?.click();
  // Waits until the dialog is gone, so that the next test does not answer it by mistake.
  await vi.waitUntil(() => !document.querySelector(".prompt-modal"));
  expect(runBackupBeforeTagBatch).not.toHaveBeenCalled();
});

test("the open note is saved as it was last typed and moves with the others", async () => {
  // Typed while the backup runs.
  runBackupBeforeTagBatch.mockImplementation(async () => {
    // The first snapshot was taken before this, so the text typed here is missing from it.
    session.noteTextChanged();
    return { ok: true };
  });
  fs.applyBatchMove.mockImplementation(async (snapshot: object[]) => {
    // When the change runs, the typed text has been saved, and a move does not hold the page.
    expect([session.isDirty(), isHeld()]).toEqual([false, false]);
    // The open note was renewed from v1 to v2 because the page itself saved it; the other keeps
    // the version of the first snapshot.
    expect(snapshot).toEqual([
      { relPath: "A/S/1.md", bodyVersion: "v2" },
      { relPath: "A/S/2.md", bodyVersion: "v1" },
    ]);
    const moved = { status: "changed", relPath: "A/S/1.md", newRelPath: "A/T/1.md" };
    const skipped = { status: "skipped", relPath: "A/S/2.md" };
    return { total: 2, changed: 1, skipped: 1, failed: 0, results: [moved, skipped] };
  });
  els.btnBatchMove.click();
  await vi.waitFor(() => {
    const list = document.querySelector<HTMLSelectElement>("select.prompt-input");
    if (!list) throw new Error("No picker");
    // The target is chosen by its path, while the confirmation below shows its label, A / T.
    list.value = "A/T";
  });
  await answerDialog();
  expect(await answerDialog()).toBe("Ziel: A / T\n2 Notizen ausgewählt.");
  expect(await answerDialog()).toMatch(/^1 von 2 Notizen verschoben\.\n\n1 übersprungen/);
  await vi.waitFor(() => expect(isSelectionMode()).toBe(false));
  // Session and route both follow the newRelPath of the result.
  expect([session.getOpenRelPath(), location.hash]).toEqual(["A/T/1.md", "#note/A%2FT%2F1.md"]);
  // Counts the one moved note; the skipped one cannot be taken back.
  expect(document.querySelector(".update-toast-message")?.textContent).toBe("1 Notiz verschoben.");
});

/** Nothing can be typed into a note on its way into the trash. */
test.each([
  ["changed", "Archive", "archiviert", null, "#home"],
  ["changed", "Delete", "in den Papierkorb verschoben", null, "#home"],
  ["skipped", "Delete", "in den Papierkorb verschoben", "A/S/1.md", "#note/A%2FS%2F1.md"],
] as const)(
  "an open note that the batch has %s (%s)",
  async (status, action, done, openNote, route) => {
    runBackupBeforeTagBatch.mockResolvedValue({ ok: true });
    const results = [
      { status, relPath: "A/S/1.md" },
      { status: "changed", relPath: "A/S/2.md" },
    ];
    // A toast left from an earlier row could satisfy the wait below too early.
    for (const toast of document.querySelectorAll(".update-toast")) toast.remove();
    const apply = async () => {
      // Trashing is the batch with isRemoval, so the page is held only then.
      expect(isHeld()).toBe(action === "Delete");
      // The notice takes its 1 of 2 from these counts, while the fate of the open note is read
      // from results.
      return { total: 2, changed: 1, skipped: 0, failed: 0, results };
    };
    fs.applyBatchArchive.mockImplementation(apply);
    fs.applyBatchTrash.mockImplementation(apply);
    els[`btnBatch${action}`].click();
    await answerDialog();
    const notice = () => document.querySelector(".update-toast-message")?.textContent;
    await vi.waitUntil(() => notice() === `1 von 2 Notizen ${done}.`);
    // A changed note without a new path is gone, so the route goes to #home; a skipped one stays
    // open where it was.
    expect([session.getOpenRelPath(), location.hash]).toEqual([openNote, route]);
    // The hold is released in each case, also when the note stayed.
    expect(isHeld()).toBe(false);
  },
);
