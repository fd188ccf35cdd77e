// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { setProject } from "./app-state";
import { applyBackupStatus } from "./backup-status";
import { connectFeatures } from "./features";
import { activeAccentDesign, applyPersistedProjectConfig, updateAppBranding } from "./live-config";
import { navigateTo } from "./router";
import { state } from "./state";
import { loadMainWindowPage } from "./test-page";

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

beforeEach(async () => {
  setProject({ path: "/wiki", config: { accentKey: "ocean", sidebarWidth: 300 } });
  await navigateTo("#home");
  applyPersistedProjectConfig({ accentKey: "ocean", sidebarWidth: 300 });
  applied.mockClear();
});

test.each([
  ["nothing", {}, []],
  ["the accent", { accentKey: "rose" }, [["accent", "rose"]]],
  ["a width", { sidebarWidth: 310 }, [["width", 310]]],
  ["a width out of range", { sidebarWidth: 1000 }, []],
])("a saved change of %s applies just that", (_, change, calls) => {
  const config = { accentKey: "ocean", sidebarWidth: 300, ...change };
  expect(applyPersistedProjectConfig(config)).toBe(config);
  expect(state.project.config).toBe(config);
  expect(applied.mock.calls).toEqual(calls);
});

test("another design draws the page again, except where text is edited", async () => {
  applyPersistedProjectConfig({ accentKey: "ocean", uiDesign: "design2" });
  expect(applied.mock.calls).toEqual([["design", "design2"], ["accent", "ocean"], ["home 2"]]);
  await navigateTo("#note/a.md");
  applied.mockClear();
  applyPersistedProjectConfig({ accentKey: "ocean", uiDesign: "design3" });
  expect(applied.mock.calls).toEqual([
    ["design", "design3"],
    ["accent", "ocean"],
  ]);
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
  livePack = null;
});

test("the title bar names the wiki", () => {
  const name = () => document.getElementById("appTitlebarAppName")?.textContent;
  updateAppBranding("  Alltag ");
  expect(name()).toBe("Wiki von Alltag");
  updateAppBranding("  ");
  expect(name()).toBe("Vrelka-Wiki");
});

test("the backup warning shows from the third failure on", () => {
  const warning = document.getElementById("btnBackupWarning");
  const lastErrorAt = new Date(Date.now() - 2 * 3_600_000).toISOString();
  applyBackupStatus({ consecutiveFailures: 3, lastErrorAt });
  expect([warning?.hidden, warning?.title]).toEqual([
    false,
    "3× Backup in Folge fehlgeschlagen (zuletzt: Vor 2 Std.)",
  ]);
  applyBackupStatus({ consecutiveFailures: 2, lastErrorAt });
  expect([warning?.hidden, warning?.title]).toEqual([true, ""]);
});

test("the status bar's backup grows older while nothing happens", () => {
  vi.useFakeTimers();
  const text = () => document.getElementById("globalStatusBackup")?.textContent;
  applyBackupStatus({ lastSuccessAt: new Date(Date.now() - 5 * 60_000).toISOString() });
  expect(text()).toBe("Backup vor 5 Min.");
  vi.advanceTimersByTime(2 * 60_000);
  expect(text()).toBe("Backup vor 7 Min.");
  applyBackupStatus({});
  expect(text()).toBe("");
  vi.useRealTimers();
});
