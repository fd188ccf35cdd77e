// Whoever writes in a note while a plan, a batch or an undo changes it notices nothing of that.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { By, Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { type Application, approve, readNoteFile, startApplication } from "./application";

const [BREAD, SOUP] = ["Haus/Herd/Brot.md", "Haus/Herd/Suppe.md"] as const;
const RIGHTS = ["notes.update", "ui.command"];
/**
 * Both notes are touched: one in the middle of its text, the other at its end. Neither amount
 * contains the other, so the tests can tell from 750 g Mehl or 500 g which state is shown, and the
 * undo restores what the next proposal searches for.
 */
const PLAN = [
  { type: "edit", path: BREAD, find: "500 g", replace: "750 g Mehl" },
  { type: "append", path: SOUP, text: "Salz" },
];

let application: Application;
/** What was typed into each note, in its order. */
const written: Record<string, string[]> = { [BREAD]: [], [SOUP]: [] };
/**
 * Runs on through the whole file, so each typed word is unique and a lost, doubled or swapped one
 * shows up in the comparison with the record.
 */
let count = 0;

// One application serves the tests, which build on one another in their order: the second renames
// the Regal note, the third moves it under its new name, and the last one closes the application.
beforeAll(async () => {
  application = await startApplication({
    notes: { [BREAD]: "Brot: 500 g\n", [SOUP]: "Wasser\n", "Haus/Keller/Regal.md": "" },
    config: { categoryStartupBehavior: "allOpen", editor: { autoSave: 0 } },
    state: {
      closeBehavior: "quit",
      pluginWriteAccess: true,
      plugins: { cook: { enabled: true, granted: RIGHTS } },
    },
    prepare(wiki) {
      const backupPath = join(wiki, "../backups");
      mkdirSync(backupPath);
      const config = join(wiki, ".wiki-config.json");
      writeFileSync(config, JSON.stringify({ ...readJson(config), backupPath }));
      const commands = [{ id: "season", title: "Würzen", where: ["menu"] }];
      const manifest = { id: "cook", permissions: RIGHTS, contributes: { commands } };
      writePlugin(join(wiki, "../config/vrelka-wiki/plugins"), manifest, {
        "index.html": `<!doctype html><script src="/__sdk.js"></script><script src="cook.js"></script>`,
        "cook.js": `VrelkaPlugin.commands.register("season", () =>
          VrelkaPlugin.plan.propose({ actions: ${JSON.stringify(PLAN)} }));`,
      });
    },
  });
});
afterAll(() => application.stop());

const readJson = (path: string) => JSON.parse(readFileSync(path, "utf8"));

/**
 * application is filled only in beforeAll, so these look it up at each call; taking the methods
 * out of it here would fail while the file loads.
 */
const press: Application["press"] = (...keys) => application.press(...keys);
const chord: Application["chord"] = (...keys) => application.chord(...keys);

/**
 * The keys go to whatever has the focus, and note only picks the record, so the caller must have
 * that note open. From a count of 0, three words are typed as w1, w2 and w3, each with a space
 * that keeps it apart from the next.
 */
async function write(note: string, words = 3): Promise<void> {
  for (let left = words; left > 0; left -= 1) {
    count += 1;
    written[note]?.push(`w${count}`);
    await press(`w${count} `);
  }
}

async function openNote(relPath: string): Promise<void> {
  await application.click(`.nav-link[data-relpath="${relPath}"]`);
}

/** The back end begins with what is ordered only after a second. */
async function slowly(order: () => Promise<void>, meanwhile: () => Promise<void>): Promise<void> {
  const backEnd = Number(application.backEnd());
  process.kill(backEnd, "SIGSTOP");
  // The timer starts before the order is sent, so the frozen process is woken even if order or
  // meanwhile throws. It is awaited at the end, so the back end runs again when the caller goes
  // on.
  const goesOn = delay(1000).then(() => process.kill(backEnd, "SIGCONT"));
  await order();
  await meanwhile();
  await goesOn;
}

async function propose(): Promise<void> {
  const { click, driver, find, wait } = application;
  await click("#titlebarPluginsBtn");
  const command = By.xpath("//*[contains(@class, 'plugins-menu')]//button[contains(., 'Würzen')]");
  const choose = () => driver.findElement(command).click();
  await wait(() => choose().then(() => true), "the command is chosen");
  await find('.plan-dialog [data-action="discard"]:focus');
}

const approvePlan = () => approve(application, '.plan-dialog [data-action="ok"]');
const undo = () => chord(Key.CONTROL, Key.ALT, "z");

