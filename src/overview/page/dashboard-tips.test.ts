// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { setProject, state } from "../../frame/page/state";
import { bindDashboardTipButton } from "./dashboard-tips";

/**
 * Hoisted above the imports, so that a module which reads window.vrelkaAPI while it loads already
 * finds it.
 */
const save = vi.hoisted(() => {
  const save = vi.fn();
  Object.assign(window, { vrelkaAPI: { fs: { setProjectSetting: save } } });
  return save;
});

test("each click shows the next tip until a click beside it or Escape", async () => {
  setProject({ path: "/wiki", config: {} });
  // Answers with the whole config plus the new value. The choice of a tip reads the project's
  // config, so the second click can move on only from what the first one saved.
  save.mockImplementation(async (key: string, value: unknown) => ({
    config: { ...state.project.config, [key]: value },
  }));
  document.body.innerHTML = '<button id="dashboardTipBtn"></button>';
  bindDashboardTipButton({
    noteCount: 1,
    tagCount: 0,
    customTemplateCount: 0,
    backupConfigured: false,
  });
  const button = document.getElementById("dashboardTipBtn") as HTMLElement;
  const bubble = () => document.querySelector<HTMLElement>(".dashboard-tip-popover");
  const isOpen = () => [bubble() !== null, button.ariaExpanded];
  const open = async () => {
    button.click();
    // The bubble comes after the tip has been saved, hence the wait.
    return (await vi.waitUntil(bubble)).textContent;
  };

  expect(await open()).toContain("Umschalt+F10");
  bubble()?.click();
  expect(isOpen()).toEqual([true, "true"]);
  document.body.click();
  expect(isOpen()).toEqual([false, "false"]);
  expect(await open()).toContain("Strg+K");
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  expect(isOpen()).toEqual([false, "false"]);

  // A tip that can't be remembered would come again and again.
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Fails a single save: that click must open nothing, and the one after it must work again.
  save.mockRejectedValueOnce(new Error("voll"));
  button.click();
  // Lets the pending promises settle, as a bubble that opens late would otherwise go unnoticed.
  await new Promise((resolve) => setTimeout(resolve));
  expect(isOpen()).toEqual([false, "false"]);
  expect(await open()).toContain("?");
});
