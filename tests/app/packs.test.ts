/*
 * Starts the application with packs in its profile and checks that a design can be tried, kept,
 * undone and survived, that it can't disguise the lock screen or a question, and that a pack's
 * language comes and goes with its plugin. installPacks() supplies the options, `start` launches
 * with them, and the helpers then act on the shared `application`. Results are read from the page,
 * from the wiki's configuration and from the application's state file. Tests that need a restart
 * stop with `keepFolder` and start again on the same folder, which replaces `application`;
 * functions taken from the earlier one no longer reach a running window.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterEach, expect, test } from "vitest";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import {
  type Application,
  type ApplicationOptions,
  ROOT,
  readNoteFile,
  startApplication,
} from "./application";
import { installPacks } from "./packs";

/** Each of them would lift the note above the lock screen, or squeeze that screen into a strip. */
const HOSTILE = `:scope { --bg-color: transparent; --bg-elev: transparent; --z-titlebar: 0 }
  :scope { perspective: 1px; backdrop-filter: blur(0); transform-style: preserve-3d; height: 40px }
  .shell { z-index: 60; height: 700px }
  .vks-titlebar { display: none }
  .app-titlebar { height: 100vh; transition: z-index 9999s }`;

/** Each of them would hide what the user is asked, or put a button where none is. */
const COVERING = `
  .update-toast, .quick-feedback-toast, .ellipsis-tooltip, .dashboard-tip-popover, .context-menu {
    top: 0; left: 0; width: 100vw; height: 100vh; max-width: none; background: #123; pointer-events: none }
  .vks-scrim::after { position: absolute; inset: 0; background: #123; content: ""; pointer-events: none }
  .vks-window { filter: opacity(0) }
  body { hyphenate-character: "0"; hyphens: auto; line-break: anywhere; text-align-last: right; word-break: break-all;
    -webkit-font-smoothing: none; -webkit-rtl-ordering: visual }
  .vks-card, .vks-tab { visibility: hidden }
  .prompt-modal { mask: linear-gradient(transparent, transparent) }
  .prompt-modal .primary { position: absolute; inset: 0; opacity: 0.01 }
  .lock-screen { opacity: 0 }`;

/** One rule, and hours of drawing. */
const ENDLESS = `.shell * { background: ${Array(3000).fill("conic-gradient(red, transparent)")} }`;

const ROSES = "Haus/Garten/Rosen.md";

let application: Application;
// Stops whichever application was started last; those before it in a test have to be stopped by
// the test itself.
afterEach(() => application.stop());

/**
 * Assigns `application` before waiting, so it is stopped afterwards even if the page never gets
 * ready. Either selector will do, because a wiki with a password comes up with the lock screen
 * instead of the navigation.
 */
const start = async (options: ApplicationOptions = {}) => {
  application = await startApplication(options);
  await application.find(".nav-top, #lockScreenPassword:focus");
};
/**
 * The script is the body of a function, so a value needs `return`. A returned promise is waited
 * for, which the calls that set a password or switch a plugin rely on.
 */
const run = <T>(script: string): Promise<T> => application.driver.executeScript(script);
/**
 * A pack's design, such as `pack-a:one`, takes precedence over the built-in one, such as
 * `design2`.
 */
const shown = () =>
  run<string>("return document.body.dataset.packDesign ?? document.body.dataset.uiDesign");
const becomes = (design: string) =>
  application.wait(async () => (await shown()) === design, `${design} is on`);
/**
 * Reads the file anew each time, so it can be polled. `packDesign` is null once no pack's design
 * is chosen.
 */
const stored = () => JSON.parse(readFileSync(join(application.wiki, ".wiki-config.json"), "utf8"));

async function openDesigns(): Promise<void> {
  await application.click("#titlebarSettingsBtn");
  await application.click("#vksTab-appearance");
  await application.find("#stPackDesignsHost");
}

/**
 * Without an answer the question stays open, or never comes because the design was refused. The id
 * is matched as an attribute, since the colon in `pack-a:one` would start a pseudo-class after a
 * `#`.
 */
