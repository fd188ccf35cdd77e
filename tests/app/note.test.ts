/*
 * Follows a note through typing, saving, renaming, deletion and changes by other programs, and
 * checks both what the page says and what the file holds. Each test begins with the note about
 * roses open and the editor focused. Keys go to whatever has the focus, so the clicks before them
 * decide where text lands. Other programs are played by writing or removing files in the wiki
 * folder directly, and slow storage by stopping the back end for a while.
 */
import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";

const ROSES = "Haus/Garten/Rosen.md";
/**
 * "eigenes" is there to show that saving keeps entries it has no use for, and the old dates make
 * it visible when "modified" is renewed.
 */
const FRONT_MATTER = `---
title: Rosen
tags: [garten]
eigenes: bleibt
created: "2025-01-02T10:00:00.000Z"
modified: "2025-01-02T10:00:00.000Z"
---
`;

let application: Application;

beforeEach(async () => {
  // The last note repeats four characters 50,000 times, which makes 200,000 characters of marks
  // that open and never close. With all categories open, each note has a link that can be clicked.
  application = await startApplication({
    notes: {
      [ROSES]: `${FRONT_MATTER}# Rosen\n\n- [ ] Schneiden\n`,
      "Haus/Garten/Tulpen.md": "Neben den [[Rosen]].\n",
      "Haus/Garten/Nelken.md": "Allein.\n",
      "Haus/Garten/Sterne.md": "**a_".repeat(50_000),
    },
    config: { categoryStartupBehavior: "allOpen" },
    state: { closeBehavior: "quit" },
  });
  await openNote(ROSES);
  const isReady = "return document.activeElement.matches('.cm-content')";
  // The tests type without a click, so keys sent before this point could go astray.
  await application.wait(
    () => application.driver.executeScript(isReady),
    "the editor has the focus",
  );
});
afterEach(() => application.stop());

const openNote = (relPath: string) => application.click(`.nav-link[data-relpath="${relPath}"]`);
const textOf = async (selector: string) => (await application.find(selector)).getText();
const type = (text: string) => application.driver.actions().sendKeys(text).perform();
const save = () => application.chord(Key.CONTROL, "s");
/**
 * Looks the element up again at each poll, so it may be redrawn meanwhile. A part of its text is
 * enough.
 */
const shows = (selector: string, text: string) =>
  application.wait(async () => (await textOf(selector)).includes(text), `${selector}: ${text}`);

