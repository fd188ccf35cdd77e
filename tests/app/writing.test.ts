import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

const NOTES = ["Ahorn", "Birke", "Eiche"].map((title) => `Haus/Baum/${title}.md`);

let application: Application;
let written: string[];

beforeEach(async () => {
  application = await startApplication({
    notes: Object.fromEntries(NOTES.map((relPath) => [relPath, "# Baum\n\n"])),
    config: { categoryStartupBehavior: "allOpen", editor: { autoSave: 1 } },
  });
  written = [];
});
afterEach(() => application.stop());

const openNote = (relPath: string) => application.click(`.nav-link[data-relpath="${relPath}"]`);
const press = (...keys: string[]) =>
  application.driver
    .actions()
    .sendKeys(...keys)
    .perform();
const chord = (modifier: string, key: string) =>
  application.driver.actions().keyDown(modifier).sendKeys(key).keyUp(modifier).perform();

/** Numbered words without a pause. */
async function write(count: number): Promise<void> {
  for (let left = count; left > 0; left -= 1) {
    const word = `w${written.length + 1} `;
    written.push(word);
    await press(word);
  }
}

/** The back end answers nothing for half a second, again and again. */
async function holdBackEnd(times: number): Promise<void> {
  const backEnd = application.backEnd() ?? Number.NaN;
  for (let time = 0; time < times; time += 1) {
    await delay(100 + Math.random() * 400);
    process.kill(backEnd, "SIGSTOP");
    await delay(500);
    process.kill(backEnd, "SIGCONT");
  }
}

async function expectEveryWordOnce(): Promise<void> {
  await chord(Key.CONTROL, "s");
  const words = () =>
    NOTES.flatMap((relPath) => readNoteFile(application, relPath).match(/\bw\d+\b/g) ?? []);
  const expected = written.map((word) => word.trim());
  for (let wait = 0; wait < 50 && words().length < expected.length; wait += 1) await delay(100);
  const found = words();
  const missing = expected.filter((word) => !found.includes(word));
  expect(missing).toEqual([]);
  expect(found.length).toBe(expected.length);
}

test("every word that is typed on the way from note to note stands in one of them", async () => {
  await openNote(NOTES[0] as string);
  await application.find(".cm-content");
  const held = holdBackEnd(8);
  for (let step = 0; step < 15; step += 1) {
    await write(1 + Math.floor(Math.random() * 5));
    await chord(Key.ALT, Key.ARROW_RIGHT);
  }
  await write(3);
  await held;
  await expectEveryWordOnce();
});
