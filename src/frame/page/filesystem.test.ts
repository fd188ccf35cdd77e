/*
 * Checks what the page does around its requests to the back end, whose channels are mocks here. A
 * counter tells when texts have to be asked for anew, failures are passed on or given a code, and
 * a configuration in an answer goes into the shared state. Each test sets the answers it needs,
 * because the mocks are reset before it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createNote, renameEntry, saveNote, setProjectSetting, textsRevision } from "./filesystem";
import { setProject, state } from "./state";

const fs = vi.hoisted(() => {
  const fs = {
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
});

// A new note moves the counter once even when it is refused and once more when it succeeds; a
// rename moves it only on success.
test.each([
  ["a rename", () => renameEntry("a", "b"), fs.renameEntry, true, 1],
  ["a refused rename", () => renameEntry("a", "b"), fs.renameEntry, false, 0],
  ["a new note", () => createNote("a", "b"), fs.createNote, true, 2],
  ["a refused new note", () => createNote("a", "b"), fs.createNote, false, 1],
])(
  "after %s texts are asked for anew where needed",
  async (_, change, channel, succeeds, steps) => {
    const before = textsRevision();
    if (!succeeds) channel.mockRejectedValue(new Error("nein"));
    // The refusal is swallowed, since only the counter matters here.
    await change().catch(() => {});
    expect(textsRevision() - before).toBe(steps);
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
  // `toBe` asks for the very same error object, so its code survives.
  const other = Object.assign(new Error("ENOSPC: voll"), { code: "ENOSPC" });
  fs.writeNote.mockRejectedValueOnce(other);
  await expect(saveNote("a.md", "x")).rejects.toBe(other);
});

test("a saved configuration is applied before the caller goes on", async () => {
  setProject({ path: "/wiki", config: {} });
  fs.setProjectSetting.mockResolvedValue({ saved: true, config: { sidebarWidth: 300 } });
  await setProjectSetting("sidebarWidth", 300);
  expect(state.project.config).toEqual({ sidebarWidth: 300 });
  fs.renameEntry.mockResolvedValue({ relPath: "b", config: { sidebarWidth: 400 } });
  await renameEntry("a", "b");
  expect(state.project.config).toEqual({ sidebarWidth: 400 });
});
