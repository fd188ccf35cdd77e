// Every page of the main window by the rules that screen readers and keyboards depend on.
import { readFileSync } from "node:fs";
import { afterEach, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

let application: Application;
afterEach(() => application.stop());

const NOTE = "Haus/Garten/Äpfel.md";
const ROUTES = [
  "#tags",
  "#archive",
  "#stats",
  "#knowledge-care",
  "#trash",
  "#incoming",
  `#note/${encodeURIComponent(NOTE)}`,
  "#home",
];

/** A row's name is its title alone, whatever else stands in it; a button's holds all that is read. */
const RULES = {
  rules: [
    { id: "label-content-name-mismatch", selector: "button" },
    // The results float above the page and belong to their field.
    { id: "region", selector: "body *:not(#searchDropdown, #searchDropdown *)" },
  ],
};

const LEAVE = `
document.querySelector("#contentScroll > *").id = "pageBefore";
location.hash = arguments[0];`;
const SECTION = `
const [tab] = arguments;
const body = document.getElementById("vksBody");
return body.getAttribute("aria-labelledby") === tab && body.querySelector(".vks-group") !== null;`;
/** With one main heading; the text of a note may have more. */
const IS_DRAWN = `
const headings = [...document.querySelectorAll("h1:not(.preview-pane h1)")];
return !document.getElementById("pageBefore")
  && headings.filter((heading) => heading.offsetParent).length === 1;`;
const CHECK = `
const done = arguments[0];
axe.run({ resultTypes: ["violations"] }).then(({ violations }) => done(
  violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => id + ": " + html.slice(0, 200))),
), (error) => done([String(error)]));`;

test.each([
  ["classic", "light"],
  ["design2", "dark"],
  ["design3", "light"],
  ["design4", "dark"],
])("the pages of %s break no rule (%s)", async (uiDesign, themeMode) => {
  application = await startApplication({
    notes: {
      [NOTE]: `---\ntags: [obst]\n---\n# Äpfel\n\n- [ ] Ernten\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n\`\`\`\n${"lang ".repeat(99)}\n\`\`\`\n`,
      "Haus/Garten/Weg.md": "Weg",
      "Haus/Garten/Alt.md": "---\narchived: true\n---\nAlt",
      "Haus/Küche/Leer.md": "",
    },
    config: { uiDesign, themeMode, categoryStartupBehavior: "allOpen" },
  });
  const { driver, find, click, wait } = application;
  await find(".nav-top");
  // Rows that hold checkboxes are the hardest case.
  await click("#btnSelectionMode");
  const throwAway = "vrelkaAPI.fs.deleteEntry('Haus/Garten/Weg.md').then(arguments[0])";
  await driver.executeAsyncScript(throwAway);
  const axe = readFileSync("node_modules/axe-core/axe.min.js", "utf8");
  await driver.executeScript(`${axe}; axe.configure(${JSON.stringify(RULES)})`);
  for (const route of ROUTES) {
    await driver.executeScript(LEAVE, route);
    await wait(() => driver.executeScript(IS_DRAWN), `${route} is drawn`);
    expect.soft(await driver.executeAsyncScript(CHECK), route).toEqual([]);
  }

  await click("#titlebarSettingsBtn");
  await find("#vksTab-general");
  const tabs = await driver.findElements({ css: "[role=tab]" });
  for (const tab of await Promise.all(tabs.map((each) => each.getProperty("id")))) {
    await click(`[id="${tab}"]`);
    await wait(() => driver.executeScript(SECTION, tab), `${tab} is drawn`);
    expect.soft(await driver.executeAsyncScript(CHECK), tab).toEqual([]);
  }
  await click("#vksClose");

  await (await find("#navSearch")).sendKeys("a");
  await find(".search-result");
  expect.soft(await driver.executeAsyncScript(CHECK), "search").toEqual([]);
});
