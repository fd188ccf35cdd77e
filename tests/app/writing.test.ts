/*
 * Types into notes while the back end freezes, notes change their names and dialogs come and go,
 * and checks that no word is lost, doubled or put elsewhere. Each test gets a fresh application
 * with three linked notes and an empty list of written words. Typing numbers the words on from
 * that list, and the final check compares it with the files on disk. The freezes are started
 * without await, so that typing goes on during them; their promise is awaited later, so that the
 * back end runs again before the files are judged.
 */
import { execFileSync } from "node:child_process";
import { appendFileSync, existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startTestServer, TEST_USER } from "../../src/sync/main/test-server";
import { createSecureWebDavClient } from "../../src/sync/main/webdav-client";
import { type Application, approve, readNoteFile, sendClip, startApplication } from "./application";

/**
 * The order matters: Alt and the right arrow are expected to lead from note to note just as they
 * stand here.
 */
const NOTES = ["Ahorn", "Birke", "Eiche"].map((title) => `Haus/Baum/${title}.md`);

/**
 * All three notes link to this one, so a new title for it raises a question about the links.
 */
const OAK = NOTES[2] as string;

let application: Application;
/**
 * Each word with its blank, in the order of typing; the length gives the next number.
 */
let written: string[];

beforeEach(async () => {
  // Without the question for a template, Ctrl+N leads straight to the prompt for the title, which
  // the search test relies on.
  application = await startApplication({
    notes: Object.fromEntries(
      NOTES.map((relPath) => [
        relPath,
        `---\nbacklinkTo: ${NOTES[0]}\n---\n# Baum\n\n[[Eiche]]\n\n`,
      ]),
    ),
    config: {
      categoryStartupBehavior: "allOpen",
      editor: { autoSave: 1, askTemplateOnNewNote: false },
    },
  });
  written = [];
});
afterEach(() => application.stop());

/** Behind all that is written. */
async function goOn(): Promise<void> {
  await application.click(".cm-content .cm-line:last-child");
  // The click gives the focus but may land anywhere in the last line.
  await chord(Key.CONTROL, Key.END);
}

const openNote = (relPath: string) => application.click(`.nav-link[data-relpath="${relPath}"]`);
/**
 * Looks the application up at each call, since every test has a new one.
 */
const press: Application["press"] = (...keys) => application.press(...keys);
const chord: Application["chord"] = (...keys) => application.chord(...keys);

/** Numbered words without a pause. */
async function write(count: number): Promise<void> {
  // The count goes on through the whole test: after w1 and w2, two more words are w3 and w4. So a
  // number that turns up twice in the files is a real double.
  for (let left = count; left > 0; left -= 1) {
    const word = `w${written.length + 1} `;
    written.push(word);
    await press(word);
  }
}

/** The back end answers nothing for half a second, again and again. */
async function holdBackEnd(times: number, firstAfter = 300): Promise<void> {
  // If there is no back end, NaN makes process.kill throw, whereas 0 would signal the process
  // group of the test itself.
  const backEnd = application.backEnd() ?? Number.NaN;
  for (let time = 0; time < times; time += 1) {
    // Later pauses last from 100 to just under 500 ms. Eight freezes with the default start thus
    // take between 5 and 7.8 seconds, time enough to type through them.
    await delay(time === 0 ? firstAfter : 100 + Math.random() * 400);
    // A stopped process keeps its connections, so requests pile up unanswered instead of failing,
    // until SIGCONT lets it work them off.
    process.kill(backEnd, "SIGSTOP");
    await delay(500);
    process.kill(backEnd, "SIGCONT");
  }
}

async function expectEveryWordOnce(): Promise<void> {
  await chord(Key.CONTROL, "s");
  const folder = "Haus/Baum";
  // A note that is being saved stands there a second time for a moment, under another ending.
  const notes = () =>
    readdirSync(join(application.wiki, folder)).filter((name) => name.endsWith(".md"));
  // Gathers the words from all notes of the folder and keeps doubles, which the count at the end
  // needs.
  const words = () =>
    notes().flatMap(
      (name) => readNoteFile(application, `${folder}/${name}`).match(/\bw\d+\b/g) ?? [],
    );
  const expected = written.map((word) => word.trim());
  const missing = () => {
    const found = words();
    return expected.filter((word) => !found.includes(word));
  };
  // The save before may have come in the middle of the last word: "w4" of "w46".
  for (let wait = 0; wait < 300 && missing().length > 0; wait += 1) await delay(100);
  // Comparing lists instead of lengths names the lost words when it fails.
  expect(missing()).toEqual([]);
  // As none is missing, an equal count means that none is there twice: w1, w2, w2, w3 would be
  // four words for three expected.
  expect(words().length).toBe(expected.length);
}