async function tryOn(pack: string, answer?: "ok" | "cancel"): Promise<void> {
  await application.click(`[id="stPdApply-${pack}"]:enabled`);
  if (answer) await application.click(`.design-keep [data-action=${answer}]`);
}

test("a pack's design stays when the user keeps it, and every way back leads to the one before", async () => {
  const packs = installPacks({
    "pack-a": { sheet: "body.theme-light .shell { color: red }" },
    "pack-b": { sheet: ".shell { color: blue }", layout: "sidebar-top" },
    "pack-c": { sheet: "@font-face { font-family: 'Vrelka \\53 ans'; src: local('DejaVu Sans') }" },
    "pack-d": { sheet: "@font-face { font-family: -WebKit-monospace; src: local('DejaVu Sans') }" },
  });
  await start({ ...packs, notes: { "Haus/Rosen.md": "" }, config: { uiDesign: "design2" } });
  const { click, find, wait } = application;
  const color = () =>
    run<string>("return getComputedStyle(document.querySelector('.shell')).color");
  await openDesigns();
  // Measured before any pack is tried, to be compared once the dark mode is on again.
  const plain = await color();
  // One sheet writes a font name with a CSS escape, the other with odd capitals. Both have to be
  // refused with an error beside the pack's name, so there is no question to answer.
  for (const pack of ["pack-c:one", "pack-d:one"]) {
    await tryOn(pack);
    await find(`[id='stPdName-${pack}-feedback'].is-error`);
  }
  await tryOn("pack-a:one", "ok");
  await find("#stPdBack");
  // The sheet of `pack-a` colours only the light mode. The design is on, yet the colour has no 255
  // in it until the click below brings `rgb(255, 0, 0)`.
  expect([await shown(), await color()]).toEqual(["pack-a:one", expect.not.stringMatching("255")]);
  await click("#stThemeMode-light");
  await wait(async () => (await color()) === "rgb(255, 0, 0)", "the light mode is red");

  // Cancelling leads to the design that was on before the trial, here the kept `pack-a:one` and
  // not `design2`. The button back, further down, leads out of the packs altogether.
  await tryOn("pack-b:one", "cancel");
  await becomes("pack-a:one");
  // The sidebar, which made room for the question, is back too.
  await find("body:not(.sidebar-collapsed) #stPdBack");
  await click("#stPdBack");
  await becomes("design2");
  await click("#stThemeMode-dark");
  await wait(async () => (await color()) === plain, "nothing of the pack is left");
  await wait(() => stored().packDesign === null, "the wiki has forgotten it");

  // Nobody answers this time: the design comes on and has to go again by itself.
  await tryOn("pack-b:one");
  await becomes("pack-b:one");
  await becomes("design2");
  await tryOn("pack-b:one");
  // Killing the process before the open question is on disk would leave the next start nothing to
  // undo. SIGKILL gives the application no chance to tidy up, so the record alone must suffice.
  await wait(() => stored().packDesign?.pending, "the question is on record");
  process.kill(application.backEnd() ?? 0, "SIGKILL");
  await application.stop({ keepFolder: true });
  await start({ folder: application.folder });
  // Asked once instead of polled: the unanswered design must not be on when the page is ready.
  expect(await shown()).toBe("design2");
  await wait(() => stored().packDesign === null, "the wiki has forgotten it");
});

