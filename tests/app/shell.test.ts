/*
 * Starts whole applications, some in a session of their own, and checks what shows only from
 * outside: windows, tray, menus, lock, files and the end of the process. A test that needs a
 * session opens it first and hands its environment to start(). Both helpers enter what they start
 * in one list, which is worked off backwards after each test, so an application stops before the
 * display and bus it uses. What must be on disk beforehand comes through the options or
 * writeState().
 */
import { spawnSync } from "node:child_process";
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { MAIN_WINDOW_MEMBERS } from "../../src/bridge/common/main-window-members";
import { type Application, type ApplicationOptions, ROOT, startApplication } from "./application";
import { type Session, type SessionOptions, startSession } from "./session";

/**
 * Holds temporary folders as well, as objects whose stop() removes them.
 */
const running: { stop(): unknown }[] = [];

afterEach(async () => {
  // splice(0) empties the list before the first stop, so a failing one leaves nothing over for the
  // next test. Each stop is awaited, since later entries may still need the earlier ones.
  for (const one of running.splice(0).reverse()) await one.stop();
});

/**
 * Options come after the default notes and can replace them. The application is entered in the
 * list before the wait for its page, so it is stopped even if the page never appears.
 */
async function start(options: ApplicationOptions): Promise<Application> {
  const application = await startApplication({ notes: NOTES, ...options });
  running.push(application);
  await application.find(".nav-top");
  return application;
}

/**
 * Call it before start(), or the session would be stopped while the application still runs in it.
 */
async function openSession(options?: SessionOptions): Promise<Session> {
  const session = await startSession(options);
  running.push(session);
  return session;
}

/**
 * Stands below start(), which is fine because start() is first called when the tests run, after
 * the whole module has been evaluated.
 */
const NOTES = { "Haus/Garten/Rosen.md": "Rosen\n" };

/**
 * Relies on the page's own view: it counts as hidden while its window is in the tray.
 */
const isVisible = ({ driver }: Application) =>
  driver.executeScript<boolean>("return document.visibilityState === 'visible'");

/** For clicks that take the window away, whose end the driver would never see. */
const clickLater = ({ driver }: Application, selector: string) =>
  driver.executeScript("setTimeout(() => document.querySelector(arguments[0]).click())", selector);

const hasEnded = ({ backEnd }: Application) => backEnd() === undefined;

test("a window that closing has put into the tray comes back with a second start", async () => {
  const session = await openSession();
  const { environment } = session;
  const application = await start({ environment, state: { closeBehavior: "tray" } });
  const { driver, wait } = application;
  await clickLater(application, "#btnWinClose");
  await wait(async () => !(await isVisible(application)), "the window is hidden");
  await application.startAgain();
  await wait(() => isVisible(application), "the window is back");
  // One window and one icon show that the second start has handed over to the running application
  // and not opened another.
  expect(await driver.getAllWindowHandles()).toHaveLength(1);
  expect(await session.trayIcons()).toBe(1);
});

test("who asks for a start in the tray before it can answer gets to see the window", async () => {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-early-"));
  // Entered before the session and the application, so the folder goes last, when neither needs it
  // any more.
  running.push({ stop: () => rmSync(folder, { recursive: true }) });
  const { environment } = await openSession();
  // The second start ends before the process of the windows begins.
  const host = `#!/bin/sh\n[ "$1" = -m ] && "${ROOT}/bin/vrelka-wiki"\nexec /usr/bin/gjs "$@"\n`;
  // This script takes the place of gjs. Called with -m first, it runs a complete second start and
  // only then turns into the real gjs; other calls go straight through. The mode makes it
  // executable.
  writeFileSync(join(folder, "gjs"), host, { mode: 0o755 });
  // The folder comes first so that its gjs is found before the system's; the rest keeps all other
  // programs reachable.
  const PATH = `${folder}:${process.env.PATH}`;
  const application = await start({
    environment: { ...environment, PATH },
    arguments: ["--hidden"],
  });
  // The first start asked to stay hidden, but the second one wants the window, and that wish must
  // not get lost.
  await application.wait(() => isVisible(application), "the window is there");
});

test("without a tray the window is never put out of reach", async () => {
  // Without a panel nobody offers a tray, so a hidden window could not be brought back.
  const { environment } = await openSession({ panel: false });
  const state = { closeBehavior: "tray" };
  const application = await start({ environment, state, arguments: ["--hidden"] });
  expect(await isVisible(application)).toBe(true);
  // The log shows that the wish to start hidden did arrive and was turned down, not overlooked.
  expect(application.log()).toContain("Verstecktes Starten angefordert");
  await clickLater(application, "#btnWinClose");
  await application.wait(() => hasEnded(application), "the application has ended");
});

