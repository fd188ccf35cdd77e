// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SettingsContext } from "../../frame/page/features";
import { setProject } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { DetectedBrowser, WebClipperStatus } from "../../inbox/common/records";

/**
 * No connection and no clip yet. A test that spreads this status and sets browserConnected to true
 * therefore changes exactly one line of the connection group.
 */
const STATUS: WebClipperStatus = {
  receiverReady: true,
  browserConnected: false,
  lastBrowserConnectionAt: null,
  lastClipAt: null,
  lastError: null,
};
/**
 * Spread first in the entries below, so an entry's own installType replaces "system", as "flatpak"
 * does for Brave.
 */
const chromium = { engine: "chromium", installType: "system" } as const;
/**
 * The entries cover the cases that lead to different offers: sandboxed, blocked, unverified and
 * another engine. The name "Vi<b>" holds markup on purpose: if it were inserted as HTML, the row's
 * text would read "Vi".
 */
const BROWSERS: DetectedBrowser[] = [
  { ...chromium, id: "brave", name: "Brave", installType: "flatpak" },
  { ...chromium, id: "chromium", name: "Chromium", installType: "flatpak" },
  { id: "firefox", name: "Firefox", engine: "firefox", installType: "system" },
  {
    ...chromium,
    id: "google-chrome",
    name: "Google Chrome",
    tableBrowser: true,
    verified: false,
    blocked: true,
  },
  { ...chromium, id: "vivaldi", name: "Vi<b>", tableBrowser: true, verified: false },
];

/**
 * Set once the page subscribes. Calling it stands for a status that the back end pushes while the
 * window is open.
 */
let tellStatus: (status: WebClipperStatus) => void;
let granted = false;
const prepared = { prepared: true, nativeHostRefreshed: true, nativeHostError: "" };
const webClipper = {
  getStatus: async () => STATUS,
  onStatusUpdated(listener: typeof tellStatus) {
    tellStatus = listener;
    return () => {};
  },
  detectBrowsers: vi.fn(async () => ({
    platform: "linux",
    supported: true,
    flatpakStatus: "failed",
    browsers: BROWSERS,
  })),
  // Reads the flag at the time of the call, so the answer turns positive as soon as the grant
  // below has run.
  getBraveFlatpakPermissionStatus: async () => ({ supported: true, installed: true, granted }),
  grantBraveFlatpakPermission: vi.fn(async () => {
    granted = true;
  }),
  installBrave: vi.fn(async () => prepared),
  prepareBrowserSystem: vi.fn(async () => prepared),
};
// The globals have to exist before the settings window's modules are evaluated. That is why the
// window is loaded with a dynamic import further down: a static one would be hoisted above these
// lines.
vi.stubGlobal("APPLICATION_HOMEPAGE", "");
vi.stubGlobal("APPLICATION_FIREFOX_ADDON", "");
vi.stubGlobal("vrelkaAPI", {
  settings: { get: async () => ({}) },
  syncApi: { getAutoSyncSettings: async () => ({}) },
  onBackupStatusUpdated: () => () => {},
  onUpdateStatusChanged: () => () => {},
  webClipper,
});
const { showSettingsWindow } = await import("./settings-window");

