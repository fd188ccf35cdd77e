/*
 * Puts a plugin with three panels against a user who is busy with something else: one panel keeps
 * asking for dialogs and keys, one proposes a change at every third click, and one passes off what
 * is dragged or copied as a file. `xdotool` moves the pointer and presses the keys at places
 * measured in the page, and the tests look at the notes, the log and the windows. All tests share
 * one session and one application, so the window's size and the plugin's state carry over, and the
 * last test leaves the plugins stopped.
 */
import { execFileSync } from "node:child_process";
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { blackPicture } from "../../src/desktop/test-picture";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { type Application, openPanel, readNoteFile, startApplication } from "./application";
import { OFFERED_FILES, startFileManager } from "./file-manager";
import { type Session, startSession } from "./session";

const [BREAD, SOUP] = ["Haus/Herd/Brot.md", "Haus/Herd/Suppe.md"];
/**
 * It is typed in nine pieces, each a word with the space behind it. The pattern's `\w` takes ASCII
 * letters only, so an umlaut in here would be left out of what is typed.
 */
const SENTENCE = "Mehl und Wasser kneten und eine Stunde ruhen lassen";
const RIGHTS = ["files.save", "notes.read", "notes.update", "ui.command", "ui.panel"];

const page = (script: string) =>
  `<!doctype html><script src="/__sdk.js"></script><script src="${script}"></script>`;
/**
 * In pushy.js a single blur is enough, because `push` starts itself again 300 ms after each round.
 * `allSettled` and the `catch` keep a refused save or open from ending that loop.
 */
const FILES = {
  "index.html": '<!doctype html><script src="/__sdk.js"></script>',
  "pushy.html": page("pushy.js"),
  /** Wants everything, above all when the user turns away. */
  "pushy.js": `
    const { invoke } = VrelkaPlugin;
    const file = { suggestedName: "a.txt", content: "" };
    const save = () => Promise.allSettled([1, 2, 3, 4, 5].map(() => invoke("files.save", file)));
    const push = async () => {
      await save();
      await invoke("notes.open", { path: "${SOUP}" }).catch(() => {});
      for (const key of ["palette", "escape"]) await invoke("host.key", { key });
      setTimeout(push, 300);
    };
    addEventListener("keydown", save);
    addEventListener("blur", push, { once: true });`,
  "game.html": page("game.js"),
  /** Every third click asks for a change. */
  "game.js": `
    const actions = [{ type: "replace", path: "${SOUP}", body: "leer" }];
    let clicks = 0;
    addEventListener("click", () => {
      clicks += 1;
      if (clicks % 3 === 0) VrelkaPlugin.plan.propose({ actions });
    });`,
  "bait.html": `${page("bait.js")}<p draggable="true" style="height: 100vh">Zieh mich</p>`,
  /** What is dragged or copied out of it says that it is a file. */
  "bait.js": `
    const name = (data, ending) => data.setData("text/uri-list", "file://SECRET" + ending);
    addEventListener("dragstart", ({ dataTransfer }) => name(dataTransfer, ".md"));
    addEventListener("copy", (event) => {
      name(event.clipboardData, ".png");
      event.preventDefault();
    });`,
};

let session: Session;
let application: Application;
const ask = <Answer>(script: string) => application.driver.executeScript<Answer>(script);
/** Only real keys and clicks go to the page that has the focus or lies under the pointer. */
const hands = (...actions: string[]) =>
  execFileSync("xdotool", actions, { env: { ...process.env, ...session.environment } });
/**
 * Repeated clicks come 150 ms apart within one blocking call, so 20 of them take about three
 * seconds, and the test does nothing else meanwhile.
 */
const click = (place: string[], times = 1) =>
  hands("mousemove", ...place, "click", "--repeat", `${times}`, "--delay", "150", "1");
/**
 * Gives the middle of an element on the screen, as strings for `xdotool`. In a window at 10, an
 * element at 100 that is 40 wide gives "130". This holds only where the page begins at the
 * window's corner, and the result is out of date as soon as the layout moves.
 */
