// What is typed and not saved yet when the application, or a part of it, ends without a word.
import { type ChildProcess, execFileSync } from "node:child_process";
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { expect, onTestFinished, test } from "vitest";
import {
  type Application,
  type ApplicationOptions,
  readNoteFile,
  sendClip,
  startApplication,
} from "./application";
import { startBus, startDisplay } from "./display";
import { startSession } from "./session";

const NOTE = "Haus/Baum/Ahorn.md";

/**
 * The given options are spread last, so a caller's key replaces the default of the same name, even
 * with undefined. Stopping is registered here, so it also happens when a check fails halfway
 * through a test.
 */
async function start(options: ApplicationOptions = {}): Promise<Application> {
  const application = await startApplication({
    notes: { [NOTE]: "# Ahorn\n\n" },
    config: { categoryStartupBehavior: "allOpen", editor: { autoSave: 0 } },
    ...options,
  });
  onTestFinished(() => application.stop());
  return application;
}

/** The next start after a sudden end. */
async function startAgain(application: Application): Promise<Application> {
  await application.stop({ keepFolder: true });
  // The two keys are spelled out as undefined because the spread in start copies them over its
  // defaults. Left out, the Ahorn note and the config would be handed over a second time.
  return start({ folder: application.folder, notes: undefined, config: undefined });
}

/** Long enough ago to be kept, and not saved. */
async function write(application: Application, text: string): Promise<void> {
  const { click, driver } = application;
  await click(`.nav-link[data-relpath="${NOTE}"]`);
  await click(".cm-content .cm-line:last-child");
  // The click only puts the focus in the last line; Control and End then make sure the text goes
  // behind everything else.
  await application.chord(Key.CONTROL, Key.END);
  await driver.actions().sendKeys(text).perform();
  await delay(1500);
  // This is the precondition of the tests: the file lacks the text while the application still
  // runs, so finding it there later can only be the work of the ending.
  expect(readNoteFile(application, NOTE)).not.toContain(text);
}

/**
 * Walks down the process tree: the back end, its gjs children, then the web processes of the first
 * of these. The ids have to be taken while all parts live, since a child whose parent has died is
 * no longer listed under it.
 */
function partsOf(application: Application) {
  const backEnd = application.backEnd() ?? Number.NaN;
  const host = childrenOf(backEnd, "gjs");
  // Linux cuts a process name to 15 characters, so the sixteenth letter of the web process's name
  // is missing here.
  return { backEnd: [backEnd], host, page: childrenOf(Number(host[0]), "WebKitWebProces") };
}

function childrenOf(id: number, name: string): number[] {
  const list = execFileSync("ps", ["-o", "pid=,comm=", "--ppid", `${id}`], { encoding: "utf8" });
  const lines = list.split("\n").filter((line) => line.includes(name));
  // A line such as "  4711 gjs" gives 4711, because parseInt skips the leading spaces and stops at
  // the first character that is no digit.
  return lines.map((line) => Number.parseInt(line, 10));
}

/**
 * Only the back end is asked, so the application counts as ended when that process is gone,
 * whatever the other parts do.
 */
const hasEnded = (application: Application) =>
  application.wait(() => !application.backEnd(), "the application has ended");

// Each row is an order of dying, and each part comes first once. With "as const" the names stay
// literal types that can index the result of partsOf.
test.each([
  ["page", "host", "backEnd"],
  ["host", "backEnd", "page"],
  ["backEnd", "page", "host"],
] as const)("a log-out that ends first the %s, then the %s and the %s", async (...order) => {
  const application = await start();
  await write(application, "Alles bleibt.");
  // Taken once before the first kill; asked again between the kills, the tree would already have
  // lost branches.
  const parts = partsOf(application);
  for (const part of order) {
    // SIGTERM lets the back end still react, while SIGKILL gives the host and the page no chance
    // to do anything. There is no await between the signals, so they follow each other closely.
    for (const id of parts[part]) process.kill(id, part === "backEnd" ? "SIGTERM" : "SIGKILL");
  }
  await hasEnded(application);
  expect(readNoteFile(application, NOTE)).toContain("Alles bleibt.");
});

test("a log-out that asks first keeps the last words too, and waits for no page that hangs", async () => {
  const session = await startSession();
  onTestFinished(session.stop);
  const application = await start({ environment: session.environment });
  const { click, driver } = application;
  await click(`.nav-link[data-relpath="${NOTE}"]`);
  await click(".cm-content .cm-line:last-child");
  const { page } = partsOf(application);
  // A stopped process keeps its connections but answers nothing, which is how a hanging page looks
  // from outside.
  for (const id of page) process.kill(id, "SIGSTOP");
  const wait = await session.endSession();
  for (const id of page) process.kill(id, "SIGCONT");
  // The lower bound shows that the frozen page was given time to answer, the upper one that the
  // wait was given up and did not last until SIGCONT.
  expect(wait).toBeGreaterThan(1900);
  expect(wait).toBeLessThan(4000);

  // The timer lets executeScript return first; then the loop blocks the page for 400 ms. The
  // letters pressed meanwhile are still waiting in the page when the session is asked to end.
  const hold = "setTimeout(() => { for (const end = Date.now() + 400; Date.now() < end; ); })";
  await driver.executeScript(hold);
  session.press("a", "l", "l", "e", "s");
  await session.endSession();
  session.stop();
  await hasEnded(application);
  expect(readNoteFile(application, NOTE)).toContain("alles");
});

