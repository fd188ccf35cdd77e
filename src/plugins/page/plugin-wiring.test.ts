// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import type { ChildViewEvent, ChildViews } from "../../desktop/page/child-views";
import { connectEditor } from "../../editor/page/editor-services";
import * as session from "../../editor/page/note-session";
import { wikiSetting } from "../../frame/page/live-config";
import { runCommand } from "../../frame/page/menus/commands";
import { noteRoute, setCurrentRoute } from "../../frame/page/routes/route";
import { setCollapsedGroups, setProject, state } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { setLanguage } from "../../i18n/page/i18n";
import type { WrittenNote } from "../../wiki/common/records";
import { wirePluginOffers } from "./plugin-offers";
import { pluginFeatures, wirePlugins } from "./plugin-wiring";

/**
 * Drives the real wiring of the plugins against a fake back end, fake child views and a page
 * loaded once for the whole run. `backEnd.send` plays an event of the back end and `tell` a
 * message from a plugin's page; the tests then look at the document, the toasts and the calls of
 * the mocks. `host`, the page and `backEnd.answers` are shared, so a test that opens a panel or
 * changes an answer affects those after it. `vi.hoisted` puts this block before the imports, so
 * `window.vrelkaAPI` exists when the modules load.
 */
const backEnd = vi.hoisted(() => {
  const listeners: Record<string, (payload?: unknown) => unknown> = {};
  const entry = { description: "", where: ["menu"], page: "panel.html" };
  const board = { ...entry, pluginId: "board", pluginName: "Tafel", id: "wall", title: "<b>Wand" };
  const clock = { ...entry, pluginId: "clock", pluginName: "Uhr", id: "face", title: "Zeit" };
  const answers: Record<string, (...given: never[]) => unknown> = {
    list: async () => ({
      plugins: ["board", "clock"].map((id) => ({
        id,
        name: id === "clock" ? "Uhr" : "Tafel",
        status: "enabled",
        isBuiltin: id === "clock",
      })),
    }),
    commands: async () => [{ ...board, id: "run", title: "Los" }],
    panels: async () => [board, clock],
    undoPlan: vi.fn(async () => ({
      ok: true,
      undone: 1,
      left: [],
      moved: [{ relPath: "A/B", oldRelPath: "A/C" }],
    })),
  };
  // A name found in `answers` gives that function; any other counts as a subscription, whose
  // argument is kept under the name. So `onChanged(listener)` fills `listeners.onChanged`. The
  // lookup happens at each access, which lets a test swap an answer while the page runs.
  const pluginsApi = new Proxy(answers, {
    get: (_, name: string) =>
      answers[name] ?? ((listener: () => void) => Object.assign(listeners, { [name]: listener })),
  });
  // Both parts are read only when asked for, so a test changes what the next reading finds by
  // assigning to them.
  const wiki = { tree: [] as unknown[], config: {} };
  const vrelkaAPI = {
    pluginsApi,
    fs: { listTree: async () => wiki.tree, listTrash: async () => [] },
    getCurrentProject: async () => ({ path: "/wiki", config: wiki.config }),
  };
  Object.assign(window, { vrelkaAPI });
  // jsdom has no `ResizeObserver` of its own.
  vi.stubGlobal(
    "ResizeObserver",
    class {
      observe() {}
      disconnect() {}
    },
  );
  // Hands back what the listener returns, so a test can await the work that an event sets off.
  return { wiki, answers, send: (event: string, payload?: unknown) => listeners[event]?.(payload) };
});
// The session stays the real one and is the same module instance that the tests import, so both
// sides see one open note. Only the closing and the content of the editor are replaced.
vi.mock("../../editor/page/open-text", async () => {
  const session = await import("../../editor/page/note-session");
  return { ...session, closeEditor: session.endSession, getEditorContent: () => "text" };
});

/**
 * Set by `views.listen`, so no message can be told before `wirePlugins` has run.
 */
let tell: (event: ChildViewEvent) => void;
const views = {
  open: vi.fn((key) => tell({ kind: "message", key, message: { type: "ready" }, size: 1 })),
  close: vi.fn(),
  post: vi.fn(),
  postLong: async () => {},
  label: vi.fn(),
  place: vi.fn(),
  redraw: vi.fn(),
  focus: vi.fn(),
  hasFocus: async () => true,
  listen(listener) {
    tell = listener;
    return () => {};
  },
} satisfies ChildViews;
const renderNote = vi.fn(async () => {});
const text = (selector: string) => document.querySelector(selector)?.textContent;
const toast = () => text(".update-toast-message");
const openNote = (relPath: string) =>
  session.beginSession({ relPath, version: "v", readText: () => "", reports: {} }, 0);

loadMainWindowPage();
document.documentElement.dataset.theme = "light";
setProject({ path: "/wiki", config: {} });
// `pluginFeatures` can be handed over before the wiring, because its functions reach for `host`
// and `drawer` only when called. The refresh at the end needs both, so it has to follow
// `wirePlugins`; awaiting it makes sure that the lists are filled before the first test.
connectFeatures({ views: { "note/": { classic: renderNote } }, plugins: pluginFeatures });
wirePluginOffers();
const host = wirePlugins(views, Promise.resolve());
await pluginFeatures.refreshPluginUi();

