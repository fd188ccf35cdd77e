/*
 * Walks through the very first note of an empty wiki, from the button for new entries to the saved
 * file. Each prompt is recognised by its title before it is answered, and the result is read from
 * the disk, not from the page.
 */
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

let application: Application;

beforeAll(async () => {
  application = await startApplication({ notes: {} });
});
afterAll(() => application.stop());

test("in an empty wiki the first note needs one button, three names and a template", async () => {
  const { driver, find, click, wait } = application;
  // All three prompts match the same selectors. Waiting for the question keeps a name from being
  // typed into the prompt before.
  const answer = async (question: string, name: string) => {
    await wait(async () => (await (await find(".prompt-title")).getText()) === question, question);
    const field = await find(".prompt-input");
    await field.clear();
    await field.sendKeys(name, Key.ENTER);
  };

  await find(".nav-top");
  await click("#btnAddNew");
  await answer("Name der neuen Hauptkategorie", "Haushalt");
  await answer("Name der neuen Unterkategorie", "Rezepte");
  await answer("Titel der neuen Notiz", "Kürbissuppe");
  await click('[data-key="checkliste"]');
  await click('[data-action="apply"]');
  // Nobody waits for the editor.
  await driver.actions().sendKeys("mit ingwer").perform();

  await find('.nav-link.active[data-relpath="Haushalt/Rezepte/Kürbissuppe.md"]');
  await find("#editorContainer .cm-focused");
  // The text comes in two parts, one typed before the editor is known to be ready and one after it
  // has the focus. The saved line must hold both in the right order.
  await driver.actions().sendKeys(" und zimt").perform();
  await application.chord(Key.CONTROL, "s");
  // Reads the file anew on each call, so the wait below sees the save as soon as it reaches the
  // disk.
  const text = () => readNoteFile(application, "Haushalt/Rezepte/Kürbissuppe.md");
  await wait(() => text().includes("zimt"), "the text is saved");
  expect(text()).toMatch(/\n# Kürbissuppe\n+mit ingwer und zimt\n+- \[ \] \n/);
});
