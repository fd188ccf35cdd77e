/*
 * Changes settings in the running application and compares the page with what reaches
 * .wiki-config.json in the wiki's folder. One test follows a design and an accent from the click
 * to the file and the computed style, with a text open behind the dialog. The other closes the
 * window while a name is still being typed. Each test gets an application of its own, since both
 * change the stored settings.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

const ROSES = "Haus/Garten/Rosen.md";

let application: Application;

beforeEach(async () => {
  application = await startApplication({
    notes: { [ROSES]: "" },
    config: { editor: { autoSave: 0 }, categoryStartupBehavior: "allOpen" },
    state: { closeBehavior: "quit" },
  });
});
afterEach(() => application.stop());

test("another design and accent show at once, stay in the wiki and leave an open text alone", async () => {
  const { driver, click, find, wait, wiki } = application;
  const type = (...keys: string[]) =>
    driver
      .actions()
      .sendKeys(...keys)
      .perform();
  const read = (expression: string) => driver.executeScript<string>(`return ${expression}`);
  // Reads the file anew at each call because the application writes it meanwhile. Until an accent
  // is stored, the property is undefined and the wait goes on.
  const stored = () => JSON.parse(readFileSync(join(wiki, ".wiki-config.json"), "utf8"));
  await click(`.nav-link[data-relpath="${ROSES}"]`);
  await click(".cm-content");
  // The cursor ends up between "a" and "i". The "x" typed at the end then gives "Im Maxi", which
  // shows that both text and cursor have survived the change of design.
  await type("Im Mai", Key.ARROW_LEFT);

  await click("#titlebarSettingsBtn");
  await click("#vksTab-appearance");
  await click("#stDesign-design3");
  await find("#stDesign-design3.is-active");
  expect(await read("document.body.dataset.uiDesign")).toBe("design3");
  await click('[data-accent="emerald"]');
  await wait(() => stored().designAccents, "the accent is saved");
  expect(stored()).toMatchObject({
    uiDesign: "design3",
    designAccents: { design3: { accentKey: "emerald" } },
  });
  // Asks for the computed value, so the colour must be in effect on the page and not just in the
  // file.
  const accent = "getComputedStyle(document.body).getPropertyValue('--accent-color')";
  expect(await read(accent)).toBe("#7FB08A");

  await type(Key.ESCAPE);
  await wait(async () => !(await read("document.querySelector('.vks-scrim')")), "it has closed");
  // Focus from a script leaves the cursor where it was; a click would move it and spoil the
  // comparison below.
  await driver.executeScript("document.querySelector('.cm-content').focus()");
  await type("x");
  expect(await (await find(".cm-content")).getText()).toBe("Im Maxi");
});

test("a name that is still being typed in the settings is kept when the window is closed", async () => {
  const { driver, click, find, wait, wiki } = application;
  await click("#titlebarSettingsBtn");
  await find("#vksTab-general:focus");
  await click("#stWikiName");
  // Nothing confirms the name: the field still has the focus when the window is closed.
  await driver.actions().sendKeys(" Mira").perform();
  // Below a dialog the driver finds no button, but the mouse does.
  const place = await driver.executeScript<{ x: number; y: number }>(`
    const { x, y } = document.querySelector("#btnWinClose").getBoundingClientRect();
    return { x: Math.round(x) + 9, y: Math.round(y) + 9 };`);
  // The point is counted from the corner of the viewport, the default origin of move(), and lies
  // nine pixels inside the corner of the button.
  await driver.actions().move(place).click().perform();
  // With closeBehavior "quit" the click ends the application. The file is read only afterwards,
  // when nothing can still be on its way to it.
  await wait(() => application.backEnd() === undefined, "the application has ended");
  expect(readFileSync(join(wiki, ".wiki-config.json"), "utf8")).toContain('"Testwiki Mira"');
});
