// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SettingsContext } from "../../../frame/page/features";
import { keepFocus } from "../../../frame/page/focus-keeper";
import { connectFeatures } from "../../../frame/page/test-features";
import { loadMainWindowPage } from "../../../frame/page/test-page";

/**
 * What is passed as more is spread last and so overrides any default. Unless told otherwise, a
 * plugin is enabled and has a background part.
 */
const plugin = (id: string, more = {}) => ({
  ...{
    id,
    name: id,
    version: "1.0.0",
    description: "",
    author: "",
    status: "enabled",
    errors: [],
    warnings: [],
  },
  ...{ permissions: [], networkHosts: [], panels: [], commands: [], background: true, ...more },
});
const schema = [{ key: "depth", type: "number", label: "Tiefe", description: "", min: 1, max: 9 }];
/**
 * The index is a property of its own and needn't equal the position in the list, as PLAN shows
 * with 0 and 2.
 */
const line = (index: number, title: string, more = {}) => ({
  ...{ index, action: "note.edit", title, relPath: `A/B/${title}.md`, canUndo: true, ...more },
});
/**
 * The new title holds markup, so the test of the log also notices if it were drawn as HTML.
 */
const PLAN = {
  ...{ id: "p1", at: "2026-01-02T03:04:05Z", pluginId: "uhr", pluginName: "Uhr", canUndo: true },
  lines: [
    line(0, "Rose", { task: "Gießen" }),
    line(2, "Alt", { action: "note.rename", newTitle: "<b>Neu" }),
  ],
};
/**
 * The plugins cover one case each: a broken identifier, the name of an inherited property, a
 * language, a pack of designs that is off, and the designs plugin it depends on. A new entry
 * changes the list of names expected in the first test.
 */
const pluginsApi = {
  list: vi.fn(async () => ({
    plugins: [
      plugin("uhr"),
      plugin('"<i>', { name: "<i>Kaputt", status: "invalid", errors: ["<b>"] }),
      plugin("constructor"),
      plugin("sprache-fr"),
      plugin("nacht", { status: "disabled", hasDesigns: true }),
      plugin("designs", { name: "Designs", status: "disabled" }),
    ],
  })),
  setEnabled: vi.fn(async () => ({ ok: true, status: "enabled" })),
  install: async () => ({ ok: true, id: "sprache-fr", name: "Français", version: "1.0.0" }),
  // Answers 3 each time and setSetting refuses, so the field for the depth has to come back to 3.
  getSettings: async () => ({ schema, values: { depth: 3 } }),
  setSetting: vi.fn(async () => ({ ok: false, error: "invalid-value", message: "Zu groß." })),
  getAccess: async () => ({
    hasProject: true,
    rules: { folders: ["Privat"], tags: [], notes: [] },
    ...{ folders: [], tags: [], totalCount: 9, blockedCount: 2 },
  }),
  setAccess: vi.fn(async (rules: unknown) => ({
    ...(await pluginsApi.getAccess()),
    ok: true,
    isIdle: true,
    rules,
  })),
  // With no plugin in the report, "constructor" would still be found on a plain object through its
  // prototype. That is the case usageOf guards against.
  resources: async () => ({
    plugins: {},
    totalMB: 0,
    limits: { memoryMB: 300 },
    memoryChoices: [300],
  }),
  getActivity: vi.fn(async () => ({ enabled: true, log: [PLAN] })),
};
const offer = { pluginId: "sprache-fr", code: "fr", label: "Français", flag: "", version: "1.0.0" };
/**
 * Has no answer by itself; the test that downloads gives it one.
 */