// The open note lives in a module and would otherwise last into the next test.
beforeEach(() => session.endSession());

test("the menu names what plugins offer, the application's own first, and no markup of theirs", () => {
  document.getElementById("titlebarPluginsBtn")?.click();
  const entries = [...document.querySelectorAll(".plugins-menu > :not(hr)")];
  // The clock is built in and comes first; the board follows under its label, its panel before its
  // command. Had the title been parsed as markup, its text would read `Wand` without the tag.
  const texts = ["Zeit", "Eigene Plugins", "<b>Wand", "Los", "Plugins verwalten …"];
  expect(entries.map((entry) => entry.textContent)).toEqual(texts);
  document
    .querySelector<HTMLElement>(".plugins-menu")
    ?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
});

test("after several panels the focus returns to where it was before the first", () => {
  const before = document.getElementById("navSearch");
  before?.focus();
  // The promise is not awaited: title and source have to be there as soon as the call returns.
  void runCommand("panel:board:wall");
  expect(text(".plugin-panel-title")).toBe("<b>Wand");
  expect(text(".plugin-panel-source")).toBe("Tafel");
  // The focus is now inside the drawer. Opening the second panel from here must not replace the
  // remembered place, or closing would lead back to this button instead of `navSearch`.
  document.querySelector<HTMLElement>(".plugin-panel-close")?.focus();
  void runCommand("panel:clock:face");
  expect(text(".plugin-panel-source")).toBe("Uhr");
  document.querySelector<HTMLElement>(".plugin-panel-close")?.click();
  expect(document.activeElement).toBe(before);
  expect(views.place).toHaveBeenLastCalledWith("clock/face", null, []);
  expect(document.body.className).not.toContain("plugin-panel-open");
});

test("a panel's head is there before the panel is drawn, and names the note that is open", async () => {
  void runCommand("panel:board:wall");
  const drawer = document.querySelector(".plugin-panel-drawer");
  expect(drawer?.className).toContain("is-loading");
  // The page was ready at once, but the drawer goes on showing that it loads until the panel
  // itself asks for `host.drawn`.
  const message = { type: "request", id: "r1", method: "host.drawn" };
  tell({ kind: "message", key: "board/wall", message, size: 1 });
  await vi.waitFor(() => expect(drawer?.className).not.toContain("is-loading"));
  const title = Object.assign(document.createElement("input"), { id: "noteTitleInput" });
  title.value = "Rose";
  document.body.append(title);
  setCurrentRoute(noteRoute("A/B/Rose.md"), { replace: true });
  openNote("A/B/Rose.md");
  expect(text(".plugin-panel-source")).toBe("Bezug: Rose");
  // The session still has the note open; the route alone has left it, and the head falls back to
  // the plugin's name.
  setCurrentRoute("#home", { replace: true });
  pluginFeatures.relabelPanel();
  expect(text(".plugin-panel-source")).toBe("Tafel");
  title.remove();
  host.closePanel();
});

test("the panel of a plugin that is switched off closes at once and leaves the focus alone", async () => {
  document.getElementById("titlebarPluginsBtn")?.focus();
  void runCommand("panel:board:wall");
  const field = document.getElementById("navSearch");
  field?.focus();
  const { list } = backEnd.answers;
  // Only the list of plugins becomes empty, while `panels` still answers with the board. The focus
  // was moved out of the drawer before, so closing must not pull it back to the button of the
  // title bar.
  Object.assign(backEnd.answers, { list: async () => ({ plugins: [] }) });
  await backEnd.send("onChanged");
  expect(views.close).toHaveBeenCalledWith("board/wall");
  expect(host.getOpenPanel()).toBeNull();
  expect(document.activeElement).toBe(field);
  // Later tests need the board again, in the answers as well as in the lists of the page.
  Object.assign(backEnd.answers, { list });
  await backEnd.send("onChanged");
});

test("running pages hear new texts also when the language is the same", async () => {
  await host.start("board");
  // Forgets what was posted during the start. The comparison also checks the length, so exactly
  // one message may follow.
  views.post.mockClear();
  setLanguage("de");
  expect(views.post.mock.calls).toMatchObject([["board", { name: "language" }]]);
});

