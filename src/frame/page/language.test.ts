// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import { getLanguage, setLanguage } from "../../i18n/page/i18n";
import { followLanguagePacks, updateDynamicI18nTexts } from "./language";
import { wireLanguageMenu } from "./menus/language-menu";
import { setCurrentRoute } from "./routes/route";
import { openSettingsWindow } from "./settings-opener";
import { els, setProject } from "./state";
import { setGlobalEditorSaveStatus, setGlobalStatusRoute } from "./status-bar";
import { connectFeatures } from "./test-features";
import { loadMainWindowPage } from "./test-page";
import { setTitlebarMaximizeState } from "./title-bar";

/**
 * Hoisting runs this above the imports, so the bridge is on `window` before any imported module is
 * evaluated.
 */
const { i18n, settings } = vi.hoisted(() => {
  const i18n = { setLanguage: vi.fn(async () => ({})), onPacksChanged: vi.fn() };
  const settings = { update: vi.fn(async () => ({})) };
  Object.assign(window, { vrelkaAPI: { i18n, settings, fs: { listTrash: async () => [] } } });
  return { i18n, settings };
});
// The text can't be saved, so its page is not drawn again.
vi.mock("../../editor/page/open-text", () => ({
  getOpenRelPath: () => "a.md",
  isDirty: () => true,
  saveUntilClean: async () => false,
}));

vi.mock("./settings-opener", () => ({ openSettingsWindow: vi.fn() }));

loadMainWindowPage();
wireLanguageMenu();
// Hands a callback to the mocked `onPacksChanged`; the clearing before each test drops that
// recorded call, though not the callback itself.
followLanguagePacks();

beforeEach(() => {
  setProject({ path: "/wiki", config: {} });
  setLanguage("de");
  // Forgets the recorded calls, so that a test counts only its own. The implementations given to
  // `vi.fn` stay.
  vi.clearAllMocks();
});

async function choose(choice: string): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 260));
  els.titlebarLangBtn.click();
  // A choice that the menu doesn't offer clicks nothing and raises no error here; only the
  // expectations of the test would notice.
  document.querySelector<HTMLElement>(`[data-choice="${choice}"]`)?.click();
  // One turn of the timers lets the promises of the mocked bridge settle, and with them what the
  // page does after a save.
  await new Promise((resolve) => setTimeout(resolve));
}

test("another language reaches every text at once, those that depend on a state too", async () => {
  setCurrentRoute("#note/a.md", { replace: true });
  // The language change later calls `setTitlebarMaximizeState()` without a value, so "Restore"
  // appears only if this state was remembered.
  setTitlebarMaximizeState(true);
  setGlobalStatusRoute();
  // The status goes in as finished German text, yet the English one is expected below: it has to
  // be worded anew, not just kept.
  setGlobalEditorSaveStatus("⚠ Speichern fehlgeschlagen", "error");

  await choose("en");
  const title = (id: string) => document.getElementById(id)?.title;
  const text = (id: string) => document.getElementById(id)?.textContent;
  expect({
    maximise: title("btnWinMaximize"),
    theme: title("titlebarThemeBtn"),
    sidebar: title("burgerBtn"),
    code: text("titlebarLangCode"),
    searchKeys: document.querySelector(".search-hint")?.textContent,
    status: text("globalStatusSave"),
  }).toEqual({
    maximise: "Restore",
    theme: "Light theme",
    sidebar: "Hide sidebar",
    code: "EN",
    searchKeys: "Ctrl K",
    status: "⚠ Saving failed",
  });
  expect(i18n.setLanguage).toHaveBeenCalledWith("en");
  expect(settings.update).toHaveBeenCalledWith({ language: "en" });
});

test("a language that can't be saved is spoken all the same, and the user hears of it", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Only the next save fails. `updateWikiSettings` catches that, logs it, which is why the console
  // is muted, and shows a notice. Expecting the notice in English proves that the page had changed
  // its language before the failure was told.
  settings.update.mockRejectedValueOnce(new Error("EROFS"));
  await choose("en");
  expect(document.querySelector(".update-toast-message")?.textContent).toBe(
    "The setting could not be saved.",
  );
});

test("what came before the language of the start follows it", () => {
  const relabelSync = vi.fn();
  // No language is chosen here: the update is called directly, as it is after the engine has
  // filled the static texts.
  connectFeatures({ sync: { relabelSync } });
  updateDynamicI18nTexts();
  expect(relabelSync).toHaveBeenCalledOnce();
});

test("the current language changes nothing, and more languages are found in the settings", async () => {
  await choose("de");
  // "__more" stands among the languages but is none: the language stays "de" and no save is
  // recorded.
  await choose("__more");
  expect([getLanguage(), settings.update.mock.calls]).toEqual(["de", []]);
  expect(openSettingsWindow).toHaveBeenCalledWith("plugins");
});

test("German takes over from a removed language pack and is stored", async () => {
  // Registers again, because the call made when the page was loaded has been cleared from the mock
  // and the callback could not be fetched from it.
  followLanguagePacks();
  const [packsChanged] = i18n.onPacksChanged.mock.calls.at(-1) ?? [];
  packsChanged([
    { code: "fr", label: "Français", appEntries: { "titlebar.restore": "Restaurer" } },
  ]);
  await choose("fr");
  // The button shows the label for restoring because the first test left the window maximised and
  // nothing has reset that since.
  expect(els.btnWinMaximize.title).toBe("Restaurer");
  packsChanged([]);
  // `storeGerman` awaits the bridge before it saves, so the save comes some turns later. The last
  // call counts, as choosing French may have saved before.
  await vi.waitFor(() => expect(settings.update).toHaveBeenLastCalledWith({ language: "de" }));
  expect([els.titlebarLangCode.textContent, els.btnWinMaximize.title]).toEqual([
    "DE",
    "Wiederherstellen",
  ]);
});
