/*
 * Tries out the chat plugin against a small HTTP server that plays the language model, and checks
 * the panel, the notes and the stored conversation. The server and the tests work through shared
 * variables: a test sets failure or isEndless before it asks, and reads asked and isHeard
 * afterwards. The tests run in order on one conversation, whose length later checks count on. The
 * driver works either in the panel or in the main window, so tests enter the panel first and
 * switch back to main before they touch the rest.
 */
import { cpSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { freePort } from "../free-port";
import {
  type Application,
  approve,
  enterPlugin,
  readNoteFile,
  startApplication,
} from "./application";

const TULIPS = "Haus/Garten/Tulpen.md";
const PERMISSIONS = ["notes.read", "notes.create", "network", "storage", "ui.panel"];
/**
 * A heading, bold marks and an HTML tag in one answer: the panel must show the tag as text, and
 * the note made from it takes its name from the heading without the marks.
 */
const ANSWER = "# Beet **planen**\n\nErst <img src=x onerror=\"document.title='!'\"> graben.";

let application: Application;
let server: Server;
let port: number;
let main: string;
/** What the model was told last. */
let asked: { model: string; messages: { role: string; content: string }[] };
/** Without an end, the answer goes on until somebody stops it. */
let isEndless = false;
let isHeard = true;
/** Instead of an answer. */
let failure = "";

beforeAll(async () => {
  server = createServer(async (request, response) => {
    // The list begins with zebra although the first test expects amsel to be asked, so a plugin
    // that simply took the first entry would not pass.
    if (request.url === "/api/tags") {
      response.end(JSON.stringify({ models: [{ name: "zebra:latest" }, { name: "amsel:8b" }] }));
      return;
    }
    asked = JSON.parse(await text(request));
    if (failure) {
      response.end(failure);
      return;
    }
    response.on("close", () => {
      isHeard = false;
    });
    const say = (content: string, done = false) =>
      response.write(`${JSON.stringify({ message: { role: "assistant", content }, done })}\n`);
    // Pieces of at most seven characters tear the Markdown apart: the bold word starts in the
    // second and ends in the third. The s flag lets the dot take line breaks, which would
    // otherwise be lost.
    for (const part of ANSWER.match(/.{1,7}/gs) ?? []) say(part);
    // isHeard is set afresh for each request and turns false when the connection closes, which
    // ends the loop. Unless isEndless is set, the body does not run at all.
    for (isHeard = true; isEndless && isHeard; await delay(20)) say(" Und weiter.");
    say("", true);
    response.end();
  });
  // Nothing answers there until the test says so.
  port = await freePort();

  application = await startApplication({
    notes: { [TULIPS]: "# Tulpen\n\nZwiebeln im Herbst setzen.\n" },
    config: { categoryStartupBehavior: "allOpen" },
    state: {
      plugins: {
        "ollama-chat": {
          enabled: true,
          granted: [...PERMISSIONS, `network@localhost:${port}`],
        },
      },
      pluginWriteAccess: true,
    },
    prepare(wiki) {
      const plugin = join(wiki, "../config/vrelka-wiki/plugins/ollama-chat");
      cpSync("default-plugins/ollama-chat", plugin, { recursive: true });
      for (const file of ["plugin.json", "server.js"].map((name) => join(plugin, name))) {
        // Both files must name the port of this server, as must the granted permission above;
        // replace changes the first occurrence in each file.
        writeFileSync(file, readFileSync(file, "utf8").replace("11434", String(port)));
      }
    },
  });
  await application.find(".nav-top");
  main = await application.driver.getWindowHandle();
});
afterAll(async () => {
  await application.stop();
  server.close();
});

const enterPanel = () => enterPlugin(application, main);

const ask = (script: string) => application.driver.executeScript<string>(`return ${script}`);

test("a marked text goes to the chat, which waits for its server and shows answers as text", async () => {
  const { driver, click, find, wait } = application;
  await click(`[data-relpath="${TULIPS}"]`);
  await click(".cm-line:nth-child(3)");
  await driver.actions().sendKeys(Key.HOME, Key.SHIFT, Key.END, Key.NULL).perform();
  await driver
    .actions()
    .contextClick(await find(".cm-line:nth-child(3)"))
    .perform();
  const entry =
    "[...document.querySelectorAll('.ectx-item')].find((one) => /KI-Chat/.test(one.textContent))";
  // click returns undefined, so the added true tells wait of success; while the entry is missing
  // the script throws, and wait has to try again.
  await wait(() => ask(`(${entry}).click() ?? true`), "the menu sends it to the chat");

  await enterPanel();
  await wait(() => ask("!notice.hidden"), "it says what is missing");
  expect(await ask("notice.textContent")).toMatch(/^Starte Ollama [^.]*\.$/);
  server.listen(port, "127.0.0.1");
  await find("#model:enabled");
  await click("#withNote");
  await (await find("#question")).sendKeys("wann", Key.ENTER);
  await find("article .bar");
  expect(asked.model).toBe("amsel:8b");
  expect(asked.messages[0]?.content).toMatch(
    /^Notiz „Tulpen“:.*\n---\n.*Zwiebeln im Herbst setzen\..*\nwann$/s,
  );
  // textContent puts nothing between blocks, so the heading and the paragraph run together.
  expect(await ask("document.querySelector('.answer').textContent")).toBe(
    "Beet planenErst <img src=x onerror=\"document.title='!'\"> graben.",
  );

  await click("article .bar button");
  await driver.switchTo().window(main);
  await approve(application, ".note-proposal .primary");
  const note = () => readNoteFile(application, "Haus/Garten/Beet planen.md").includes(ANSWER);
  await wait(note, "the answer is a note");
});

test("a question that fails is the user's again, and the last answer can still become a note", async () => {
  const { driver, find, wait } = application;
  await enterPanel();
  const question = await find("#question");
  await question.sendKeys("und wo");
  for (const [answer, reason] of [
    ['{ "error": "kein Speicher" }', "Ollama meldet: kein Speicher"],
    ['{ "done": true }', "Das Modell hat nichts geantwortet."],
  ] as const) {
    failure = answer;
    // The second round types nothing: it sends what the first failure has left in the field.
    await question.sendKeys(Key.ENTER);
    await wait(() => ask(`!isAnswering && notice.textContent === "${reason}"`), reason);
    expect(await question.getAttribute("value")).toBe("und wo");
  }
  failure = "";
  expect(await ask("document.querySelectorAll('article .bar button').length")).toBe(1);
  await question.clear();
  await driver.switchTo().window(main);
});

test("Escape stops an answer and keeps what was said, also for the next start", async () => {
  const { driver, find, wait } = application;
  await enterPanel();
  isEndless = true;
  await (await find("#question")).sendKeys("und dann", Key.ENTER);
  await wait(() => ask("/weiter/.test(messages.at(-1).content)"), "it is answering");
  await driver.actions().sendKeys(Key.ESCAPE).perform();
  await wait(() => !isHeard, "the server hears of it");
  await wait(() => ask("/Angehalten/.test(document.body.innerText)"), "it has stopped");
  // One exchange from the first test and the new question; the two failed ones have left nothing
  // behind. With the answer that was cut short, four messages are stored below.
  expect(asked.messages.map(({ role }) => role)).toEqual(["user", "assistant", "user"]);
  const state = join(application.folder, "config/vrelka-wiki/app-state.json");
  const kept = () =>
    JSON.parse(readFileSync(state, "utf8")).pluginStorage["ollama-chat"].conversation.length === 4;
  await wait(kept, "it is kept");
  await driver.switchTo().window(main);
  await find(".plugin-panel-drawer:not([hidden])");
});

test("what is hidden from plugins stays hidden from the chat when its category has another name", async () => {
  const { driver, click, find, wait } = application;
  const openBlockList = async () => {
    await click("#titlebarSettingsBtn");
    await click("#vksTab-plugins");
    await find("#stPluginAdvancedDetails");
    // A click on the summary toggles, so it is made only while the details are closed; the test
    // comes here twice.
    if (!(await driver.executeScript("return stPluginAdvancedDetails.open"))) {
      await click("#stPluginAdvancedDetails > summary");
    }
  };
  await openBlockList();
  await click("#stPluginsBlock-folders");
  await driver.actions().sendKeys("Haus/Garten").perform();
  await click("#stPluginsAdd-folders");
  await find("#stPluginsUnblock-folders-0");
  await click("#vksClose");

  await driver
    .actions()
    .contextClick(await find('.nav-group[data-relpath="Haus/Garten"] .group-header-row'))
    .perform();
  await click('[data-action="rename"]');
  await find(".prompt-overlay input:focus");
  await driver.actions().sendKeys("beete", Key.ENTER).perform();
  await find('.nav-group[data-relpath="Haus/beete"]');

  await enterPanel();
  await click("#withNote");
  await (await find("#question")).sendKeys("wann", Key.ENTER);
  // The rule was made for Haus/Garten, but the note now lies in Haus/beete, so a refusal means
  // that the rule has moved along.
  await wait(() => ask("/gesperrt/.test(notice.textContent)"), "the note is refused");
  await driver.switchTo().window(main);
  await openBlockList();
  await wait(
    () => ask("/Ordner: Haus.beete/.test(stPluginAdvancedDetails.textContent)"),
    "the list names the new place",
  );
});