test("a session bus that goes, and then the display", async () => {
  const processes: ChildProcess[] = [];
  onTestFinished(() => processes.forEach((child) => void child.kill()));
  const DBUS_SESSION_BUS_ADDRESS = await startBus(processes);
  const DISPLAY = await startDisplay(processes);
  const application = await start({ environment: { DBUS_SESSION_BUS_ADDRESS, DISPLAY } });
  await write(application, "Alles bleibt.");
  // This relies on the bus having been started before the display, as both starters add their
  // process to the same list.
  const [bus, display] = processes;
  bus?.kill();
  await delay(500);
  // Half a second after the loss of the bus the window host must still be running, so that the
  // later end comes from the display.
  expect(partsOf(application).host).toHaveLength(1);
  display?.kill();
  await hasEnded(application);
  expect(readNoteFile(application, NOTE)).toContain("Alles bleibt.");
  expect(existsSync(join(application.folder, "config/vrelka-wiki/diagnostics"))).toBe(false);
});

test("the window host alone, when the note was changed elsewhere, and later the page alone", async () => {
  const application = await start();
  await write(application, "Alles");
  writeFileSync(join(application.wiki, NOTE), "Von anderswo\n");
  // The ids are read before the back end is stopped and the host killed, as both are needed
  // afterwards.
  const { backEnd, host } = partsOf(application);
  // It is busy, and reads the rest only after the host has ended.
  process.kill(Number(backEnd), "SIGSTOP");
  await application.driver.actions().sendKeys(" bleibt.").perform();
  // " bleibt." leaves the page during this pause but stays unread in front of the stopped back
  // end. Only then is the host killed, so the back end meets the rest of the text and the loss of
  // the host together.
  await delay(1500);
  for (const id of host) process.kill(id, "SIGKILL");
  await delay(100);
  process.kill(Number(backEnd), "SIGCONT");
  await hasEnded(application);
  // The file changed behind the application's back, so the unsaved text must not overwrite it. It
  // has to turn up in a note of its own instead, which the next start announces as "Ahorn 2".
  expect(readNoteFile(application, NOTE)).toBe("Von anderswo\n");

  const next = await startAgain(application);
  const { click, find, wait } = next;
  const named = async () =>
    (await (await find(".update-toast-message")).getText()).includes("„Ahorn 2“");
  await wait(named, "the start names the other note");
  await click('.update-toast [data-action="primary"]');
  const text = async () => (await find(".cm-content")).getText();
  await wait(async () => (await text()).includes("Alles bleibt."), "the other note is shown");
  await write(next, "Auch dies.");
  // Here only the page dies. The text must reach its note without another start, so the check runs
  // against the same application.
  for (const id of partsOf(next).page) process.kill(id, "SIGKILL");
  await wait(() => readNoteFile(next, NOTE).includes("Auch dies."), "the text is in its note");
});

test("the draft of a clip goes on where it was", async () => {
  const application = await start();
  const { click, driver } = application;
  await click("#incomingLink");
  await sendClip(application, { title: "Rosen", url: "https://garten.example/", content: "Rot." });
  await click(".incoming-row-open");
  await click("#btnProcessIncoming");
  await click('.incoming-process-overlay [data-action="ok"]');
  await click('.prompt-overlay [data-action="none-btn"]');
  await click("#editorContainer .cm-content");
  await driver.actions().sendKeys("Weiß. ").perform();
  // As in write, the pause gives the typed words time to be kept as a draft before the host is
  // killed.
  await delay(1500);
  for (const id of partsOf(application).host) process.kill(id, "SIGKILL");
  await hasEnded(application);

  const next = await startAgain(application);
  await next.click("#incomingLink");
  await next.click(".incoming-row-open");
  // The button for saving the draft shows that the entry opens in the middle of its processing
  // again, not as an untouched clip.
  await next.find("#btnSaveIncomingDraft");
  expect(await (await next.find(".cm-content")).getText()).toContain("Weiß.");
  // Giving up the draft must bring back the clip as it arrived: it can be processed anew, and the
  // typed word is gone.
  await next.click("#btnCancelIncomingDraft");
  await next.click('.prompt-overlay [data-action="ok"]');
  await next.find("#btnProcessIncoming");
  expect(await (await next.find(".cm-content")).getText()).not.toContain("Weiß.");
});
