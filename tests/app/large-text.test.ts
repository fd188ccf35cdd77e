// The desktop's "large text" enlarges the pages, but not their windows.
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

/**
 * Used for the font settings below and again to work out the width that the page should then have.
 */
const SCALE = 1.5;
/** Buttons that can't be pressed because they lie outside their window. */
const OUTSIDE = `
return [...document.querySelectorAll(arguments[0])].filter((button) => {
  const { left, top, right, bottom } = button.getBoundingClientRect();
  return left < 0 || top < 0 || right > innerWidth || bottom > innerHeight;
}).map((button) => button.id || button.textContent);`;
/** Where there is less room, the texts of a message box scroll. */
const IS_WHOLE = `
return [...document.querySelectorAll("p")].every((text) => text.scrollHeight <= text.clientHeight);`;

let application: Application;

afterEach(() => application.stop());

test("with large text the window's buttons and those of message boxes stay in their windows", async () => {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-test-"));
  const settings = join(folder, "config/gtk-3.0");
  mkdirSync(settings, { recursive: true });
  // GTK counts this setting in 1024ths of a dot per inch: 96 * 1024 * 1.5 = 147456 stands for 144
  // dots instead of 96. The file has to be there before the application starts.
  writeFileSync(join(settings, "settings.ini"), `[Settings]\ngtk-xft-dpi=${96 * 1024 * SCALE}\n`);
  application = await startApplication({
    folder,
    notes: { "Haus/Garten/Rosen.md": "Rosen\n" },
    environment: { GDK_DPI_SCALE: String(SCALE) },
  });
  const { driver, find, wait } = application;
  await find(".nav-top");
  await driver.manage().window().setRect({ width: 960, height: 700 });
  // Resizing takes a moment. At a factor of 1.5, 960 points leave the page 640, and measuring
  // before that would test the old layout.
  await wait(() => driver.executeScript(`return innerWidth === ${960 / SCALE}`), "it is narrow");
  expect(await driver.executeScript(OUTSIDE, "[data-window-button]")).toEqual([]);

  // Remembered before the message box opens, since that is a window of its own and is found as the
  // one with another handle.
  const main = await driver.getWindowHandle();
  // The driver's clicks miss what is enlarged.
  for (const id of ["titlebarSettingsBtn", "vksTab-plugins", "stPluginSwitch-export-text"]) {
    await find(`#${id}`);
    await driver.executeScript(`document.getElementById("${id}").click()`);
  }
  const others = async () => (await driver.getAllWindowHandles()).filter((one) => one !== main);
  await driver.switchTo().window(await wait(async () => (await others())[0], "the question"));
  await find("button.primary:enabled");
  // The box may still be growing. Buttons measured before its texts fit would have the places of
  // an unfinished window.
  await wait(() => driver.executeScript(IS_WHOLE), "the window is as high as what it says");
  expect(await driver.executeScript(OUTSIDE, "button")).toEqual([]);
});
