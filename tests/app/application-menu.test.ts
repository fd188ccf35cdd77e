import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

let application: Application;

beforeAll(async () => {
  application = await startApplication({ notes: { "Haus/Garten/Rosen.md": "Rosen\n" } });
});
afterAll(() => application.stop());

test("the menu cuts and pastes in the field that had the focus", async () => {
  const { driver, find } = application;
  const field = await find("#navSearch");
  const text = () => field.getAttribute("value");
  const choose = async (entry: string) => {
    await application.click("#titlebarBurgerBtn");
    await driver
      .actions()
      .move({ origin: await find('[data-menu="menu.edit"]') })
      .perform();
    await application.click(`[data-item-id="${entry}"]`);
  };

  await field.sendKeys("Rosen schneiden", Key.chord(Key.SHIFT, Key.HOME));
  await choose("edit.cut");
  await application.wait(async () => (await text()) === "", "the text is gone");
  // Right after it has closed, a click on its button doesn't open the menu again.
  await driver.sleep(300);
  await choose("edit.paste");
  await application.wait(async () => (await text()) === "Rosen schneiden", "the text is back");
  expect(await driver.executeScript("return document.activeElement.id")).toBe("navSearch");
});
