/*
 * Works the editor's tools for icons, pictures, tables and links and compares the saved text with
 * the one expected. Each test begins with the note about roses open and the cursor at the start of
 * its only line, so typed or inserted text comes before "Neben" unless the cursor is moved first.
 * Files are dropped and pasted by events made in the page. Slow storing is brought about by
 * stopping the back end with a signal and letting it go on later.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

const ROSES = "Haus/Garten/Rosen.md";
const ROW = `.nav-link[data-relpath="${ROSES}"]`;

let application: Application;

beforeEach(async () => {
  application = await startApplication({
    notes: { [ROSES]: "Neben den Tulpen.\n", "Haus/Garten/Tulpen.md": "Bunt.\n" },
    config: { categoryStartupBehavior: "allOpen" },
  });
  await application.click(ROW);
  await focusIn(".cm-content");
});
afterEach(() => application.stop());

/**
 * This and the helpers below read the variable when they are called, since each test has an
 * application of its own.
 */
const run = <T>(script: string) => application.driver.executeScript<T>(script);
const press: Application["press"] = (...keys) => application.press(...keys);
/**
 * Reads the file afresh at each call, so that a wait can poll it.
 */
const config = () => JSON.parse(readFileSync(join(application.wiki, ".wiki-config.json"), "utf8"));
/**
 * The selector stands between single quotes in the script. Attribute values in it therefore need
 * double quotes, and the same holds for isGone.
 */
const focusIn = (selector: string) =>
  application.wait(
    () => run<boolean>(`return document.activeElement.matches('${selector}')`),
    `${selector} has the focus`,
  );
const isGone = (selector: string) =>
  application.wait(
    () => run<boolean>(`return !document.querySelector('${selector}')`),
    `${selector} is gone`,
  );

/**
 * Saves by the button, waits for the tick and returns the text without its front matter, so that
 * tests needn't know the dates in it. The pattern is bound to the start of the file and ends at
 * the first closing line: "---\ntitle: A\n---\nBunt.\n" becomes "Bunt.\n", and a text without
 * front matter comes back whole.
 */
async function savedText(): Promise<string> {
  await application.click("#btnSave");
  const isSaved = "return document.querySelector('#dirtyLabel').textContent.includes('✓')";
  await application.wait(() => run(isSaved), "the note is saved");
  return readNoteFile(application, ROSES).replace(/^---\n[\s\S]*?\n---\n/, "");
}

test("icons and emoji are inserted one after the other, and an icon marks a note in the tree", async () => {
  const { click, find, wait } = application;
  await click("#btnEmoji");
  await focusIn(".icon-picker-search");
  // Two tabs lead from the search field to the icon that was found. The picker stays open after
  // Enter, so the emoji can follow at once.
  await press("linux", Key.TAB, Key.TAB, Key.ENTER);
  await click('[data-tab="emoji"]');
  await click('.emoji-btn[data-emoji="🌹"]');
  await press(Key.ESCAPE);
  await isGone(".icon-picker");
  // The emoji stands behind the icon, so the cursor has moved on with the first insertion.
  expect(await savedText()).toBe("![Linux (Tux)](icon:os/tux)🌹Neben den Tulpen.\n");
  expect(config().iconRecent).toEqual(["os/tux"]);

  // The menu key acts on what has the focus, which has to be the row of the tree and not the link
  // inside it.
  await run(`document.querySelector('${ROW}').closest('[role=treeitem]').focus()`);
  await application.chord(Key.SHIFT, Key.F10);
  await click('.context-menu [data-action="icon"]');
  await click('.icon-lib-btn[data-icon-id="lifestyle/flame"]');
  await find(`${ROW} img[src$="lifestyle/flame.svg"]`);
  // The tree may show the icon before the file has it, so the file is polled. Until the first icon
  // is stored there may be no categoryIcons at all.
  await wait(() => config().categoryIcons?.[ROSES] === "lifestyle/flame", "the icon is stored");
});

