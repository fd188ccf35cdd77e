// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { SyncConflict, SyncStatus } from "../common/records";

/**
 * Drives the sync dialog in jsdom through its own buttons and fields, with a stubbed `syncApi` in
 * place of the real one. A test usually queues one special answer, opens the dialog, clicks, and
 * then waits for the status line, because the handlers save the settings before they do anything
 * else. The default answers all report success, so a test names only what deviates. Module state
 * of the dialog outlives a test: the question about the first sync is confirmed in the third test,
 * and the later tests that click `syncall` rely on that order.
 */
const IDLE = { state: "idle", lastSyncAt: null, lastError: null, conflictCount: 0, conflicts: [] };
const CONFLICT: SyncConflict = {
  relPath: "A/<b>.md",
  reason: "Auf beiden Seiten geändert.",
  localExists: true,
  remoteExists: true,
  localMtime: "2026-05-01T10:00:00.000Z",
  localSize: 12,
  remoteLastmod: "Fri, 01 May 2026 11:00:00 GMT",
  remoteSize: 13,
  projectPath: "/wiki",
};
const RESULT = { uploaded: 2, downloaded: 0, skipped: 5, deletedLocal: 0, deletedRemote: 1 };

const account = { url: "https://cloud.example/dav", username: "anna" };
const config = { sync: { ...account, autoSync: { enabled: true, intervalMinutes: 45 } } };
const view = {
  ...account,
  allowSelfSigned: false,
  hasSavedPassword: true,
  encryptionAvailable: true,
  config,
};
const syncApi = {
  getSettings: vi.fn(async () => view),
  getStatus: vi.fn(async () => IDLE as SyncStatus),
  getHistory: vi.fn(async () => [] as unknown[]),
  saveSettings: vi.fn(async (_settings: unknown) => ({ saved: true, config })),
  saveAutoSyncSettings: vi.fn(async (_settings: unknown) => ({ saved: true, config })),
  savePassword: vi.fn(async () => ({ saved: true })),
  clearPassword: vi.fn(async () => ({ cleared: true })),
  testConnection: vi.fn(async () => ({ success: true })),
  syncAll: vi.fn(async () => ({ ...RESULT, conflicts: [] as SyncConflict[] })),
  resolveConflict: vi.fn(async (_request: unknown): Promise<unknown> => ({ success: true })),
};
vi.stubGlobal("vrelkaAPI", { syncApi });
// Vitest hoists this call above the imports, so the dialog and the indicators get the mock too,
// and its calls can be counted.
vi.mock("../../frame/page/refresh", () => ({ refreshAll: vi.fn(async () => {}) }));
// The test's document has no layout.
Element.prototype.scrollIntoView = () => {};
// Static imports run before this module's body. The page modules are therefore imported
// dynamically below, when the stubbed API and the page's elements are already there for code that
// runs while they load.
loadMainWindowPage();
const { closeManagedDialogs } = await import("../../frame/page/dialogs/dialog");
const { refreshAll } = await import("../../frame/page/refresh");
const { setProject } = await import("../../frame/page/state");
const { openSyncSettingsModal } = await import("./sync-dialog");
const { applySyncStatus } = await import("./sync-indicators");

/**
 * The cast hides a null. A missing element makes a property access throw, and `toBeNull` still
 * works on the result.
 */
const find = <Found extends HTMLElement>(selector: string) =>
  document.querySelector(selector) as Found;
const input = (id: string) => find<HTMLInputElement>(`#${id}`);
/**
 * Limited to the sync dialog, since a confirmation that lies above it has `data-action` buttons of
 * its own. Those are reached through `.dialog-surface:not(.sync-modal)`.
 */
const action = (name: string) => find<HTMLButtonElement>(`.sync-modal [data-action="${name}"]`);
const statusLine = () => find("#syncModalStatus").textContent;

function type(id: string, text: string): void {
  // Setting `value` from a script fires no event, so the `input` event that the dialog listens for
  // has to be dispatched by hand.
  input(id).value = text;
  input(id).dispatchEvent(new Event("input"));
}

beforeEach(() => {
  closeManagedDialogs(".prompt-overlay");
  setProject({ path: "/wiki", config });
  // This forgets the recorded calls but keeps the implementations, so `toHaveBeenCalledOnce`
  // counts within one test. A lasting `mockRejectedValue` has to be taken back by the test that
  // sets it.
  vi.clearAllMocks();
});

