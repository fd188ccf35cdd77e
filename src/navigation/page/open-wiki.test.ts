// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { holdsUnsavedWork } from "../../frame/page/routes/leave-guard";
import { navigateTo } from "../../frame/page/routes/router";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { handleMenuOpenProjectRequest, switchToKnownWiki } from "./open-wiki";

/**
 * Checks that a request for another wiki gives up neither the open note nor its typed text until
 * another wiki really opens. Before each test a note is opened and typed into while saving is
 * bound to fail, so each request first asks what to do with the changes. The tests answer the
 * dialogs in turn through press and then look at the bridge calls and the unsaved state.
 */
const { api } = vi.hoisted(() => {
  const api = {
    selectDirectory: vi.fn(),
    openExistingProject: vi.fn(),
    knownProjects: {
      switchTo: vi.fn(),
      inspectFolder: vi.fn(),
      createInFolder: vi.fn(async () => ({ ok: true })),
      forget: vi.fn(async () => ({ ok: true })),
    },
  };
  // vi.hoisted runs ahead of the imports, so the bridge is on window before the tested modules
  // load.
  Object.assign(window, { vrelkaAPI: api });
  return { api };
});

const other = { name: "Arbeit", path: "/w", lastOpened: null, isCurrent: false } as const;

loadMainWindowPage();
const saveNote = () => Promise.reject(new Error("Kein Speicherplatz"));
connectEditor({ readNote: () => Promise.reject(new Error("not read here")), saveNote });

beforeEach(async () => {
  vi.clearAllMocks();
  vi.spyOn(console, "error").mockImplementation(() => {});
  await navigateTo("#note/a.md");
  session.beginSession({ relPath: "a.md", version: "v0", readText: () => "neu", reports: {} }, 0);
  // A session that has just begun has no changes; this marks the text as typed.
  session.noteTextChanged();
});

/** Presses the button of the next dialog, whose title it answers. */
async function press(action: "ok" | "discard"): Promise<string | null> {
  // The dialog comes up only after several awaited steps, so the button is polled for.
  const button = await vi.waitFor(() => {
    const found = document.querySelector<HTMLElement>(`.prompt-overlay [data-action="${action}"]`);
    return found ?? expect.fail("no dialog");
  });
  // Read before the click, which may take the dialog away.
  const title = document.querySelector(".prompt-title")?.textContent ?? null;
  button.click();
  return title;
}

test("a cancelled choice of a folder gives nothing up, although the user agreed to", async () => {
  api.selectDirectory.mockResolvedValue(null);
  // Not awaited yet: the request waits for the dialog that press answers.
  const done = handleMenuOpenProjectRequest();
  expect(await press("discard")).toBe("Änderungen konnten nicht gespeichert werden");
  await done;
  expect([holdsUnsavedWork(), session.getOpenRelPath()]).toEqual([true, "a.md"]);
});

test("a wiki that is gone is taken off the list when the user wants that", async () => {
  const gone = { ok: false, reason: "missing", message: "Der Ordner fehlt." };
  api.knownProjects.switchTo.mockResolvedValue(gone);
  const done = switchToKnownWiki({ ...other, status: "missing" });
  await press("discard");
  // Once switchTo was called, the first request has passed the leaving and is still pending.
  await vi.waitFor(() => expect(api.knownProjects.switchTo).toHaveBeenCalled());
  // A second request while the first one asks.
  await handleMenuOpenProjectRequest();
  expect(await press("ok")).toBe("Wiki nicht erreichbar");
  await done;
  expect(api.knownProjects.forget).toHaveBeenCalledWith("/w");
  // The pending flag turned the second request away, so the choice of a folder was opened 0 times.
  expect([api.selectDirectory.mock.calls.length, holdsUnsavedWork()]).toEqual([0, true]);
});

test("a folder without a wiki becomes one only through the set-up window", async () => {
  api.selectDirectory.mockResolvedValue("/leer");
  // A writable folder with the status no-wiki leads to the offer to create one.
  const inspected = { status: "no-wiki", path: "/leer", writable: true, entryCount: 0 };
  api.knownProjects.inspectFolder.mockResolvedValue({ ...inspected, message: "Kein Wiki." });
  const done = handleMenuOpenProjectRequest();
  await press("discard");
  expect(await press("ok")).toBe("Noch kein Wiki in diesem Ordner");
  await done;
  expect(api.knownProjects.createInFolder).toHaveBeenCalledWith("/leer");
  // The new wiki was made elsewhere: nothing was opened in this window, and the typed text is
  // still there.
  expect([api.openExistingProject.mock.calls.length, holdsUnsavedWork()]).toEqual([0, true]);
});
