/*
 * Asks the real request table what a page would ask, in a run that was not started from an
 * AppImage and so has no updater. One updates object and one table are built before the tests,
 * over a temporary user data folder and a main window that merely records what is posted to it.
 * The tests share this state and the language setting, so what one stores the next can see. The
 * last cases need none of it and check how a release address is derived from version and homepage.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import type { DesktopWindow } from "../../desktop/desktop";
import { setMainLanguage } from "../../i18n/main/i18n-main";
import type { Shell } from "../../shell/main/shell";
import { setUserDataFolder } from "../../wiki/main/app-state";
import { getUpdateReleaseUrl } from "./release-address";
import { systemRequests } from "./system-requests";
import { createUpdates } from "./update-lifecycle";

vi.stubGlobal("APPLICATION_HOMEPAGE", "https://codeberg.org/vrelka/wiki/");
vi.stubGlobal("APPLICATION_UPDATE_FEED", "");
// Removes the variable even where the tests themselves run inside an AppImage. It has to happen
// before createUpdates, which reads it once.
vi.stubEnv("APPIMAGE", undefined);
const userData = mkdtempSync(join(tmpdir(), "system-requests-"));
const post = vi.fn();
let ask: ReturnType<typeof serveRequests>;

beforeAll(() => {
  setUserDataFolder(userData);
  // Holds just what sending an event touches: whether the window is gone, and where to post.
  const mainWindow = { destroyed: false, post } as unknown as DesktopWindow;
  const getShell = () => ({ mainWindow }) as Shell;
  const updates = createUpdates({ version: "1.0.0", getShell });
  // The empty diagnostics are enough to build the table, since its handlers touch the service only
  // when asked. A test that asks for a diagnostics request needs a real one.
  ask = serveRequests(systemRequests({ updates, diagnostics: {}, runtimeSources: {} } as never));
});
afterAll(() => {
  setMainLanguage("de");
  rmSync(userData, { recursive: true });
});

it("says in the language of the moment that there is no updater, and starts nothing", async () => {
  // The updates object exists already, so the English texts below show that messages are
  // translated when they are needed.
  setMainLanguage("en");
  const status = {
    phase: "unavailable",
    currentVersion: "1.0.0",
    errorCategory: "unavailable",
    errorMessage: "The update system is currently unavailable.",
    errorDetails: "Only the AppImage file updates itself.",
    updaterAvailable: false,
    releaseUrl: "https://codeberg.org/vrelka/wiki/releases",
  };
  expect(await ask("app:getUpdateStatus")).toMatchObject(status);
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  expect(await ask("app:checkForUpdate")).toMatchObject(status);
  expect(log).toHaveBeenCalledOnce();
  // Events reach the window as JSON text, hence the parsing of the last post.
  expect(JSON.parse(post.mock.lastCall?.[0])).toMatchObject({
    event: "update:statusChanged",
    payload: status,
  });
  const refusal = { started: false, reason: "updater-unavailable", error: status.errorMessage };
  expect(await ask("app:downloadUpdate")).toEqual(refusal);
  expect(await ask("app:installUpdateAndRestart")).toEqual(refusal);
});

it("stores the update preferences, and no other key", async () => {
  // Nothing is stored yet, so these are the defaults.
  expect(await ask("app:getUpdateSettings")).toEqual({
    checkOnStart: true,
    autoDownload: true,
    confirmBeforeDownload: false,
    lastCheckAt: null,
  });
  expect(await ask("app:setUpdateSetting", "updateAutoDownload", false)).toEqual({ saved: true });
  expect(await ask("app:setUpdateSetting", "updateAutoDownload", "no")).toEqual({ saved: false });
  expect(await ask("app:setUpdateSetting", "lastProjectPath", true)).toEqual({ saved: false });
  expect(await ask("app:getUpdateSettings")).toMatchObject({ autoDownload: false });
  // The refused "no" has not replaced false, and lastProjectPath has kept null instead of the
  // refused true. No time of a check appears either, because a check without an updater ends
  // before it writes one.
  expect(JSON.parse(readFileSync(join(userData, "app-state.json"), "utf8"))).toEqual({
    lastProjectPath: null,
    updateAutoDownload: false,
  });
});

it.each([
  ["1.2.0", "https://github.com/a/b", "https://github.com/a/b/releases/tag/v1.2.0"],
  [null, "https://github.com/a/b/", "https://github.com/a/b/releases/latest"],
  [null, "https://wiki.example", null],
  [null, "", null],
])("version %s of %s is published at %s", (version, homepage, address) => {
  expect(getUpdateReleaseUrl(version, homepage)).toBe(address);
});