test("actions need an address and a user, and the automatic sync a stored password", async () => {
  await openSyncSettingsModal();
  expect(input("syncModalPass").placeholder).toBe("••••••••");
  expect(find<HTMLSelectElement>("#syncModalInterval").selectedOptions[0]?.text).toBe("45 Min.");
  // An idle status without a last sync ends in `showIdle`, so the pill tells whether the fields
  // are filled in, not how a sync went.
  expect([action("test").disabled, find("#syncStatusPill").textContent]).toEqual([false, "Bereit"]);
  // A blank is trimmed to an empty user name, which must count as missing.
  type("syncModalUser", " ");
  expect(action("syncall").disabled).toBe(true);
  expect(find("#syncStatusPill").textContent).toBe("Nicht eingerichtet");

  input("syncModalRemember").click();
  expect([input("syncModalAuto").checked, input("syncModalAuto").disabled]).toEqual([false, true]);
  // Without a remembered password the automatic sync goes off with it, but the chosen 45 minutes
  // are saved along and stay.
  const off = { enabled: false, intervalMinutes: 45 };
  expect(syncApi.saveAutoSyncSettings).toHaveBeenCalledWith(off);
  type("syncModalUser", "anna");
  action("test").click();
  await vi.waitFor(() => expect(statusLine()).toBe("✓ Verbindung erfolgreich."));
  // The success line is written after `maybePersistPassword` has settled, so this needs no wait of
  // its own.
  expect(syncApi.clearPassword).toHaveBeenCalledOnce();
});

test("the automatic sync turns back when it could not be saved", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await openSyncSettingsModal();
  syncApi.saveAutoSyncSettings.mockRejectedValueOnce(new Error("EROFS"));
  input("syncModalAuto").click();
  // The switch follows the click at once and turns back only when the rejection arrives. This
  // check has to come before the first await, or it could miss the state in between.
  expect(input("syncModalAuto").checked).toBe(false);
  await vi.waitUntil(() => input("syncModalAuto").checked);
});

test("asks before the first sync, and lets the user decide its conflicts", async () => {
  await openSyncSettingsModal();
  action("syncall").click();
  // The question opens synchronously within the click, so its button can be found on the next
  // line. Cancelling leaves the session flag false, and the second click below asks again.
  find('.dialog-surface:not(.sync-modal) [data-action="cancel"]').click();
  await Promise.resolve();
  expect(syncApi.syncAll).not.toHaveBeenCalled();
  syncApi.syncAll.mockResolvedValueOnce({ ...RESULT, conflicts: [CONFLICT] });
  action("syncall").click();
  find('.dialog-surface:not(.sync-modal) [data-action="ok"]').click();
  await vi.waitFor(() => expect(statusLine()).toContain("1 Konflikt(e)"));
  expect(find("#syncStatusPill").textContent).toBe("Bitte entscheiden");
  const row = find(".sync-conflict");
  expect(row.textContent).toContain("A/<b>.md");

  // This failure comes as a resolved answer, not as a rejection. The row has to show it and remain
  // usable for another try.
  syncApi.resolveConflict.mockResolvedValueOnce({ ok: false, error: "Kein Netz" });
  action("keep-both").click();
  await vi.waitFor(() => expect(row.textContent).toContain("Kein Netz"));
  // The queued failure is used up, so this click gets the default success.
  action("keep-both").click();
  await vi.waitFor(() => expect(row.textContent).toBe("A/<b>.md✓ gelöst"));
  expect([statusLine(), find("#syncStatusPill").textContent]).toEqual([
    "✓ Alle Konflikte sind gelöst.",
    "Erfolgreich",
  ]);
  // The request joins what identifies the conflict with the credentials that stand in the form.
  const { relPath, projectPath } = CONFLICT;
  expect(syncApi.resolveConflict).toHaveBeenLastCalledWith(
    expect.objectContaining({ relPath, projectPath, resolution: "keep-both", url: view.url }),
  );

  // No question this time, as it was confirmed above.
  action("syncall").click();
  // From `RESULT`: the first three counts appear even when they are 0, as with `downloaded`. Of
  // the deletions, `deletedLocal` is 0 and left out, while `deletedRemote` is 1 and named.
  const summary =
    "✓ 2 hochgeladen, 0 heruntergeladen, 5 bereits aktuell, 1 remote gelöscht (lokale Löschung übernommen).";
  await vi.waitFor(() => expect(statusLine()).toBe(summary));
  expect(document.querySelector(".sync-conflict")).toBeNull();
});

test("what can't be decided asks for nothing", async () => {
  await openSyncSettingsModal();
  const reason = "Der Server nimmt nichts an.";
  const conflicts = [{ ...CONFLICT, relPath: "", reason, remoteExists: false, hasNoChoice: true }];
  syncApi.syncAll.mockResolvedValueOnce({ ...RESULT, conflicts });
  action("syncall").click();
  await vi.waitFor(() => expect(find(".sync-conflict").textContent).toContain(reason));
  // Neither a button nor a bold path may appear, since there is nothing to choose and `relPath` is
  // empty.
  expect(document.querySelectorAll(".sync-conflict :is(button, strong)")).toHaveLength(0);
  // With conflicts of which none can be decided, the summary has no check mark in front. It ends
  // in `).` because the deletion part closes with a bracket.
  await vi.waitFor(() => expect(statusLine()).toMatch(/^2 hochgeladen.*\)\.$/));
});

