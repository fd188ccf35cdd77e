// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import type { SettingsContext } from "./features";

/**
 * The modules below are loaded by await import, because static imports would run before this stub
 * is in place.
 */
const readNote = vi.fn(async () => ({}));
vi.stubGlobal("vrelkaAPI", { fs: { readNote } });
const { setProject } = await import("./state");
const { connectFeatures } = await import("./test-features");
const { openSettingsWindow } = await import("./settings-opener");
const { loadMainWindowPage } = await import("./test-page");

it("the settings window opens notes only that are there", async () => {
  loadMainWindowPage();
  setProject({ path: "/wiki", config: {} });
  const showSettingsWindow = vi.fn(async () => {});
  connectFeatures({ settings: { showSettingsWindow } });

  // A click listener may hand its event on as the argument; it is no string, so the section
  // becomes null.
  await openSettingsWindow(new Event("click"));
  const [context] = showSettingsWindow.mock.lastCall as unknown as [SettingsContext];
  expect(context.initialSection).toBeNull();

  // Only the next read fails. The call is awaited after the click on ok, since it doesn't end
  // before the dialog is answered.
  readNote.mockRejectedValueOnce(new Error("ENOENT"));
  const opened = context.onOpenNote("gone.md");
  const ok = () => document.querySelector<HTMLElement>('[data-action="ok"]');
  await vi.waitFor(() => expect(ok()).not.toBeNull());
  ok()?.click();
  await opened;
  expect(location.hash).toBe("");
});