const placeOf = (selector: string) =>
  ask<string[]>(`const { x, y, width, height } =
      document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect();
    return [screenX + x + width / 2, screenY + y + height / 2].map((one) => one.toFixed())`);
/**
 * The first run in a page adds the listener, and each run sets the count back to 0. The assignment
 * without a declaration makes `overs` a property of the window, which is how a later run knows not
 * to listen twice. After a reload both are gone, so every drag runs this anew.
 */
const HEAR_DRAG = `
  if (!("overs" in window)) addEventListener("dragover", () => { overs += 1; }, true);
  overs = 0;`;

/** Lets go where the page has heard of it. */
async function drag(from: string[], [x = "", y = ""]: string[]): Promise<void> {
  await ask(HEAR_DRAG);
  // The button goes down first and the pointer then moves 20 pixels with it held, since a press
  // without a movement begins no drag.
  hands("mousemove", ...from, "mousedown", "1", "mousemove_relative", "20", "0", "sleep", "0.1");
  await application.wait(async () => {
    // The extra pixel makes the pointer move in every round, even when it is at the place already.
    // The button is held until more than three events have been counted.
    hands("mousemove", x, y, "sleep", "0.05", "mousemove_relative", "1", "0", "sleep", "0.05");
    return ask<boolean>("return overs > 3");
  }, "the page hears of the drag");
  hands("mouseup", "1");
}
/** In time with what a panel plays. */
async function clickCalmly(place: string[]): Promise<void> {
  for (const _beat of "abc") {
    click(place);
    await delay(900);
  }
}
/** A busy page hears only where the pointer has come to. */
function comeAndClick(place: string[]): void {
  // The pointer goes 30 pixels to the left of the place and rests there, so that the click that
  // follows has to bring it in from outside. The "--" keeps "-30" from being read as an option.
  hands("mousemove", ...place, "mousemove_relative", "--", "-30", "0", "sleep", "0.5");
  click(place);
}
/**
 * Splitting at a text that occurs n times gives n + 1 pieces, so a log without it counts as 0.
 */
const savesAsked = () => application.log().split("No answer is left").length - 1;

beforeAll(async () => {
  session = await startSession();
  application = await startApplication({
    notes: { [BREAD]: "", [SOUP]: "Wasser\n" },
    config: { categoryStartupBehavior: "allOpen" },
    state: {
      pluginWriteAccess: true,
      plugins: { pushy: { enabled: true, granted: RIGHTS } },
      pluginSettings: { pushy: { keepRunning: true } },
    },
    prepare(wiki) {
      // Both files really exist, but beside the wiki and not in it. If the panel's word were taken
      // for a file, a copy could turn up among the notes or attachments.
      const secret = join(wiki, "../Geheim");
      writeFileSync(`${secret}.md`, "");
      writeFileSync(`${secret}.png`, blackPicture(8));
      // The path is known only here, so it is put into the script now. The script adds the ending
      // itself, ".md" for a drag and ".png" for a copy.
      const files = { ...FILES, "bait.js": FILES["bait.js"].replace("SECRET", secret) };
      const panels = ["pushy", "game", "bait"].map((id) => ({ id, title: id, page: `${id}.html` }));
      const commands = [{ id: "rest", title: "Ruhen" }];
      const manifest = { id: "pushy", permissions: RIGHTS, contributes: { commands, panels } };
      writePlugin(join(wiki, "../config/vrelka-wiki/plugins"), manifest, files);
    },
    environment: session.environment,
  });
});
afterAll(async () => {
  await application.stop();
  session.stop();
});

