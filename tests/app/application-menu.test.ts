/*
 * Drives the running application with a real pointer and keyboard to check its title bar menu and
 * its tooltips. Both tests share one application, started before the first and stopped after the
 * last, so the second finds the page as the first left it. It therefore closes the search results
 * and takes away the focus before it compares pictures of the page.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

let application: Application;

beforeAll(async () => {
  application = await startApplication({ notes: { "Haus/Garten/Rosen.md": "Rosen\n" } });
});
afterAll(() => application.stop());

test("the menu cuts and pastes in the field that had the focus", async () => {
  const { driver, find, wait } = application;
  const field = await find("#appTitlebar #navSearch");
  const text = () => field.getProperty("value");
  const press = async (selector: string) => {
    const origin = await find(selector);
    await driver.actions().move({ origin }).click().perform();
  };
  const choose = async (entry: string) => {
    await press("#titlebarBurgerBtn");
    await press('[data-menu="menu.edit"]');
    await press(`[data-item-id="${entry}"]`);
  };

  // The caret stands at the end after typing, so Shift and Home select the whole text. The menu's
  // cut then has to empty the field, although the clicks on the menu came in between.
  await field.sendKeys("Rosen schneiden", Key.chord(Key.SHIFT, Key.HOME));
  await choose("edit.cut");
  await wait(async () => (await text()) === "", "the text is gone");
  // Right after it has closed, a click on its button doesn't open the menu again.
  await driver.sleep(300);
  await choose("edit.paste");
  await wait(async () => (await text()) === "Rosen schneiden", "the text is back");
  expect(await driver.executeScript("return document.activeElement.id")).toBe("navSearch");
});

test("what an icon does the page says itself, and the system adds no tooltip", async () => {
  const { driver, find, folder, screenshot, wait } = application;
  const picture = async (): Promise<string> => {
    const path = join(folder, "page.png");
    await screenshot(path, "#contentScroll");
    return readFileSync(path, "base64");
  };
  const tip = "document.querySelector('.ellipsis-tooltip')";
  // Closes the list of results, which moves with the focus.
  await (await find("#navSearch")).sendKeys(Key.ESCAPE);
  await driver.executeScript("document.activeElement.blur()");
  let before = "";
  const isStill = async () => {
    // The page counts as still when two pictures half a second apart are equal. The first round
    // compares with an empty text and so never ends the wait.
    await driver.sleep(500);
    const last = before;
    before = await picture();
    return before === last;
  };
  await wait(isStill, "everything that comes by itself is there");
  await driver
    .actions()
    .move({ origin: await find("#btnAbout") })
    .perform();
  await find(".ellipsis-tooltip");
  expect(await driver.executeScript(`return ${tip}.textContent`)).toBe("Über Vrelka-Wiki");
  // Hides the page's own tooltip but leaves it in place, so that it can't make the pictures
  // differ. `before` still holds the last picture from before the pointer moved.
  await driver.executeScript(`${tip}.style.visibility = "hidden"`);
  // The system takes its time.
  await driver.sleep(1000);
  expect(await picture()).toBe(before);
});
