/*
 * Drives one running application through its clip inbox: clips arrive from outside, are opened
 * from the list and end up as files in the wiki folder. The three tests share that application,
 * started once and stopped at the end, so they run in order and each relies on the earlier ones
 * having used up their entries. The first two compare the page with the files on disk, while the
 * third looks only at the page.
 */
import { existsSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { By, Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { blackPicture } from "../../src/desktop/test-picture";
import { type Application, readNoteFile, sendClip, startApplication } from "./application";

const NOTE = "Haus/Garten/Beet.md";
const PNG =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==";
/**
 * The content mixes a task, umlauts, bold text and an image whose error handler would rename the
 * window, so a single clip shows both that the text is kept and that its script doesn't run.
 */
const PAGE = {
  title: "Rosen schneiden",
  url: "https://garten.example/rosen",
  content:
    "- [ ] Schere schärfen\n\nIm **Frühjahr**.\n<img src=x onerror=\"document.title='offen'\">",
};
const IMAGE = {
  type: "image",
  captureMode: "images",
  pageTitle: "Garten",
  url: "https://garten.example/",
  imageData: { mimeType: "image/png", base64: PNG, fileName: "Rose.png" },
};

let application: Application;

beforeAll(async () => {
  application = await startApplication({
    notes: { [NOTE]: "---\ntitle: Beet\n---\nSalat\r\nMöhren\r\n" },
  });
});
afterAll(() => application.stop());

/**
 * A clip that waits in the inbox is a JSON file here. The file has to stay until the note is
 * written, so the length of this list tells whether an entry has been used up.
 */
const entryFiles = () =>
  readdirSync(join(application.wiki, "incoming")).filter((name) => name.endsWith(".json"));

test("a clip shows in the open inbox and becomes a note, at the second try too", async () => {
  const { click, driver, find, wait, wiki } = application;
  await find("#allList .dashboard-row");
  await click("#incomingLink");
  // Waiting for the empty list means that the inbox is already open when the clip is sent, so its
  // row has to appear without a reload.
  await find("#incomingList .empty-state");
  expect(await sendClip(application, PAGE)).toMatchObject({ ok: true });
  await click(".incoming-row-open");
  // The checkbox comes from the task in the clip. It is disabled while the entry is only read and
  // enabled once there is a draft, which is how the test tells the two states apart.
  await find("#previewContainer input:disabled");
  await click("#btnProcessIncoming");
  await click('.incoming-process-overlay [data-action="ok"]');
  await click('.prompt-overlay [data-action="none-btn"]');
  await find("#previewContainer input:enabled");

  await click("#editorContainer .cm-content");
  await application.chord(Key.CONTROL, Key.END);
  await driver.actions().sendKeys(" Gelesen.").perform();
  await click("#titlebarLangBtn");
  await click('.titlebar-lang-menu [data-choice="en"]');
  const save = async () => (await find("#btnSaveIncomingDraft")).getText();
  await wait(async () => (await save()) === "Save", "the edited draft speaks the new language");
  // The folder is away for a moment, as on a network drive.
  renameSync(join(wiki, "Haus"), join(wiki, ".Haus"));
  // Without its target folder the note can't be written. The draft has to say so and the entry has
  // to survive, or the clip would be lost.
  await click("#btnSaveIncomingDraft");
  await click('.prompt-overlay [data-action="ok"]');
  expect(await (await find("#incomingDraftStatus")).getText()).toBe("Saving failed");
  expect(entryFiles()).toHaveLength(1);
  renameSync(join(wiki, ".Haus"), join(wiki, "Haus"));
  // No click comes before these keys, so the editor must have its focus and cursor back after the
  // message box.
  await driver.actions().sendKeys(" Gut.").keyDown(Key.CONTROL).sendKeys("s").perform();
  await driver.actions().keyUp(Key.CONTROL).perform();
  await wait(() => existsSync(join(wiki, "Haus/Garten/Rosen schneiden.md")), "the note is there");
  await find("#btnDeleteNote");
  const note = readNoteFile(application, "Haus/Garten/Rosen schneiden.md");
  expect(note).toContain(`${PAGE.content} Gelesen. Gut.`);
  expect(note).toContain("sourceUrl: https://garten.example/rosen");
  expect(entryFiles()).toEqual([]);
  expect(await driver.getTitle()).not.toBe("offen");
});

test("an image is appended to a note, which keeps its own text as it was", async () => {
  const { click, driver, find, wait, wiki } = application;
  await click("#incomingLink");
  expect(await sendClip(application, IMAGE)).toMatchObject({ ok: true });
  // The test before has emptied the inbox, so the first row is this clip.
  await click(".incoming-row-open");
  await find(".incoming-figure img");
  await click("#btnProcessIncoming");
  await click('.incoming-process-overlay [value="append-note"]');
  await click('.incoming-process-overlay [data-action="ok"]');
  const choices = await find(".prompt-overlay select");
  await (await choices.findElement(By.xpath("option[.='Beet']"))).click();
  await click('.prompt-overlay [data-action="ok"]');
  // The page of the entry has that picture too.
  await find("#btnSaveIncomingDraft");
  await find('#previewContainer img[src^="data:image/png"]');
  // Another device has removed the entry meanwhile, which is no failure.
  for (const name of entryFiles()) rmSync(join(wiki, "incoming", name));
  // Saving no longer finds the entry it would clear away. The page must still go on to the note,
  // and without a message box.
  await click("#btnSaveIncomingDraft");
  await wait(
    async () => (await driver.getCurrentUrl()).includes("#note/"),
    "the extended note is shown",
  );
  await find("#btnDeleteNote");
  expect(await driver.findElements(By.css(".prompt-overlay"))).toEqual([]);
  // The line end between the two words is still CRLF, and only the part from the last word on has
  // plain line feeds.
  expect(readNoteFile(application, NOTE)).toContain(
    "Salat\r\nMöhren\n\n## Rose.png\n\n![Bild](attachment:Rose.png)\n\nQuelle: https://garten.example/\n",
  );
  expect(existsSync(join(wiki, ".attachments/Rose.png"))).toBe(true);
});

test("an image of very many points is shown in a size that fits into memory", async () => {
  const { click, driver, wait } = application;
  const imageData = { ...IMAGE.imageData, base64: blackPicture(7200).toString("base64") };
  await click("#incomingLink");
  expect(await sendClip(application, { ...IMAGE, imageData })).toMatchObject({ ok: true });
  await click(".incoming-row-open");
  // naturalWidth is the size of the picture itself, not of its place on the page. While there is
  // no image yet the script yields nothing, so the wait goes on.
  const width = "return document.querySelector('.incoming-figure img')?.naturalWidth";
  await wait(async () => (await driver.executeScript(width)) === 4096, "a smaller one is there");
});