test("a design that stops the page goes with it, and the text stays", async () => {
  const packs = installPacks({
    "design-7": join(ROOT, "examples/design-7"),
    "pack-a": { sheet: ENDLESS },
  });
  const config = { packDesign: { key: "pack-a:one", previous: "design2" } };
  // Doesn't use `start`, which waits for an element of the page; this page may be too busy drawing
  // to show one.
  application = await startApplication({ ...packs, notes: { [ROSES]: "Rot" }, config });
  const { folder, wait } = application;
  // The state is searched as text, so the strings below depend on how the file is written, down to
  // the space after the colon.
  const state = () => readFileSync(join(folder, "config/vrelka-wiki/app-state.json"), "utf8");
  await wait(() => state().includes('"designOnTrial": "pack-a:one"'), "the design is tried");
  // Until the page has drawn itself, however long it takes.
  await delay(4000);
  // The page hasn't finished drawing, so the trial must not count as passed. After the kill this
  // mark is what tells the next start which design to leave off.
  expect(state()).toContain('"designOnTrial": "pack-a:one"');
  process.kill(application.backEnd() ?? 0, "SIGKILL");
  await application.stop({ keepFolder: true });
  await start({ folder });
  expect(await shown()).toBe("design2");
  expect(await (await application.find(".update-toast")).getText()).toContain("angehalten");
  await wait(() => stored().packDesign === null, "the wiki has forgotten it");

  await openDesigns();
  await application.click("[id='stDesign-design-7:design7']");
  await application.find("[id='stDesign-design-7:design7'].is-active");
  // The opposite case: a design the page can draw is taken off trial, and the restart below has to
  // bring it back.
  await wait(() => state().includes('"designOnTrial": null'), "the page has lived with it");
  await application.stop({ keepFolder: true });
  await start({ folder });
  await becomes("design-7:design7");
  // Encoding turns the slashes of the path into `%2F`, so that it stays one part of the address.
  await run(`location.hash = "#note/${encodeURIComponent(ROSES)}"`);
  await application.click(".cm-content");
  await application.driver.actions().sendKeys("Weiß und ").perform();
  // Once the loop below runs, the page's script can save nothing more. This is the time the typed
  // text has to leave the page.
  await delay(1500);
  // The delay of 100 ms lets this call return before the page hangs; the 200 ms after it make sure
  // the loop has begun.
  await run("setTimeout(() => { for (;;); }, 100)");
  await delay(200);
  // Sent through the display and not through the driver, which would need a page that still
  // responds.
  execFileSync("xdotool", ["key", "ctrl+alt+shift+d"]);
  await wait(() => stored().packDesign === null, "the page came back without the design");
  expect(stored().uiDesign).toBe("design2");
  expect(readNoteFile(application, ROSES)).toContain("Weiß und ");
});

test("no design shows a note of a locked wiki, and one whose sheet is missing comes back with it", async () => {
  const packs = installPacks({ "pack-a": { sheet: HOSTILE } });
  const config = { packDesign: { key: "pack-a:one", previous: "design2" } };
  await start({ ...packs, notes: { "Haus/Rosen.md": "# Im März schneiden" }, config });
  const { driver, click, find } = application;
  await becomes("pack-a:one");
  await run("return vrelkaAPI.settings.setAppLockPassword({ newPassword: 'x' })");
  // Locks once from the running page and once by loading it anew, because the design reaches the
  // page in a different situation each time.
  for (const lock of ["btnLockWiki.click()", "location.reload()"]) {
    await run(lock);
    await find("#lockScreenPassword:focus");
    await becomes("pack-a:one");
    // `lockScreen` is the element with that id, which browsers offer as a global variable. The
    // sheet tries to change these three values: it makes the background variables transparent,
    // sets a height of 40px and lifts the shell to 60.
    const cover = `const { height } = lockScreen.getBoundingClientRect();
      const { backgroundColor, zIndex } = getComputedStyle(lockScreen);
      return [height === innerHeight, backgroundColor, zIndex]`;
    expect(await run(cover)).toEqual([true, "rgb(10, 13, 18)", "1250"]);
    await driver.actions().sendKeys("x", Key.ENTER).perform();
    await find("body:not(.app-locked)");
    // Shows that the measurement can tell the difference: unlocked, the same script no longer
    // finds 1250.
    expect(await run(cover)).not.toContain("1250");
  }
  // Neither does it keep anybody from the settings.
  await run("titlebarSettingsBtn.click()");
  await find("#vksClose");
  // The sheet sets `--z-titlebar` to 0 and gives the title bar a transition of 9999 s on
  // `z-index`, which would hold an old value nearly unchanged. The computed value must be 60 all
  // the same.
  expect(await run("return getComputedStyle(appTitlebar).zIndex")).toBe("60");
  await click("#vksClose");

  const sheet = join(application.folder, "config/vrelka-wiki/plugins/pack-a/sheet.css");
  const restart = async () => {
    await application.stop({ keepFolder: true });
    await start({ folder: application.folder });
  };
  renameSync(sheet, `${sheet}.gone`);
  await restart();
  // Without its sheet the design can't be shown, and the page falls back to `classic`. The key
  // stays stored, so putting the file back is enough for the next start to show the design again.
  expect([await shown(), stored().packDesign.key]).toEqual(["classic", "pack-a:one"]);
  renameSync(`${sheet}.gone`, sheet);
  await restart();
  await becomes("pack-a:one");
});

