// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { UpdateSettings, UpdateStatus } from "../common/update-status";

/**
 * getUpdateStatus rejects here, so fetchUpdateStatus answers with its "unavailable" fallback. No
 * checkForUpdate is offered either, so a requested check takes the same way.
 */
const api = {
  getUpdateSettings: vi.fn<() => Promise<Partial<UpdateSettings>>>(),
  downloadUpdate: vi.fn(async () => ({ started: true })),
  getUpdateStatus: vi.fn(async () => Promise.reject(new Error("weg"))),
};
// Must run before the modules below are evaluated. A static import would be evaluated ahead of
// this line, which is why they are awaited one by one.
vi.stubGlobal("vrelkaAPI", api);
const { loadMainWindowPage } = await import("../../frame/page/test-page");
const { relabelUpdateStatus, updateToastState, wireUpdateControls } = await import(
  "../../frame/page/dialogs/update-toast"
);
const { showUndoToast } = await import("../../frame/page/dialogs/toast");
const { connectFeatures } = await import("../../frame/page/test-features");
const { setLanguage } = await import("../../i18n/page/i18n");
const {
  applyCentralUpdateStatus,
  checkForUpdateAndRender,
  checkForUpdateOnRequest,
  renderUpdateToastFromStatus,
} = await import("./update-status");

/**
 * An offer to undo carries the same class, so this finds either kind of toast.
 */
const toast = () => document.querySelector<HTMLElement>(".update-toast");
const text = (id: string) => document.getElementById(id)?.textContent;
/**
 * Does nothing when the toast or the button is absent, so only the expectation that follows can
 * show that the click took effect.
 */
const click = (action: string) =>
  toast()?.querySelector<HTMLElement>(`[data-action="${action}"]`)?.click();
