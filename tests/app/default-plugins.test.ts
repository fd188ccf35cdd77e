/*
 * Uses three plugins as a user would, from the consent in the settings to the task calendar, the
 * export and the editor's button, and compares the note files with what was done. All tests share
 * one application and run in order: the setup switches the plugins and their writing on, the
 * second test withdraws the write permission itself, and the last one sees the task that the first
 * has ticked. The driver works in one place at a time, so enterPanel leads into the calendar and a
 * switch to the handle in main leads back.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  type Application,
  approach,
  approve,
  enterPlugin,
  openPanel,
  readNoteFile,
  startApplication,
} from "./application";

const GARDEN = "Haus/Garten/Rosen.md";
const TAXES = "Haus/Geld/Steuer.md";
const CAR = "Haus/Geld/Auto.md";

let application: Application;
let main: string;

beforeAll(async () => {
  application = await startApplication({
    notes: {
      [GARDEN]:
        "---\ntitle: Rosen\ntags: [draußen]\n---\n# Rosen\n\n- [ ] Rosen schneiden 📅 2020-02-01\n",
      [TAXES]: "# Steuer\n\nBald.\n\n- [ ] Belege suchen 📅 2020-03-01\n- [x] Formular holen\n",
      [CAR]: "- [ ] Rate 1: 50 €\n- [ ] Rate 2: 50 €\n\nBezahlt: 0 €\nNoch offen: 100 €\n",
    },
    config: {
      categoryStartupBehavior: "allOpen",
      accentKey: "custom",
      customAccentColor: "#14141c",
    },
    answers: (folder) => [join(folder, "Steuer.txt")],
  });
  const { driver, click, find } = application;
  await find(".nav-top");
  main = await driver.getWindowHandle();
  await click("#titlebarSettingsBtn");
  await click("#vksTab-plugins");
  // Each plugin asks in a window of its own. Waiting for the checked switch before the next round
  // means that its question is settled, and otherWindow can take whatever handle is not main.
  for (const id of ["aufgaben-kalender", "editor-bausteine", "export-text"]) {
    await click(`#stPluginSwitch-${id}`);
    await driver.switchTo().window(await otherWindow("the question for consent"));
    const agree = await approach(application, "button.primary:enabled");
    // The window may be gone before the driver answers.
    await agree.click().catch(() => {});
    await driver.switchTo().window(main);
    await find(`#stPluginSwitch-${id}[aria-checked="true"]`);
  }
  await click("#stPluginName-aufgaben-kalender");
  // With this on, the first test ticks and dates tasks without approving a plan; a new task is
  // still approved in the main window.
  await click("#stPluginSetting-quickTaskEdits");
  await find("#stPluginSetting-quickTaskEdits[aria-checked='true']");
  await click("#stPluginAdvancedDetails > summary");
  await click("#stPluginsWrite");
  await find("#stPluginsWrite[aria-checked='true']");
  await click("#vksClose");
});
afterAll(() => application.stop());

function otherWindow(what: string): Promise<string> {
  const { driver, wait } = application;
  const find = async () => (await driver.getAllWindowHandles()).find((handle) => handle !== main);
  return wait(find, what);
}

const enterPanel = () => enterPlugin(application, main);

async function taskNamed(text: string): Promise<string> {
  const script = `return [...document.querySelectorAll("#tasks li > input")]
    .find((box) => box.ariaLabel.startsWith(${JSON.stringify(text)}))?.id`;
  const id = await application.wait(
    () => application.driver.executeScript<string>(script),
    `the task "${text}" is shown`,
  );
  // A selector rather than an element, so it still fits after the list is redrawn; the attribute
  // form takes ids with characters that would need escaping after a hash.
  return `[id="${id}"]`;
}

test("tasks are ticked, dated and added from the calendar, and stand so in their notes", async () => {
  const { driver, click, find, wait } = application;
  const noteHolds = (path: string, text: string) =>
    wait(() => readNoteFile(application, path).includes(text), `${path} holds "${text}"`);

  const press = (...keys: string[]) =>
    driver
      .actions()
      .sendKeys(...keys)
      .perform();

  await openPanel(application, "aufgaben-kalender:tasks");
  await enterPanel();
  const line = await driver.executeScript<string>(
    "return getComputedStyle(arguments[0]).boxShadow",
    await find(".views [aria-pressed=true]"),
  );
  // The accent set above has a red part of 14 in hex, that is 20, and over 100 is asked for here.
  // Without a match Number gives NaN, which fails too.
  expect(Number(/^rgb\((\d+)/.exec(line)?.[1]), "a dark accent is lighter here").toBeGreaterThan(
    100,
  );
  const box = `document.querySelector(${JSON.stringify(await taskNamed("Belege suchen"))})`;
  // The list is read again whenever the user comes back to it, also between a press and its click.
  const whileHeld = await driver.executeScript(`
    const pressed = ${box};
    pressed.dispatchEvent(new KeyboardEvent("keydown", { bubbles: true }));
    isLoaded = false;
    const whenRead = refresh();
    return VrelkaPlugin.notes.getTasks().then(() => pressed.isConnected).finally(() => {
      pressed.dispatchEvent(new KeyboardEvent("keyup", { bubbles: true }));
      return whenRead;
    });`);
  // The box is source text, so it is looked up again after the refresh and once more after the
  // click. The tick must show at once; the file is checked separately, since it follows later.
  const isTicked = await driver.executeScript(
    `return refresh().then(() => (${box}.click(), ${box}.checked));`,
  );
  expect([whileHeld, isTicked]).toEqual([true, true]);
  await noteHolds(TAXES, "- [x] Belege suchen 📅 2020-03-01\n");
  // The function gives the line back unchanged, so there is nothing to write, and the notice has
  // to stay hidden.
  const isQuiet = await driver.executeScript(`
    change(tasks[0], {}, (line) => line);
    return lastChange.then(() => byId("notice").hidden);`);
  expect(isQuiet, "a change that was taken back at once is no failure").toBe(true);

  // It has no date.
  await taskNamed("Rate 1");
  await click("#list");
  await click("#tag");
  await click(".drop-down > :last-child");
  const shown = () => driver.executeScript("return document.querySelectorAll('#tasks li').length");
  await wait(async () => (await shown()) === 1, "only tasks of notes with the tag are shown");
  // The filter is taken off again, as tasks from the tax note are looked for further down.
  await click("#tag");
  await click(".drop-down > :first-child");
  await (await find(await taskNamed("Rosen schneiden"))).sendKeys("d");
  // Page down moves the date on by a month, from 1 February to 1 March.
  await press(Key.PAGE_DOWN, Key.ENTER);
  await noteHolds(GARDEN, "- [ ] Rosen schneiden 📅 2020-03-01\n");

  await (await find(await taskNamed("Rosen schneiden"))).sendKeys("n");
  await press("Blumen gießen", Key.TAB, "steuer");
  await click("#found-0");
  await click("#composer .primary");
  await driver.switchTo().window(main);
  await approve(application, ".plan-dialog .primary");
  await noteHolds(TAXES, "- [x] Formular holen\n- [ ] Blumen gießen\n");
  await enterPanel();
  await taskNamed("Blumen gießen");
  // All steps are repeated until the address shows a note, since a click that came to nothing has
  // to start again from the panel.
  await wait(async () => {
    await enterPanel();
    await click("#tasks .text");
    // With the driver the focus would leave the panel too soon.
    await delay(500);
    await driver.switchTo().window(main);
    return driver.executeScript<boolean>("return location.hash.startsWith('#note/')");
  }, "a click on a task opens its note");
});

test("an instalment is paid in the calendar as in its note, once plugins may write", async () => {
  const { driver, click, wait } = application;
  await driver.executeScript("return vrelkaAPI.pluginsApi.setWriteAccess(false)");
  await enterPanel();
  await click(await taskNamed("Rate 1"));
  await driver.switchTo().window(main);
  await approve(application, '.prompt-modal [data-action="ok"]');
  // Of two instalments of 50 € one is now paid, so 100 - 50 = 50 stays open; both sums are
  // rewritten with two decimals.
  const isPaid = () =>
    readNoteFile(application, CAR).includes("Bezahlt: 50,00 €\nNoch offen: 50,00 €");
  await wait(isPaid, "the sums follow");
});

test("the form for a new task opens once, and the calendar goes on with the next day", async () => {
  const { driver, click, find } = application;
  await enterPanel();
  await driver.executeScript(`
    window.opened = 0;
    const { open } = composer;
    composer.open = (day) => { opened += 1; return open(day); };`);
  await driver.switchTo().window(main);
  await click("#titlebarPluginsBtn");
  await click('[data-choice="plugin:aufgaben-kalender:new-task"]');
  await enterPanel();
  await find("#composer input:focus");
  // That nothing more happens cannot be polled for, so a second opening gets half a second to show
  // itself.
  await delay(500);
  expect(await driver.executeScript("return opened")).toBe(1);

  // The clock of the panel is moved on: a Date made without arguments lies daysLater days ahead,
  // others keep their values. On the first new day a focus event has to bring the calendar along,
  // on the second a mere draw does, and the last value tells whether a late task is still marked.
  const days = await driver.executeScript(`
    showView("month");
    const pressed = () => document.querySelector("#calendar [aria-pressed=true]").id;
    const before = pressed();
    const now = Date;
    let daysLater = 1;
    window.Date = class extends now {
      constructor(...given) {
        super(...(given.length > 0 ? given : [now.now() + daysLater * 86_400_000]));
      }
    };
    window.dispatchEvent(new Event("focus"));
    const next = [before !== pressed(), pressed() === "day-" + today()];
    // Something else has changed just after midnight.
    daysLater = 2;
    draw();
    return [...next, pressed() === "day-" + today(), !!document.querySelector(".late")];`);
  expect(days).toEqual([true, true, true, true]);
  await driver.switchTo().window(main);
});

test("the open note is saved as plain text, and building blocks have their button", async () => {
  const { driver, folder, click, find, wait } = application;
  // A narrow note keeps the tools of plugins in a menu.
  await click(".plugin-panel-close");
  await driver.manage().window().setRect({ width: 1600, height: 900 });
  await click(`.nav-link[data-relpath="${TAXES}"]`);
  // The note before it has the same buttons.
  const isOpen = async () => (await (await find(".cm-content")).getText()).includes("Belege");
  await wait(isOpen, "the note is open");
  await click("#btnEditorBausteine");
  await find("#btnEditorBausteine[aria-expanded='true']");
  await driver.actions().sendKeys(Key.ESCAPE).perform();
  await click("#btnExport");
  await click('[data-choice="plugin:export-text:save-text"]');
  const message = () => find(".dialog-message").then((one) => one.getText());
  expect(await wait(message, "it tells of the file")).toBe("Gespeichert als „Steuer.txt“.");
  const text = readFileSync(join(folder, "Steuer.txt"), "utf8");
  // The ticked box comes from the first test; heading marks are gone and the task has become a
  // symbol.
  expect(text).toMatch(/^Steuer\n\nBald\.\n\n☑ Belege suchen/);
});