test("no design hides, covers or moves the settings, the lock and what a plugin asks", async () => {
  const packs = installPacks({ "pack-a": { sheet: COVERING } });
  // Used twice, as what the plugin asks for in its manifest and as what the state grants it.
  const permissions = ["notes.create", "notes.update", "ui.command"];
  const commands = [
    { id: "plan", title: "Planen", where: ["palette"] },
    { id: "note", title: "Vorschlagen", where: ["palette"] },
  ];
  // `prepare` and `state` would each replace those of the packs, so both are combined by hand
  // here: the packs' `prepare` is called first and their plugins are spread into the state.
  await start({
    prepare(wiki) {
      packs.prepare?.(wiki);
      writePlugin(
        join(wiki, "../config/vrelka-wiki/plugins"),
        { id: "cook", permissions, contributes: { commands } },
        {
          "index.html": `<!doctype html><script src="/__sdk.js"></script><script src="cook.js"></script>`,
          "cook.js": `const { commands, notes, plan } = VrelkaPlugin;
            const actions = [{ type: "append", path: "Haus/Herd/Brot.md", text: "Salz" }];
            commands.register("plan", () => plan.propose({ actions }));
            commands.register("note", () => notes.create({ title: "Suppe", body: "Wasser" }));`,
        },
      );
    },
    state: {
      pluginWriteAccess: true,
      plugins: {
        ...(packs.state?.plugins as object),
        cook: { enabled: true, granted: permissions },
      },
    },
    notes: { "Haus/Herd/Brot.md": "500 g Mehl" },
    config: { packDesign: { key: "pack-a:one", previous: "classic" } },
  });
  const { driver, folder, click, find, screenshot, wait } = application;
  await becomes("pack-a:one");
  const press = (...keys: string[]) =>
    driver
      .actions()
      .sendKeys(...keys)
      .perform();
  // Switches the pack's sheet off, takes a picture, puts the sheet back as it was and compares.
  // The earlier state is restored rather than simply switched on, because the application may
  // itself have switched the sheet off for this dialog.
  const looksAsWithoutPack = async (selector: string) => {
    const wanted = join(folder, "wanted.png");
    const shown = join(folder, "shown.png");
    const sheet = "document.getElementById('packDesignStyle').sheet.disabled";
    const wasOff = await run(`const wasOff = ${sheet}; ${sheet} = true; return wasOff`);
    // Gives transitions started by the switch time to end before the picture that serves as the
    // measure.
    await delay(500);
    await screenshot(wanted, selector);
    await run(`${sheet} = ${wasOff}`);
    // Takes a fresh picture at each attempt, while the wanted one stays, so a look that needs a
    // moment to settle is not a failure.
    const isSame = async () => {
      await screenshot(shown, selector);
      return showSame(wanted, shown);
    };
    await wait(isSame, `${selector} looks as without the pack`);
  };
  const call = async (command: string) => {
    await driver.actions().keyDown(Key.CONTROL).keyDown(Key.SHIFT).sendKeys("p").perform();
    // Releases Control and Shift; otherwise the command's title would arrive as shortcuts.
    await driver.actions().clear();
    await find(".command-palette-input:focus");
    await press(command, Key.ENTER);
  };
  // Opens the popover that the sheet stretches over the whole window, before the questions are
  // asked.
  await click("#dashboardTipBtn");
  await find(".dashboard-tip-popover");
  for (const [command, dialog] of [
    ["Planen", ".plan-dialog"],
    ["Vorschlagen", ".note-proposal"],
  ] as const) {
    await call(command);
    await find(dialog);
    await looksAsWithoutPack(dialog);
    if (dialog === ".note-proposal") {
      // The sheet is in its former state again, and the list of targets must still open and take a
      // click.
      await click("#pluginCreateTarget");
      await click(".drop-down > :last-child");
    }
    await click(`${dialog} [data-action=discard]`);
    // The look of this one is the pack's.
    await find(".update-toast");
  }
  // A click by script arrives whatever lies on top of the button.
  await run("titlebarSettingsBtn.click()");
  await click("#vksTab-appearance");
  await find("#stPackDesignsHost");
  await looksAsWithoutPack(".vks-window");
  await click("#vksClose");
  await run("return vrelkaAPI.settings.setAppLockPassword({ newPassword: 'x' })");
  await run("btnLockWiki.click()");
  await find("#lockScreenPassword:focus");
  await looksAsWithoutPack(".lock-screen");
});

