// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import type { DesignSheet } from "../../looks/common/packs";
import { changeDesign, packChoice, syncPackDesign } from "./design-choice";
import { setProject, state } from "./state";
import { loadMainWindowPage } from "./test-page";

/**
 * Checks that the design shown and the design stored stay in step when a pack's sheet is missing,
 * refused or late, or a save fails. The bridge is faked by two mocks, and the pack overlay by a
 * data attribute on the body. Each test starts with "pack:one" saved over the classic design and
 * "design2" as the one to go back to. `shown` reads the page and `stored` the configuration, and
 * the tests compare both.
 */
const { getCss, setProjectSetting } = vi.hoisted(() => {
  const getCss = vi.fn<(key: string) => Promise<DesignSheet>>();
  const setProjectSetting = vi.fn();
  // Must happen inside `vi.hoisted`, which runs before the imports, so that the modules find the
  // bridge when they load.
  Object.assign(window, {
    vrelkaAPI: { designs: { getCss, setTrial: async () => null }, fs: { setProjectSetting } },
  });
  return { getCss, setProjectSetting };
});
// This engine can't read the sheets of packs.
vi.mock("../../looks/page/pack-overlay", () => ({
  activePackKey: () => document.body.dataset.packDesign ?? null,
  applyPackOverlay({ key }: { key: string }) {
    document.body.dataset.packDesign = key;
    return true;
  },
  clearPackOverlay: () => delete document.body.dataset.packDesign,
  restPackSheet: () => {},
}));

/**
 * With the layout "sidebar-left" `fitSidebar` has no reason to collapse the sidebar.
 */
const sheet = (key: string): DesignSheet => ({
  ok: true,
  key,
  label: "",
  layout: "sidebar-left",
  css: "",
});
/**
 * The pack's key goes first, since a pack lies over a built-in design that remains set beneath it.
 */
const shown = () => document.body.dataset.packDesign ?? document.body.dataset.uiDesign;
const stored = () => {
  const { uiDesign, packDesign } = state.project.config ?? {};
  return [uiDesign, (packDesign as { key?: string } | null)?.key];
};

beforeEach(async () => {
  loadMainWindowPage();
  vi.spyOn(console, "error").mockReturnValue();
  getCss.mockImplementation(async (key) => sheet(key));
  // Answers with the whole configuration including the new value, so that one saved setting
  // doesn't drop the others.
  setProjectSetting.mockImplementation(async (key: string, value: unknown) => ({
    config: { ...state.project.config, [key]: value },
  }));
  // Starts from "design2" so that `packChoice` records it as `previous`; the fallback below
  // depends on it.
  setProject({ path: "/wiki", config: { uiDesign: "design2" } });
  expect(await changeDesign(packChoice("pack:one"))).toBe("saved");
});

test.each([
  ["unknown-design", "design2", ["design2", undefined]],
  ["missing-file", "classic", ["classic", "pack:one"]],
])("a pack that answers %s leaves %s", async (error, design, choice) => {
  getCss.mockResolvedValue({ ok: false, error });
  // Without `force` nothing would be read, because "pack:one" is already on. An unknown design is
  // given up for "design2" with a toast; a missing file may come back, so the choice stays and
  // only the page shows the classic design.
  await syncPackDesign({ force: true });
  expect([shown(), stored()]).toEqual([design, choice]);
  expect(document.querySelector(".update-toast") !== null).toBe(error === "unknown-design");
});

test("what can't be shown or saved leaves the design before", async () => {
  // Only one save fails. "classic" is stored already and is skipped, so the failure hits
  // `packDesign`, and "pack:one" is put on again.
  setProjectSetting.mockRejectedValueOnce(new Error("EROFS"));
  expect(await changeDesign(packChoice("pack:two"))).toBe("unsaved");
  // A refused sheet ends the change before the page is touched.
  getCss.mockResolvedValueOnce({ ok: false, error: "bad-css" });
  expect(await changeDesign(packChoice("pack:two"))).toBe("refused");
  expect([shown(), stored()]).toEqual(["pack:one", ["classic", "pack:one"]]);
});

test("the latest of two choices wins, whichever sheet comes first", async () => {
  let answer = (_sheet: DesignSheet) => {};
  // Keeps the first sheet back until `answer` is called, after the second choice has been saved.
  getCss.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const first = changeDesign(packChoice("pack:two"));
  await changeDesign({ uiDesign: "design3", pack: null });
  answer(sheet("pack:two"));
  // The second choice has raised `latestChange`, so the late sheet is dropped without being shown
  // or saved.
  expect(await first).toBe("unchanged");
  expect([shown(), stored()]).toEqual(["design3", ["design3", undefined]]);
});
