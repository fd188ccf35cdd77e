// @vitest-environment jsdom
/// <reference types="vite/client" />
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import markup from "../../pages/wizard.html?raw";
import type { WizardFolderInspection } from "../common/channels";

/**
 * The slash at the end matters: the label is expected without it, but `finishWizard` gets the path
 * as it stands here. The free space is 5 × 1024³ bytes, which the page shows as "5.0 GB free".
 */
const FOLDER: WizardFolderInspection = {
  path: "/home/anna/Notizen/",
  writable: true,
  alreadyConfigured: false,
  projectConfigError: null,
  empty: false,
  entryCount: 3,
  freeBytes: 5 * 1024 ** 3,
};

/**
 * One object serves all tests. Clearing the mocks before a test forgets their calls but keeps an
 * implementation set with `mockImplementation`, so the open-ended `testConnection` of the second
 * test stays in place for those after it.
 */
const api = {
  i18n: {
    getPacks: vi.fn(async () => [] as unknown[]),
    getLanguage: vi.fn(async () => "de"),
    setLanguage: vi.fn(async () => ({})),
  },
  syncApi: { testConnection: vi.fn(async () => ({ success: true })) },
  selectProjectFolder: vi.fn(async () => FOLDER as WizardFolderInspection | null),
  getWizardInitialFolder: vi.fn(async () => null),
  getDefaultBackupPath: vi.fn(async () => "/home/anna/backups"),
  isEncryptionAvailable: vi.fn(async () => true),
  finishWizard: vi.fn(async (_payload: unknown) => ({ ok: true })),
  wizardClose: vi.fn(async () => undefined),
  wizardResizeToContent: vi.fn(async () => undefined),
};
const parts = {
  applyAccent: vi.fn(),
  fetchUpdateStatus: async () => ({ phase: "idle" }) as never,
  // Never reports a change, and returns an empty function where the interface wants the one that
  // ends the listening.
  onUpdateStatusChanged: () => () => {},
};

const find = <Kind extends HTMLElement = HTMLInputElement>(selector: string) =>
  document.querySelector(selector) as unknown as Kind;
const textOf = (selector: string) => find(selector).textContent;
/**
 * Gives promises that are already resolving, and what follows from them, time to reach the page
 * before a test looks at it.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

async function click(selector: string): Promise<void> {
  find(selector).click();
  await settle();
}

/**
 * Setting a value by script fires no event, so the one that a keystroke would cause is sent by
 * hand.
 */
function type(selector: string, text: string): void {
  find(selector).value = text;
  find(selector).dispatchEvent(new Event("input", { bubbles: true }));
}

async function startPage(): Promise<void> {
  // Imported here and not at the top: after `vi.resetModules()` this loads the modules anew, so
  // that variables such as `underTest` and `wizardUpdateStatus` start empty in every test.
  const { startWizard } = await import("./wizard-page");
  await startWizard(parts);
  await settle();
}

// The page looks at its height once more, a quarter of a second after the last change.
afterAll(() => new Promise((done) => setTimeout(done, 300)));

beforeEach(() => {
  vi.clearAllMocks();
  vi.resetModules();
  localStorage.clear();
  const page = new DOMParser().parseFromString(markup, "text/html");
  // A new body also gets rid of the listeners that the previous test's page had put on its
  // elements.
  document.body.replaceWith(document.importNode(page.body, true));
  Object.assign(window, { vrelkaAPI: api });
  // jsdom brings no `ResizeObserver`, and `followContentHeight` creates one. This one never calls
  // back, so the height is requested just by the direct call at the start.
  const ResizeObserver = class {
    observe() {}
  };
  vi.stubGlobal("ResizeObserver", ResizeObserver);
});

test("another language changes every text and nothing that was chosen or found", async () => {
  await startPage();
  expect(textOf('[data-check="free"] .wz-check-value')).toBe("noch nicht geprüft");
  await click("#btnSelectFolder");
  await click("#wizardSyncRemember");
  await click("#wizardSyncAuto");
  // Chosen without an event, so the value stands nowhere but in the field. It would be lost if the
  // change of language built the options anew without keeping the selection.
  find("#wizardSyncInterval").value = "60";
  await click("#fAppLockEnabled");
  await click("#appLockShow");
  await click("#wzLang");

  expect(
    [...document.querySelectorAll(".wz-check-value")].map((value) => value.textContent),
  ).toEqual(["writable", "3 entries", "5.0 GB free"]);
  expect(textOf("#projectPathLabel")).toBe("/home/anna/Notizen");
  // The text of the three steps runs together, as `textContent` puts nothing between elements.
  expect(textOf("#wzSteps")).toBe("FolderWikiSync");
  expect(find("#customSwatch").title).toBe("Choose custom colour…");
  expect([find("#wizardSyncInterval").value, textOf("#wizardSyncInterval option")]).toEqual([
    "60",
    "5 min",
  ]);
  // The passwords were made visible before the change, so the button has to offer hiding them, now
  // in English, and the field has to stay readable.
  expect([textOf("#appLockShow"), find("#fAppLockConfirm").type]).toEqual(["Hide", "text"]);
  expect(textOf("#syncTestStatus")).toBe("not tested");
  expect([find("#wizardSyncAuto").checked, document.title]).toEqual([true, "Vrelka-Wiki — Setup"]);
  expect(api.i18n.setLanguage).toHaveBeenLastCalledWith("en");
});

