/*
 * Drives one running application through its designs and checks what a switch changes and what it
 * must leave alone. Both tests change the design through the settings dialog, as a user does, and
 * read computed styles or editor state straight from the page. The application is shared, so the
 * second test begins with the design and the opened wiki that the first one left behind.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

/** What the start page of each design begins with. */
const START_PAGES = {
  design2: ".dashboard-view-d2",
  design3: ".dashboard-wrap",
  design4: ".d4-dashboard-view",
};

/**
 * Written the way getComputedStyle spells an opaque colour, because it is compared with such
 * answers as plain text.
 */
const VIOLET = "rgb(169, 139, 200)";

let application: Application;

beforeAll(async () => {
  application = await startApplication({
    notes: {
      "Haus/Garten/Rosen.md": "# Rosen\n\nIm März schneiden.\n",
      "Haus/Küche/Brot.md": "Mehl\n",
    },
    config: { editor: { autoSave: 0 }, accentKey: "violet" },
    prepare(wiki) {
      const settings = join(wiki, "../config/gtk-3.0");
      mkdirSync(settings, { recursive: true });
      writeFileSync(join(settings, "settings.ini"), "[Settings]\ngtk-theme-name=HighContrast\n");
    },
  });
});
afterAll(() => application.stop());

const run = <T>(script: string): Promise<T> => application.driver.executeScript(script);

/**
 * Expects the settings to be closed and closes them again, so that calls can follow one another.
 * The attribute on the body has to show the new design before any colour is read.
 */
async function chooseDesign(design: string): Promise<void> {
  const { click, find, wait } = application;
  await click("#titlebarSettingsBtn");
  await click("#vksTab-appearance");
  await click(`#stDesign-${design}`);
  await find(`body[data-ui-design="${design}"]`);
  const edge = `return getComputedStyle(document.getElementById("stDesign-${design}")).borderColor`;
  await wait(async () => (await run(edge)) === VIOLET, "the settings show the accent as well");
  const lines = `return [".search-wrap", ".vks-group-body"].map((framed) =>
    getComputedStyle(document.querySelector(framed)).borderTopColor).join()`;
  // An opaque colour is spelled "rgb(…)" and a translucent one "rgba(…)". Both borders are joined
  // into one text, so a single translucent one is enough to fail.
  expect(await run(lines), "high contrast has no faint lines").not.toContain("rgba");
  await click("#vksClose");
}

test("another design draws its start page, and leaves a text that is being written alone", async () => {
  const { click, find, wait } = application;
  for (const [design, page] of Object.entries(START_PAGES)) {
    await chooseDesign(design);
    await find(`#contentScroll > ${page}`);
  }
  const stripe = "return getComputedStyle(document.querySelector('.main')).borderLeftColor";
  expect(await run(stripe), "the accent as it was chosen").toBe(VIOLET);

  // The loop ended with design4, the last entry of START_PAGES, so its cards are on the page now.
  await click(".d4-dash-note-card");
  await (await find(".cm-content")).sendKeys("Neu. ");
  // Kept on the window because each script runs as a function of its own. If the switch built a
  // new editor, this old element would no longer be connected.
  await run("window.editor = document.querySelector('.cm-content')");
  const place = "const { anchorNode, anchorOffset } = getSelection(); return";
  // The text and the cursor's place in it are taken together, since a redraw could keep the one
  // and lose the other.
  const before = await run(`${place} [editor.textContent, anchorNode.textContent, anchorOffset]`);
  await chooseDesign("design2");
  await wait(() => run("return editor.isConnected"), "the editor is the same");
  await run("editor.focus()");
  expect(await run(`${place} [editor.textContent, anchorNode.textContent, anchorOffset]`)).toEqual(
    before,
  );
});

test("in a narrow window the notes column gives way, and what acts on ticked notes stays in sight", async () => {
  const { click, driver, find } = application;
  // Wide enough for the notes column: the button that ends the selection is looked for there
  // first, and at 960 pixels in the sidebar.
  await driver.manage().window().setRect({ width: 1280, height: 700 });
  await run(`location.hash = '#note/${encodeURIComponent("Haus/Küche/Brot.md")}'`);
  await chooseDesign("design4");
  await find('.d4-note-card.active[data-relpath="Haus/Küche/Brot.md"]');
  await click("#btnSelectionMode");
  await find("#d4NotesColumn #btnExitSelectionMode");
  await driver.manage().window().setRect({ width: 960, height: 700 });
  await find("#sidebar #btnExitSelectionMode");
  expect(await run("return document.querySelector('.main').clientWidth")).toBeGreaterThan(700);
});