test("lets the user decide about notes that are missing on the server", async () => {
  syncApi.getStatus.mockResolvedValueOnce({
    ...IDLE,
    state: "error",
    lastError: "Es fehlen Dateien.",
    missingFiles: { missing: 6, count: 10 },
  } as SyncStatus);
  await openSyncSettingsModal();
  // Missing files call for a decision, so the two choices take the place of the retry button.
  expect(find("#syncRetryBtn")).toBeNull();
  action("trash-missing").click();
  await vi.waitFor(() => expect(statusLine()).toContain("✓ 2 hochgeladen"));
  expect(syncApi.syncAll).toHaveBeenLastCalledWith(
    expect.objectContaining({ missingFiles: "trash", url: view.url }),
  );
  // `act` hides the row when the sync starts, and the default status that follows names no missing
  // files, so nothing brings it back.
  expect(find("#syncRetryRow").hidden).toBe(true);
});

test("an automatic sync without a stored password gets the one that is typed", async () => {
  syncApi.getSettings.mockResolvedValueOnce({ ...view, hasSavedPassword: false });
  await openSyncSettingsModal();
  type("syncModalPass", "geheim");
  action("test").click();
  await vi.waitFor(() => expect(syncApi.savePassword).toHaveBeenCalledWith("geheim"));
  expect(input("syncModalAuto").checked).toBe(true);
});

test("a first sync that breaks off leaves the password that the server has accepted", async () => {
  syncApi.getSettings.mockResolvedValueOnce({ ...view, hasSavedPassword: false });
  await openSyncSettingsModal();
  // Only the first check of the password fails. In the first round `falsch` is refused and not
  // stored, in the second `geheim` passes the check and is stored although the transfer itself
  // fails again.
  syncApi.testConnection.mockRejectedValueOnce(new Error("Abgelehnt."));
  for (const password of ["falsch", "geheim"]) {
    type("syncModalPass", password);
    // The text differs per round, so the wait in the second round can't be satisfied by the
    // message left from the first.
    syncApi.syncAll.mockRejectedValueOnce(new Error(`Kein Netz: ${password}`));
    action("syncall").click();
    await vi.waitFor(() => expect(statusLine()).toBe(`Kein Netz: ${password}`));
    // The message is written just before the buttons are released, and a click on a busy button
    // does nothing.
    await vi.waitFor(() => expect(action("syncall").getAttribute("aria-disabled")).toBe("false"));
  }
  expect(syncApi.savePassword).toHaveBeenCalledExactlyOnceWith("geheim");
});

test("asks for another password where the server refuses the stored one", async () => {
  const refused = { ...IDLE, state: "error", lastError: "Abgelehnt.", needsPassword: true };
  syncApi.getStatus.mockResolvedValueOnce(refused as SyncStatus);
  await openSyncSettingsModal();
  expect(document.activeElement).toBe(input("syncModalPass"));
  // Address, user and a stored password are all there, which would leave this part closed. It is
  // open because the refused password has to be replaced.
  expect(find<HTMLDetailsElement>(".sync-setup").open).toBe(true);
  expect(find("#syncRetryBtn")).toBeNull();
});

test("a keychain that hangs holds up its own switches alone", async () => {
  // The promise's executor runs at once and replaces this empty function, so the test decides when
  // the settings arrive.
  let answer = (_view: typeof view): void => {};
  syncApi.getSettings.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  await openSyncSettingsModal();
  // The address comes from the config that the page already has, not from the answer that is still
  // awaited.
  expect(input("syncModalUrl").value).toBe(view.url);
  expect([input("syncModalRemember").disabled, action("syncall").disabled]).toEqual([true, false]);
  type("syncModalUrl", "https://neu.example");
  type("syncModalPass", "getippt");
  // The answer comes after the typing. It may set the switches, but must leave the text fields as
  // they are.
  answer(view);
  await vi.waitFor(() => expect(input("syncModalRemember").checked).toBe(true));
  const typed = [input("syncModalUrl").value, input("syncModalPass").value];
  expect(typed).toEqual(["https://neu.example", "getippt"]);
});

