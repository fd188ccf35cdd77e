/*
 * Sends the set-up window's requests through a real registry and checks what ends up on disk and
 * in the stubbed services. Before each test a temporary folder, an empty wiki folder in it, a
 * profile and a set of options are made, and the registry is built from them; afterwards the
 * folder is deleted. `ask` sends a request as one of two fake windows, `finish` builds on it, and
 * `config` reads the written file back. Tests vary the services by changing `options` or its mocks
 * after registration. The fake windows outlive a test, so whoever marks one as destroyed has to
 * reset it.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRequestRegistry, type RequestRegistry } from "../../bridge/main/registry";
import type { DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { readAppState, setUserDataFolder, writeAppState } from "../../wiki/main/app-state";
import { fittingHeight, type WizardRequestOptions, wizardRequests } from "./wizard-requests";

/**
 * Bare objects are enough, because windows are told apart by identity and by `destroyed`.
 */
const [wizard, mainWindow] = [{ destroyed: false }, { destroyed: false }] as DesktopWindow[];
const SERVER = { url: "https://cloud.example/dav/", username: "anna" };

let folder: string;
let wiki: string;
let registry: RequestRegistry;
let answers: number[];
let options: WizardRequestOptions;

beforeEach(() => {
  // The system's temporary folder can be a symbolic link. The real path is taken because paths are
  // compared as text below.
  folder = realpathSync(mkdtempSync(join(tmpdir(), "vrelka-wizard-")));
  wiki = join(folder, "wiki");
  mkdirSync(wiki);
  // The default backup folder lies under the home folder, so this moves it into the temporary one.
  vi.stubEnv("HOME", folder);
  // Keeps the app state of the tests apart from that of a real profile.
  setUserDataFolder(join(folder, "profile"));
  // Each question takes the next number from here. When none is left, the answer is 1, the button
  // that declines foreign targets.
  answers = [];
  options = {
    desktop: { chooseFolder: async () => undefined },
    showBox: vi.fn(async () => answers.shift() ?? 1),
    getWizardWindow: () => wizard,
    getMainWindow: () => mainWindow,
    onProjectReady: vi.fn(),
    consumeInitialFolder: () => null,
    authorizeDialogPath: () => {},
    // Everything under the temporary folder counts as chosen by the user; "/etc" and "/srv" do
    // not.
    isAuthorizedDialogPath: (path) => String(path).startsWith(folder),
    validateBackupDestinationAccess: vi.fn((_wiki, path) => ({ valid: true, path, message: "" })),
    requireStorableUrl: (url) => {
      if (!url.startsWith("https:")) throw new Error("unsafe address");
    },
    canStoreSecurely: async () => true,
    savePasswordForProject: vi.fn(async () => ({ existed: false, value: null })),
    restorePasswordForProject: vi.fn(),
  };
  registry = createRequestRegistry({
    getMainWindow: () => mainWindow,
    getWizardWindow: () => wizard,
    isAppLocked: () => false,
    requireOpenWiki: () => wiki,
  });
  registry.add(wizardRequests(options));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

function ask(channel: string, argument?: unknown, window = wizard): Promise<unknown> {
  return registry.invoke(channel, { window: window as DesktopWindow, mainFrame: true }, [argument]);
}

/**
 * `changes` comes last, so a test can replace `projectPath` too.
 */
const finish = (changes: object) => ask("wizard:finish", { projectPath: wiki, ...changes });
const config = () => JSON.parse(readFileSync(join(wiki, ".wiki-config.json"), "utf8"));

test("refused answers leave no file behind", async () => {
  // The repetition defaults to the password itself, so only the mismatch case has to name both.
  const password = (appLockPassword: string, appLockPasswordConfirm = appLockPassword) => ({
    appLockEnabled: true,
    appLockPassword,
    appLockPasswordConfirm,
  });
  const invalid = tMain("err.setting.invalid");
  // Each row spoils one answer. The missing folder is authorised by its prefix and fails only when
  // it is probed for writing. The address loses its leading space, but doesn't start with
  // "https:".
  const refused: [object | null, string][] = [
    [{ projectPath: "wiki" }, invalid],
    [{ projectPath: "/etc" }, invalid],
    [{ projectPath: join(folder, "missing") }, "nicht beschreibbar"],
    [password(""), "Bitte ein Passwort eingeben"],
    [password("x".repeat(1025)), invalid],
    [password("geheim", "geheim "), tMain("err.wizard.passwordMismatch")],
    [{ backupPath: "/srv/backups" }, tMain("err.wizard.backupUnusable")],
    [{ sync: { url: " anna:geheim@cloud.example/dav" } }, "unsafe address"],
  ];
  for (const [changes, message] of refused) {
    await expect(finish(changes ?? {}), message).rejects.toThrow(message);
  }
  // Sent with `ask`, because `finish` would turn null into an object with a `projectPath`.
  await expect(ask("wizard:finish", null)).rejects.toThrow(invalid);
  // Even the last rows fail before this check: an unauthorised backup folder is refused ahead of
  // it, and the address is looked at before the backup folder.
  expect(options.validateBackupDestinationAccess).not.toHaveBeenCalled();
  expect(readdirSync(folder)).toEqual(["wiki"]);
  // Not even the trash folder was made.
  expect(readdirSync(wiki)).toEqual([]);
});

test("only known and sound values reach the configuration", async () => {
  // The name loses two spaces and is cut from 250 to 200 letters. The unknown language and the
  // short colour vanish, the password of three spaces is kept, and -5 minutes become the default
  // of 15.
  await finish({
    wikiName: `  ${"n".repeat(250)}`,
    language: "xx",
    accentKey: "custom",
    customAccentColor: "#abc",
    editorConfig: { tabSize: 4, evil: 1 },
    appLockEnabled: true,
    appLockPassword: "   ",
    appLockPasswordConfirm: "   ",
    sync: { ...SERVER, enabled: true, autoSync: { enabled: true, intervalMinutes: -5 } },
    password: "",
    rememberPassword: true,
  });
  // `schemaVersion` is not among the values built from the answers; it comes with the writing. The
  // salt is 16 bytes and the hash 64, both in hexadecimal.
  expect(config()).toEqual({
    version: "1.0.0",
    created: expect.any(String),
    wikiName: "n".repeat(200),
    uiDesign: "classic",
    accentKey: "custom",
    appLock: {
      enabled: true,
      salt: expect.stringMatching(/^[0-9a-f]{32}$/),
      hash: expect.stringMatching(/^[0-9a-f]{128}$/),
    },
    editor: { tabSize: 4, autoSave: 30 },
    backupPath: join(folder, ".local/share/vrelka-wiki/backups"),
    sync: { enabled: false, ...SERVER, autoSync: { enabled: false, intervalMinutes: 15 } },
    schemaVersion: 1,
  });
  // The empty password rules out saving although `rememberPassword` is set, which is also why the
  // automatic sync above is off.
  expect(options.savePasswordForProject).not.toHaveBeenCalled();
});

test("of two requests at once the second meets the first one's wiki, and takes its password back", async () => {
  const answers = { sync: SERVER, password: "geheim", rememberPassword: true };
  // Both are sent before either has ended. The second stores its password, then finds the
  // configuration of the first, so exactly one restore is due.
  const [first, second] = await Promise.allSettled([finish(answers), finish(answers)]);
  expect(first.status).toBe("fulfilled");
  expect(second).toMatchObject({ reason: { message: tMain("err.cfg.exists") } });
  expect(options.onProjectReady).toHaveBeenCalledOnce();
  expect(options.restorePasswordForProject).toHaveBeenCalledOnce();

  // Now the restore fails too, and the message has to name both failures.
  vi.mocked(options.restorePasswordForProject).mockImplementation(() => {
    throw new Error("disk full");
  });
  await expect(finish(answers)).rejects.toThrow(
    `${tMain("err.cfg.exists")} Die zuvor gespeicherten Sync-Zugangsdaten konnten nicht zurückgesetzt werden: disk full`,
  );
});

test.each([
  ["there is no keychain", { canStoreSecurely: async () => false }],
  ["the keychain refuses", { savePasswordForProject: () => Promise.reject(new Error("locked")) }],
])("the new wiki's window says once that syncs are not automatic: %s", async (_why, services) => {
  // Both cases log on purpose; the mocks keep that out of the test output.
  for (const stream of ["warn", "error"] as const) vi.spyOn(console, stream).mockReturnValue();
  Object.assign(options, services);
  const loaded = new Set<() => void>();
  // Collects the listeners that are put on the main window and, like a real subscription, answers
  // a function that removes them.
  const on = (_event: string, listener: () => void) => {
    loaded.add(listener);
    return () => loaded.delete(listener);
  };
  Object.assign(mainWindow as object, { on });
  const autoSync = { enabled: true, intervalMinutes: 5 };
  await finish({ sync: { ...SERVER, autoSync }, password: "geheim", rememberPassword: true });
  expect(config().sync.autoSync.enabled).toBe(false);
  // Before the page has loaded there must be no box yet.
  expect(options.showBox).not.toHaveBeenCalled();
  // Two loads stand for a page that is reloaded. A listener may remove itself during the loop,
  // which a `Set` allows.
  for (const _reload of [1, 2]) for (const listener of loaded) listener();
  expect(options.showBox).toHaveBeenCalledOnce();
});

test("nothing is made for a window that was closed while the keychain asked", async () => {
  vi.mocked(options.savePasswordForProject).mockImplementation(async () => {
    // The registry's own getter goes on answering `wizard`, so there only `destroyed` shows the
    // closing.
    options.getWizardWindow = () => undefined;
    Object.assign(wizard as object, { destroyed: true });
    return { existed: false, value: null };
  });
  const answers = { sync: SERVER, password: "geheim", rememberPassword: true };
  await expect(finish(answers)).rejects.toThrow("Einrichtungsfenster");
  // The object is shared with the tests that follow.
  Object.assign(wizard as object, { destroyed: false });
  expect(existsSync(join(wiki, ".wiki-config.json"))).toBe(false);
  expect(options.restorePasswordForProject).toHaveBeenCalledOnce();
});

test("a wiki from elsewhere keeps its backup folder and server only when the user says so", async () => {
  const autoSync = { enabled: true, intervalMinutes: 5 };
  const foreign = { wikiName: "W", backupPath: "/srv", sync: { ...SERVER, autoSync } };
  const write = () => writeFileSync(join(wiki, ".wiki-config.json"), JSON.stringify(foreign));
  write();
  // The first answer, 0, adopts the foreign targets, so the configuration is passed on as it was
  // written.
  answers = [0];
  await ask("wizard:openExisting", wiki, mainWindow);
  expect(options.onProjectReady).toHaveBeenLastCalledWith(wiki, foreign);

  // The question comes again, because opening stored only the last path and the wiki is still not
  // a known one. With no answer left it is declined.
  await ask("wizard:openExisting", wiki);
  // Address, user name and backup folder are gone. The automatic sync is off but keeps its
  // interval.
  const cleaned = {
    wikiName: "W",
    sync: { autoSync: { enabled: false, intervalMinutes: 5 } },
    schemaVersion: 1,
  };
  expect(options.onProjectReady).toHaveBeenLastCalledWith(wiki, cleaned);
  expect(config()).toEqual(cleaned);

  // The refusal has cleaned the file, so the foreign targets are written anew. As a known wiki it
  // then opens without a third question.
  write();
  writeAppState({ knownProjects: [{ path: wiki }] });
  await ask("wizard:openExisting", wiki);
  expect(options.onProjectReady).toHaveBeenLastCalledWith(wiki, foreign);
  expect(options.showBox).toHaveBeenCalledTimes(2);
});

test("only the user's own choice of a wiki is opened, and only for the right window", async () => {
  // An empty or relative text, a null character, an unauthorised folder and a number all get the
  // same message.
  for (const path of ["", "wiki", `${wiki}\0`, "/etc", 7]) {
    await expect(ask("wizard:openExisting", path), String(path)).rejects.toThrow(
      tMain("err.setting.invalid"),
    );
  }
  // This path is accepted, but the folder holds no configuration.
  await expect(ask("wizard:openExisting", wiki)).rejects.toThrow(tMain("err.cfg.missing"));
  // The main window may open a wiki, but this channel is closed to it.
  await expect(ask("wizard:getDefaultBackupPath", undefined, mainWindow)).rejects.toThrow(
    "IPC-Aufruf stammt nicht aus dem Einrichtungsfenster.",
  );
  // None of the refused requests got as far as storing a last path.
  expect(readAppState()).toEqual({ lastProjectPath: null });
});

// Too low, rounded up, not a number and too high, in this order.
test.each([
  [400, 600],
  [733.6, 734],
  ["high", 600],
  [1500, 1000],
])("a page %o high gets a window of %i", (asked, height) => {
  expect(fittingHeight(asked)).toBe(height);
});
