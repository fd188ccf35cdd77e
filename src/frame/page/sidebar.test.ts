// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { closeSidebar, isSidebarFullyVisible, wireSidebar } from "./sidebar";
import { els } from "./state";
import { loadMainWindowPage } from "./test-page";

/**
 * Hoisted above the imports, so that the stub exists when the modules load. Each call is kept as
 * the array of its arguments.
 */
const { stored } = vi.hoisted(() => {
  const stored: unknown[] = [];
  const setProjectSetting = async (...setting: unknown[]) => stored.push(setting);
  Object.assign(window, { vrelkaAPI: { fs: { setProjectSetting } } });
  return { stored };
});

loadMainWindowPage();
wireSidebar();

beforeEach(() => {
  stored.length = 0;
});

test("the button collapses the sidebar of a wide window and opens the drawer of a narrow one", () => {
  // One pixel above the widest drawer window, so the click collapses.
  window.innerWidth = 901;
  els.burgerBtn.click();
  expect([isSidebarFullyVisible(), els.titlebarSidebarBtn.getAttribute("aria-pressed")]).toEqual([
    false,
    "false",
  ]);
  expect([els.burgerBtn.title, stored]).toEqual([
    "Sidebar einblenden",
    [["sidebarCollapsed", true]],
  ]);

  window.innerWidth = 900;
  els.burgerBtn.click();
  expect(isSidebarFullyVisible()).toBe(true);
  // The open drawer and the collapsed state are separate: at 901 the collapse of the first click
  // counts again.
  window.innerWidth = 901;
  expect(isSidebarFullyVisible()).toBe(false);
  window.innerWidth = 900;
  els.overlay.click();
  // Still one entry, as opening and closing the drawer stores nothing.
  expect([isSidebarFullyVisible(), stored.length]).toEqual([false, 1]);
});

test("going elsewhere closes a sidebar that lies over the content, and no other", () => {
  window.innerWidth = 901;
  // The tests share one page, and the first has left the sidebar collapsed.
  document.body.classList.remove("sidebar-collapsed");
  closeSidebar();
  expect(isSidebarFullyVisible()).toBe(true);
  // In this layout even a wide window's sidebar closes.
  document.body.dataset.packLayout = "sidebar-top";
  closeSidebar();
  expect(isSidebarFullyVisible()).toBe(false);
});