test("a note that can't be saved stops the quit, and the user may stay", async () => {
  const session = await openSession();
  const application = await start({ environment: session.environment });
  const { driver, find, click, wait, wiki } = application;
  await driver.executeScript("location.hash = '#note/Haus/Garten/Rosen.md'");
  await click("#editorContainer .cm-content");
  await driver.actions().sendKeys("Unsere").perform();
  // Written after the typing, so the file no longer holds what the editor started from, and saving
  // meets a conflict.
  writeFileSync(join(wiki, "Haus/Garten/Rosen.md"), "Von einem anderen Programm\n");
  const asked = (text: string) =>
    wait(async () => (await (await find(".prompt-title")).getText()) === text, text);

  // The close dialog hides the window, so that the question must bring it back.
  await click("#btnWinClose");
  await asked("Vrelka-Wiki schließen?");
  await click('.close-dialog-option [value="tray"]');
  // The confirmed choice hides the window, so the click is put off until the script has returned.
  await clickLater(application, '[data-action="ok"]');
  await wait(async () => !(await isVisible(application)), "the window is hidden");
  await session.chooseInTray("Beenden");
  await wait(() => isVisible(application), "the window is back");
  await asked("Änderungen konnten nicht gespeichert werden");
  // Cancelling calls off the quit: the text must still be in the editor, and the close button must
  // ask again as before.
  await click('[data-action="cancel"]');

  expect(await (await find("#editorContainer .cm-content")).getText()).toContain("Unsere");
  await click("#btnWinClose");
  await asked("Vrelka-Wiki schließen?");
});

// Both ways must lead to the same orderly end. The test itself never saves, so the typed text has
// to reach the file by the application's own doing.
test.each(["signal", "session manager"])(
  "a %s that ends the application saves what was just written",
  async (by) => {
    const session = await openSession();
    const application = await start({ environment: session.environment });
    const { driver, backEnd, click, wait, wiki } = application;
    await driver.executeScript("location.hash = '#note/Haus/Garten/Rosen.md'");
    await click("#editorContainer .cm-content");
    await driver.actions().sendKeys("Im Mai").perform();
    // backEnd() gives the process id while the application runs, and undefined once it has ended.
    if (by === "signal") process.kill(Number(backEnd()), "SIGTERM");
    else await session.stopClients();
    await wait(() => backEnd() === undefined, "the application has ended");
    expect(readFileSync(join(wiki, "Haus/Garten/Rosen.md"), "utf8")).toContain("Im Mai");
  },
);

test("stored bounds come back, but not on a monitor that is gone", async () => {
  const bounds = { x: 120, y: 90, width: 1100, height: 700 };
  const state = { windowStartBehavior: "restore", mainWindowBounds: bounds };
  const first = await start({ state });
  expect(await first.driver.manage().window().getRect()).toEqual(bounds);
  // At x 5000 the window would lie beyond the screen. The stored size is then dropped too: the
  // result is 1280 by 800, not 1100 by 700.
  const second = await start({ state: { ...state, mainWindowBounds: { ...bounds, x: 5000 } } });
  const { width, height } = await second.driver.manage().window().getRect();
  expect([width, height]).toEqual([1280, 800]);
});

test("a window is no larger than its screen, and one that was small for this comes back", async () => {
  const { environment } = await openSession({ screen: "1368x768", panel: false });
  const onSmallScreen = await start({ environment, state: { windowStartBehavior: "centered" } });
  const { width, height } = await onSmallScreen.driver.manage().window().getRect();
  // The usual 1280 by 800 fits the width of 1368 but not the height of 768, so only the height is
  // cut.
  expect([width, height]).toEqual([1280, 768]);

  const mainWindowBounds = { x: 20, y: 0, width: 960, height: 540 };
  // With a scale of 2 each unit takes two device pixels, so 960 by 540 covers 1920 by 1080. Such a
  // small size must be restored and not replaced by the default.
  const atDoubleSize = await start({
    environment: { GDK_SCALE: "2" },
    state: { windowStartBehavior: "restore", mainWindowBounds },
  });
  expect(await atDoubleSize.driver.manage().window().getRect()).toEqual(mainWindowBounds);
});