/**
 * The cast hides that a missing element gives null. Tests rely on that null when they wait for
 * something to appear or vanish.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector) as HTMLElement;
const textOf = (selector: string) => find(selector)?.textContent;

beforeEach(async () => {
  vi.spyOn(console, "error").mockReturnValue();
  loadMainWindowPage();
  setProject({ path: "/wiki", config: {} });
  granted = false;
  // Clears the recorded calls but keeps the implementations. It runs before the window opens, so
  // the browser detection made while opening is the first call that a test counts.
  vi.clearAllMocks();
  await showSettingsWindow({ initialSection: "webclipper" } as SettingsContext);
  // The browsers are detected asynchronously. Without this wait a test could look for buttons that
  // don't exist yet.
  await vi.waitFor(() => expect(find("#stPrepareFlatpak_brave")).toBeTruthy());
});

afterEach(async () => {
  // Waits until the window is really gone, or the next test might find elements of the old one.
  find("#vksClose")?.click();
  await vi.waitFor(() => expect(find(".vks-window")).toBeNull());
});

test("each browser has what helps with it, and no button where nothing can be prepared", () => {
  const rows = [...document.querySelectorAll("#stDetectedBrowsers .vks-row")];
  const offers = rows.map((row) => [
    row.querySelector(".vks-label > b")?.textContent,
    row.querySelector(".vks-ctl")?.textContent,
  ]);
  // The order matters too: the rows follow the order of the detected browsers. An empty string
  // means that the row has no control text.
  expect(offers).toEqual([
    ["Brave", "Vorbereiten"],
    ["Chromium", ""],
    ["Firefox", ""],
    ["Google Chrome", "Manuell installieren"],
    ["Vi<b>", "Vorbereiten"],
  ]);
  expect(rows[2]?.textContent).toContain("noch nicht verfügbar");
  expect(rows[4]?.textContent).toContain("Noch nicht mit diesem Browser geprüft.");
  expect(textOf("#stBrowsersNote")).toContain("konnten nicht geprüft werden");
});

test("a clip that arrives while the user is asked changes nothing about what was agreed to", async () => {
  find("#stPrepareFlatpak_brave").click();
  await vi.waitFor(() => expect(find(".dialog-message")).toBeTruthy());
  // Arrives between the question and its answer, and the section shows the new connection state
  // behind the open dialog.
  tellStatus({ ...STATUS, browserConnected: true });
  await vi.waitFor(() => expect(textOf(".vks-body")).toContain("gerade verbunden"));
  // The new status must not count as consent; the grant waits for the click on OK.
  expect(webClipper.grantBraveFlatpakPermission).not.toHaveBeenCalled();
  find('[data-action="ok"]').click();
  // The element is looked up anew on each try, so the feedback has to be in the section as it is
  // now, not in nodes that a redraw has replaced.
  await vi.waitFor(() =>
    expect(textOf("#stFlatpakFeedback_brave")).toContain("Brave vollständig schließen"),
  );
  expect(webClipper.installBrave).toHaveBeenCalledOnce();
  expect(textOf("#stPrepareFlatpak_brave")).toBe("Erneut vorbereiten");
  expect(find("#stRevokeFlatpak_brave").hidden).toBe(false);
  // The one call comes from opening the window. Neither the pushed status nor the preparation
  // detects the browsers again.
  expect(webClipper.detectBrowsers).toHaveBeenCalledOnce();
});

test("nothing happens without consent, and a failure says why", async () => {
  find("#stPrepareFlatpak_brave").click();
  await vi.waitFor(() => expect(find('[data-action="cancel"]')).toBeTruthy());
  find('[data-action="cancel"]').click();
  await vi.waitFor(() => expect(textOf("#stFlatpakFeedback_brave")).toContain("Abgebrochen."));
  expect(webClipper.grantBraveFlatpakPermission).not.toHaveBeenCalled();
  expect(webClipper.installBrave).not.toHaveBeenCalled();

  // Fails a single call. The message of the error is expected word for word as the feedback, and
  // the button then offers another try.
  webClipper.prepareBrowserSystem.mockRejectedValueOnce(new Error("Kein Platz."));
  find("#stPrepareSystem_vivaldi").click();
  await vi.waitFor(() => expect(textOf("#stSystemFeedback_vivaldi")).toBe("Kein Platz."));
  expect(textOf("#stPrepareSystem_vivaldi")).toBe("Erneut versuchen");
  // This call resolves, yet the native host was not refreshed, which has to be reported as a
  // failure as well. The pattern is anchored at the end, so the reason must close the sentence.
  webClipper.prepareBrowserSystem.mockResolvedValueOnce({
    ...prepared,
    nativeHostRefreshed: false,
    nativeHostError: "Kein Schreibrecht.",
  });
  find("#stPrepareSystem_vivaldi").click();
  await vi.waitFor(() =>
    expect(textOf("#stSystemFeedback_vivaldi")).toMatch(
      /nicht abgeschlossen werden\. Kein Schreibrecht\.$/,
    ),
  );
});
