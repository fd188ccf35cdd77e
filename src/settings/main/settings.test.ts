/*
 * Runs the settings requests against a real wiki folder in the temp directory, with the dialogs,
 * the message boxes and the restore itself replaced by small fakes. A test fills the shared
 * variables, sends a request through `request`, and then compares the answer with the config file
 * on disk and with what the fakes recorded. The fakes read those variables when they are called,
 * so a test may change them after `beforeEach` has built the handlers. Everything is set up anew
 * for each test, on a fresh folder.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { serveRequests } from "../../bridge/main/test-requests";
import type { Desktop, DesktopWindow } from "../../desktop/desktop";
import type { ProjectConfig } from "../../wiki/common/records";
import type { RestoreBackupToNewFolder } from "./restore-backup";
import { settingsRequests } from "./settings-requests";

let folder: string;
let wiki: string;
let authorized: Set<string>;
let adopted: ProjectConfig | undefined;
/**
 * The file dialog and the folder dialog take from this one queue, so a restore needs the ZIP first
 * and the target folder second. An `undefined` entry, like an empty queue, stands for a cancelled
 * dialog.
 */
let choices: (string | undefined)[];
let questions: { message: string; detail?: string }[];
/**
 * What each message box answers: with 0 the restore of a damaged backup goes on, with 1 it is
 * called off.
 */
let answer: number;
/** Another wiki opens in the window. */
let loadPage: () => void;
let restore: RestoreBackupToNewFolder;
let request: ReturnType<typeof serveRequests>;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "vrelka-settings-"));
  wiki = join(folder, "wiki");
  mkdirSync(wiki);
  // `autoSave` is there to show that a patch of `tabSize` leaves its neighbour alone, and
  // `/backups` to have a folder that is in use without having been chosen in a dialog.
  writeConfig({ wikiName: "Wiki", editor: { tabSize: 2, autoSave: 30 }, backupPath: "/backups" });
  authorized = new Set();
  choices = [];
  questions = [];
  answer = 0;
  restore = async (_zip, parent) => join(parent, "Wiki-wiederhergestellt");
  const window = {
    destroyed: false,
    state: {},
    show() {},
    focus() {},
    on(_event: "loaded", listener: () => void) {
      loadPage = listener;
      return () => {};
    },
  } as unknown as DesktopWindow;
  const choose = async () => choices.shift();
  const answers = settingsRequests({
    desktop: {
      chooseFile: choose,
      chooseFolder: choose,
      async showMessage(options: { message: string }) {
        questions.push(options);
        return answer;
      },
    } as unknown as Desktop,
    onProjectConfigLoaded: (_path, config) => {
      adopted = config;
    },
    authorizeDialogPath: (path) => authorized.add(path),
    isAuthorizedDialogPath: (path) => authorized.has(path),
    validateBackupDestinationAccess: (_wiki, path) => ({ valid: true, path, message: "gut" }),
    // The arrow looks up `restore` at each call. Handing over the variable itself would fix the
    // default from above, and a test that assigns another restore would have no effect.
    restoreBackupToNewFolder: (...parts) => restore(...parts),
  });
  request = serveRequests(answers, { getMainWindow: () => window, requireOpenWiki: () => wiki });
});

afterEach(() => {
  rmSync(folder, { recursive: true });
  // The password test fakes `Date`; without this the tests after it would run on a clock that
  // stands still.
  vi.useRealTimers();
});

const configFile = () => join(wiki, ".wiki-config.json");
const writeConfig = (config: ProjectConfig) => writeFileSync(configFile(), JSON.stringify(config));
const storedConfig = () => JSON.parse(readFileSync(configFile(), "utf8"));

/** An object so many levels below the patch's top. */
const nested = (levels: number): object => (levels === 0 ? {} : { inner: nested(levels - 1) });

test("a patch changes what it names and keeps the rest", async () => {
  // Parsed from text because `__proto__` in an object literal would set the prototype, while
  // `JSON.parse` makes it an ordinary key of the object, as a patch from outside could have it.
  const patch = JSON.parse(
    '{"editor": {"tabSize": 4, "__proto__": {"a": 1}, "constructor": 1}, "language": null, "designAccents": {"design2": {}}}',
  );
  const config = await request("settings:update", patch);
  expect(config).toMatchObject({ editor: { tabSize: 4, autoSave: 30 }, language: null });
  // Looks at the keys themselves, since `toMatchObject` above would not notice extra ones such as
  // `constructor`.
  expect(Object.keys(storedConfig().editor)).toEqual(["tabSize", "autoSave"]);
  // The config handed to `onProjectConfigLoaded` must be the one in the file, or the running
  // program and the disk would drift apart.
  expect(storedConfig()).toEqual(adopted);
  // The deepest nesting that passes: `nested(7)` is eight objects inside each other under
  // `editor`. The table below has `nested(8)`, one more, which is refused.
  await request("settings:update", { editor: nested(7) });
  // A null takes the place of the whole object instead of being merged into it.
  await request("settings:update", { editor: null });
  expect(storedConfig().editor).toBeNull();
});