async function move(relPath: string, folder: string): Promise<void> {
  const { click, driver, find } = application;
  await click("#btnSelectionMode");
  await click(`.row-select-checkbox[data-relpath="${relPath}"]`);
  await click("#btnBatchMove");
  const picker = await find("select.prompt-input");
  await driver.executeScript("arguments[0].value = arguments[1]", picker, folder);
  await click('.prompt-modal [data-action="ok"]');
  // Two dialogs follow each other with the same OK button. Waiting for the message of the second
  // keeps the next click from hitting the first.
  await find(".prompt-modal .dialog-message");
  await click('.prompt-modal [data-action="ok"]');
}

const shownText = () =>
  application.driver.executeScript<string>(
    "return document.querySelector('.cm-content')?.innerText ?? ''",
  );
const wordsOf = (text: string) => text.match(/w\d+/g) ?? [];

test("what is typed through ten changes in a row stands once, in order, where it was typed", async () => {
  const { click, find, wait } = application;
  await openNote(BREAD);
  await find(".cm-content:focus");
  // In the middle of what the plan changes and its undo brings back.
  await press(Key.END);
  // A plan and its undo in each of four rounds make eight changes, the move and its undo the other
  // two. Each round types twelve words: before, during and after the plan, and during the undo.
  for (let round = 0; round < 4; round += 1) {
    await write(BREAD);
    await propose();
    await slowly(approvePlan, () => write(BREAD));
    await wait(async () => (await shownText()).includes("750 g Mehl"), "the change has come");
    await write(BREAD);
    await slowly(undo, () => write(BREAD));
    await wait(async () => (await shownText()).includes("500 g"), "it has gone again");
  }
  await move(BREAD, "Haus/Keller");
  await click(".cm-content");
  await chord(Key.CONTROL, Key.END);
  await write(BREAD, 10);
  await find("[data-undo-toast]");
  expect(wordsOf(await shownText())).toEqual(written[BREAD]);
  // The note is left while its undo is still held up, so its last words must reach the file at the
  // old path, where the undo has put it back.
  await slowly(undo, async () => {
    await write(BREAD);
    await openNote(SOUP);
    await write(SOUP);
  });
  await wait(async () => (await shownText()).includes("Wasser"), "the other note is open");
  await write(SOUP);
  expect(wordsOf(await shownText())).toEqual(written[SOUP]);
  expect(wordsOf(readNoteFile(application, BREAD))).toEqual(written[BREAD]);
});

test("a new title that is typed while its note gets another place is stored, also by who leaves at once", async () => {
  const { click, find, wait, wiki } = application;
  await openNote("Haus/Keller/Regal.md");
  await wait(async () => (await shownText()).trim() === "", "the note is open");
  await move("Haus/Keller/Regal.md", "Haus/Herd");
  await find("[data-undo-toast]");
  await slowly(undo, async () => {
    await click("#noteTitleInput");
    await press(Key.END, " oben");
    await openNote(SOUP);
  });
  await wait(async () => (await shownText()).includes("Wasser"), "the other note is open");
  // The undo returns the file to this folder and the typed ending still applies; a single entry
  // means that no copy under the old name is left.
  expect(readdirSync(join(wiki, "Haus/Keller"))).toEqual(["Regal oben.md"]);
});

test("a note that is opened while it gets another place is there with all that is typed at once", async () => {
  const { click, find, wait } = application;
  await move("Haus/Keller/Regal oben.md", "Haus/Herd");
  await find("[data-undo-toast]");
  // What is unsaved can be stored only once the other note has its place.
  await click(".cm-content");
  await chord(Key.CONTROL, Key.END);
  await write(SOUP);
  await slowly(undo, async () => {
    await openNote("Haus/Herd/Regal oben.md");
    await press("Bretter");
  });
  await wait(async () => (await shownText()).trim() === "Bretter", "the word stands in its note");
});

test("an application that is closed in the middle of a change, on the way to the next note, has every word in its notes", async () => {
  const { backEnd, click, find, wait } = application;
  await openNote(BREAD);
  await wait(async () => (await shownText()).includes("500 g"), "the note is open");
  await find(".cm-content:focus");
  await propose();
  await slowly(approvePlan, async () => {
    await write(BREAD);
    await openNote(SOUP);
    await write(SOUP);
    // The window is told to close while the back end may still be frozen, so the approved plan,
    // the words for both notes and the end of the application can pile up there.
    await click("#btnWinClose");
  });
  await wait(() => !backEnd(), "the application has ended");
  expect(readNoteFile(application, BREAD)).toContain("750 g Mehl");
  for (const note of [BREAD, SOUP]) {
    // Both sides are sorted, so this checks that each word is there once, not its place.
    expect(wordsOf(readNoteFile(application, note)).sort()).toEqual(written[note]?.sort());
  }
});