test("a connection counts as checked only for what stands in the fields", async () => {
  // Holds the `resolve` of the latest request, so that the test itself decides when the answer
  // arrives.
  let answer: (value: { success: true }) => void = () => {};
  api.syncApi.testConnection.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  await startPage();
  type("#syncUrl", "https://cloud.example/dav");
  await click("#btnConnect");
  type("#syncUrl", "https://other.example/dav");
  // The address is the tested one again, but the change before it has already ended the test. The
  // answer that follows must therefore not count.
  type("#syncUrl", "https://cloud.example/dav");
  answer({ success: true });
  await settle();
  expect(textOf("#syncTestStatus")).toBe("nicht geprüft");

  await click("#btnConnect");
  answer({ success: true });
  await settle();
  expect(textOf("#syncTestStatus")).toBe("✓ Verbindung erfolgreich.");
  // The space is trimmed before the comparison, so the result stays. The checkbox below is part of
  // the combination and does outdate it.
  type("#syncUrl", "https://cloud.example/dav ");
  expect(textOf("#syncTestStatus")).toBe("✓ Verbindung erfolgreich.");
  await click("#wizardSyncSelfSigned");
  expect(textOf("#syncTestStatus")).toBe("nicht geprüft");
});

test("a failed finish keeps every answer, and without sync no access data are sent", async () => {
  api.finishWizard.mockRejectedValueOnce(new Error("Das Ziellaufwerk ist schreibgeschützt."));
  await startPage();
  await click("#btnSelectFolder");
  // The spaces show the difference between field and payload: the field keeps " Anna " after the
  // failure, while "Anna" is sent.
  type("#fWikiName", " Anna ");
  type("#syncUrl", "https://cloud.example/dav");
  type("#syncPass", "geheim");
  // Skipping sends sync as disabled and an empty password, although address and password are
  // filled in. Both stay in the fields for another attempt.
  await click("#btnSkip");
  expect(textOf(".dialog-message")).toBe("Das Ziellaufwerk ist schreibgeschützt.");
  expect([find("#btnFinish").disabled, textOf("#btnFinish")]).toEqual([
    false,
    "Einrichtung abschließen",
  ]);
  expect([find("#fWikiName").value, find("#syncPass").value]).toEqual([" Anna ", "geheim"]);
  expect(api.finishWizard).toHaveBeenCalledWith({
    projectPath: FOLDER.path,
    editorConfig: { tabSize: 2, autoSave: 30 },
    wikiName: "Anna",
    language: "de",
    accentKey: "custom",
    customAccentColor: "#C8834A",
    appLockEnabled: false,
    appLockPassword: "",
    appLockPasswordConfirm: "",
    backupPath: "/home/anna/backups",
    sync: { enabled: false },
    password: "",
    rememberPassword: false,
  });
});

test("a password that can't be used leads back to its fields", async () => {
  await startPage();
  await click("#btnSelectFolder");
  await click("#btnNext");
  await click(".prompt-actions .primary");
  await click("#fAppLockEnabled");
  type("#fAppLockPassword", "geheim");
  await click("#btnNext");
  await click("#btnFinish");
  // Finishing was tried on the third step, so "2 / 3" proves that the page went back to where the
  // passwords are. Entering the same password twice then removes the message.
  expect([textOf("#wzCounter"), textOf("#appLockError")]).toEqual([
    "2 / 3",
    "Die beiden Passwörter stimmen nicht überein.",
  ]);
  type("#fAppLockConfirm", "geheim");
  expect(find("#appLockError").classList).not.toContain("show");
  expect(api.finishWizard).not.toHaveBeenCalled();
});

test.each([
  [{ writable: false }, "#folderErrorBanner"],
  [{ projectConfigError: "beschädigt" }, "#folderErrorBanner"],
  [{ alreadyConfigured: true }, "#folderExistingBanner"],
])("a folder with %o leads no further, and says why", async (changes, shown) => {
  api.selectProjectFolder.mockResolvedValueOnce({ ...FOLDER, ...changes });
  await startPage();
  await click("#btnSelectFolder");
  // The second choice is cancelled and yields null. The finding about the first folder must
  // survive that, with its banner as the one element shown and the way on still barred.
  api.selectProjectFolder.mockResolvedValueOnce(null);
  await click("#btnSelectFolder");
  expect([...document.querySelectorAll(".wz-step .show")]).toEqual([find(shown)]);
  expect(find("#btnNext").disabled).toBe(true);
});

test("the window can be closed even while its first request hangs", async () => {
  // A promise that never settles keeps `startWizard` waiting for the language. That is why its
  // result isn't awaited here and `startPage`, which would wait for ever, isn't used.
  api.i18n.getPacks.mockReturnValueOnce(new Promise(() => {}));
  const { startWizard } = await import("./wizard-page");
  void startWizard(parts);
  await click("#wzClose");
  expect(api.wizardClose).toHaveBeenCalledOnce();
});