test("the page gets the bridge's members and nothing else of the back end", async () => {
  const { driver } = await start({});
  // Flattens the bridge to names such as "getVersion" and "fs.readNote", functions at the top and
  // members of groups alike.
  const members = await driver.executeScript<string[]>(`
    return Object.entries(vrelkaAPI).flatMap(([name, member]) =>
      typeof member === "function" ? name : Object.keys(member).map((inner) => name + "." + inner));`);
  // In the declaration a "kind" marks a single member; an entry without it is a group, whose keys
  // are joined to its name in the same way.
  const declared = Object.entries(MAIN_WINDOW_MEMBERS).flatMap(([name, member]) =>
    "kind" in member ? name : Object.keys(member).map((inner) => `${name}.${inner}`),
  );
  // Order doesn't matter, but a member too many fails just like one too few.
  expect(members.sort()).toEqual(declared.sort());
  // Each attempt has its own try because writing to a protected object may throw or be ignored.
  // Only the state afterwards counts, so either is fine.
  const changed = await driver.executeScript(`
    try { vrelkaAPI.fs.readNote = null; } catch {}
    try { vrelkaAPI.send = null; } catch {}
    try { window.vrelkaAPI = null; } catch {}
    return [typeof vrelkaAPI.fs.readNote, "send" in vrelkaAPI, typeof webkit];`);
  expect(changed).toEqual(["function", false, "undefined"]);

  // Sandboxed without allow-same-origin, the frame has an origin of its own, foreign to the page
  // around it.
  await driver.executeScript(`
    const frame = document.createElement("iframe");
    frame.id = "plugin";
    frame.sandbox = "allow-scripts";
    frame.srcdoc = "<p></p>";
    document.body.append(frame);`);
  // From here on the scripts run inside the frame, and nothing after this needs the page again.
  await driver.switchTo().frame(await driver.findElement({ id: "plugin" }));
  // dispatchEvent() returns false if a listener cancels the event. The expected true means that
  // nothing in the frame has taken up the request.
  const frame = await driver.executeScript(`
    const detail = { to: "message", text: '{"channel":"app:getVersion","arguments":[]}', answer: "answer" };
    const event = new CustomEvent("vrelka-relay-request", { detail, cancelable: true });
    return [typeof vrelkaAPI, typeof webkit, document.dispatchEvent(event)];`);
  expect(frame).toEqual(["undefined", "undefined", true]);
});

test("while the application is locked only the edit commands work", async () => {
  const session = await openSession();
  const application = await start({ environment: session.environment });
  const { driver, find, wait } = application;
  // The mark lives on the window object and would be lost in a reload, so finding it at the end
  // proves that the page has stayed.
  await driver.executeScript("window.isSamePage = true; return vrelkaAPI.lockAppNow();");
  const field = await find("#navSearch");
  // The keys come through the display and not the driver, so the value has to be polled.
  const becomes = (text: string) =>
    wait(async () => (await field.getAttribute("value")) === text, `"${text}"`);
  await field.sendKeys("geheim");
  // Selects all, copies and cuts, so the field is empty and "geheim" is on the clipboard for the
  // paste below.
  session.press("ctrl+a", "ctrl+c", "ctrl+x");
  await becomes("");
  session.press("ctrl+v");
  await becomes("geheim");
  session.press("ctrl+z");
  await becomes("");
  session.press("ctrl+shift+z");
  await becomes("geheim");
  // The first four keys must do nothing. The last two replace "geheim" with "x", which shows that
  // the earlier ones have been dealt with and the field still takes input.
  session.press("ctrl+r", "F11", "ctrl+o", "ctrl+q", "ctrl+a", "x");
  await becomes("x");

  const invoked = await driver.executeScript(`
    return Promise.all(["edit.copy", "file.quit", "view.reload"].map(vrelkaAPI.windowControls.invokeMenuItem));`);
  // Through the bridge even edit.copy is refused, although its keys worked above.
  expect(invoked).toEqual(Array(3).fill({ invoked: false, reason: "locked" }));
  expect(await driver.executeScript("return window.isSamePage")).toBe(true);
  const usable = (await session.trayMenu())
    .filter(({ enabled }) => enabled)
    .map(({ label }) => label);
  expect(usable).toEqual([
    "Fenster öffnen",
    "Symbol",
    "Automatisch (System)",
    "Hell (für dunkle Leiste)",
    "Dunkel (für helle Leiste)",
    "Beenden",
  ]);
  // The tray's own entry must still end the application, unlike file.quit through the bridge.
  await session.chooseInTray("Beenden");
  await wait(() => hasEnded(application), "the application has ended");
});