test("dropped pictures are stored beside the notes, and one opens large", async () => {
  const { click, find } = application;
  // Three files of the same name, the middle one a byte over 20 MiB. That one has to be refused
  // without stopping the third and without using up a number: what is stored is Foto_1.svg and
  // Foto_1-1.svg.
  await run(`
    const transfer = new DataTransfer();
    const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="60"/>';
    for (const content of [[picture], [new ArrayBuffer(20 * 1024 * 1024 + 1)], [picture]]) {
      transfer.items.add(new File(content, "Foto 1.svg", { type: "image/svg+xml" }));
    }
    document.querySelector(".cm-content").dispatchEvent(
      new DragEvent("drop", { dataTransfer: transfer, bubbles: true, cancelable: true }));`);
  await focusIn('[data-action="ok"]');
  const message = "return document.querySelector('.dialog-message').textContent";
  expect(await run(message)).toContain("20.0 MB");
  await press(Key.ENTER);
  // The index counts from zero, so this is the second picture, and both are in the note once it
  // shows.
  await find('#previewContainer [data-img-index="1"]');
  expect(readdirSync(join(application.wiki, ".attachments")).sort()).toEqual([
    "Foto_1-1.svg",
    "Foto_1.svg",
  ]);
  const text = await savedText();
  // The text of the picture keeps the space of the file's name, while the stored name has an
  // underscore there.
  expect(text).toContain("\n![Foto 1](attachment:Foto_1.svg)\n");
  expect(text).toContain("\n![Foto 1](attachment:Foto_1-1.svg)\n");

  await click('#previewContainer [data-img-index="0"] > img');
  await find('.image-lightbox-overlay[aria-label="Bildansicht: Foto 1"]');
  await press(Key.ESCAPE);
  await isGone(".image-lightbox-overlay");
});

test("a dropped picture comes into its note, even if the next one is opened at once", async () => {
  const { click, find, wait, backEnd } = application;
  // Stopping it makes the picture wait.
  const id = Number(backEnd());
  // The frozen process can't store the picture, so the other note is asked for while that is still
  // open. The signal in the finally block lets it go on even if a step fails, or afterEach would
  // meet a process that can't answer.
  process.kill(id, "SIGSTOP");
  try {
    await run(`
      const transfer = new DataTransfer();
      transfer.items.add(new File(["<svg/>"], "Foto [1.svg", { type: "image/svg+xml" }));
      document.querySelector(".cm-content").dispatchEvent(
        new DragEvent("drop", { dataTransfer: transfer, bubbles: true, cancelable: true }));`);
    await click('.nav-link[data-relpath="Haus/Garten/Tulpen.md"]');
  } finally {
    process.kill(id, "SIGCONT");
  }
  // The text must be exactly this, which also shows that the picture didn't land in the wrong
  // note.
  await wait(async () => (await (await find(".cm-content")).getText()) === "Bunt.", "Tulpen");
  // The lone bracket is escaped in the picture's text, where it could upset the Markdown. In the
  // file's name the space and the bracket each become an underscore, hence two of them.
  expect(readNoteFile(application, ROSES)).toContain("![Foto \\[1](attachment:Foto__1.svg)");
  await click(ROW);
  await find('#previewContainer img[alt="Foto [1"]');
});

