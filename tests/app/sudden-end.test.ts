// What is typed and not saved yet when the application, or a part of it, ends without a word.
import { type ChildProcess, execFileSync } from "node:child_process";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { expect, test } from "vitest";
import { type Application, readNoteFile, startApplication } from "./application";
import { startDisplay } from "./display";

const NOTE = "Haus/Baum/Ahorn.md";

const start = (environment: Record<string, string> = {}) =>
  startApplication({
    environment,
    notes: { [NOTE]: "# Ahorn\n\n" },
    config: { categoryStartupBehavior: "allOpen", editor: { autoSave: 0 } },
  });

/** Long enough ago to be kept, and not saved. */
async function write(application: Application, text: string): Promise<void> {
  const { click, driver } = application;
  await click(`.nav-link[data-relpath="${NOTE}"]`);
  await click(".cm-content .cm-line:last-child");
  await driver.actions().keyDown(Key.CONTROL).sendKeys(Key.END).keyUp(Key.CONTROL).perform();
  await driver.actions().sendKeys(text).perform();
  await delay(1500);
  expect(readNoteFile(application, NOTE)).not.toContain(text);
}

function partsOf(application: Application) {
  const backEnd = application.backEnd() ?? Number.NaN;
  const host = childrenOf(backEnd, "gjs");
  return { backEnd: [backEnd], host, page: childrenOf(Number(host[0]), "WebKitWebProces") };
}

function childrenOf(id: number, name: string): number[] {
  const list = execFileSync("ps", ["-o", "pid=,comm=", "--ppid", `${id}`], { encoding: "utf8" });
  const lines = list.split("\n").filter((line) => line.includes(name));
  return lines.map((line) => Number.parseInt(line, 10));
}

const hasEnded = (application: Application) =>
  application.wait(() => !application.backEnd(), "the application has ended");

test.each([
  ["page", "host", "backEnd"],
  ["host", "backEnd", "page"],
  ["backEnd", "page", "host"],
] as const)("a log-out that ends first the %s, then the %s and the %s", async (...order) => {
  const application = await start();
  await write(application, "Alles bleibt.");
  const parts = partsOf(application);
  for (const part of order) {
    for (const id of parts[part]) process.kill(id, part === "backEnd" ? "SIGTERM" : "SIGKILL");
  }
  await hasEnded(application);
  expect(readNoteFile(application, NOTE)).toContain("Alles bleibt.");
  await application.stop();
});

test("a display that is taken away", async () => {
  const processes: ChildProcess[] = [];
  const application = await start({ DISPLAY: await startDisplay(processes) });
  await write(application, "Alles bleibt.");
  processes[0]?.kill();
  await hasEnded(application);
  expect(readNoteFile(application, NOTE)).toContain("Alles bleibt.");
  await application.stop();
});

test("the page's process alone, and later the window host alone", async () => {
  const application = await start();
  await write(application, "Erst dies.");
  for (const id of partsOf(application).page) process.kill(id, "SIGKILL");
  const hasText = () => readNoteFile(application, NOTE).includes("Erst dies.");
  await application.wait(hasText, "the text is in its note");
  for (const id of partsOf(application).host) process.kill(id, "SIGKILL");
  await hasEnded(application);
  await application.stop();
});