test("English is spoken at once and after the next start", async () => {
  const session = await openSession();
  const { environment } = session;
  const application = await start({ environment });
  // Takes one text each from the menu, an error message and the tray. The value 'none' is invalid
  // on purpose, to provoke the message.
  const texts = async ({ driver }: Application) => [
    await driver.executeScript(
      "return vrelkaAPI.windowControls.getMenuStructure().then(([file]) => file.label)",
    ),
    await driver.executeScript(
      "return vrelkaAPI.setWindowStartBehavior('none').catch((error) => error.message)",
    ),
    (await session.trayMenu())[0]?.label,
  ];
  const { folder, click, wait, wiki } = application;
  expect(await texts(application)).toEqual([
    "Datei",
    "Ungültiges Fenster-Startverhalten.",
    "Fenster öffnen",
  ]);
  await click("#titlebarLangBtn");
  await click('[data-choice="en"]');
  const english = ["File", "Invalid window start behaviour.", "Open window"];
  // Waits for the menu alone; the error message and the tray must have changed by then as well.
  await wait(async () => (await texts(application))[0] === "File", "the menu is English");
  expect(await texts(application)).toEqual(english);
  const config = () => readFileSync(join(wiki, ".wiki-config.json"), "utf8");
  await wait(() => config().includes('"language": "en"'), "the choice is saved");
  session.press("ctrl+q");
  // The next start must wait for this end, or it would only call up the application that is still
  // running.
  await wait(() => hasEnded(application), "the application has ended");
  // The same folder brings back the saved choice of language.
  const next = await start({ environment, folder });
  expect(await texts(next)).toEqual(english);
});

test("a module that can't start takes nothing else with it, and leaves one report", async () => {
  const root = mkdtempSync(join(tmpdir(), "vrelka-broken-"));
  running.push({ stop: () => rmSync(root, { recursive: true }) });
  for (const name of ["bin", "dist"]) {
    // The build is copied because its main script is about to be changed; the assets are only
    // linked, as they stay as they are.
    cpSync(join(ROOT, name), join(root, name), { recursive: true });
  }
  symlinkSync(join(ROOT, "assets"), join(root, "assets"));
  const script = join(root, "dist/main.js");
  // Must match the built script to the letter and occur there once, because only the two pieces
  // around it are kept.
  const registration = "sync: () => syncRequests";
  const [before, after] = readFileSync(script, "utf8").split(registration);
  // The name is defined nowhere, so the error comes when the function is called and not when the
  // script is loaded.
  writeFileSync(script, `${before}sync: () => missingModule${after}`);

  const { driver, folder } = await start({ root });
  // Two calls to working parts and one to the broken part. The catch turns its rejection into a
  // value, without which Promise.all would drop the other answers.
  const answers = await driver.executeScript(`
    const { getVersion, settings, syncApi } = vrelkaAPI;
    return Promise.all([getVersion(), settings.get(), syncApi.getStatus().catch(() => "refused")]);`);
  expect(answers).toEqual([
    expect.stringMatching(/^\d+\.\d+/),
    expect.objectContaining({ wikiName: "Testwiki" }),
    "refused",
  ]);
  const reports = join(folder, "config/vrelka-wiki/diagnostics");
  const [report, ...others] = readdirSync(reports).map((name) =>
    JSON.parse(readFileSync(join(reports, name), "utf8")),
  );
  // The failure may be reported once only, however often the part is asked for.
  expect(others).toEqual([]);
  expect(report.error.details).toEqual({ component: "syncRequests" });
});