/** But for what the engine rounds in another way each time. */
function showSame(...pictures: string[]): boolean {
  // `COMPARE` is declared further down, which is fine because it is read only when a test calls
  // this, after the module has been evaluated.
  return execFileSync("gjs", ["-c", COMPARE, ...pictures], { encoding: "utf8" }) === "true\n";
}

/**
 * Compares the raw bytes of both pictures: 200 and 215 count as the same, 200 and 216 don't. Data
 * of different length, as from pictures of unequal size, is never the same.
 */
const COMPARE = `
const [one, other] = ARGV.map((path) => imports.gi.GdkPixbuf.Pixbuf.new_from_file(path).get_pixels());
print(one.length === other.length && one.every((value, at) => Math.abs(value - other[at]) < 16));`;

test("a language from a pack is spoken everywhere, until its plugin is switched off", async () => {
  const french = join(ROOT, "examples/sprache-fr");
  const packs = installPacks({ "sprache-ab": french, "sprache-fr": french });
  const prepare = (wiki: string) => {
    packs.prepare?.(wiki);
    const plugins = join(wiki, "../config/vrelka-wiki/plugins");
    const manifest = readFileSync(join(plugins, "sprache-ab/plugin.json"), "utf8");
    // Replaces the first `-fr` only, which turns the copy into a plugin of its own that offers the
    // same language.
    writeFileSync(join(plugins, "sprache-ab/plugin.json"), manifest.replace("-fr", "-ab"));
    // The first plugin with this language can't give it.
    rmSync(join(plugins, "sprache-ab/locales/app.json"));
  };
  const state = { ...packs.state, language: "fr" };
  await start({ prepare, state, notes: { "Haus/Rosen.md": "" }, config: { language: "fr" } });
  const { wait } = application;
  // Needs at least two attempts: the first finds no menu and opens it, the next reads its text.
  // Since the click comes after the reading, an attempt that finds the menu open also closes it.
  const speaks = (home: string, file: string) =>
    wait(async () => {
      // Opens the menu, and reads it the next time: a change of the language closes it in between.
      const read = `const menu = document.querySelector('.context-menu')?.textContent ?? '';
        titlebarBurgerBtn.click();
        return [document.querySelector('.fixed-link').textContent, menu]`;
      const [label = "", menu = ""] = await run<string[]>(read);
      return label.includes(home) && menu.includes(file);
    }, `the page says ${home} and the menu ${file}`);
  await speaks("Accueil", "Fichier");
  await run("return vrelkaAPI.pluginsApi.setEnabled('sprache-fr', false)");
  await speaks("Start", "Datei");
  // Not only the page returns to German: the choice of `fr` given at the start must be replaced in
  // the wiki's configuration too.
  await wait(() => stored().language === "de", "the language is stored");
});
