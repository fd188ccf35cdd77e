/*
 * Checks two things that outlast a run of the application: a saved report of a page failure, and
 * the desktop entry for the start at log-in. Both tests look into the application's own folder as
 * well as at the page. The second one replaces the shared application by a new one on the same
 * folder.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

let application: Application;

beforeAll(async () => {
  application = await startApplication({ notes: { "Haushalt/Ärzte/Befund.md": "# Befund\n" } });
});
afterAll(() => application.stop());

test("a failure of the page is announced after the next start, without the note's name", async () => {
  const { driver, find, click, wait } = application;
  await find(".nav-top");
  // The error is thrown from a timer, so it reaches the page as an uncaught one instead of failing
  // this call. The hash is set first, which puts the note's path into the message.
  await driver.executeScript(`
    location.hash = "#note/Haushalt/Ärzte/Befund.md";
    setTimeout(() => { throw new Error("Kaputt in " + location.href); });
  `);
  await wait(
    () => existsSync(join(application.folder, "config/vrelka-wiki/diagnostics")),
    "a report is saved",
  );
  await driver.navigate().refresh();
  await click('.diagnostics-toast [data-action="view"]');
  const message = await find(".diagnostics-message");
  expect(await message.getAttribute("textContent")).toBe(
    "Kaputt in vrelka://app/main-window.html#<redacted>",
  );
  await click('.diagnostics-modal [data-action="close"]');
});

test("the start at log-in names the program and the file that it runs, and follows when they move", async () => {
  await application.driver.executeScript(
    "return vrelkaAPI.setAutoStartSettings({ openAtLogin: true })",
  );
  const entry = join(application.folder, "config/autostart/vrelka-wiki.desktop");
  const text = readFileSync(entry, "utf8");
  // Takes the first two quoted parts of the command. Without a match both names become empty, and
  // the next expectation fails instead of the destructuring.
  const [, program = "", script = ""] = /^Exec="(.+?)" "(.+?)" "--autostart"$/m.exec(text) ?? [];
  expect(script).toMatch(/\/bin\/vrelka-wiki$/);
  expect([existsSync(program), existsSync(script)]).toEqual([true, true]);

  // Acts as if the program had moved: the entry now names a path that the next start has to put
  // right.
  writeFileSync(entry, text.replaceAll(program, "/gone/node"));
  // The folder must outlive the stop, because it holds the altered entry. The new application goes
  // into the shared variable, so that afterAll stops the one that is running.
  await application.stop({ keepFolder: true });
  application = await startApplication({ folder: application.folder });
  expect(readFileSync(entry, "utf8")).toBe(text);
});