const download = vi.fn<() => Promise<object>>();
vi.stubGlobal("APPLICATION_LANGUAGE_CATALOGUE", "https://example.org/");
vi.stubGlobal("vrelkaAPI", {
  pluginsApi,
  i18n: {
    getPacks: async () => [],
    listAvailable: async () => ({
      ok: true,
      languages: [{ ...offer, coverage: null, installedVersion: null }],
    }),
    download,
  },
  settings: { get: async () => ({}) },
  syncApi: { getAutoSyncSettings: async () => ({}) },
  onBackupStatusUpdated: () => () => {},
  onUpdateStatusChanged: () => () => {},
  webClipper: { onStatusUpdated: () => () => {} },
});
const undoPluginPlan = vi.fn(async () => ({ isWhole: false, message: "Nicht alles." }));
/**
 * Imported dynamically so that the globals above are in place before the module and what it
 * imports are evaluated. A static import would run first.
 */
const { showSettingsWindow } = await import("../settings-window");
keepFocus();

/**
 * The tests steer the host with these two: they replace the list of runs and then call tellChange,
 * which is the listener of the latest subscription.
 */
let running: { id: string; kind: "background"; lastLog: string }[] = [];
let tellChange = () => {};
/**
 * Has no start or stop, so a test that presses the background button or confirms a removal must
 * add them.
 */
const host = {
  getRunning: () => running,
  whySuspended: () => undefined,
  subscribe(listener: () => void) {
    tellChange = listener;
    return () => {};
  },
};

/**
 * An attribute selector takes ids with percent signs as they are, where a hash selector would need
 * them escaped. The cast hides null, so tests wait for an element before they use it.
 */
const find = <Found extends HTMLElement = HTMLInputElement>(id: string) =>
  document.querySelector<Found>(`[id="${id}"]`) as Found;
const shown = () =>
  [...document.querySelectorAll(".vks-plugin:not(.is-filtered) .vks-plugin-name b")].map(
    (name) => name.textContent,
  );
/**
 * Setting a value from code fires no event, so it is sent by hand: "input" for typing, "change"
 * for a field that is finished.
 */
const type = (id: string, text: string, event = "input") => {
  find(id).focus();
  find(id).value = text;
  find(id).dispatchEvent(new Event(event, { bubbles: true }));
};

// The page and the features have to be there before the window opens. Each test then starts with
// the card of "uhr" open, and the log line shows that its details are filled.
beforeEach(async () => {
  running = [{ id: "uhr", kind: "background", lastLog: "eins" }];
  loadMainWindowPage();
  connectFeatures({ plugins: { undoPluginPlan }, pluginRuns: host as never });
  await showSettingsWindow({ initialSection: "plugins" } as SettingsContext);
  await vi.waitFor(() => expect(find("stPluginsSearch")).not.toBeNull());
  find("stPluginName-uhr").click();
  await vi.waitFor(() => expect(find("stPluginLastLog")?.textContent).toContain("eins"));
});

// pluginsView outlives the window, so an open card would carry over into the next test. The click
// closes "uhr" if it is the open one.
afterEach(async () => {
  find("stPluginName-uhr").click();
  find("vksClose").click();
  await vi.waitFor(() => expect(document.querySelector(".vks-window")).toBeNull());
});

test("what a plugin reports is written in place, and a word being typed outlives what starts", async () => {
  // The element itself is the probe: the same object means that the section wasn't drawn anew,
  // another one means that it was.
  const search = find("stPluginsSearch");
  running = [{ id: "uhr", kind: "background", lastLog: "zwei" }];
  tellChange();
  await vi.waitFor(() => expect(find("stPluginLastLog").textContent).toContain("zwei"));
  expect(find("stPluginsSearch")).toBe(search);

  type("stPluginsSearch", "UHR");
  expect(shown()).toEqual(["uhr"]);
  running = [];
  tellChange();
  // That nothing happens can't be waited for, so a fixed time passes before the check. The end of
  // a run calls for a drawing, which must hold off while the search is being typed.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(find("stPluginsSearch")).toBe(search);
  // Leaving the field lets the delayed drawing happen, and both the term and its filter have to
  // survive it.
  search.blur();
  await vi.waitFor(() => expect(find("stPluginsSearch")).not.toBe(search));
  expect(find("stPluginsSearch").value).toBe("UHR");
  expect(shown()).toEqual(["uhr"]);

  const field = find("stPluginsSearch");
  field.focus();
  // Focus alone, with nothing typed since the drawing, doesn't hold a new one back. The new field
  // must then take over focus and selection.
  field.setSelectionRange(1, 2);
  running = [{ id: "uhr", kind: "background", lastLog: "drei" }];
  tellChange();
  await vi.waitFor(() => expect(find("stPluginsSearch")).not.toBe(field));
  const { selectionStart, selectionEnd } = document.activeElement as HTMLInputElement;
  expect([selectionStart, selectionEnd]).toEqual([1, 2]);
  type("stPluginsSearch", "");
  // "sprache-fr" has no card of its own here; the common card for languages stands last.
  const others = ["constructor", "nacht", "Designs", "Weitere Sprachen"];
  expect(shown()).toEqual(["uhr", "<i>Kaputt", ...others]);
});