/**
 * The drawing of a toast is started with `void` and can't be awaited. A timer runs after the
 * pending promise callbacks, so the drawing has ended by then unless its settings are still held
 * back.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

async function receive(status: Partial<UpdateStatus>): Promise<void> {
  applyCentralUpdateStatus({ currentVersion: "1.0.0", ...status } as UpdateStatus);
  await settled();
}

loadMainWindowPage();
connectFeatures({ system: { applyCentralUpdateStatus, renderUpdateToastFromStatus } });
wireUpdateControls();

// The page, the toast and updateToastState are shared by all tests. "upToDate" removes the status
// toasts and clears both remembered keys, and the settings are set anew because some tests leave
// them rejecting or pending.
beforeEach(async () => {
  api.getUpdateSettings.mockResolvedValue({ autoDownload: true, confirmBeforeDownload: false });
  await receive({ phase: "upToDate" });
});

describe("the sidebar and the status bar", () => {
  // The columns are status, label, look and whether the sidebar's indicator can be clicked. A
  // percentage of 0 is finite and therefore shown. A failed installation looks neutral, since
  // "error" is not among the available phases, yet it is clickable through installReady.
  it.each<[Partial<UpdateStatus>, string, string, boolean]>([
    [{ phase: "idle" }, "Noch nicht geprüft", "neutral", false],
    [
      { phase: "downloading", downloadPercent: 0 },
      "Update wird heruntergeladen · 0 %",
      "available",
      false,
    ],
    [{ phase: "updateAvailable", releaseUrl: "https://x" }, "Update verfügbar", "available", true],
    [{ phase: "updateAvailable", releaseUrl: null }, "Update verfügbar", "available", false],
    [{ phase: "downloaded" }, "Update bereit", "available", true],
    [{ phase: "error", errorType: "check" }, "Noch nicht geprüft", "neutral", false],
    [
      { phase: "error", errorType: "install", installReady: true },
      "Installation fehlgeschlagen",
      "neutral",
      true,
    ],
    [{ phase: "unavailable" }, "Updates nicht verfügbar", "neutral", false],
  ])("show %o as %s", async (status, label, look, clickable) => {
    await receive(status);
    expect([text("updateStatusLabel"), text("globalStatusUpdateLabel")]).toEqual([label, label]);
    expect([text("updateStatusCurrent"), text("globalStatusUpdateCurrent")]).toEqual([
      "v1.0.0",
      "v1.0.0",
    ]);
    expect(document.getElementById("updateDot")?.className).toBe(`update-dot dot-${look}`);
    const indicator = document.getElementById("updateStatusTop");
    expect(indicator?.classList.contains("clickable")).toBe(clickable);
    expect(indicator?.tabIndex).toBe(clickable ? 0 : -1);
  });

  // An unasked "unavailable" has its key stored as dismissed before the drawing, so it stays
  // silent. The request clears that key, and the same status then brings up the toast.
  it("say so when the back end does not answer", async () => {
    await checkForUpdateAndRender();
    await settled();
    expect(text("updateStatusLabel")).toBe("Updates nicht verfügbar");
    expect(text("updateStatusCurrent")).toBe("");
    expect(toast()).toBeNull();
    await checkForUpdateOnRequest();
    await settled();
    expect(toast()?.textContent).toContain("Der Update-Status konnte nicht ermittelt werden.");
  });
});

describe("the toast", () => {
  it("follows a download in place, and stays away once it was dismissed", async () => {
    await receive({ phase: "downloading", downloadPercent: 5 });
    const first = toast();
    await receive({ phase: "downloading", downloadPercent: 60 });
    // Identity matters: from 5 to 60 percent only the progress changes, and the element is not
    // built again.
    expect(toast()).toBe(first);
    expect(text("updateToastProgressValue")).toBe("60 %");
    click("dismiss");
    // The dismissed key was taken at 5 percent and still has to match at 61, so the key must not
    // depend on the progress.
    await receive({ phase: "downloading", downloadPercent: 61 });
    expect(toast()).toBeNull();
    await receive({ phase: "downloaded" });
    expect(toast()?.dataset.updatePhase).toBe("downloaded");
    await receive({ phase: "upToDate" });
    expect(toast()).toBeNull();
    expect(updateToastState.dismissedUpdateToastKey).toBeNull();
  });

  it("is gone with the installation that was called off, also where the offer was dismissed", async () => {
    await receive({ phase: "downloaded" });
    click("dismiss");
    await receive({ phase: "installing" });
    expect(toast()?.dataset.updatePhase).toBe("installing");
    // The key of "downloaded" is still dismissed, so nothing new is drawn, but toasts with another
    // key are removed. Without that the "installing" toast, which can't be dismissed, would stay.
    await receive({ phase: "downloaded" });
    expect(toast()).toBeNull();
  });

  it("leaves the place to an offer to undo until that ends", async () => {
    showUndoToast({ message: "Gelöscht", onUndo() {} });
    await receive({ phase: "downloading", downloadPercent: 5 });
    expect(toast()?.textContent).toContain("Gelöscht");
    // This ends the undo offer, not the download's toast, so no key is stored for the download and
    // it can still be drawn.
    click("dismiss");
    await settled();
    expect(toast()?.dataset.updatePhase).toBe("downloading");
  });

  it("follows the page into another language", async () => {
    await receive({ phase: "downloaded" });
    setLanguage("en");
    relabelUpdateStatus();
    // The toast is built only after an await, so English has to hold until then. German returns
    // before the expectation, so a failure here does not spill into later tests.
    await settled();
    setLanguage("de");
    const labels = Array.from(toast()?.querySelectorAll("button") ?? [], (one) => one.textContent);
    expect(labels).toEqual(["Later", "Restart now"]);
  });

  it("tells of missing updates when asked, and not at every start", async () => {
    updateToastState.currentSidebarUpdateStatus = null;
    await receive({ phase: "unavailable" });
    await receive({ phase: "unavailable" });
    expect(toast()).toBeNull();
    await checkForUpdateOnRequest();
    await settled();
    expect(toast()?.dataset.updatePhase).toBe("unavailable");
  });

  it("asks before a download only where the user wants that", async () => {
    await receive({ phase: "updateAvailable", availableVersion: "2.0" });
    expect(toast()?.textContent).toContain("(2.0). Sie wird im Hintergrund heruntergeladen.");
    expect(toast()?.querySelector('[data-action="primary"]')).toBeNull();
    api.getUpdateSettings.mockResolvedValue({ autoDownload: true, confirmBeforeDownload: true });
    // The new version gives the status another key; with the old one the toast already shown would
    // be kept.
    await receive({ phase: "updateAvailable", availableVersion: "2.1" });
    click("primary");
    expect(api.downloadUpdate).toHaveBeenCalledOnce();
    api.getUpdateSettings.mockRejectedValue(new Error("weg"));
    // Lets the click's work finish. Unreadable settings draw nothing but also remove nothing, so
    // the 2.1 toast has to be gone through the click itself.
    await settled();
    await receive({ phase: "updateAvailable", availableVersion: "2.2" });
    expect(toast()).toBeNull();
  });

  it("never shows an older status than the last", async () => {
    let answer = (_settings: Partial<UpdateSettings>) => {};
    // The promise's executor runs at once, so `answer` holds the real resolve function before the
    // first status arrives.
    api.getUpdateSettings.mockReturnValue(new Promise((resolve) => (answer = resolve)));
    await receive({ phase: "updateAvailable", availableVersion: "2.0" });
    await receive({ phase: "downloading", downloadPercent: 1 });
    // The first drawing resumes only now, finds that latestDrawing has moved on, and gives up
    // instead of covering the download.
    answer({ autoDownload: true });
    await settled();
    expect(toast()?.dataset.updatePhase).toBe("downloading");
  });

  it("offers a failed installation again, and says nothing of a failed check", async () => {
    await receive({ phase: "error", errorType: "check", errorMessage: "Netz" });
    expect(toast()).toBeNull();
    const failed = { phase: "error", errorType: "install", errorMessage: "Fehler" } as const;
    await receive({ ...failed, installReady: true, errorDetails: "EACCES" });
    expect(toast()?.textContent).toMatch(/Fehler.*EACCES.*Erneut installieren/);
    // Escape counts as a dismissal and stores the key, so the same failure arriving again stays
    // silent.
    document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", cancelable: true }));
    await receive({ ...failed, installReady: true, errorDetails: "EACCES" });
    expect(toast()).toBeNull();
  });
});
