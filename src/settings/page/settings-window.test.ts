// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import type { SettingsContext } from "../../frame/page/features";
import { keepFocus } from "../../frame/page/focus-keeper";
import { setProject } from "../../frame/page/state";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { registerLanguagePacks, setLanguage } from "../../i18n/page/i18n";

/**
 * Answers only the patch and not a whole configuration; tests that need a failed save override it
 * for one call.
 */
const update = vi.fn(async (patch: object) => ({ ...patch }));
/**
 * Refuses unless a test says otherwise for the next call.
 */
const setAppLockPassword = vi.fn(
  async (): Promise<object> => ({ ok: false, reason: "CURRENT_PASSWORD_WRONG" }),
);
/**
 * A request that stays open, for showing what a section does while it waits.
 */
const never = () => new Promise<never>(() => {});
const syncApi = {
  getSettings: never,
  getHistory: async () => [],
  getAutoSyncSettings: never as () => Promise<unknown>,
};
const getBackupStatus = vi.fn<() => Promise<unknown>>(never);
const setCloseBehavior = vi.fn(async () => {});
/**
 * The stubbed `get` reads this variable at each call, so a test can assign another configuration
 * before it opens the window.
 */
let config: Record<string, unknown> = {};
vi.stubGlobal("APPLICATION_HOMEPAGE", "");
vi.stubGlobal("APPLICATION_DESIGN_CATALOGUE", "");
vi.stubGlobal("vrelkaAPI", {
  settings: { get: async () => config, update, setAppLockPassword },
  designs: { list: async () => ({ ok: true, masterEnabled: true, designs: [] }) },
  pluginsApi: { onChanged: () => () => {} },
  syncApi,
  getBackupStatus,
  setCloseBehavior,
  getPlatformInfo: async () => ({ hasTray: false }),
  getCloseBehavior: async () => "ask",
  getWindowStartBehavior: async () => "maximized",
  getAutoStartSettings: async () => ({ openAtLogin: false, startMinimized: false }),
  onBackupStatusUpdated: () => () => {},
  onUpdateStatusChanged: () => () => {},
  webClipper: { onStatusUpdated: () => () => {} },
});
/**
 * Loaded after the stubs, as static imports would run before them and the modules would load
 * without these globals.
 */
const { followSettings } = await import("../../frame/page/live-config");
const { showSettingsWindow } = await import("./settings-window");
keepFocus();

/**
 * The cast hides that nothing may be found: the result can still be null, which several tests
 * check for.
 */
const find = <Found extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector<Found>(selector) as Found;
const textOf = (selector: string) => find(selector)?.textContent;
const open = (initialSection: string | null = null) =>
  showSettingsWindow({
    initialSection,
    projectPath: "/wiki",
    onConfigChange: () => {},
    onWikiNameChange: () => {},
  } as unknown as SettingsContext);

// Saves fail on purpose in some tests, so `console.error` is kept quiet. Page and configuration
// start afresh, and `update` forgets its earlier calls.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  loadMainWindowPage();
  config = { wikiName: "Mira" };
  setProject({ path: "/wiki", config });
  update.mockClear();
});

/**
 * Also runs after each test, when the window may be gone already, hence the `?.`. It waits because
 * the window need not have left the page when the click returns.
 */
async function close(): Promise<void> {
  find("#vksClose")?.click();
  await vi.waitFor(() => expect(find(".vks-window")).toBeNull());
}

afterEach(close);

test("opens once, and saves what was typed last", async () => {
  // Not awaited, so that the second call comes while the first may still be under way.
  void open("editor");
  await open();
  await vi.waitFor(() => expect(find("#stWikiName").value).toBe("Mira"));
  expect(document.querySelectorAll(".vks-window")).toHaveLength(1);

  find("#stWikiName").value = " Ida ";
  // A value set by script brings no `change` on blur, as typing would; this listener supplies it.
  find("#stWikiName").addEventListener("blur", ({ target }) =>
    target?.dispatchEvent(new Event("change", { bubbles: true })),
  );
  find("#stWikiName").focus();
  find("#vksClose").click();
  // Checked right after the click, without a wait: the save has to start while the window is
  // closing, with the blanks trimmed off.
  expect(update).toHaveBeenCalledWith({ wikiName: "Ida" });
});

