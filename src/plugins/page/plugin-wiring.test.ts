// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import * as session from "../../editor/page/note-session";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { setLanguage } from "../../i18n/page/i18n";
import { setPanelNoteTitle, setPluginLists } from "./plugin-lists";
import type { PluginHost, PluginParts } from "./plugin-parts";
import { wirePlugins } from "./plugin-wiring";

const send = vi.hoisted(() => {
  const listeners: Record<string, (payload?: unknown) => unknown> = {};
  const pluginsApi = new Proxy(
    {},
    {
      get: (_, name: string) => (listener: () => void) =>
        Object.assign(listeners, { [name]: listener }),
    },
  );
  const fs = { listTree: async () => [], listTrash: async () => [] };
  Object.assign(window, { vrelkaAPI: { pluginsApi, fs } });
  return (event: string, payload?: unknown) => listeners[event]?.(payload);
});
vi.mock("../../editor/page/editor", async () => {
  const session = await import("../../editor/page/note-session");
  return { ...session, closeEditor: session.endSession };
});

/** Every member is a function that notes its calls. */
const pretend = <T>(own: Partial<T> = {}) =>
  new Proxy(own as Record<string, unknown>, {
    get: (members, name: string) => (members[name] ??= vi.fn(async () => {})),
  }) as { [Name in keyof T]: T[Name] & ReturnType<typeof vi.fn> };

const host = pretend<PluginHost>();
const drawer = pretend<ReturnType<PluginParts["createPanelDrawer"]>>();
const parts = pretend<PluginParts>({
  getPluginHost: () => host,
  createPanelDrawer: () => drawer,
  describeLocation: () => "A / B",
});
const renderNote = vi.fn(async () => {});

const given = (member: ReturnType<typeof vi.fn>) => member.mock.lastCall?.[0];
const toast = () => document.querySelector(".update-toast-message")?.textContent;

loadMainWindowPage();
connectFeatures({ views: { "note/": { classic: renderNote } } });
wirePlugins(parts);

beforeEach(() => {
  const entry = { id: "x", title: "X", where: [] };
  setPluginLists([{ ...entry, pluginId: "b", pluginName: "Bausteine" }], [], []);
});

test("a panel is shown with the names of its plugin and of the open note", () => {
  setPanelNoteTitle("Rosen");
  const frame = document.createElement("iframe");
  given(host.setPanelContainer).show({ pluginId: "b", panelId: "p", title: "P" }, frame);
  const shown = { pluginId: "b", panelId: "p", title: "P", pluginName: "Bausteine" };
  expect(drawer.show).toHaveBeenCalledWith({ ...shown, currentNoteTitle: "Rosen" }, frame);
  const label = given(host.setFrameLabeler);
  expect(label({ kind: "background", id: "c" })).toBe("Plugin c (Hintergrund)");
});

test("the frames follow the page's look and language, also when only texts are new", () => {
  host.setTheme.mockClear();
  document.dispatchEvent(new Event("vrelka-wiki:accent-changed"));
  expect(host.setTheme).toHaveBeenCalledOnce();
  setLanguage("de");
  expect(host.setLanguage).toHaveBeenLastCalledWith("de", { force: true });
  expect(given(parts.setHostTextResolver)("timeout")).toBe("Zeitüberschreitung.");
});

test("stopped plugins are named with the reason, and a plugin can open a note", async () => {
  send("onLimitExceeded", { pluginName: "ohne Kennung" });
  expect(host.suspend).not.toHaveBeenCalled();
  send("onLimitExceeded", { pluginId: "b", pluginName: "Bausteine", reason: "disk" });
  expect(host.suspend).toHaveBeenCalledWith("b");
  expect(toast()).toContain("„Bausteine“ wurde beendet (Ressourcengrenze)");
  send("onEmergencyStopped", {});
  expect(host.stopAll).toHaveBeenCalled();
  expect(toast()).toContain("Schreibzugriff für Plugins gesperrt");
  await send("onOpenNote", { relPath: "A/B/c d.md" });
  expect(renderNote).toHaveBeenCalledWith("A/B/c d.md");
});

test.each([
  ["A/B/c.md", "A/B", ["A", "A/B", "A/B/c.md"]],
  ["A/c.md", null, ["A", "A/c.md"]],
])("the unsaved note %s is the default place %s", (relPath, target, dirty) => {
  session.beginSession({ relPath, version: "v", readText: () => "", reports: {} }, 0);
  session.noteTextChanged();
  const { isOpenDirty } = given(parts.wirePluginPlan);
  expect(["A", "A/B", "A/B/c.md", "A/c.md", "A/B/c"].filter(isOpenDirty)).toEqual(dirty);
  expect(given(parts.wirePluginCreate).getDefaultTarget()).toBe(target);
});

test("a created note is announced and can be opened", async () => {
  given(parts.wirePluginCreate).onCreated({ title: "Neu", relPath: "A/B/Neu.md" });
  expect(toast()).toBe("Notiz „Neu“ angelegt in „A / B“ (Vorschlag von einem Plugin).");
  session.endSession();
  document.querySelector<HTMLElement>('.update-toast [data-action="primary"]')?.click();
  await vi.waitFor(() => expect(renderNote).toHaveBeenCalledWith("A/B/Neu.md"));
});
