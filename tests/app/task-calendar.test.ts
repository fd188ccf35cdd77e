/*
 * Works with the task calendar plugin as a user would and checks each step in the note files on
 * disk. The set-up enables the plugin, agrees in the consent window and allows quick edits; the
 * test then ticks, dates and adds a task. Main window, consent window and panel are separate
 * targets for the driver, so every step must first switch to the right one, and the panel's
 * content lies in a frame besides.
 */
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

const GARDEN = "Haus/Garten/Rosen.md";
const TAXES = "Haus/Geld/Steuer.md";

let application: Application;
let main: string;

beforeAll(async () => {
  application = await startApplication({
    notes: {
      [GARDEN]: "---\ntitle: Rosen\ntags: [draußen]\n---\n# Rosen\n\n- [ ] Rosen schneiden\n",
      [TAXES]: "# Steuer\n\nBald.\n\n- [ ] Belege suchen 📅 2020-03-01\n- [x] Formular holen\n",
    },
    state: { pluginWriteAccess: true },
  });
  const { driver, click, find, wait } = application;
  await find(".nav-top");
  // Remembered before any other window opens; otherWindow recognises the others by their not being
  // this one.
  main = await driver.getWindowHandle();
  await driver.executeScript("vrelkaAPI.pluginsApi.setEnabled('aufgaben-kalender', true)");
  // The question stands in a window of its own, and its button is pressed only once it is enabled.
  // Afterwards the driver has to return to the main window, where the next script runs.
  await driver.switchTo().window(await otherWindow("the question for consent"));
  await click("button.primary:enabled");
  await driver.switchTo().window(main);
  await driver.executeScript(
    "vrelkaAPI.pluginsApi.setSetting('aufgaben-kalender', 'quickTaskEdits', true)",
  );
  await wait(() => find("#titlebarPluginsBtn").then((one) => one.isDisplayed()), "it is on");
});
afterAll(() => application.stop());

/**
 * Answers the first window that is not the main one, so it is only definite while a single other
 * window is open. Until then find gives undefined and the wait goes on.
 */
function otherWindow(what: string): Promise<string> {
  const { driver, wait } = application;
  const find = async () => (await driver.getAllWindowHandles()).find((handle) => handle !== main);
  return wait(find, what);
}

async function enterPanel(): Promise<void> {
  const { driver, wait } = application;
  await driver.switchTo().window(await otherWindow("the panel"));
  const enter = () => driver.switchTo().frame(0);
  // Switching to a frame yields no value, so success is turned into true for the wait.
  await wait(() => enter().then(() => true), "the panel has its page");
}

/**
 * Finds the checkbox whose label starts with the text and answers a selector for it. The attribute
 * form takes an id with any characters that "#" would need escaped, and JSON.stringify does the
 * quoting inside the script.
 */
async function taskNamed(text: string): Promise<string> {
  const script = `return [...document.querySelectorAll("#tasks li > input")]
    .find((box) => box.ariaLabel.startsWith(${JSON.stringify(text)}))?.id`;
  const id = await application.wait(
    () => application.driver.executeScript<string>(script),
    `the task "${text}" is shown`,
  );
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

  await click("#titlebarPluginsBtn");
  await click('[data-choice="panel:aufgaben-kalender:tasks"]');
  await enterPanel();
  await click(await taskNamed("Belege suchen"));
  await noteHolds(TAXES, "- [x] Belege suchen 📅 2020-03-01\n");

  await click("#list");
  await (await find(await taskNamed("Rosen schneiden"))).sendKeys("d");
  await press(Key.PAGE_DOWN, Key.HOME, Key.ENTER);
  // The day chosen with the keys depends on the month in which the test runs, so only the mark and
  // the start of the year are compared.
  await noteHolds(GARDEN, "- [ ] Rosen schneiden 📅 20");

  await (await find(await taskNamed("Rosen schneiden"))).sendKeys("n");
  // After the tab the typed word searches for the target note, and the first hit is taken.
  await press("Blumen gießen", Key.TAB, "steuer");
  await click("#found-0");
  await click("#composer .primary");
  // The plan is confirmed in the main window, not in the panel, so the driver leaves the panel and
  // has to enter it again afterwards.
  await driver.switchTo().window(main);
  await click(".plan-dialog .primary");
  await noteHolds(TAXES, "- [x] Formular holen\n- [ ] Blumen gießen\n");
  await enterPanel();
  await taskNamed("Blumen gießen");
  expect(await driver.findElements({ css: ".problem:not([hidden])" })).toEqual([]);
});
