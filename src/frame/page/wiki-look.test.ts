// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { setProject } from "./app-state";
import { connectFeatures } from "./features";
import { adoptConfig } from "./live-config";
import { navigateTo } from "./router";
import { loadMainWindowPage } from "./test-page";
import { activeAccentDesign, followDesign, followSizes } from "./wiki-look";

vi.mock("../../editor/page/editor", () => ({
  getOpenRelPath: () => null,
  getOpenNoteIdentity: () => null,
  isDirty: () => false,
}));

const applied = vi.fn();
let livePack: string | null = null;

loadMainWindowPage();
connectFeatures({
  navigation: { applySidebarWidth: (px) => applied("width", px) },
  note: { renderNote: async () => applied("note") },
  overview: {
    renderHome: async () => applied("home"),
    renderHomeDesign2: async () => applied("home 2"),
  },
  looks: {
    applyUiDesign: (design) => applied("design", design),
    resolveAccentForDesign: (config) => [String(config?.accentKey)],
    applyAccentPalette: (key) => applied("accent", key),
    activePackKey: () => livePack,
    readPackConfig: (config) => (config?.packDesign as { key: string; pending: boolean }) ?? null,
  },
});

test("another design draws the page again, except where text is edited", async () => {
  const config = { accentKey: "ocean", sidebarWidth: 300 };
  setProject({ path: "/wiki", config });
  await navigateTo("#home");
  followDesign();
  followSizes();
  applied.mockClear();
  adoptConfig({ ...config, uiDesign: "design2" });
  const worn = (design: string) => [
    ["design", design],
    ["accent", "ocean"],
    ["width", 300],
  ];
  expect(applied.mock.calls).toEqual([...worn("design2"), ["home 2"]]);
  await navigateTo("#note/a.md");
  applied.mockClear();
  adoptConfig({ ...config, uiDesign: "design3" });
  expect(applied.mock.calls).toEqual(worn("design3"));
});

test("the accent belongs to the design that is seen", () => {
  const pack = (pending: boolean) => ({ packDesign: { key: "p:d", pending } });
  expect(activeAccentDesign({ uiDesign: "design2", ...pack(false) })).toBe("design2");
  expect([activeAccentDesign(pack(false)), activeAccentDesign(pack(true))]).toEqual([
    "p:d",
    "classic",
  ]);
  livePack = "q:d";
  expect(activeAccentDesign(pack(true))).toBe("q:d");
});
