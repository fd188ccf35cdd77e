// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BackupRunResult, BackupStatus } from "../../backup/common/channels";
import type { SettingsContext } from "../../frame/page/features";
import { setProject } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { RestoreResult } from "../common/channels";

/**
 * The last success is the moment the tests start, so the section shows "Letztes Backup" until a
 * test reports something else.
 */
const status = { lastSuccessAt: new Date().toISOString(), nextScheduledAt: null } as BackupStatus;
const openExistingProject = vi.fn(async (_path: string) => ({ ok: true }));
/**
 * The stubs below put their listeners and resolvers in these four. By calling them a test plays
 * the other side: it reports a status or a percentage, or ends a restore or a backup when it wants
 * to.
 */
let tellStatus: (status: BackupStatus) => void;
let tellProgress: (percent: number) => void;
let endRestore: (result: RestoreResult) => void;
let endBackup: (result: BackupRunResult) => void;
vi.stubGlobal("APPLICATION_HOMEPAGE", "");
// Has to be in place before the settings window is loaded. That is why the window is imported
// dynamically further down: a static import would run before these lines.
vi.stubGlobal("vrelkaAPI", {
  settings: { get: async () => ({ backupPath: "/backups" }) },
  syncApi: { getAutoSyncSettings: async () => ({}) },
  getBackupStatus: async () => status,
  // Stays pending until a test calls `endRestore`, so there is time to close the window in
  // between.
  restoreBackup: () =>
    new Promise<RestoreResult>((resolve) => {
      endRestore = resolve;
    }),
  runBackupNow: () =>
    new Promise<BackupRunResult>((resolve) => {
      endBackup = resolve;
    }),
  openExistingProject,
  onBackupStatusUpdated(listener: typeof tellStatus) {
    tellStatus = listener;
    return () => {};
  },
  onRestoreProgress(listener: typeof tellProgress) {
    tellProgress = listener;
    return () => {};
  },
  onUpdateStatusChanged: () => () => {},
  webClipper: { onStatusUpdated: () => () => {} },
});
const { showSettingsWindow } = await import("./settings-window");

/**
 * The cast hides that nothing may be found: the result is null then, which the checks for a closed
 * window rely on.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector) as HTMLElement;
const textOf = (selector: string) => find(selector)?.textContent;
/**
 * Lets the waiting promise callbacks run first, so that a redraw that came too early would have
 * happened by the time of the check.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve));
const press = (target: EventTarget, type: string) =>
  target.dispatchEvent(new Event(type, { bubbles: true }));

beforeEach(async () => {
  vi.spyOn(console, "error").mockReturnValue();
  loadMainWindowPage();
  setProject({ path: "/wiki", config: {} });
  await showSettingsWindow({
    initialSection: "backup",
    onConfigChange() {},
    // Leaves at once, as if there were no unsaved text.
    leaveForWikiSwitch: (open) => open(),
  } as Partial<SettingsContext> as SettingsContext);
  // The section is drawn asynchronously, so the tests start when its button is there.
  await vi.waitFor(() => expect(find("#stRestoreBackup")).toBeTruthy());
});

afterEach(async () => {
  // The restore test has closed the window itself by now, hence the `?.`.
  find("#vksClose")?.click();
  await vi.waitFor(() => expect(find(".vks-window")).toBeNull());
});

test("a restore goes on without its section and tells at the end what was left out", async () => {
  find("#stRestoreBackup").click();
  // The restore is requested only after the check for unsaved text, so the resolver isn't there
  // right after the click.
  await vi.waitFor(() => expect(endRestore).toBeTruthy());
  tellProgress(42);
  // A new status has the section drawn anew. The button must still show 42 % and stay disabled,
  // since the progress belongs to the running restore and not to the drawing.
  tellStatus(status);
  await vi.waitFor(() => expect(textOf("#stRestoreBackup")).toContain("42 %"));
  expect(find("#stRestoreBackup")).toHaveProperty("disabled", true);

  find("#vksClose").click();
  await vi.waitFor(() => expect(find(".vks-window")).toBeNull());
  // The window is closed by now, so the result has to come in a dialog, together with its notice.
  endRestore({ ok: true, path: "/neu", notices: ["Eine Verknüpfung fehlt."] });
  await vi.waitFor(() => expect(textOf(".dialog-message")).toMatch(/\/neu.*Verknüpfung fehlt/s));
  // The restored wiki opens after the user agrees, not by itself.
  expect(openExistingProject).not.toHaveBeenCalled();
  find('.prompt-overlay [data-action="ok"]').click();
  await vi.waitFor(() => expect(openExistingProject).toHaveBeenCalledWith("/neu"));
});

test("a backup that was started here leaves an open list alone when it ends", async () => {
  find("#stRunBackupNow").click();
  find("#stBackupInterval-value").click();
  const list = find("#stBackupInterval .vks-select-menu");
  // The end of the backup calls for a redraw, which would replace the list the user has just
  // opened.
  endBackup({ started: true, success: true, cleanupWarnings: 0 } as BackupRunResult);
  await nextTask();
  // The same element, still in the page and still open: the redraw has been put off.
  expect([list.isConnected, list.hidden]).toEqual([true, false]);
  // A click elsewhere closes the list, and a finished press gives the sign that the section is
  // free. Then the result may appear.
  press(find("#stBackupState"), "click");
  press(find("#stBackupState"), "pointerdown");
  press(find("#stBackupState"), "pointerup");
  await vi.waitFor(() => expect(textOf("#stBackupFeedback")).toContain("Backup"));
});

test("news of a backup wait until a click is over and an open list is closed", async () => {
  const button = find("#stOpenBackupFolder");
  // A press without its end: a redraw now would take the button away under the pointer, and the
  // click would be lost.
  press(button, "pointerdown");
  // No last success, so the new text differs from the one on the screen and shows when the drawing
  // has come.
  tellStatus({ ...status, lastSuccessAt: null });
  await nextTask();
  expect(button.isConnected).toBe(true);
  press(button, "pointerup");
  await vi.waitFor(() => expect(textOf("#stBackupState")).toContain("Noch kein Backup"));

  find("#stBackupInterval-value").click();
  const list = find("#stBackupInterval .vks-select-menu");
  // The same status as at the start, told while the list is open; it appears as "Letztes Backup"
  // once the list has closed.
  tellStatus(status);
  await nextTask();
  expect([list.isConnected, list.hidden]).toEqual([true, false]);
  find("#stBackupState").click();
  press(find("#stBackupState"), "pointerdown");
  press(find("#stBackupState"), "pointerup");
  await vi.waitFor(() => expect(textOf("#stBackupState")).toContain("Letztes Backup"));
});