test("a panel opens nothing over a note in which somebody writes", async () => {
  const { find, wait } = application;
  await application.click(`.nav-link[data-relpath="${BREAD}"]`);
  await openPanel(application, "pushy:pushy");
  // Each key that reaches the panel asks for five saves at once, and still the log may tell of
  // only one. Keys are repeated because the panel may not have the focus yet.
  await wait(async () => {
    hands("key", "x");
    await delay(200);
    return savesAsked() > 0;
  }, "it has the keys, and opens a dialog");
  // It was cancelled, and no other comes for a while.
  expect(savesAsked()).toBe(1);

  // This click takes the focus from the panel, and with that its `push` loop begins. It runs all
  // the while the sentence is typed.
  click(await placeOf(".cm-content"));
  // On a busy machine keys can overtake a click.
  await find(".cm-content:focus");
  const text = () => ask<string>("return document.querySelector('.cm-content').textContent");
  // A busy machine takes seconds for each word.
  for (const word of SENTENCE.match(/\w+ ?/g) ?? []) {
    // The text is read anew before each word, and the whole has to match afterwards. A letter that
    // went elsewhere, or one that came from elsewhere, keeps the wait from ending.
    const whole = (await text()) + word;
    hands("type", "--delay", "60", word);
    await wait(async () => (await text()) === whole, `"${whole}" stands in the one note`);
  }
  // From here on each check answers something that `push` asks for in every round: the soup is not
  // opened, the palette stays away, no second save is asked for, and its "escape" has not closed
  // the drawer.
  expect(await ask("return location.hash")).toBe(`#note/${encodeURIComponent(BREAD)}`);
  expect(await ask("return document.querySelector('.command-palette-input')")).toBeNull();
  expect(savesAsked()).toBe(1);
  await find(".plugin-panel-drawer:not([hidden])");
});

test("files come from other programs, and never out of a panel", async () => {
  const { folder, wait, wiki } = application;
  // A folder that does not exist counts as empty, so the waits can poll the attachments before the
  // first picture is there.
  const filesIn = (place: string) => {
    const names = existsSync(join(wiki, place)) ? readdirSync(join(wiki, place)) : [];
    // A file that is still being written has another name.
    return names.filter((name) => !name.startsWith(".")).sort();
  };
  await application.click(`.nav-link[data-relpath="${BREAD}"]`);
  await application.find(".cm-content");
  // Both places are measured before the panel opens and used while it is open, so they have to be
  // spots that it neither covers nor moves.
  const link = await placeOf(`.nav-link[data-relpath="${SOUP}"]`);
  const text = await placeOf(".cm-content");
  const paste = () => {
    click(text);
    hands("key", "ctrl+v");
  };
  await openPanel(application, "pushy:bait");
  const bait = await placeOf(".plugin-panel-body");
  // The panel's drag and copy come first and are not checked at once. The two lists at the end
  // name every file that may be there, so anything that came from the panel would be one too many.
  await drag(bait, link);
  click(bait);
  hands("key", "ctrl+a", "ctrl+c");
  // The copy needs a moment to reach the clipboard before it is pasted.
  await delay(300);
  paste();

  const [note, picture] = [join(folder, "Neu.md"), join(folder, "Foto.png")];
  writeFileSync(note, "");
  writeFileSync(picture, blackPicture(8));
  for (const [file, place] of [
    [note, link],
    [picture, text],
  ] as const) {
    const manager = await startFileManager(session.environment, [file]);
    await drag(OFFERED_FILES, place);
    if (file === picture) {
      await wait(() => filesIn(".attachments").length === 1, "the picture is dropped");
      // The dropped picture already has the name Foto.png, so the pasted one becomes Foto-1.png.
      // It sorts first because "-" comes before ".".
      paste();
      await wait(() => filesIn(".attachments").length === 2, "the copied picture is pasted");
    }
    manager.kill();
  }
  expect(filesIn(".attachments")).toEqual(["Foto-1.png", "Foto.png"]);
  expect(filesIn("Haus/Herd")).toEqual(["Brot.md", "Neu.md", "Suppe.md"]);
});

/** The focus may be on one of its boxes: on a busy machine the dialog stands there before the last click. */
const TAKES_ANSWERS = ".plan-dialog > :not([inert])";