test("pictures that are stored slowly come where they were pasted, and disturb nobody", async () => {
  const { click, find, backEnd } = application;
  const paste = (name: string) =>
    run(`
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["<svg/>"], "${name}.svg", { type: "image/svg+xml" }));
      document.querySelector(".cm-content").dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));`);
  await press("Hier: ");
  const id = Number(backEnd());
  process.kill(id, "SIGSTOP");
  try {
    // None of the three pictures can be stored yet, so each place has to be remembered while the
    // text around it goes on changing.
    await paste("a");
    await paste("b");
    await press("eins, ");
    await paste("c");
    // Selects the rest of the line, "Neben den Tulpen.", before the focus moves to the tags. The
    // arriving pictures may disturb neither this selection nor the half typed tag.
    await application.chord(Key.SHIFT, Key.END);
    await click("#noteTagsInput");
    await press("gar");
  } finally {
    process.kill(id, "SIGCONT");
  }
  await find('#previewContainer [data-img-index="2"]');
  // "gar" and "ten" make one word only if the focus and the cursor have stayed in the tag field.
  await press("ten");
  expect(await run("return document.activeElement.value")).toBe("garten");
  // Each picture brings a line break before and after it, so two in a row are separated by an
  // empty line.
  const picture = (name: string) => `\n![${name}](attachment:${name}.svg)\n`;
  expect(await savedText()).toBe(
    `Hier: ${picture("a")}${picture("b")}eins, ${picture("c")}Neben den Tulpen.\n`,
  );
  // Bold applies to the selection made before the pictures arrived. Had they shifted it, the
  // asterisks would stand elsewhere.
  await click('[data-fmt="bold"]');
  expect(await savedText()).toContain("**Neben den Tulpen.**\n");
});

test("a table is inserted and edited without the mouse", async () => {
  const { find } = application;
  await application.chord(Key.CONTROL, Key.END);
  await press("/table");
  await focusIn(".table-picker .table-grid");
  await press(Key.ARROW_RIGHT, Key.ARROW_RIGHT, Key.ENTER);
  await isGone(".table-picker");
  // These keys follow without a click, so the cursor has to stand below the new table.
  await press("Darunter.");
  const table = await find("#previewContainer table");
  await application.driver.executeScript("arguments[0].focus()", table);
  await press(Key.ENTER);
  await focusIn(".table-editor-modal input");
  // The first cell of the head gets "Sorte". Each Enter goes down a row, past the one that keeps
  // "Zelle", and Tab then leads to the cell on the right.
  await press("Sorte", Key.ENTER, Key.ENTER, "rot | gelb");
  await press(Key.TAB, "3");
  await run(`document.querySelector('[data-action="apply"]').click()`);
  await isGone(".table-editor-modal");
  // These are the table, an empty line and the text below it. The typed bar is escaped, as it
  // would otherwise begin another column, and with its backslash the cell has 11 characters, to
  // which the others in its column are padded.
  expect((await savedText()).trimEnd().split("\n").slice(-6)).toEqual([
    "| Sorte       | Spalte 2 |",
    "| ----------- | -------- |",
    "| Zelle       | Zelle    |",
    "| rot \\| gelb | 3        |",
    "",
    "Darunter.",
  ]);

  // A key that comes before the preview shows the new table only has that drawn.
  const isDrawn = "return previewContainer.textContent.includes('gelb')";
  await application.wait(() => run(isDrawn), "the preview shows the new table");
  await run("document.querySelector('#previewContainer table').focus()");
  await press(Key.ENTER);
  await focusIn(".table-editor-modal input");
  // With the two it has, the table gets 17 columns, and the button that applies the changes must
  // still lie within the window.
  await run(`const add = document.querySelector('[data-action="add-col"]');
    for (let column = 0; column < 15; column++) add.click();`);
  const edge =
    "document.querySelector('.table-editor-actions .primary').getBoundingClientRect().right";
  expect(await run(`return ${edge} < innerWidth`), "a wide table scrolls in its dialog").toBe(true);
});