test("a sync that runs is followed, whoever has started it", async () => {
  syncApi.getStatus.mockResolvedValueOnce({ ...IDLE, state: "syncing" } as SyncStatus);
  await openSyncSettingsModal();
  // The reported run has made the buttons busy, so this click starts nothing and the line keeps
  // its text.
  action("syncall").click();
  expect(statusLine()).toBe("Synchronisiere …");
  // The end of a foreign run arrives as a status. It has to release the buttons too, or the clicks
  // below would be ignored.
  applySyncStatus({ ...IDLE, lastSyncAt: new Date().toISOString() } as SyncStatus);
  expect(statusLine()).toContain("Zuletzt erfolgreich synchronisiert");

  let end = (_result: Awaited<ReturnType<typeof syncApi.syncAll>>): void => {};
  syncApi.syncAll.mockReturnValueOnce(
    new Promise((resolve) => {
      end = resolve;
    }),
  );
  action("syncall").click();
  // The first click sets the busy mark before it awaits anything, so the second one finds it and
  // is dropped.
  action("syncall").click();
  await vi.waitFor(() => expect(syncApi.syncAll).toHaveBeenCalled());
  end({ ...RESULT, conflicts: [] });
  await vi.waitFor(() => expect(statusLine()).toContain("✓ 2 hochgeladen"));
  expect(syncApi.syncAll).toHaveBeenCalledOnce();
});

test("says once why the settings can't be saved, and then closes", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await openSyncSettingsModal();
  // Both attempts to close have to fail, so this is not limited to one call. The last line of the
  // test restores the success for the tests after it.
  syncApi.saveSettings.mockRejectedValue(new Error("Nur mit HTTPS."));
  action("close-x").click();
  await vi.waitFor(() => expect(statusLine()).toContain("Nur mit HTTPS. Zum Schließen"));
  action("close-x").click();
  await vi.waitFor(() => expect(document.querySelector(".sync-modal")).toBeNull());
  syncApi.saveSettings.mockResolvedValue({ saved: true, config });
});

test("shows how the last sync ended, and the history", async () => {
  syncApi.getStatus.mockResolvedValueOnce({
    ...IDLE,
    state: "error",
    lastError: "Kein Netz",
  } as SyncStatus);
  syncApi.getHistory.mockResolvedValueOnce([
    {
      success: true,
      timestamp: new Date().toISOString(),
      durationMs: 1234,
      filesCount: 1,
      warnings: 2,
    },
    { success: false, timestamp: new Date().toISOString(), error: "Kein Netz" },
  ]);
  await openSyncSettingsModal();
  expect(statusLine()).toBe("Letzte Synchronisation fehlgeschlagen: Kein Netz");
  expect(find("#syncRetryBtn").textContent).toBe("Erneut versuchen");
  find("#syncHistoryToggle").click();
  await vi.waitFor(() => expect(document.querySelectorAll(".sync-history-row")).toHaveLength(2));
  // The 1234 ms are shown in seconds with one decimal, hence `1.2s`.
  expect(find("#syncHistoryList").textContent).toContain("1.2s · 2 Warnungen");
});

// Each row holds the changes to the idle status, then the class of the dot, the class of the
// button and the text of the status bar. Missing files turn an error into something undecided, so
// the last row looks like the one with conflicts.
test.each([
  [{}, "is-offline", "", ""],
  [{ state: "syncing" }, "is-syncing", "sync-status-syncing", "WebDAV synchronisiert …"],
  [
    { state: "syncing", progress: { done: 1234, total: 14594 } },
    "is-syncing",
    "sync-status-syncing",
    "1.234 von 14.594 Dateien abgeglichen",
  ],
  [{ state: "error", lastError: "x" }, "is-error", "sync-status-error", "WebDAV fehlgeschlagen"],
  [
    { state: "conflicts", conflictCount: 2 },
    "is-undecided",
    "sync-status-conflicts",
    "WebDAV · 2 Konflikte",
  ],
  [
    { state: "error", lastError: "x", missingFiles: { missing: 14, count: 17 } },
    "is-undecided",
    "sync-status-conflicts",
    "WebDAV · Bitte entscheiden",
  ],
] as const)("the window shows %j", async (changes, dot, button, bar) => {
  applySyncStatus({ ...IDLE, ...changes } as SyncStatus);
  expect(find("#titlebarSyncDot").classList.contains(dot)).toBe(true);
  // The idle row has no class for the button, and `trim` removes the space that this leaves.
  expect(find("#btnSync").className).toBe(`app-titlebar-btn ${button}`.trim());
  expect(find("#globalStatusSync").textContent).toBe(bar);
  // Only a status with `filesChanged` reloads the page's data. The statuses of the table don't
  // carry it.
  expect(refreshAll).not.toHaveBeenCalled();
  applySyncStatus({ ...IDLE, filesChanged: true } as SyncStatus);
  await vi.waitFor(() => expect(refreshAll).toHaveBeenCalledOnce());
});