test("another wiki opens with its own lock, whatever the old one's page still holds", async () => {
  const { driver, folder, click, wait } = await start({
    prepare(wiki) {
      const other = join(wiki, "../other");
      mkdirSync(other);
      const config = { wikiName: "Geheimes", appLock: { enabled: true, salt: "", hash: "" } };
      writeFileSync(join(other, ".wiki-config.json"), JSON.stringify(config));
      // The first wiki is opened at the start, and the other must be known so that the page can
      // switch to it.
      writeState(wiki, { lastProjectPath: wiki, knownProjects: [{ path: other }] });
    },
  });
  await driver.executeScript("location.hash = '#note/Haus/Garten/Rosen.md'");
  await click("#editorContainer .cm-content");
  // Leaves unsaved text in the old page, one more thing that could end up in the wrong wiki.
  await driver.actions().sendKeys("ungesichert").perform();
  const other = join(folder, "other");
  const openPath = "return vrelkaAPI.getCurrentProject().then(({ path }) => path)";
  // The old page goes on until the new one is loaded.
  const script = `vrelkaAPI.knownProjects.switchTo(arguments[0]);
    vrelkaAPI.fs.setProjectSetting("noteScrollPositions", { "Haus/Garten/Rosen.md": {} });
    vrelkaAPI.fs.createMainCategory("Haus");`;
  // The script returns nothing to wait for, so the three calls leave in one go, and both writes
  // come from the old page after it has asked for the switch.
  await driver.executeScript(script, other);
  await wait(
    async () => (await driver.executeScript(openPath)) === other,
    "the other wiki is open",
  );
  const quit = "return vrelkaAPI.windowControls.invokeMenuItem('file.quit')";
  // The refusal shows that the other wiki's lock is already in force, although nobody has locked
  // anything by hand.
  expect(await driver.executeScript(quit)).toEqual({ invoked: false, reason: "locked" });
  // The folder is examined only when the old page can no longer write. Neither its category nor
  // its scroll positions may have reached the other wiki.
  await wait(
    () => driver.executeScript("return !document.querySelector('#editorContainer .cm-content')"),
    "the old page is gone",
  );
  expect(readdirSync(other)).not.toContain("Haus");
  expect(readFileSync(join(other, ".wiki-config.json"), "utf8")).not.toContain("Rosen");
});

test("a missing wiki gives way to a known one, which can be moved while it is open", async () => {
  const { driver, folder, wiki } = await start({
    // The last wiki doesn't exist, so the start has to fall back on the known one.
    prepare: (wiki) =>
      writeState(wiki, {
        lastProjectPath: "/nowhere",
        knownProjects: [{ path: wiki }],
        pluginActivity: { plans: [{ id: "1", projectPath: wiki, changes: [] }] },
      }),
    answers: (folder) => [0, join(folder, "moved")],
  });
  // The target exists and is empty. The expected newPath is this very folder, so the contents go
  // straight into it and not into a folder below.
  mkdirSync(join(folder, "moved"));
  const moved = await driver.executeScript("return vrelkaAPI.moveProjectFolder()");
  expect(moved).toEqual({ moved: true, newPath: join(folder, "moved"), oldPath: wiki });
  // A write after the move must land in the new place. The old folder has to exist still, as
  // readdirSync() would throw without it.
  await driver.executeScript("return vrelkaAPI.fs.createMainCategory('Werkstatt')");
  expect(readdirSync(join(folder, "moved"))).toEqual(expect.arrayContaining(["Haus", "Werkstatt"]));
  expect(readdirSync(wiki)).not.toContain("Werkstatt");
  const log = await driver.executeScript(
    "return vrelkaAPI.pluginsApi.getActivity().then(({ log }) => log)",
  );
  // The plan was stored with the old path, and the activity must still list it after the move.
  expect(log).toMatchObject([{ id: "1" }]);
});

/**
 * Writes the profile beside the wiki's folder and replaces any state there. German is the default,
 * since the tests compare German texts, but the given state can override it.
 */
function writeState(wiki: string, state: Record<string, unknown>): void {
  const profile = join(wiki, "../config/vrelka-wiki");
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, "app-state.json"), JSON.stringify({ language: "de", ...state }));
}

test("a first start that can't make its profile names the folder in a message box", () => {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-test-"));
  running.push({ stop: () => rmSync(folder, { recursive: true }) });
  const config = join(folder, "config");
  // A file stands where the folder of the configuration should be, so no profile can be created
  // below it.
  writeFileSync(config, "");
  // Reading /dev/null gives nothing, so no answer is ready for the message box, and its text turns
  // up on stderr.
  const answers = { VRELKA_DIALOG_ANSWERS: "/dev/null" };
  // Waits for the process to end, so the start has to give up by itself. The status 1 below tells
  // it from a normal end.
  const { stderr, status } = spawnSync(join(ROOT, "bin/vrelka-wiki"), ["--automation"], {
    env: { ...process.env, ...answers, HOME: folder, XDG_CONFIG_HOME: config },
    encoding: "utf8",
  });
  expect(stderr).toMatch(/for the dialog ".*nicht anlegen: .*config\/vrelka-wiki"/);
  expect(status).toBe(1);
});