// A patch is refused as a whole: "Neu" stands beside a forbidden key in two rows and must not
// reach the file either. For the lock the mere presence of the key counts, even with the value
// undefined. The long text has 131,072 characters but takes 262,144 bytes in UTF-8.
test.each([
  ["no object", ["x"], "Ungültige Eingabe."],
  ["a key of another module", { wikiName: "Neu", sync: {} }, "Ungültige Eingabe."],
  ["the lock", { appLock: undefined, wikiName: "Neu" }, "Der App-Passwortschutz kann nur"],
  ["too deep a nesting", { editor: nested(8) }, "Ungültige Eingabe."],
  ["too much text", { wikiName: "ä".repeat(131_072) }, "Ungültige Eingabe."],
  ["a relative backup folder", { backupPath: "backups" }, "Der gewählte Backup-Ordner"],
  ["a folder that nobody chose", { backupPath: "/etc" }, "Der gewählte Backup-Ordner"],
])("refuses %s and writes nothing", async (_name, patch, message) => {
  // Compared as raw text, so that even rewriting the same settings in another layout would be
  // noticed.
  const before = readFileSync(configFile(), "utf8");
  await expect(request("settings:update", patch)).rejects.toThrow(message);
  expect(readFileSync(configFile(), "utf8")).toBe(before);
});

test("a backup folder is accepted when it is in use, was chosen or is taken away", async () => {
  choices = ["/chosen"];
  expect(await request("settings:chooseBackupFolder")).toBe("/chosen");
  // Each value is stored before the next is tried. `/backups/` passes as the folder in use despite
  // its slash at the end; `/chosen` then differs from the stored one and passes because the dialog
  // returned it; the empty string and null take the folder away.
  for (const backupPath of ["/backups/", "/chosen", "", null]) {
    expect(await request("settings:update", { backupPath })).toMatchObject({ backupPath });
  }
  const refused = { valid: false, message: "Der gewählte Backup-Ordner ist nicht verwendbar." };
  // The fake check calls every path valid, so this refusal can't come from it: a path that is
  // neither chosen nor in use is turned down regardless.
  expect(await request("settings:validateBackupFolder", "/etc")).toEqual(refused);
  // The loop has left null as the backup folder, so `/chosen` counts here because it was chosen,
  // not because it is in use.
  expect(await request("settings:validateBackupFolder", "/chosen")).toMatchObject({ valid: true });
});

test("the lock's password is set, checked, changed and removed", async () => {
  const change = (currentPassword: string, newPassword: string) =>
    request("settings:setAppLockPassword", { currentPassword, newPassword });
  const reason = (text: string) => ({ ok: false, reason: text });
  // No lock exists yet, so a blank new password has nothing to remove and is reported as missing.
  // Further down, with a lock set, a blank one removes it.
  expect(await change("", "  ")).toEqual(reason("NEW_PASSWORD_REQUIRED"));
  // Without a lock the current password isn't looked at. The spaces around the new one belong to
  // it: "eins" is wrong later and " eins " is right.
  expect(await change("egal", " eins ")).toMatchObject({
    ok: true,
    removed: false,
    config: { appLock: { enabled: true } },
  });
  // `toEqual` allows no further key, so the password can't lie in the file as plain text. 32 hex
  // digits are 16 bytes of salt, 128 are 64 bytes of hash.
  expect(storedConfig().appLock).toEqual({
    enabled: true,
    salt: expect.stringMatching(/^[0-9a-f]{32}$/),
    hash: expect.stringMatching(/^[0-9a-f]{128}$/),
  });
  expect(await change("", "zwei")).toEqual(reason("CURRENT_PASSWORD_REQUIRED"));
  expect(await change("eins", "zwei")).toEqual(reason("CURRENT_PASSWORD_WRONG"));
  expect(await change(" eins ", " ")).toMatchObject({ ok: true, removed: true });
  // Salt and hash go away together with the lock.
  expect(storedConfig().appLock).toEqual({ enabled: false });
});