test("every word that is typed on the way from note to note stands in the one that was asked for last", async () => {
  await openNote(NOTES[0] as string);
  await application.find(".cm-content");
  const held = holdBackEnd(8);
  const visits: string[] = [];
  // Five rounds of three notes. Steps 0, 3, 6 and so on write into the first note, the next ones
  // into the second and third, after which a click leads back to the first.
  for (let step = 0; step < 15; step += 1) {
    const before = written.length;
    await write(1 + Math.floor(Math.random() * 5));
    // Kept as one string, so that a visit torn apart between two notes is noticed as well.
    visits.push(written.slice(before).join(""));
    if (step % 3 === 2) await openNote(NOTES[0] as string);
    else await chord(Key.ALT, Key.ARROW_RIGHT);
  }
  // These go into the first note, where the last step has led. They belong to no visit, so only
  // the count of words covers them.
  await write(3);
  await held;
  await expectEveryWordOnce();
  const texts = NOTES.map((relPath) => readNoteFile(application, relPath));
  // Step 4, for example, must stand in note 4 % 3 = 1, the second one. What remains are the visits
  // that ended up elsewhere.
  expect(visits.filter((words, step) => !texts[step % 3]?.includes(words))).toEqual([]);
});

test("who goes to the search before the next note stands keeps the focus there, and no word is lost", async () => {
  const { click, driver, find, wait } = application;
  // Gives an order that opens a note while the back end is frozen, and goes to the search before
  // the note can come. Once it stands, more is typed: had the note taken the focus, the second
  // half would be missing from the field.
  const searchDuring = async (order: () => Promise<void>, title: string) => {
    const held = holdBackEnd(1, 0);
    // Lets the stop signal go out before the order is given.
    await delay(50);
    await order();
    await chord(Key.CONTROL, "k");
    await press("gridlay");
    await held;
    // The question mark covers a moment without a title field.
    const shown = () =>
      driver.executeScript('return document.querySelector(".note-title-input")?.value');
    await wait(async () => (await shown()) === title, `${title} is open`);
    await press(" gridlay");
    expect(await (await find("#navSearch")).getAttribute("value")).toBe("gridlay gridlay");
  };
  await openNote(NOTES[0] as string);
  await click(".cm-content");
  await searchDuring(async () => {
    await chord(Key.ALT, Key.ARROW_RIGHT);
    await write(2);
  }, "Birke");
  // The same from a search result; the field has the focus when it is chosen.
  const search = async (term: string) => {
    await chord(Key.CONTROL, "k");
    await press(term);
    await find(".search-result");
  };
  await search("Ahorn");
  await searchDuring(() => press(Key.ENTER), "Ahorn");
  // The counterpart: nobody returns to the search here, so the words typed after Enter belong in
  // the new note and the field must end up empty.
  await search("Eiche");
  const held = holdBackEnd(1, 0);
  await delay(50);
  await press(Key.ENTER);
  await write(2);
  await held;
  await find(".cm-content:focus");
  expect(await (await find("#navSearch")).getAttribute("value")).toBe("");
  await goOn();
  await chord(Key.CONTROL, "n");
  await find(".prompt-input:focus");
  await press("Linde");
  await searchDuring(() => press(Key.ENTER), "Linde");
  await expectEveryWordOnce();
});

