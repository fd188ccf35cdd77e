// Searching from the title bar in the running application.
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

/**
 * One application serves all the tests here, and they lean on their order: the second types into
 * the note that the first has opened.
 */
let app: Application;

beforeAll(async () => {
  app = await startApplication({
    notes: {
      "Reise/Hotels/Wien.md": "---\ntitle: Wien\n---\nEin Hotelzimmer mit Blick.\n",
      "Reise/Hotels/Graz.md": "---\ntitle: Graz\n---\n- [ ] Zug buchen\n",
    },
  });
});
afterAll(() => app.stop());

/**
 * Clears the field before typing, so no earlier search text mixes in. It returns before there are
 * results, so callers have to wait for resultTitles().
 */
async function searchFor(text: string): Promise<void> {
  await app.click("#navSearch");
  const field = await app.find("#navSearch");
  await field.clear();
  await field.sendKeys(text);
}

/**
 * The titles are joined with commas, so a comparison with "Wien" also proves a single hit. Both
 * notes would give "Wien,Graz" or the reverse, and no hit gives an empty text.
 */
async function resultTitles(): Promise<string> {
  const titles = await app.driver.executeScript(
    "return [...document.querySelectorAll('.search-result-title > :last-child')].map((e) => e.textContent).join()",
  );
  return String(titles);
}

test("finds a word within another and opens the note at it", async () => {
  await searchFor("zimmer");
  await app.wait(async () => (await resultTitles()) === "Wien", "the note with the word");
  await (await app.find("#navSearch")).sendKeys(Key.ARROW_DOWN, Key.ENTER);
  // The element is looked up anew for each poll, so a preview that is redrawn in between can't
  // leave a stale one behind.
  const match = () => app.find("#previewContainer .preview-search-match");
  await app.wait(async () => (await (await match()).getText()) === "zimmer", "the word is marked");
});

test("finds a word that was just written and saved", async () => {
  await app.click("#editorContainer .cm-content");
  // The spaces around it make the text a word of its own, wherever the click has put the line.
  await app.driver.actions().sendKeys(Key.END, " Neuwort ").perform();
  await app.chord(Key.CONTROL, "s");
  await app.wait(
    () => readNoteFile(app, "Reise/Hotels/Wien.md").includes("Neuwort"),
    "the note is saved",
  );
  // Lower case and only the beginning of "Neuwort", so the search must ignore case and accept part
  // of a word.
  await searchFor("neuw");
  await app.wait(async () => (await resultTitles()) === "Wien", "the new word is found");
});

test("Tab goes through the filters between their button and the next one", async () => {
  const { driver } = app;
  const hasFocus = (selector: string) =>
    app.wait(
      () =>
        driver.executeScript(`return document.activeElement.matches(${JSON.stringify(selector)})`),
      `the focus is on ${selector}`,
    );
  const goBack = () => app.chord(Key.SHIFT, Key.TAB);
  await app.click("#navSearch");
  // Browsers expose an element with an id as a global variable of the page, which is why the bare
  // name works here and below.
  await driver.executeScript("searchFilterBtn.focus()");
  await driver.actions().sendKeys(Key.ENTER).perform();
  await app.find("#searchFilterReset");
  await driver.actions().sendKeys(Key.TAB).perform();
  await hasFocus("#filterArchivedStatus > :first-child");
  await goBack();
  await hasFocus("#searchFilterBtn");
  // Starting from the reset button tests only the step out of the panel, without a Tab through
  // each filter before it.
  await driver.executeScript("searchFilterReset.focus()");
  await driver.actions().sendKeys(Key.TAB).perform();
  await hasFocus("#titlebarSyncStatus");
});

test("the list goes when the focus does, and no shortcut waits for it", async () => {
  const { click, driver, find, press, wait } = app;
  const isOpen = () => driver.executeScript<boolean>("return !searchDropdown.hidden");
  await searchFor("zimmer");
  await wait(async () => (await resultTitles()) === "Wien", "the note is found");
  const isInside = "return document.activeElement.closest('.search-zone') !== null";
  // Walks on with Tab until the focus leaves the search zone, and at each stop inside it the list
  // must still be open.
  while (await driver.executeScript(isInside)) {
    expect(await isOpen()).toBe(true);
    await press(Key.TAB);
  }
  // There is deliberately no wait for the list to close before this shortcut, since its prompt
  // must open regardless.
  await app.chord(Key.CONTROL, "n");
  await find(".prompt-input:focus");
  await press(Key.ESCAPE);
  await wait(async () => !(await isOpen()), "the list is gone");

  // A click beside the filters shows what they leave, and the focus is nowhere.
  await click("#navSearch");
  await driver.executeScript("searchFilterBtn.click()");
  await find("#searchFilterReset");
  await click("#sidebar");
  await wait(isOpen, "the list is back");
  await press(Key.ESCAPE);
  await wait(async () => !(await isOpen()), "Escape closes the list");

  // Whoever goes on writing has no use for it.
  await click("#navSearch");
  await driver.executeScript("searchFilterBtn.click()");
  await find("#searchFilterReset");
  // A click from a script moves no focus, so the panel has to react to the click itself.
  await driver.executeScript("document.querySelector('.cm-content').click()");
  await wait(() => driver.executeScript("return searchFilterPanel.hidden"), "the panel is gone");
  // That something stays away can't be polled for, so the list gets half a second in which it
  // could wrongly return.
  await delay(500);
  expect(await isOpen()).toBe(false);
});