test("after five wrong passwords even the right one has to wait", async () => {
  // Fakes the clock but leaves the timers real, so that the awaited requests can still finish.
  vi.useFakeTimers({ toFake: ["Date"] });
  const change = (currentPassword: string) =>
    request("settings:setAppLockPassword", { currentPassword, newPassword: "neu" });
  // Sets the first password, "neu". The later calls would change it to the same word, so their
  // outcome depends on the current password alone.
  await change("");
  for (let attempt = 0; attempt < 5; attempt++) {
    expect(await change("falsch")).toEqual({ ok: false, reason: "CURRENT_PASSWORD_WRONG" });
  }
  expect(await change("neu")).toEqual({ ok: false, reason: "RATE_LIMITED" });
  // One second later the same right password gets through.
  vi.setSystemTime(Date.now() + 1000);
  expect(await change("neu")).toMatchObject({ ok: true });
});

test("a damaged backup is restored only after a question, with all that is to be told", async () => {
  const files = Array.from({ length: 10 }, (_, index) => `${index}.md`);
  // Fails on the first attempt and succeeds once `allowCorrupt` is set. The notice is raised in
  // both attempts, yet it may turn up only once in the result.
  restore = async (_zip, parent, { allowCorrupt, onNotice }) => {
    onNotice("skippedLinks");
    if (allowCorrupt) return join(parent, "neu");
    throw Object.assign(new Error("kaputt"), {
      code: "RESTORE_CHECKSUM_MISMATCH",
      corruptFiles: files,
    });
  };
  // The target lies beside the wiki, though its path begins with the same characters. A plain
  // comparison of prefixes would take it for a folder inside the wiki.
  choices = ["/backups/a.zip", `${wiki}-neu`];
  const restored = await request("settings:restoreBackup");
  expect(questions[0]?.message).toBe("10 Datei(en) im Backup sind beschädigt.");
  // Of the ten names, `0.md` to `7.md` are listed and the other two are counted as "+2".
  expect(questions[0]?.detail).toMatch(/7\.md\n… \+2\n\n.*WIEDERHERSTELLUNG-DEFEKTE-DATEIEN.txt/);
  const notice = "Symbolische Verknüpfungen im Backup wurden nicht wiederhergestellt.";
  expect(restored).toEqual({ ok: true, path: `${wiki}-neu/neu`, notices: [notice] });
  expect(authorized).toContain(`${wiki}-neu/neu`);

  choices = ["/backups/a.zip", folder];
  const restoring = request("settings:restoreBackup");
  // Another page loads while the restore is still under way, so the page that asked is gone. Path
  // and notice must then come in a message box, which is the last of the questions, after the one
  // about the damaged files.
  loadPage();
  await restoring;
  expect(questions.at(-1)).toMatchObject({
    message: expect.stringContaining(`${folder}/neu`),
    detail: notice,
  });

  answer = 1;
  choices = ["/backups/a.zip", folder];
  const message = "Wiederherstellung abgebrochen, es wurde nichts angelegt.";
  expect(await request("settings:restoreBackup")).toEqual({ ok: false, message });
});

test.each([
  ["BACKUP_ZIP_INVALID", "kein Backup von Vrelka-Wiki, oder es ist unvollständig"],
  ["BACKUP_ZIP_INTEGRITY", "ist beschädigt"],
  ["BACKUP_ZIP_UNSUPPORTED", "Art von ZIP-Datei"],
])("a backup refused with %s says what it means, with the reason below", async (code, text) => {
  restore = async () => {
    throw Object.assign(new Error("Der ZIP64-Locator fehlt."), { code });
  };
  choices = ["/a.zip", folder];
  // The `s` flag lets the dot match line breaks too. The error's code picks the sentence, and the
  // error's own message follows under "Details".
  const message = expect.stringMatching(new RegExp(`${text}.*\n\nDetails: Der ZIP64-Locator`, "s"));
  expect(await request("settings:restoreBackup")).toEqual({ ok: false, message });
});

// The fake restore fails for lack of space whenever it is reached. The target inside the wiki gets
// another message, so it is turned down for its place and not by the restore.
test.each([
  [[undefined], { ok: false, canceled: true }],
  [["/a.zip", undefined], { ok: false, canceled: true }],
  [["/a.zip", "wiki/Haus"], { ok: false, message: expect.stringContaining("außerhalb") }],
  [["/a.zip", "other"], { ok: false, message: expect.stringContaining("genug freier Platz") }],
])("a restore with the choices %j is refused in words", async (chosen, result) => {
  restore = async () => {
    throw Object.assign(new Error("ENOSPC"), { code: "RESTORE_NO_SPACE" });
  };
  const [zip, target] = chosen;
  // Keeps `undefined` for a cancelled dialog; `join` would throw on it.
  choices = [zip, target && join(folder, target)];
  expect(await request("settings:restoreBackup")).toEqual(result);
});