test("closed settings listen to nothing any more", async () => {
  // Listeners are noted by type and source text, so two with the same text count as one entry.
  const heard = new Set<unknown>();
  for (const target of [window, document]) {
    // The real methods are taken before the spies replace them, so that listeners still get
    // attached and removed.
    const { addEventListener: add, removeEventListener: remove } = target;
    vi.spyOn(target, "addEventListener").mockImplementation((type, listener, options) => {
      heard.add(`${type} ${listener}`);
      add.call(target, type, listener, options);
    });
    vi.spyOn(target, "removeEventListener").mockImplementation((type, listener, options) => {
      heard.delete(`${type} ${listener}`);
      remove.call(target, type, listener, options);
    });
  }
  // The first dialog of a page listens for all later ones.
  await open();
  await close();
  // What remains after one full round is the measure; the second round must add nothing to it.
  const before = [...heard];
  await open("appearance");
  await vi.waitFor(() => expect(find("#stDesignGrid")).toBeTruthy());
  // Makes sure that the open window did attach something, or the comparison at the end would prove
  // nothing.
  expect(heard.size).toBeGreaterThan(before.length);
  // Whatever a press in the body attaches has to be gone after closing as well.
  for (const type of ["pointerdown", "pointerup"]) {
    find(".vks-body").dispatchEvent(new Event(type, { bubbles: true }));
  }
  await close();
  expect([...heard]).toEqual(before);
});

test("Escape closes the settings, also above another dialog", async () => {
  // jsdom has no layout and reports no boxes; one made-up box lets elements pass for visible.
  vi.spyOn(HTMLElement.prototype, "getClientRects").mockReturnValue([{}] as never);
  const below = showMessageDialog({ title: "Fertig" });
  await open();
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  await vi.waitFor(() => expect(find(".vks-window")).toBeNull());
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  // Ends only when the dialog below has closed too, which the second Escape is there for.
  await below;
  vi.mocked(HTMLElement.prototype.getClientRects).mockRestore();
});

test("a choice turns back when it could not be saved, and with it what the page shows of it", async () => {
  const showOnPage = vi.fn();
  followSettings(["categoryStartupBehavior"], showOnPage);
  await open();
  const choice = (value: string) => find(`#stCategoryStartup [value="${value}"]`);
  // The configuration says nothing about this setting, so "closed" is the choice that stands at
  // first.
  await vi.waitUntil(() => choice("closed")?.checked);
  update.mockRejectedValueOnce(new Error("EROFS"));
  // Drops earlier calls, so that the count at the end covers the failed save alone.
  showOnPage.mockClear();
  // In jsdom `click()` does not move the focus as a mouse would.
  choice("allOpen").focus();
  choice("allOpen").click();
  await vi.waitUntil(() => choice("closed").checked);
  // The focus stays with the choice that was pressed, although the other one is checked again.
  // `choice` looks the element up each time, so this holds for a redrawn one too.
  await vi.waitFor(() => expect(document.activeElement).toBe(choice("allOpen")));
  expect(showOnPage).toHaveBeenCalledOnce();
});

test("a switch turns back when its value could not be saved", async () => {
  await open("editor");
  update.mockRejectedValueOnce(new Error("EROFS"));
  find("#stLineNumbers").click();
  // The switch turns at once, before the save has answered; only the failure turns it back.
  expect(find("#stLineNumbers").getAttribute("aria-checked")).toBe("false");
  await vi.waitFor(() => expect(find("#stLineNumbers").getAttribute("aria-checked")).toBe("true"));
  expect(textOf("#vksGenericFeedback")).toContain("konnte nicht gespeichert werden");
});

// Each typed value stands at the same index as what is kept of it. An empty field falls back to 30
// or 2, and fractions are rounded: 12.5 becomes 13. For the tab size "0" counts like an empty
// field and gives 2, while "0.4" is raised to 1.
test.each([
  ["stAutoSave", ["", "-5", "301", "12.5", "0"], ["30", "0", "300", "13", "0"]],
  ["stTabSize", ["", "0", "0.4", "3.5", "9", "-3"], ["2", "2", "1", "4", "8", "1"]],
])("%s keeps to its range", async (id, typed, kept) => {
  await open("editor");
  const field = find(`#${id}`);
  const results = typed.map((text) => {
    field.value = text;
    // This event does not bubble, so it is meant for a listener on the field itself, which must
    // correct the value before `dispatchEvent` returns.
    field.dispatchEvent(new Event("change"));
    return field.value;
  });
  expect(results).toEqual(kept);
});

test("neither a silent keychain nor a large backup keeps a section shut", async () => {
  const sync = { url: "https://cloud.example/dav", username: "mira" };
  // `getSettings` still never answers here; the user name has to come from this request alone.
  syncApi.getAutoSyncSettings = async () => ({ enabled: true, config: { sync } });
  await open("sync");
  await vi.waitFor(() => expect(textOf("#stSyncUser")).toBe("mira"));
  syncApi.getAutoSyncSettings = never;

  let answer = (_status: object) => {};
  // The promise runs its function at once, so `answer` is the real resolver before the section
  // opens.
  getBackupStatus.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  config = { backupPath: "/backups" };
  await open("backup");
  // The path comes from the configuration and is shown while the status is still being read.
  await vi.waitFor(() => expect(textOf("#stBackupState")).toContain("wird gelesen"));
  expect(textOf("#stBackupPath")).toBe("/backups");
  answer({ lastSuccessAt: new Date().toISOString() });
  await vi.waitFor(() => expect(textOf("#stRunBackupNow")).toBe("Jetzt sichern"));
});