test("what is typed is shown beside the text and saved below the note's front matter", async () => {
  // The other note links here by [[Rosen]], so it is listed.
  await shows("#incomingLinks", "Tulpen");
  // The cursor starts in the empty line below the heading, which is where the saved text has these
  // words.
  await type("Im Mai.");
  await shows("#previewContainer", "Im Mai.");
  await shows("#dirtyLabel", "ungespeichert");
  await save();
  await shows("#dirtyLabel", "✓ gespeichert");

  // A click in the preview changes the same text and saves it at once.
  await application.click("#previewContainer input[type=checkbox]");
  await application.wait(
    () => readNoteFile(application, ROSES).includes("[x]"),
    "the task is done",
  );
  // The file begins with the separator, so the first piece is empty, the second is the front
  // matter and the third the text.
  const [, frontMatter, body] = readNoteFile(application, ROSES).split("---\n");
  expect(body).toBe("# Rosen\nIm Mai.\n- [x] Schneiden\n");
  expect(frontMatter).toContain("eigenes: bleibt");
  expect(frontMatter).not.toMatch(/modified: "?2025/);
});

test("who goes from reading to writing can type at once", async () => {
  const { click, chord } = application;
  await click('[data-mode="preview"]');
  await click('[data-mode="editor"]');
  await type("Im Mai.");
  await click('[data-mode="preview"]');
  // The shortcut leads back to writing, as the button did before. The two sentences join without a
  // gap only if the cursor is where it was.
  await chord(Key.CONTROL, "e");
  await type("Und im Juni.");
  await shows(".cm-content", "Im Mai.Und im Juni.");
});

test("inline code written with a dead key, as on German keyboards, leaves no mark behind", async () => {
  // A dead key gives its mark only together with the next key, here a space, so the backtick comes
  // about by composition and not by one plain key.
  const mark = ["key", "dead_grave", "space"];
  // "--args 1" ends the first typing after one word, so that the keys after it are commands again
  // and everything runs in one call.
  execFileSync("xdotool", [...mark, "type", "--args", "1", "code", ...mark, "type", " hier"]);
  // The expected text runs on into what follows, so a mark left behind after "hier" would break
  // the match.
  await shows(".cm-content", "`code` hier- [ ]");
});

test("text that another program has written is not overwritten, and typed text is kept", async () => {
  const outside = `${FRONT_MATTER}Von außen.\n`;
  // Written before anything is typed, so saving meets a file that differs from the one that was
  // opened.
  writeFileSync(join(application.wiki, ROSES), outside);
  await type("Von innen.");
  await save();
  await shows("#dirtyLabel", "Außerhalb geändert");
  expect(readNoteFile(application, ROSES)).toBe(outside);
  // Typing on must not clear the warning, or the next save would look harmless.
  await type(" Und mehr.");
  await shows("#previewContainer", "Von innen. Und mehr.");
  await shows("#dirtyLabel", "Außerhalb geändert");

  await application.click("#btnSaveElsewhere");
  await shows("#dirtyLabel", "✓ gespeichert");
  // From here on the page works on the copy: further saving goes there, and the file of the other
  // program stays as it is.
  await type(" Weiter.");
  await save();
  const copy = () => readNoteFile(application, "Haus/Garten/Rosen 2.md");
  await application.wait(() => copy().includes("Von innen. Und mehr. Weiter."), "the copy");
  expect(copy()).toContain("eigenes: bleibt");
  expect(readNoteFile(application, ROSES)).toBe(outside);
});

test("a note that can't be opened says so, changes no other one, and opens as soon as it can", async () => {
  const nelken = "Haus/Garten/Nelken.md";
  const before = readNoteFile(application, ROSES);
  // Front matter marked as JavaScript is refused, so the note shows a warning instead of its text.
  writeFileSync(join(application.wiki, nelken), "---js\n{}\n---\nAllein.\n");
  await openNote(nelken);
  await shows(".note-warning", "nicht erlaubt");
  // With no note open these keys have nowhere to go. They must not reach the note about roses,
  // which was open before and is compared at the end.
  await type("Nichts");
  await save();
  // getText returns only what is visible, so a hidden label would look empty too. textContent
  // shows that there really is no state.
  expect(await application.driver.executeScript("return dirtyLabel.textContent")).toBe("");
  writeFileSync(join(application.wiki, nelken), "Allein.\n");
  await openNote(nelken);
  await shows(".cm-content", "Allein.");
  await openNote(ROSES);
  await shows("#previewContainer", "Schneiden");
  expect(readNoteFile(application, ROSES)).toBe(before);
});

test("a note that was deleted elsewhere is written again when its writer leaves it", async () => {
  await type("Im Mai.");
  rmSync(join(application.wiki, ROSES));
  // Saving reports the missing file and doesn't silently create it. Only the answer given on
  // leaving writes it again.
  await save();
  await shows("#dirtyLabel", "Datei fehlt");
  await openNote("Haus/Garten/Nelken.md");
  await application.click('.prompt-modal [data-action="save"]');
  await shows(".cm-content", "Allein.");
  // The file was gone, so the front matter must come from what the page or the back end still had
  // of it.
  expect(readNoteFile(application, ROSES)).toMatch(/eigenes: bleibt[\s\S]*# Rosen\nIm Mai\.\n/);
});

test("a page that is busy while it gives the focus back does not move the cursor", async () => {
  await type("Im Mai");
  // The loop blocks the page for 400 ms right after the focus returns, so whatever it has put off
  // until then runs late and close to the next keys. These must still continue the word before
  // them.
  await application.driver.executeScript(`
    const editor = document.activeElement;
    editor.blur();
    editor.focus();
    const end = performance.now() + 400;
    while (performance.now() < end);`);
  await type(" schneiden");
  await shows(".cm-content", "Im Mai schneiden");
});

test("the cursor, a half typed title and the undo history outlive what other programs add", async () => {
  const { driver, find, wait, wiki } = application;
  // Writes a note past the application and then imitates the window getting the focus, again at
  // each poll, until the tree lists the note.
  const addOutside = async (name: string) => {
    writeFileSync(join(wiki, `Haus/Garten/${name}.md`), "Neu\n");
    await wait(
      () =>
        driver.executeScript(`dispatchEvent(new Event("focus"));
          return document.querySelector('.nav-link[data-relpath="Haus/Garten/${name}.md"]') !== null;`),
      "the new note is listed",
    );
  };
  // From the second line, two steps down lead to the fourth, the empty one after the task, so the
  // new text ends the file.
  await type(Key.ARROW_DOWN + Key.ARROW_DOWN);
  await addOutside("Erste");
  await type("Im Mai.");
  await save();
  await shows("#dirtyLabel", "✓ gespeichert");
  expect(readNoteFile(application, ROSES)).toMatch(/Schneiden\nIm Mai\.$/);
  const title = await find("#noteTitleInput");
  // Of " im Garten".
  await title.sendKeys(" ");
  await addOutside("Zweite");
  expect(await driver.executeScript("return document.activeElement.value")).toBe("Rosen ");
  // Restores the title, so that leaving the field renames nothing.
  await title.sendKeys(Key.BACK_SPACE);
  // The text was typed before the second note was added, so undoing it shows that the list's
  // renewal has kept the history.
  await application.click("#btnUndo");
  await wait(async () => !(await textOf(".cm-content")).includes("Im Mai."), "the text is undone");

  // Who comes back with a click into a text that has changed meanwhile writes on there.
  await save();
  await shows("#dirtyLabel", "✓ gespeichert");
  await title.click();
  writeFileSync(join(wiki, ROSES), "Neue Rosen\n");
  // The window looks for changes only every three seconds.
  await delay(3000);
  await driver.executeScript("dispatchEvent(new Event('focus'))");
  await delay(10);
  const backEnd = Number(application.backEnd());
  // Stopped shortly after the focus event, the back end can leave the new text pending while the
  // click falls into the old one. The words typed later have to arrive in the new text.
  process.kill(backEnd, "SIGSTOP");
  await application.click(".cm-content");
  process.kill(backEnd, "SIGCONT");
  await shows(".cm-content", "Neue Rosen");
  await type("und Tulpen");
  await shows(".cm-content", "und Tulpen");
});

test("a note full of marks without partners opens, and the window closes beside it", async () => {
  await openNote("Haus/Garten/Sterne.md");
  await shows("#previewContainer", "**a_**a_");
  // The driver gets no answer from an application that has ended.
  await application.driver.executeScript("setTimeout(() => btnWinClose.click())");
  // The state given at the start sets closing to quit, so the button ends the process and doesn't
  // just hide the window.
  await application.wait(() => !application.backEnd(), "the application has ended");
});

test("while a note is saved slowly, only the last note that was asked for opens", async () => {
  const { driver } = application;
  // Records each note that the page reports as active, so one that opened only for a moment would
  // be noticed too.
  await driver.executeScript(`window.opened = [];
    addEventListener("vrelka:active-note-changed", ({ detail }) => opened.push(detail.relPath));`);
  await type("Im Mai.");
  // Stopping it makes every file operation of the application wait.
  const backEnd = Number(application.backEnd());
  process.kill(backEnd, "SIGSTOP");
  try {
    // Both notes are asked for while the typed text can't be saved yet. The first request is
    // overtaken by the second and must not open its note even briefly.
    await openNote("Haus/Garten/Tulpen.md");
    await openNote("Haus/Garten/Nelken.md");
  } finally {
    process.kill(backEnd, "SIGCONT");
  }
  await shows(".cm-content", "Allein.");
  const opened = await driver.executeScript<(string | null)[]>("return opened");
  // Entries without a path, which mean that no note is open, are left out.
  expect(opened.filter(Boolean)).toEqual(["Haus/Garten/Nelken.md"]);
  expect(readNoteFile(application, ROSES)).toContain("Im Mai.");
});

test("typed tags and titles are stored by saving and by leaving", async () => {
  const { click, wait, wiki } = application;
  await click("#noteTagsInput");
  await type(`${Key.END}, mai`);
  await save();
  await wait(() => readNoteFile(application, ROSES).includes("tags: [garten, mai]"), "the tag");
  await type(", juni");
  // Goes back to the note shown before this one, and leaving has to store the tag that was never
  // saved by hand.
  await application.driver
    .actions()
    .keyDown(Key.ALT)
    .sendKeys(Key.ARROW_LEFT)
    .keyUp(Key.ALT)
    .perform();
  await shows(".cm-content", "Allein.");
  expect(readNoteFile(application, ROSES)).toContain("tags: [garten, mai, juni]");

  await click("#noteTitleInput");
  await type(`${Key.END} im Mai`);
  // Opening another note ends the typing of the title, and the file is renamed on the way.
  await openNote(ROSES);
  await shows(".cm-content", "Schneiden");
  expect(readdirSync(join(wiki, "Haus/Garten"))).toContain("Nelken im Mai.md");
});

test("tags and a title that a note without a file can't take follow once it is written again", async () => {
  const { click, wait, wiki } = application;
  await openNote("Haus/Garten/Nelken.md");
  await shows(".cm-content", "Allein.");
  await type("Im Mai. ");
  // From here on neither the tags nor the title can be stored, as both need the file. They have to
  // be kept until the note is written again.
  rmSync(join(wiki, "Haus/Garten/Nelken.md"));
  await click("#noteTagsInput");
  await type("mai");
  await click("#noteTitleInput");
  await type(`${Key.END} im Mai`);
  await click(".cm-content");
  await shows("#dirtyLabel", "Datei fehlt");
  await click("#btnSaveElsewhere");
  const renamed = "Haus/Garten/Nelken im Mai.md";
  await wait(() => existsSync(join(wiki, renamed)), "the note has its new title");
  // A note that had no tags gets a list with one on each line, whereas the inline list of the note
  // about roses stays inline.
  await wait(() => readNoteFile(application, renamed).includes("- mai\n"), "and its new tag");
  const hasFocus = "return document.activeElement.matches('.cm-content')";
  await wait(() => application.driver.executeScript(hasFocus), "the writer goes on");
  expect(readNoteFile(application, renamed)).toContain("Im Mai. ");
});

test("the click that ends the typing of a title acts on the renamed note", async () => {
  const { driver, click, find, wait } = application;
  await openNote("Haus/Garten/Nelken.md");
  await shows(".cm-content", "Allein.");
  await click("#noteTitleInput");
  // Six backspaces remove "Nelken". The new title is one that another note in the folder already
  // has.
  await type(`${Key.END}${Key.BACK_SPACE.repeat("Nelken".length)}Tulpen`);
  // This click takes the focus from the title, which starts the renaming, and pins the note as
  // well. The pin has to end up in the file with the new name.
  await click("#btnPinNote");
  const pinned = () =>
    readNoteFile(application, "Haus/Garten/Tulpen 2.md").includes("pinned: true");
  await find("#btnPinNote.active");
  expect(pinned()).toBe(true);
  // Renaming must not take the focus from the button that was clicked.
  expect(await driver.executeScript("return document.activeElement.id")).toBe("btnPinNote");
  // The store has numbered the title, since another note has it.
  const title = await find("#noteTitleInput");
  await wait(async () => (await title.getAttribute("value")) === "Tulpen 2", "the title");
});