test("stopped plugins are named with the reason, and a plugin can open a note", async () => {
  // Without a plugin's identifier there is nobody to name, and no toast appears.
  backEnd.send("onLimitExceeded", {});
  expect(toast()).toBeUndefined();
  // `disk` has no words of its own, so the text for `limit` is expected.
  backEnd.send("onLimitExceeded", { pluginId: "board", reason: "disk" });
  expect(host.whySuspended("board")).toBe("Ressourcengrenze");
  expect(toast()).toContain("„Tafel“ wurde beendet (Ressourcengrenze)");
  backEnd.send("onEmergencyStopped", {});
  expect(toast()).toContain("Schreibzugriff für Plugins gesperrt");
  await backEnd.send("onOpenNote", { pluginId: "board", relPath: "A/B/unasked.md" });
  // No request of the board is under way, so the event opens nothing. The mock is not cleared
  // between tests, so this holds only as long as no earlier test shows a note.
  expect(renderNote).not.toHaveBeenCalled();
  void runCommand("panel:board:wall");
  Object.assign(backEnd.answers, {
    // The same event now arrives while the panel's own `notes.open` request is still being
    // answered, and this time the note is shown.
    async invoke(pluginId: string) {
      await backEnd.send("onOpenNote", { pluginId, relPath: "A/B/c d.md" });
      return { ok: true, result: null };
    },
  });
  const message = { type: "request", id: "r1", method: "notes.open" };
  tell({ kind: "message", key: "board/wall", message, size: 1 });
  await vi.waitFor(() => expect(renderNote).toHaveBeenCalledWith("A/B/c d.md"));
  host.closePanel();
});

test("what a plugin asks about notes is answered once the open one is saved", async () => {
  const order: string[] = [];
  connectEditor({
    readNote: async () => Promise.reject(new Error("not asked for")),
    async saveNote() {
      order.push("saved");
      return { version: "w" } as WrittenNote;
    },
  });
  Object.assign(backEnd.answers, {
    async invoke(_pluginId: string, method: string) {
      order.push(method);
      return { ok: true, result: null };
    },
  });
  await host.start("board");
  openNote("A/B/Rose.md");
  // Gives the session something to save; without a change, `saved` could not be expected.
  session.noteTextChanged();
  // One request after the other, each awaited until it reaches the back end. `notes.create` is
  // exempt from saving and goes first with the text still unsaved; `notes.list` has to wait for
  // the save. If creating saved too, `saved` would lead the list.
  for (const [index, method] of ["notes.create", "notes.list"].entries()) {
    const message = { type: "request", id: `s${index}`, method };
    tell({ kind: "message", key: "board", message, size: 1 });
    await vi.waitFor(() => expect(order).toContain(method));
  }
  expect(order).toEqual(["notes.create", "saved", "notes.list"]);
});

test("a created note is announced and can be opened", async () => {
  backEnd.send("onNotesChanged", { title: "Neu", relPath: "A/B/Neu.md", pluginName: "" });
  // The folders of `A/B/Neu.md` are joined for reading as `A / B`, without the file name.
  expect(toast()).toBe("Notiz „Neu“ angelegt in „A / B“ (Vorschlag von einem Plugin).");
  document.querySelector<HTMLElement>('.update-toast [data-action="primary"]')?.click();
  await vi.waitFor(() => expect(renderNote).toHaveBeenCalledWith("A/B/Neu.md"));
});

test("editor and tree follow what a plan moved, there and back, and so do the settings", async () => {
  const [former, moved] = ["A/B/Rose.md", "A/C/Rose.md"];
  const noteAt = (relPath: string) => [{ type: "note", name: "Rose.md", relPath, frontmatter: {} }];
  openNote(former);
  setCollapsedGroups(["A/B"]);
  // Tree and settings have to change before the event, since the page reads them anew because of
  // it.
  backEnd.wiki.tree = noteAt(moved);
  backEnd.wiki.config = { wikiName: "Neu" };
  const changed = [{ title: "Rose", relPath: "A/C", oldRelPath: "A/B" }];
  backEnd.send("onPlanApplied", {
    planId: "p",
    pluginName: "Tafel",
    applied: 1,
    total: 3,
    failed: ["Beet", "Tee"],
    canUndo: true,
    changed,
  });
  // Both follow before `send` returns: with `A/B` now `A/C`, the open `A/B/Rose.md` becomes
  // `A/C/Rose.md`. The toast and the settings come later and are waited for.
  expect([session.getOpenRelPath(), ...state.collapsedGroups]).toEqual([moved, "A/C"]);
  await vi.waitFor(() =>
    expect(toast()).toBe(
      "Plugin „Tafel“ hat die Kategorie „Rose“ in „A“ geändert. 2 freigegebene Änderungen von Plugin „Tafel“ konnten nicht ausgeführt werden: „Beet“, „Tee“.",
    ),
  );
  expect(wikiSetting("wikiName")).toBe("Neu");
  backEnd.wiki.tree = noteAt(former);
  backEnd.wiki.config = { wikiName: "Alt" };
  // The button undoes the plan. `undoPlan` answers with the move reversed, from `A/C` to `A/B`, so
  // note and collapsed group return by the same route.
  document.querySelector<HTMLElement>('.update-toast [data-action="primary"]')?.click();
  await vi.waitFor(() => expect(wikiSetting("wikiName")).toBe("Alt"));
  expect([session.getOpenRelPath(), ...state.collapsedGroups]).toEqual([former, "A/B"]);
});
