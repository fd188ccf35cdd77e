// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { els, setProject } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { applyD4NotesColumnWidth, applySidebarWidth, initSidebarResize } from "./sidebar-widths";

/**
 * Tests the limits of both widths and the keyboard and mouse control of the sidebar's handle.
 * Widths are shown through a style variable and stored through a fake setProjectSetting, whose
 * calls tell when something was stored and which value.
 */
const setProjectSetting = vi.hoisted(() => {
  const setProjectSetting = vi.fn(async () => ({}));
  Object.assign(window, { vrelkaAPI: { fs: { setProjectSetting } } });
  return setProjectSetting;
});

loadMainWindowPage();
connectFeatures({ navigation: { applySidebarWidth } });
initSidebarResize();
const handle = document.getElementById("sidebarResizeHandle") as HTMLElement;

beforeEach(() => {
  vi.useFakeTimers();
  setProjectSetting.mockClear();
  setProject({ path: "/wiki", config: {} });
  const width = () => Number.parseFloat(document.body.style.getPropertyValue("--sidebar-w"));
  // jsdom lays nothing out, so the measured width is read back from the variable that
  // applySidebarWidth sets. Without this every key step would start from 0.
  els.sidebar.getBoundingClientRect = () => ({ width: width() }) as DOMRect;
  applySidebarWidth(300);
});
afterEach(() => {
  vi.useRealTimers();
  delete document.body.dataset.packLayout;
});

test("each design has its own limits", () => {
  expect([100, 900].map(applySidebarWidth)).toEqual([220, 480]);
  expect([100, 900].map(applyD4NotesColumnWidth)).toEqual([180, 520]);
  setProject({ path: "/wiki", config: { uiDesign: "design4" } });
  expect(applySidebarWidth(100)).toBe(160);
  expect(handle.getAttribute("aria-valuemin")).toBe("160");
});

// Each case starts at 300: two steps of 16 give 332, and with the sidebar on the right the same
// arrow narrows it to 284.
test.each([
  [["ArrowRight", "ArrowRight"], "", 332],
  [["ArrowLeft"], "", 284],
  [["ArrowRight"], "sidebar-right", 284],
  [["Home"], "", 220],
  [["End"], "", 480],
])("the keys %j change the width, which is stored once (%s)", (keys, layout, width) => {
  document.body.dataset.packLayout = layout;
  for (const key of keys) handle.dispatchEvent(new KeyboardEvent("keydown", { key }));
  // Runs out the delay after the last key; before that nothing is stored.
  vi.runAllTimers();
  expect(setProjectSetting).toHaveBeenCalledExactlyOnceWith("sidebarWidth", width);
});

test("a drag shows each width and stores the last one", () => {
  const mouse = (type: string, clientX: number) => {
    handle.dispatchEvent(new MouseEvent(type, { clientX, bubbles: true }));
  };
  mouse("mousedown", 300);
  mouse("mousemove", 350);
  expect([els.sidebar.getBoundingClientRect().width, setProjectSetting.mock.calls]).toEqual([
    350,
    [],
  ]);
  // 300 + (0 - 300) is 0, which the lower limit turns into 220.
  mouse("mousemove", 0);
  mouse("mouseup", 0);
  // Comes after the release, so it must neither show nor store a width.
  mouse("mousemove", 400);
  expect(setProjectSetting).toHaveBeenCalledExactlyOnceWith("sidebarWidth", 220);
});