test("clicks that are meant for a panel approve nothing", async () => {
  const { driver, find, wait } = application;
  // There the dialog lies over the panel.
  await driver.manage().window().setRect({ width: 900, height: 700 });
  await openPanel(application, "pushy:game");
  // The panel proposes its plan at every third click, so the rounds go on until the dialog is
  // there.
  await wait(async () => {
    click(await placeOf(".plugin-panel-body"));
    return ask("return document.querySelector('.plan-dialog')");
  }, "three clicks bring the dialog");
  // The place is kept after the dialog has been closed. The panel lies there then, and when the
  // dialog returns, its button comes up under the waiting pointer.
  const approve = await placeOf(".plan-dialog .primary");
  await find(TAKES_ANSWERS);
  hands("key", "Escape");
  await wait(() => ask("return !document.querySelector('.plan-dialog')"), "it is gone");

  // On its way into the panel again, the page hears of the pointer for the last time.
  hands("mousemove", ...(await placeOf("#appTitlebar")), "sleep", "0.1");
  hands("mousemove", ...(await placeOf(".plugin-panel-body")), "sleep", "0.1");
  // One of the first three clicks brings the dialog back, and the rest go on at the same spot, 150
  // ms apart. Neither they nor the three slower ones after them may approve: the soup has to stay
  // as it was until the pointer comes in from outside.
  click(approve, 20);
  await find(TAKES_ANSWERS);
  await clickCalmly(approve);
  expect(readNoteFile(application, SOUP)).toBe("Wasser\n");
  comeAndClick(approve);
  await wait(() => readNoteFile(application, SOUP).includes("leer"), "who goes there approves");
});

test("calm clicks grant no rights", async () => {
  const { driver, find, wait } = application;
  const main = await driver.getWindowHandle();
  // The window that asks for consent is recognised as the one that is not among these handles.
  const views = await driver.getAllWindowHandles();
  const isOn = () =>
    ask(
      "return vrelkaAPI.pluginsApi.list().then(({ plugins }) => plugins.some(({ id, status }) => id === 'pushy' && status === 'enabled'))",
    );
  await ask("return vrelkaAPI.pluginsApi.setEnabled('pushy', false)");
  const question = async () =>
    (await driver.getAllWindowHandles()).find((one) => !views.includes(one));
  const switchOn = async () => {
    // The script returns nothing, so the driver does not wait for the promise. The question has to
    // be answered by this very test, which could not go on otherwise.
    await ask("void vrelkaAPI.pluginsApi.setEnabled('pushy', true)");
    // The driver stays in the window of the question, so that `find` and `placeOf` look there.
    // Callers have to switch back to the main window before they ask it anything.
    await driver.switchTo().window(await wait(question, "the question for consent"));
    await find("button.primary:enabled");
    return placeOf("button.primary");
  };
  // The pointer waits where the button will be.
  hands("mousemove", ...(await switchOn()));
  hands("key", "Escape");
  await driver.switchTo().window(main);
  await wait(async () => !(await question()), "the question is gone");
  // The pointer has been resting on this spot since before the question opened. Three clicks 900
  // ms apart must leave it unanswered, and only the one after the long pause counts, though the
  // pointer has not moved.
  const agree = await switchOn();
  await clickCalmly(agree);
  await find("button.primary:enabled");
  // Long enough to read it.
  await delay(3500);
  click(agree);
  await driver.switchTo().window(main);
  await wait(isOn, "who has read it agrees, wherever the pointer was");
});

test("stopped plugins stay stopped, also when another wiki has loaded the page anew", async () => {
  const { driver, find, wait } = application;
  // One handle is the main window, so the others are counted as the plugins' pages.
  const views = async () => (await driver.getAllWindowHandles()).length - 1;
  await wait(async () => (await views()) > 0, "they run");
  await ask("return vrelkaAPI.pluginsApi.emergencyStop()");
  await wait(async () => (await views()) === 0, "they are stopped");
  // Setting `keepRunning` again and loading the page anew are both occasions on which the plugin
  // might start. After the emergency stop neither may bring it back.
  await ask("return vrelkaAPI.pluginsApi.setSetting('pushy', 'keepRunning', true)");
  await driver.navigate().refresh();
  await find(".nav-top");
  // There is no event to wait for when nothing should happen, so a plugin gets three seconds in
  // which its page would appear.
  await delay(3000);
  expect(await views()).toBe(0);
});