test("a refused value gives way to the stored one, and a rule half typed stays", async () => {
  // Typed but never added. It has to survive the refused setting and the redrawing that follows
  // for another list.
  type("stPluginsBlock-tags", "gehe");
  type("stPluginSetting-depth", "", "change");
  await vi.waitFor(() => expect(find("stPluginSetting-depth").value).toBe("3"));
  // The matcher treats NaN as equal to NaN, so this proves that the empty field wasn't sent as 0.
  expect(pluginsApi.setSetting).toHaveBeenCalledWith("uhr", "depth", Number.NaN);
  expect(find("stPluginDetailsFeedback").textContent).toBe("Zu groß.");

  // The spaces have to be trimmed, and the new folder joins the stored "Privat" instead of
  // replacing it.
  type("stPluginsBlock-folders", " Haus ");
  find("stPluginsAdd-folders").click();
  const rules = { folders: ["Privat", "Haus"], tags: [], notes: [] };
  await vi.waitFor(() => expect(pluginsApi.setAccess).toHaveBeenCalledWith(rules));
  await vi.waitFor(() => expect(find("stPluginsBlock-folders").value).toBe(""));
  expect(find("stPluginsBlock-tags").value).toBe("gehe");
  expect(find("stPluginAccessFeedback").textContent).toContain("zurzeit keine Notiz");

  // Holds for one call only. After a refusal the typed folder must stay in its field, whereas the
  // accepted one was cleared.
  pluginsApi.setAccess.mockResolvedValueOnce({ ok: false, error: "too-many" } as never);
  type("stPluginsBlock-folders", "Garten");
  find("stPluginsAdd-folders").click();
  const says = () => find("stPluginAccessFeedback").textContent;
  await vi.waitFor(() => expect(says()).toContain("Die Sperrliste ist voll"));
  expect(find("stPluginsBlock-folders").value).toBe("Garten");
});

test("a language that was downloaded is reported, though its plugin has drawn the section anew", async () => {
  find("stPluginName-language-packs").click();
  await vi.waitFor(() => expect(find("stLanguageOffersShow")).not.toBeNull());
  find("stLanguageOffersShow").click();
  await vi.waitFor(() => expect(find("stLanguageDownload-fr")).not.toBeNull());
  // Plays a plugin that changes its state in the middle of the download. It answers only once the
  // section has been replaced, so the message must reach the new elements, not those that were
  // there at the click.
  download.mockImplementation(async () => {
    const before = find("stPluginsSearch");
    running = [];
    tellChange();
    await vi.waitFor(() => expect(find("stPluginsSearch")).not.toBe(before));
    return { ok: true, label: "Français", enabled: true };
  });
  find("stLanguageDownload-fr").click();
  // Looks the element up at each try, because the one found earlier may have left the page.
  const message = () => find("stPluginDetailsFeedback")?.textContent;
  await vi.waitFor(() => expect(message()).toContain("„Français“ ist installiert"));
});

