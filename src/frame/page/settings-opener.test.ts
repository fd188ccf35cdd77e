// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import type { SettingsContext } from "./features";

const readNote = vi.fn(async () => ({}));
vi.stubGlobal("vrelkaAPI", { fs: { readNote } });
const { setProject } = await import("./app-state");
const { connectFeatures } = await import("./features");
const { openSettingsWindow } = await import("./settings-opener");
const { state } = await import("./state");
const { loadMainWindowPage } = await import("./test-page");

it("the settings window changes the running page, and opens notes only that are there", async () => {
  loadMainWindowPage();
  setProject({ path: "/wiki", config: {} });
  const showSettingsWindow = vi.fn(async () => {});
  const applyViewMode = vi.fn();
  connectFeatures({ settings: { showSettingsWindow }, note: { applyViewMode } });

  await openSettingsWindow(new Event("click"));
  const [context] = showSettingsWindow.mock.lastCall as unknown as [SettingsContext];
  expect(context.initialSection).toBeNull();

  context.onConfigChange({ wikiName: "Mira", appLock: { enabled: true } });
  expect(state.project).toEqual({
    path: "/wiki",
    config: { wikiName: "Mira", appLock: { enabled: true } },
  });
  expect(document.getElementById("appTitlebarAppName")?.textContent).toContain("Mira");
  expect(document.getElementById("btnLockWiki")?.hidden).toBe(false);
  context.onDefaultViewModeChange("preview");
  expect([state.viewMode, applyViewMode.mock.calls.length]).toEqual(["preview", 1]);

  readNote.mockRejectedValueOnce(new Error("ENOENT"));
  const opened = context.onOpenNote("gone.md");
  const ok = () => document.querySelector<HTMLElement>('[data-action="ok"]');
  await vi.waitFor(() => expect(ok()).not.toBeNull());
  ok()?.click();
  await opened;
  expect(location.hash).toBe("");
});