test("what is typed right before and after a click stands where the focus was, however busy the page is", async () => {
  const { click, driver, find, wait } = application;
  await openNote(OAK);
  await find(".cm-content:focus");
  // xdotool counts in pixels of the screen, so the place of the window is added to that of the
  // element. Its arguments must be strings, here without fractions.
  const [x, y] = await driver.executeScript<[string, string]>(`
    const { x, y } = document.querySelector(".cm-content").getBoundingClientRect();
    return [screenX + x + 50, screenY + y + 10].map((one) => one.toFixed())`);
  await click("#navSearch");
  // Blocks the page for a second, once shortly after this and once more at the first press of the
  // mouse, so that the real events queue up behind it.
  await driver.executeScript(`
    const work = () => {
      const end = performance.now() + 1000;
      while (performance.now() < end);
    };
    setTimeout(work, 50);
    addEventListener("mousedown", work, { once: true });
    window.heard = [];
    for (const type of ["click", "keypress"]) addEventListener(type, () => heard.push(type));`);
  await delay(100);
  // The window system's own events: the driver's wait for each other.
  const hands = ["mousemove", "500", "500", "mousemove", x, y, "click", "1", "type", "erle"];
  // Nothing in the page takes the first key, so the engine offers it to the window once more.
  execFileSync("xdotool", ["key", "Shift_L", ...hands]);
  const text = () =>
    driver.executeScript("return document.querySelector('.cm-content').textContent");
  await wait(
    async () => String(await text()).includes("erle"),
    "the whole word stands in the note",
  );
  // No letter may have gone to the field that had the focus before the click.
  expect(await (await find("#navSearch")).getAttribute("value")).toBe("");
  // Buttons and links act on the click, which comes with the release of the mouse.
  expect(await driver.executeScript("return heard.indexOf('click')")).toBe(0);

  // The same on the way back.
  const [fieldX, fieldY] = await driver.executeScript<[string, string]>(`
    const work = () => {
      const end = performance.now() + 500;
      while (performance.now() < end);
    };
    addEventListener("keydown", work, { once: true });
    const { x, y } = document.querySelector("#navSearch").getBoundingClientRect();
    return [screenX + x + 50, screenY + y + 10].map((one) => one.toFixed())`);
  // Without --args, type would take everything that follows as text. With it, only "nholz" is
  // typed, which completes "erle" in the note, and the click and "Ulme" follow in the same run.
  const back = [
    "type",
    "--args",
    "1",
    "nholz",
    "mousemove",
    fieldX,
    fieldY,
    "click",
    "1",
    "type",
    "Ulme",
  ];
  execFileSync("xdotool", back);
  const search = await find("#navSearch");
  await wait(
    async () => (await search.getAttribute("value")) === "Ulme",
    "the search has its word",
  );
  expect(await text()).toContain("erlenholz");
});

test("nothing that ends by itself takes a word from whoever writes", async () => {
  const { click, driver, find, folder, wait, wiki } = application;
  // One line of JSON for each answer, to be there before the click that asks for it.
  const answer = (...values: string[]) =>
    appendFileSync(
      join(folder, "answers.jsonl"),
      values.map((value) => `${JSON.stringify(value)}\n`).join(""),
    );
  await openNote(OAK);
  await find(".cm-content");

  // A title that another note links to: the question comes once the hands rest.
  await click("#noteTitleInput");
  await press(" al");
  await goOn();
  await write(5);
  // The correction counts, which comes before the answer.
  await click("#noteTitleInput");
  // Turns "Eiche al" into "Eiche alt"; the file name awaited below shows which of the two titles
  // counted.
  await press(Key.END, "t");
  await goOn();
  await write(10);
  await approve(application, '.prompt-overlay [data-action="ok"]');
  await wait(() => existsSync(join(wiki, "Haus/Baum/Eiche alt.md")), "the note has its new name");

  const backups = join(folder, "backups");
  mkdirSync(backups);
  await click("#dashStatus-backup, #titlebarSettingsBtn");
  await click("#vksTab-backup");
  answer(backups);
  await click("#stRunBackupNow");
  await wait(
    async () => (await find("#stBackupPath")).getText().then((path) => path === backups),
    "the folder is chosen",
  );
  // The first click led only to the choice of the folder; this one makes the backup.
  await click("#stRunBackupNow");
  const zips = () => readdirSync(backups).filter((name) => name.endsWith(".zip"));
  await wait(() => zips().length === 1, "the backup is there");
  await find("#stRunBackupNow:not(:disabled)");
  answer(join(backups, zips()[0] as string), folder);
  // It must not end before the settings are closed.
  const backEnd = application.backEnd() ?? Number.NaN;
  process.kill(backEnd, "SIGSTOP");
  await click("#stRestoreBackup");
  await click("#vksClose");
  await goOn();
  // From here on the restore can end, with the cursor already back in the note.
  process.kill(backEnd, "SIGCONT");
  const held = holdBackEnd(8);
  const clip = { title: "Clip", url: "https://a.example/", content: "Text" };
  await write(5);
  await sendClip(application, clip);
  writeFileSync(join(wiki, "Haus/Baum/Neu.md"), "Neu\n");
  // Tells the page what it hears when somebody returns to the window, just after a file has
  // appeared from outside.
  await driver.executeScript("window.dispatchEvent(new Event('focus'))");
  await write(15);
  await held;
  await click('.prompt-overlay [data-action="cancel"]');

  // A batch with other notes, whose backup takes a while.
  await click("#btnSelectionMode");
  // None of the words stand in this note, so archiving it does not change their count.
  await click(`.row-select-checkbox[data-relpath="${NOTES[0]}"]`);
  await click("#btnBatchArchive");
  await click('.prompt-overlay [data-action="ok"]');
  await goOn();
  await write(20);
  await expectEveryWordOnce();
  // More than the count shows: the whole run stands unbroken and in order in the one note.
  expect(readNoteFile(application, "Haus/Baum/Eiche alt.md")).toContain(written.join("").trim());
});

