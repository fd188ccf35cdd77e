/*
 * Runs a plugin with three commands in one application that both tests share: one command proposes
 * changes to two notes, one reads a note 65 times through the plugin interface, and one posts 65
 * requests straight to the parent window. The tests choose them from the plugins menu and check
 * the note files, the editor and the settings. The last test leaves the plugin blocked, so
 * whatever needs its commands has to run before it.
 */
import { join } from "node:path";
import { By } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { type Application, approve, readNoteFile, startApplication } from "./application";

const [BREAD, SOUP] = ["Haus/Herd/Brot.md", "Haus/Herd/Suppe.md"];
/**
 * The edit turns "500 g Mehl" into "750 g süßes Mehl". The append is the part that the user turns
 * down.
 */
const PLAN = [
  { type: "edit", path: BREAD, find: "500 g", replace: "750 g süßes" },
  { type: "append", path: SOUP, text: "Salz" },
];
const RIGHTS = ["notes.read", "notes.update", "ui.command"];

let application: Application;

beforeAll(async () => {
  application = await startApplication({
    notes: { [BREAD]: "500 g Mehl\n", [SOUP]: "Wasser\n" },
    config: { categoryStartupBehavior: "allOpen", language: "en", editor: { autoSave: 0 } },
    state: {
      // Of the wiki that was open last.
      language: "de",
      pluginWriteAccess: true,
      plugins: { cook: { enabled: true, granted: RIGHTS } },
    },
    prepare(wiki) {
      // Only the first command has a title for each language. The configuration says "en" and the
      // state says "de", so finding "Season" in the menu also shows that the configuration
      // decides.
      const commands = [
        { id: "season", title: { de: "Würzen", en: "Season" }, where: ["menu"] },
        { id: "read", title: "Read", where: ["menu"] },
        { id: "rush", title: "Rush", where: ["menu"] },
      ];
      // Both commands use the same 65 paths. The reads through `VrelkaPlugin.notes.read` must all
      // be answered, while the posted requests, "x0" to "x64", bypass that function and get the
      // plugin stopped.
      writePlugin(
        join(wiki, "../config/vrelka-wiki/plugins"),
        { id: "cook", name: "Koch", permissions: RIGHTS, contributes: { commands } },
        {
          "index.html": `<!doctype html><script src="/__sdk.js"></script><script src="cook.js"></script>`,
          "cook.js": `VrelkaPlugin.commands.register("season", async () => {
            // The user goes on with something else.
            await new Promise((resolve) => setTimeout(resolve, 1000));
            return VrelkaPlugin.plan.propose({ actions: ${JSON.stringify(PLAN)} });
          });
          const paths = Array(65).fill("${SOUP}");
          VrelkaPlugin.commands.register("read", async () => {
            const notes = await Promise.all(paths.map((path) => VrelkaPlugin.notes.read(path)));
            return notes.length + " notes";
          });
          VrelkaPlugin.commands.register("rush", () => paths.forEach((path, id) =>
            parent.postMessage({ type: "request", id: "x" + id, method: "notes.read", params: { path } }, "*")));`,
        },
      );
    },
  });
});
afterAll(() => application.stop());

/**
 * Chooses a command by a part of its button's text and returns once it is clicked, not when the
 * command is done. The title stands between single quotes in the XPath, so it must not contain
 * one.
 */
async function callCommand(title: string): Promise<void> {
  const { driver, click, wait } = application;
  await click("#titlebarPluginsBtn");
  const command = By.xpath(
    `//*[contains(@class, 'plugins-menu')]//button[contains(., '${title}')]`,
  );
  // A click resolves to nothing, so it is turned into true, which `wait` can take for success.
  await wait(
    () =>
      driver
        .findElement(command)
        .click()
        .then(() => true),
    "the command is chosen",
  );
}

test("of a plugin's plan only what the user approves is done, and it can be taken back from the log", async () => {
  const { driver, click, find, wait } = application;
  const textOf = async (selector: string) => (await find(selector)).getText();
  await click(`.nav-link[data-relpath="${BREAD}"]`);
  await wait(async () => (await textOf(".cm-content")).includes("500 g"), "the note is open");
  // Nobody saves it but the plan.
  await click(".cm-line:nth-child(2)");
  await driver.actions().sendKeys("kneten").perform();

  await callCommand("Season");
  // The dialog has to open with the focus on the button that discards, so that a stray Enter does
  // not approve the plan.
  await find('.plan-dialog [data-action="discard"]:focus');
  // The second item is the append to the soup. Clicking its box takes it out of the plan, which is
  // why that file must still hold just "Wasser" afterwards.
  await click(".plan-item:nth-child(2) input");
  await approve(application, '.plan-dialog [data-action="ok"]');
  await wait(() => readNoteFile(application, BREAD).includes("750 g süßes"), "the change is made");
  await wait(
    async () => (await textOf(".cm-content")).includes("750 g süßes"),
    "the editor shows it",
  );
  expect(readNoteFile(application, SOUP)).toBe("Wasser\n");

  await click("#titlebarSettingsBtn");
  await click("#vksTab-plugins");
  await click(".vks-subchip:nth-child(2)");
  await click("#stPluginsLogShow");
  await click('[id^="stPluginsLogUndo-"]');
  const isUndone = async () => (await textOf("#stPluginWriteFeedback")) === "Undone.";
  await wait(isUndone, "the log tells of it");
  // The undo takes back only the replacement. The word typed before the plan was in no file then;
  // it got there with the plan's change and has to outlast the undo.
  expect(readNoteFile(application, BREAD)).toContain("500 g Mehl\nkneten");
  await click("#vksClose");
  await wait(async () => (await textOf(".cm-content")).includes("500 g"), "the editor follows");
});

test("a plugin reads many notes at once, and is stopped with the reason when it goes around the limit", async () => {
  const { click, find, wait } = application;
  // The words looked for are also the message of the wait, so a failure tells which text did not
  // come.
  const says = (selector: string, words: string) =>
    wait(async () => (await (await find(selector)).getText()).includes(words), words);
  await callCommand("Read");
  await says(".prompt-modal", "65 notes");
  await click('.prompt-modal [data-action="ok"]');
  await callCommand("Rush");
  await click('.prompt-modal [data-action="ok"]');
  // The reason is shown twice: here in passing, and below in the plugin's details, where it can
  // still be read later.
  await says(".update-toast", "“Koch” was stopped (too many requests at once)");
  await click("#titlebarSettingsBtn");
  await click("#vksTab-plugins");
  await click("#stPluginName-cook");
  await says(".vks-plugin-details", "Blocked (too many requests at once)");
});