test("what was installed or switched on can be found", async () => {
  // The test environment jsdom doesn't implement this method, so calling it would throw.
  Element.prototype.scrollIntoView = () => {};
  find("stPluginsInstall").click();
  await vi.waitFor(() =>
    expect(find("stPluginDetailsFeedback")?.textContent).toContain("Français"),
  );
  // The language plugin had no card in the list before; after its installation it can be found
  // together with its switch.
  expect(find("stPluginSwitch-sprache-fr")).not.toBeNull();
  find("stPluginSwitch-nacht").click();
  await vi.waitFor(() => expect(pluginsApi.setEnabled).toHaveBeenCalledTimes(2));
  // The order counts: the pack goes first, and the designs plugin follows because it was off.
  expect(pluginsApi.setEnabled.mock.calls).toEqual([
    ["nacht", true],
    ["designs", true],
  ]);
});

test("a broken plugin tells what is wrong, as text, and leads to a folder that isn't removed here", async () => {
  // The identifier as idFor encodes it: the quote becomes %22, the angle brackets %3C and %3E.
  find("stPluginName-%22%3Ci%3E").click();
  const details = await vi.waitFor(() => {
    const shownNow = document.querySelector(".vks-plugin-details");
    // The tag can be read in the text content only if it was escaped; as an element it would be
    // missing there.
    expect(shownNow?.textContent).toContain("Beschreibung fehlerhaft <b>");
    return shownNow;
  });
  const buttons = [...(details?.querySelectorAll("button") ?? [])];
  expect(buttons.map(({ textContent }) => textContent)).toEqual(["Ordner öffnen"]);
  // Enabled but not running, so the plain word is expected without any memory figure.
  const status = document.querySelector('.vks-plugin-status[data-plugin="constructor"]');
  expect(status?.textContent).toBe("Aktiv");
  // Opens the card that the closing click in afterEach is meant for.
  find("stPluginName-uhr").click();
  await vi.waitFor(() => expect(find("stPluginSetting-depth")).not.toBeNull());
});

test("a plan can be taken back change by change with the keys, or whole, and the answer is shown", async () => {
  find("stPluginsLogShow").click();
  const log = await vi.waitFor(() => {
    const shownNow = document.querySelector(".vks-plugins-log");
    expect(shownNow?.textContent).toContain("„Alt“ → „<b>Neu“");
    return shownNow;
  });
  // The plan has two lines but gives three rows, while the count further down names the two
  // changes.
  expect(log?.querySelectorAll(".vks-row")).toHaveLength(3);
  expect(log?.textContent).toContain("Aufgabe „Gießen“ geändert: „Rose“ in A / B");
  expect(document.querySelector(".vks-window")?.textContent).toContain("Protokoll: 2 Änderungen");
  const [rose, old] = PLAN.lines;
  // The answer after the first undo: a new entry for the undoing itself, and the plan with "Rose"
  // no longer open to it.
  const undo = { ...PLAN, id: "u1", canUndo: false, lines: [line(0, "Rose", { action: "undo" })] };
  pluginsApi.getActivity.mockResolvedValueOnce({
    enabled: true,
    log: [undo, { ...PLAN, lines: [{ ...rose, canUndo: false }, old] as typeof PLAN.lines }],
  });
  find("stPluginsLogUndo-p1-0").focus();
  find("stPluginsLogUndo-p1-0").click();
  // The button that was pressed is gone after the redraw, so focus goes on to the next line, named
  // by its index 2 and not by its position.
  await vi.waitFor(() => expect(document.activeElement?.id).toBe("stPluginsLogOpen-p1-2"));
  expect(find("stPluginWriteFeedback").textContent).toBe("Nicht alles.");
  find("stPluginsLogUndo-p1").click();
  await vi.waitFor(() => expect(undoPluginPlan).toHaveBeenCalledTimes(2));
  // A single change is named by its index and the whole plan by null, so 0 must not be taken for a
  // missing index.
  expect(undoPluginPlan.mock.calls).toEqual([
    ["p1", 0],
    ["p1", null],
  ]);
});
