import { beforeEach, expect, test, vi } from "vitest";
import {
  bumpSearchDocumentsRevision,
  createNote,
  getSearchDocuments,
  renameEntry,
  saveNote,
  setProjectSetting,
} from "./filesystem";
import { setProject, state } from "./state";

const fs = vi.hoisted(() => {
  const fs = {
    getSearchDocuments: vi.fn(),
    createNote: vi.fn(),
    renameEntry: vi.fn(),
    writeNote: vi.fn(),
    setProjectSetting: vi.fn(),
  };
  vi.stubGlobal("window", { vrelkaAPI: { fs } });
  return fs;
});

beforeEach(() => {
  vi.resetAllMocks();
  fs.getSearchDocuments.mockImplementation(async () => []);
});

// Runs first: nothing is kept before the first revision.
test("before the first refresh only overlapping calls share a request", async () => {
  await Promise.all([getSearchDocuments(), getSearchDocuments()]);
  expect(fs.getSearchDocuments).toHaveBeenCalledTimes(1);
  await getSearchDocuments();
  expect(fs.getSearchDocuments).toHaveBeenCalledTimes(2);
});

test("one request serves all views of a revision, and an overtaken answer is not kept", async () => {
  bumpSearchDocumentsRevision();
  const early = getSearchDocuments();
  bumpSearchDocumentsRevision();
  const [late, shared] = [getSearchDocuments(), getSearchDocuments()];
  expect(await early).not.toBe(await late);
  expect(await shared).toBe(await late);
  expect(await getSearchDocuments()).toBe(await late);
  expect(fs.getSearchDocuments).toHaveBeenCalledTimes(2);
});

test("a failed request reaches everyone who waited, and the next call asks again", async () => {
  bumpSearchDocumentsRevision();
  fs.getSearchDocuments.mockRejectedValueOnce(new Error("weg"));
  const results = await Promise.allSettled([getSearchDocuments(), getSearchDocuments()]);
  expect(results.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(await getSearchDocuments()).toEqual([]);
});

test.each([
  ["a rename", () => renameEntry("a", "b"), fs.renameEntry, true, 2],
  ["a refused rename", () => renameEntry("a", "b"), fs.renameEntry, false, 1],
  ["a new note", () => createNote("a", "b"), fs.createNote, true, 2],
  ["a refused new note", () => createNote("a", "b"), fs.createNote, false, 2],
])(
  "after %s the documents are as fresh as needed",
  async (_, change, channel, succeeds, requests) => {
    bumpSearchDocumentsRevision();
    await getSearchDocuments();
    if (!succeeds) channel.mockRejectedValue(new Error("nein"));
    await change().catch(() => {});
    await getSearchDocuments();
    expect(fs.getSearchDocuments).toHaveBeenCalledTimes(requests);
  },
);

test("a save conflict is told by its code, other failures pass unchanged", async () => {
  fs.writeNote.mockRejectedValueOnce(
    new Error("VRELKA_WIKI_NOTE_CONFLICT: Die Notiz wurde geändert. "),
  );
  await expect(saveNote("a.md", "x")).rejects.toMatchObject({
    code: "NOTE_CONFLICT",
    message: "Die Notiz wurde geändert.",
  });
  const other = Object.assign(new Error("ENOSPC: voll"), { code: "ENOSPC" });
  fs.writeNote.mockRejectedValueOnce(other);
  await expect(saveNote("a.md", "x")).rejects.toBe(other);
});

test("a saved configuration is applied before the caller goes on", async () => {
  setProject({ path: "/wiki", config: {} });
  fs.setProjectSetting.mockResolvedValue({ saved: true, config: { sidebarWidth: 300 } });
  await setProjectSetting("sidebarWidth", 300);
  expect(state.project.config).toEqual({ sidebarWidth: 300 });
});
