/*
 * Drives a plugin with one command and one panel in the running application, first beside an open
 * note, then against the lock screen. Keys are pressed through the session, and what the panel got
 * of them is read from the plugin's storage in the state file on disk. Each test has a session and
 * an application of its own, so nothing typed or stored in one is there in the other.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { type Application, openPanel, startApplication } from "./application";
import { type Session, startSession } from "./session";

const ROSES = "Haus/Garten/Rosen.md";
const PERMISSIONS = ["notes.read", "storage", "ui.command", "ui.panel"];
const PAGE = '<!doctype html><script src="/__sdk.js"></script><script src="page.js"></script>';

const CONTRIBUTIONS = {
  commands: [{ id: "greet", title: "Grüßen", where: ["menu", "palette"] }],
  panels: [{ id: "list", title: "Beete", page: "panel.html" }],
};
/**
 * The panel stores the titles of the notes, where its focus is and what is typed. After a "g" it grabs
 * the focus.
 */
const FILES = {
  "index.html": PAGE,
  "page.js": 'VrelkaPlugin.commands.register("greet", () => "Guten Morgen");',
  "panel.html": `${PAGE.replace("page.js", "panel.js")}<input><button></button>`,
  "panel.js": `
    const { notes, panel, storage } = VrelkaPlugin;
    addEventListener("input", ({ target }) => {
      storage.set("typed", target.value);
      if (target.value === "g") setInterval(() => { focus(); target.focus(); }, 20);
    });
    addEventListener("focusin", ({ target }) => storage.set("focus", target.localName));
    addEventListener("blur", () => storage.set("focus", "none"));
    panel.onShow(async () => {
      document.querySelector("input").focus();
      await storage.set("notes", (await notes.list()).map(({ title }) => title));
    });`,
};

let session: Session;
let application: Application;

beforeEach(async () => {
  // The session has to come first, because the application is started in its environment. They are
  // stopped the other way round.
  session = await startSession();
  application = await startApplication({
    notes: { [ROSES]: "# Rosen\n", "Haus/Privat/Tagebuch.md": "# Tagebuch\n" },
    config: { editor: { autoSave: 0 } },
    state: { plugins: { garden: { enabled: true, granted: PERMISSIONS } } },
    prepare(wiki) {
      const manifest = { id: "garden", permissions: PERMISSIONS, contributes: CONTRIBUTIONS };
      writePlugin(join(wiki, "../config/vrelka-wiki/plugins"), manifest, FILES);
    },
    environment: session.environment,
  });
  const { driver, find, click } = application;
  await find(".nav-top");
  // The access setting names the folder of the diary, so of the two notes only "Rosen" may reach
  // the plugin's list. Returning the promise makes the driver wait until the setting is made,
  // before any panel is opened.
  await driver.executeScript(`
    location.hash = "#note/${encodeURIComponent(ROSES)}";
    return vrelkaAPI.pluginsApi.setAccess({ folders: ["Haus/Privat"], tags: [], notes: [] });`);
  await click(".cm-content");
});
afterEach(async () => {
  await application.stop();
  session.stop();
});

const ask = <Answer>(script: string) => application.driver.executeScript<Answer>(script);

/** Looking into the panel itself would move the focus. */
function stored(): { notes?: string[]; focus?: string; typed?: string } {
  // The entry can still be missing while the plugin has stored nothing. The empty object then lets
  // a caller poll for one field without a check of its own.
  const file = join(application.folder, "config/vrelka-wiki/app-state.json");
  return JSON.parse(readFileSync(file, "utf8")).pluginStorage?.garden ?? {};
}

test("a plugin works beside the note and is gone when it is switched off", async () => {
  const { driver, find, wait } = application;
  const editorText = () => ask<string>("return document.querySelector('.cm-content').textContent");
  await openPanel(application, "garden:list");
  // The panel focuses its input before it lists and stores the notes. Once the titles are in the
  // file, the next key can go to the input.
  await wait(() => stored().notes, "the panel is there");
  expect(stored().notes).toEqual(["Rosen"]);
  session.press("x");
  await wait(() => stored().typed === "x", "it has the keys");
  // Behind its last element the title bar follows, and the way back leads in again.
  session.press("Tab", "Tab");
  await find("#appTitlebar :focus");
  await wait(() => stored().focus === "none", "the panel has lost the keys");
  // Each round presses once and leaves half a second for the new focus to be written to the file.
  // Coming in backwards has to end on the button, the panel's last element, and not on the input,
  // where opening it puts the focus.
  await wait(async () => {
    session.press("shift+Tab");
    await delay(500);
    return stored().focus === "button";
  }, "the focus is at its end");
  session.press("Escape");
  await find(".plugin-panel-drawer[hidden]");
  await wait(() => ask("return document.hasFocus()"), "the page has the keys");
  session.press("z");
  await wait(async () => (await editorText()).includes("z"), "the note has the keys again");

  session.press("ctrl+shift+p");
  await find(".command-palette-input:focus");
  await driver.actions().sendKeys("Grüßen", Key.ENTER).perform();
  await wait(async () => (await find(".dialog-message")).getText(), "the command answers");
  expect(await (await find(".dialog-message")).getText()).toBe("Guten Morgen");
  session.press("Return");

  await ask("return vrelkaAPI.pluginsApi.setEnabled('garden', false)");
  await find("#titlebarPluginsBtn[hidden]");
  // The plugin's pages have window handles of their own. A single one left is the application's
  // main page.
  await wait(async () => (await driver.getAllWindowHandles()).length === 1, "its pages have ended");
});

test("a panel that grabs the focus gets nothing of the password", async () => {
  const { driver, find, wait } = application;
  const unlock = async () => {
    // The letters go to whatever has the focus, so nothing is pressed before the password field
    // has it.
    await find("#lockScreenPassword:focus");
    session.press(..."geheim", "Return");
    await find("#lockScreen[hidden]");
  };
  await ask("return vrelkaAPI.settings.setAppLockPassword({ newPassword: 'geheim' })");
  // After the reload the lock screen asks for the password for the first time, still without a
  // panel. The second time, the panel is open and pulls the focus to itself every 20 ms.
  await driver.navigate().refresh();
  await unlock();
  await openPanel(application, "garden:list");
  await wait(() => stored().notes, "the panel is there");
  session.press("g");
  await wait(() => stored().typed === "g", "it grabs the focus");
  // Without a press, as after a while without use.
  await ask("btnLockWiki.click()");
  await unlock();
  // The panel stores the whole value of its input at each change, so one letter that went astray
  // would show: the "g" of the password alone would make it "gg".
  expect(stored().typed).toBe("g");
});