test("what is typed into a table outlives Escape and the end of the application", async () => {
  const { find, click, wait, backEnd } = application;
  // The second Enter at the end leaves an empty line. Without it, the note's old text would count
  // as another row of the table.
  await press("| a |", Key.ENTER, "| - |", Key.ENTER, "| 1 |", Key.ENTER, Key.ENTER);
  // The table may have been drawn before its last line was typed.
  await find("#previewContainer td");
  const table = await find("#previewContainer table");
  await application.driver.executeScript("arguments[0].focus()", table);
  await press(Key.ENTER);
  await focusIn(".table-editor-modal input");
  await press("Sorte", Key.ESCAPE);
  await focusIn('.prompt-modal [data-action="stay"]');
  // Escape in the question means staying, so the table must be open again with its input, not
  // closed by the second key.
  await press(Key.ESCAPE);
  await focusIn(".table-editor-modal input");
  // SIGTERM can be handled by the process, unlike SIGKILL, so there is still time to ask about the
  // open table.
  process.kill(Number(backEnd()), "SIGTERM");
  // The table's dialog has a button with the same action, hence the exclusion.
  await click('.prompt-modal:not(.table-editor-modal) [data-action="apply"]');
  // The file is read only after the process has gone, so what it holds is final.
  await wait(() => !backEnd(), "the application has ended");
  expect(readNoteFile(application, ROSES)).toContain("| Sorte |\n| ----- |\n| 1     |\n");
});

test("selected text becomes the text of a link, and the editor's menu moves it", async () => {
  const { click, find, driver } = application;
  await application.chord(Key.CONTROL, Key.HOME);
  // One step for each of the five letters, which selects exactly the word.
  for (const _letter of "Neben") await application.chord(Key.SHIFT, Key.ARROW_RIGHT);
  await click('[data-fmt="wikilink"]');
  await focusIn("#wikiLinkTarget");
  await press("tul");
  await find(".wikilink-suggestion");
  // The first Enter takes the suggestion, the second confirms the dialog.
  await press(Key.ENTER, Key.ENTER);
  await isGone(".wikilink-modal");
  expect(await savedText()).toBe("[[Tulpen|Neben]] den Tulpen.\n");

  await click(".cm-line");
  await application.chord(Key.CONTROL, "a");
  // Opens the menu by keys and picks an entry by its whole label, so one that merely contains the
  // word isn't hit. It returns once the menu has gone, but what the entry does may take longer,
  // which is why the callers wait for the text.
  const entry = async (label: string) => {
    await application.chord(Key.SHIFT, Key.F10);
    await find(".ectx-menu");
    await driver.findElement({ xpath: `//*[@class="ectx-text" and text()="${label}"]` }).click();
    await isGone(".ectx-menu");
  };
  await entry("Ausschneiden");
  await application.wait(
    () => run("return !document.querySelector('.cm-line').textContent"),
    "cut",
  );
  await entry("Einfügen");
  await application.wait(
    () => run("return document.querySelector('.cm-line').textContent"),
    "paste",
  );
  expect(await savedText()).toBe("[[Tulpen|Neben]] den Tulpen.\n");
});

test("a narrow note keeps its rare tools in a menu, for the mouse and for keys", async () => {
  const { click, driver, find, wait } = application;
  await driver.manage().window().setRect({ width: 960, height: 700 });
  // Despite its name this yields the CSS value, "hidden" or "visible", since the button stays in
  // the document either way.
  const isHidden = "return getComputedStyle(document.querySelector('[data-fmt=quote]')).visibility";
  await wait(async () => (await run(isHidden)) === "hidden", "quotes have no button");
  const entry = "//*[@class='context-menu']/button[contains(.,'Zitat')]";
  await click(".toolbar-more");
  // A click resolves to nothing, which wouldn't end the wait, so the chain turns it into true.
  await wait(
    () =>
      driver
        .findElement({ xpath: entry })
        .click()
        .then(() => true),
    "the entry",
  );
  expect(await savedText()).toBe("> Neben den Tulpen.\n");

  await run("document.querySelector('#editorToolbar button').focus()");
  // End goes to the last button of the toolbar, the one that opens the menu.
  await press(Key.END, Key.ENTER);
  await find(".context-menu > :focus");
  const isReached = "return /Zitat/.test(document.activeElement.textContent)";
  // Goes down entry by entry, so the test doesn't depend on where in the menu the quote stands.
  while (!(await run(isReached))) await press(Key.ARROW_DOWN);
  await press(Key.ENTER);
  // Used a second time, the same tool takes the mark away again.
  expect(await savedText()).toBe("Neben den Tulpen.\n");
});