test("who writes on after a new title notices no stored picture and no sync that ends", async () => {
  const { click, driver, find, wait, wiki } = application;
  const server = await startTestServer();
  const { username, password } = TEST_USER;
  const client = createSecureWebDavClient(server.url, username, password, true);
  await client.createDirectory("Haus/Baum", { recursive: true });
  await client.putFileContents("Haus/Baum/Linde.md", "Linde\n");
  // Hands the editor a paste event with a small picture, without touching the clipboard of the
  // system.
  const paste = () =>
    driver.executeScript(`
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["<svg/>"], "Bild.svg", { type: "image/svg+xml" }));
      document.querySelector(".cm-content").dispatchEvent(
        new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));`);

  await openNote(OAK);
  await click("#titlebarSyncStatus");
  // The dialog must have placed its focus before the fields are filled, or it could take it away
  // in between.
  await find('.sync-modal [data-action="close-x"]:focus');
  await (await find("#syncModalUrl")).sendKeys(server.url);
  await (await find("#syncModalUser")).sendKeys(username);
  await (await find("#syncModalPass")).sendKeys(password);
  await click("#syncModalSelfSigned");
  await click('[data-action="syncall"]');
  await click('[data-action="ok"]');
  // Begins before the dialog closes, so that the sync ends while title and words are being typed.
  const held = holdBackEnd(8, 0);
  await click('.sync-modal [data-action="close-x"]');
  await click("#noteTitleInput");
  await press(" neu", Key.ENTER);
  for (let picture = 0; picture < 3; picture += 1) {
    await write(6);
    await paste();
  }
  // w1 to w24 now stand in four groups of six, with a picture after each of the first three.
  await write(6);
  await held;
  await approve(application, '.prompt-overlay [data-action="ok"]');
  await wait(() => existsSync(join(wiki, "Haus/Baum/Eiche neu.md")), "the note has its new name");
  await wait(() => existsSync(join(wiki, "Haus/Baum/Linde.md")), "the other note is there");

  // The button of a link that was taken away has no claim to the focus by now.
  const removal = holdBackEnd(1, 0);
  await delay(50);
  await click("#btnRemoveBacklink");
  await goOn();
  await write(8);
  // Waits in the middle of the typing, so that words fall both into the freeze and after it.
  await removal;
  await write(8);
  await expectEveryWordOnce();
  // The save before may lack the last blank, and the other device would take it away.
  await wait(
    () => readNoteFile(application, "Haus/Baum/Eiche neu.md").endsWith(" "),
    "all is saved",
  );
  const text = readNoteFile(application, "Haus/Baum/Eiche neu.md");
  // match returns the words as they stand in the file, so this checks their order too.
  expect(text.match(/\bw\d+\b/g)).toEqual(written.map((word) => word.trim()));
  expect(text.match(/!\[Bild\]/g)).toHaveLength(3);

  // The open note itself was changed on another device.
  const remote = "Haus/Baum/Eiche neu.md";
  // Returns with the cursor at the end of the note, while the sync may still be running.
  const syncAll = async () => {
    await click("#titlebarSyncStatus");
    await (await find("#syncModalPass")).sendKeys(password);
    await click('[data-action="syncall"]');
    await click('.sync-modal [data-action="close-x"]');
    await goOn();
  };
  await syncAll();
  await wait(() => client.exists(remote), "the note is there as well");
  // Changes only the heading, so that the words in the local and the remote text agree.
  await client.putFileContents(remote, text.replace("# Baum", "# Baum am Teich"));
  // They come after it, and the window hears of all at the end.
  for (let number = 0; number < 100; number += 1) {
    await client.putFileContents(`Haus/Baum/Zaun ${number}.md`, "");
  }
  await syncAll();
  // Typed while the other version is on its way, so both sides have changes that must survive.
  await write(30);
  const hasBoth = () => readNoteFile(application, remote).includes("# Baum am Teich");
  await wait(hasBoth, "the change has come");
  await expectEveryWordOnce();
  // Asked again after the last save, which could have put an older text from the editor over the
  // change.
  expect(hasBoth()).toBe(true);
  await server.stop();
});