test("a chip that was clicked before its card is there leads to it all the same", async () => {
  const showCard = vi.fn();
  // jsdom does not provide `scrollIntoView`, so the mock also keeps the call from failing.
  Element.prototype.scrollIntoView = showCard;
  await open("general");
  // `open` resolves before the cards are drawn; the click below relies on this gap.
  expect(find(".vks-group")).toBeNull();
  find(".vks-subchip:nth-child(2)").click();
  await vi.waitFor(() => expect(showCard).toHaveBeenCalledOnce());
  expect(find<HTMLElement>(".is-focused").dataset.accMark).toBe(textOf(".vks-subchip.is-active"));
});

test("without a tray nothing is offered that hides the window there; what was not saved is not kept", async () => {
  await open("general");
  await vi.waitFor(() => expect(find("#stCloseBehavior")).not.toBeNull());
  // One selector for both elements: null means that neither is there.
  expect(find('#stCloseBehavior [value="tray"], #stStartMinimized')).toBeNull();
  setCloseBehavior.mockRejectedValueOnce(new Error("EROFS"));
  find('#stCloseBehavior [value="quit"]').click();
  // "ask" is what the stubbed `getCloseBehavior` answers, so the refused "quit" must not stay
  // checked.
  await vi.waitFor(() => expect(find('#stCloseBehavior [value="ask"]').checked).toBe(true));
});

test("a password of blanks can be given as the current one, and a new one is confirmed", async () => {
  config = { appLock: { enabled: true } };
  await open("security");
  find("#stAppLockToggle").click();
  // With the field for the current password empty, the click must not send a request.
  expect(setAppLockPassword).not.toHaveBeenCalled();
  // Blanks can be a real password, so they have to arrive untrimmed.
  find("#stCurrentAppLockPw").value = "  ";
  find("#stAppLockToggle").click();
  expect(setAppLockPassword).toHaveBeenCalledWith({ currentPassword: "  ", newPassword: "" });
  await vi.waitFor(() => expect(textOf("#stAppLockFeedback")).toContain("nicht korrekt"));
  setAppLockPassword.mockResolvedValueOnce({ ok: false, reason: "RATE_LIMITED" });
  find("#stAppLockToggle").click();
  await vi.waitFor(() => expect(textOf("#stAppLockFeedback")).toContain("kurze Pause"));
  setAppLockPassword.mockResolvedValueOnce({ ok: true, config });
  find("#stNewAppLockPw").value = "neu";
  find("#stSetAppLockPw").click();
  await vi.waitFor(() => expect(textOf("#stAppLockFeedback")).toContain("gilt ab jetzt"));
});

test("texts of a language pack never become elements", async () => {
  // Unescaped, the quote and bracket would end the attribute and the rest would become an image.
  const text = `"><img src=x onerror=alert(1)>`;
  const appEntries = { "settingsWin.editor.lineNumbersLabel": text };
  registerLanguagePacks([{ code: "xx", label: "X", appEntries }] as never);
  setLanguage("xx");
  await open("editor");
  // The switch holds just an empty span, so any text in it would have leaked out of the label.
  expect(textOf("#stLineNumbers")).toBe("");
  expect(find(".vks-window img")).toBeNull();
  expect(find("#stLineNumbers").getAttribute("aria-label")).toBe(text);
  // The tests look for German words, so the language has to be set back.
  setLanguage("de");
});

test("a search without hits leads to the sections that have to do with it", async () => {
  await open("editor");
  const search = find("#vksSearchInput");
  const look = (term: string) => {
    search.value = term;
    search.dispatchEvent(new Event("input"));
    return [...document.querySelectorAll("[data-jump]")].map((jump) => jump.textContent);
  };
  // The needle is put in lower case and then matches a keyword of the security section.
  expect(look("Passwort")).toEqual(["Sicherheit"]);
  expect(look("q")).toEqual([]);
  // No jump buttons this time, because a row of the open section matches; the count below shows it
  // is the only one left.
  expect(look("ZEILENNUMMERN")).toEqual([]);
  const shown = [...document.querySelectorAll<HTMLElement>(".vks-row")].filter(
    (row) => !row.hidden,
  );
  expect(shown).toHaveLength(1);
});
