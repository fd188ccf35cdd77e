/*
 * Checks that places are kept: scroll offsets, opened and closed lists, and the passage being read
 * survive saving, changes from outside, a renamed category and a change of view. One application
 * is started for the whole run, with enough notes and long enough texts to scroll. The tests build
 * on each other and need their order: one leaves the settings open for the next to close, another
 * renames the category in which the last one finds its book. Most changes go through
 * changeOutside(), which writes a note and waits until the tree has counted it.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, sendClip, startApplication } from "./application";

/**
 * Three hundred notes, from 1000 to 1299, make the tree and the list of the start page longer than
 * the window.
 */
const notes = Object.fromEntries(
  Array.from({ length: 300 }, (_, index) => [`A/Viele/${1000 + index}.md`, "Text\n"]),
);

/**
 * No two lines are the same, so the text of a line tells how far the note is scrolled.
 */
const LONG = Array.from({ length: 200 }, (_, line) => `Zeile ${line}\n`).join("");

/** Editor and preview give their parts quite different heights. */
const BOOK = Array.from({ length: 150 }, (_, index) => {
  // The address takes up room in the editor but not in the preview, and the folded part has thirty
  // paragraphs that the closed preview doesn't show. The remainders vary the parts: number 100 has
  // one sentence, a table without rows and a list, number 30 three sentences and a folded part.
  const words = "Ein Satz mit [einem Link](https://example.org/dessen/adresse/niemand/sieht). ";
  const table = `| a | b |\n|---|---|\n${"| x | y |\n".repeat(index % 5)}\n`;
  const folded = `<details>\n<summary>Mehr</summary>\n\n${"Gefaltet\n\n".repeat(30)}</details>\n\n`;
  const list = index % 3 ? "- eins\n- zwei\n\n" : folded;
  return `## Teil ${index}\n\n${words.repeat(index % 9)}\n\n${table}${list}`;
}).join("");

let application: Application;

beforeAll(async () => {
  application = await startApplication({
    notes: {
      ...notes,
      "B/Wenige/x.md": "Text\n".repeat(10),
      "B/Wenige/Links.md": "[[x]] [[1000]]\n",
      "B/Wenige/Lang.md": LONG,
      "B/Wenige/Buch.md": BOOK,
    },
    config: { categoryStartupBehavior: "allOpen" },
  });
});
afterAll(() => application.stop());

/**
 * The selector is put between double quotes, so it must not contain any itself. The browser limits
 * an offset to what the content allows.
 */
const scrollTo = (selector: string, offset: number) =>
  application.driver.executeScript(`document.querySelector("${selector}").scrollTop = ${offset}`);
const offsetOf = (selector: string) =>
  application.driver.executeScript<number>(
    `return document.querySelector("${selector}").scrollTop`,
  );

/** Another program writes a note, and the user comes back to the window. */
async function changeOutside(name: string): Promise<void> {
  // The name has to be new in the category: rewriting an existing note leaves the count as it is,
  // and the wait below would fail.
  writeFileSync(join(application.wiki, `B/Wenige/${name}.md`), "Neu\n");
  const shown = `return document.querySelector('li[data-relpath="B"] .g-count').textContent`;
  const before = await application.driver.executeScript(shown);
  await application.wait(async () => {
    // Repeated at each attempt, so a focus event that comes too early does no harm.
    await application.driver.executeScript("window.dispatchEvent(new Event('focus'))");
    return (await application.driver.executeScript(shown)) !== before;
  }, "the tree counts the new note");
  // A redraw that comes after the count gets time to move something before the caller looks.
  await delay(300);
}

test("the tree stays where it was scrolled and what was closed stays closed", async () => {
  const { click, find, driver } = application;
  // Until the notes are read, none can be opened.
  await find('[data-toggle="B"]');
  await driver.executeScript("location.hash = '#note/B%2FWenige%2Fx.md'");
  await find(".cm-content");
  await delay(500);
  await scrollTo(".sidebar-scroll", 200);
  await changeOutside("y");
  expect(await offsetOf(".sidebar-scroll")).toBe(200);

  // The category must not open again when the tree is drawn anew with the additional note.
  await click('[data-toggle="B"]');
  await changeOutside("z");
  const isOpen = `return document.querySelector('li[data-relpath="B"]').getAttribute("aria-expanded")`;
  expect(await driver.executeScript(isOpen)).toBe("false");
});

test("head and text of a note stand still while it is written and saved, whoever links to it", async () => {
  const { click, driver, find, wait } = application;
  // Collects the positions as text. However often the note is looked at, a single entry means
  // nothing has moved.
  const heads = new Set<string>();
  const look = async (saved: boolean) => {
    // `is-dirty` is the opposite of `saved`, so the wait ends when the two differ: `look(true)`
    // waits until the mark is gone.
    const state = `return document.querySelector("#dirtyLabel").classList.contains("is-dirty")`;
    await wait(async () => (await driver.executeScript(state)) !== saved, "it says so");
    const places = `return ["#btnPinNote", ".note-toolbar", ".cm-content"].map((part) => {
      const { x, y } = document.querySelector(part).getBoundingClientRect();
      return x + " " + y;
    }).join()`;
    heads.add(await driver.executeScript(places));
  };
  for (const name of ["Links", "x"]) {
    await driver.executeScript(`location.hash = "#note/B%2FWenige%2F${name}.md"`);
    await wait(
      () =>
        driver.executeScript(
          `return document.querySelector("#noteTitleInput")?.value === "${name}"`,
        ),
      "the note is open",
    );
    // `Links` refers to `x`, so `x` has a list of incoming links. It has to be there before
    // measuring, or its effect on the layout would be missed.
    if (name === "x") await find(".incoming-link-item");
    await look(true);
  }
  // The third and fourth look at the same note, first with unsaved text and then after saving.
  await (await find(".cm-content")).sendKeys("Neu");
  await look(false);
  await click("#btnSave");
  await look(true);
  expect([...heads]).toHaveLength(1);
});

test("an opened list of the start page stays open", async () => {
  const { click, driver, wait } = application;
  await click("#homeLink");
  await click("#allShowMore");
  // It grows in turns.
  await wait(async () => {
    // A list that is still too short cuts the offset down, so 1500 is read back only once enough
    // entries are there.
    await scrollTo("#allList", 1500);
    return (await offsetOf("#allList")) === 1500;
  }, "the list is long enough");
  await changeOutside("w");
  const isOpen = "return document.getElementById('allShowMore').ariaExpanded";
  expect(await driver.executeScript(isOpen)).toBe("true");
  expect(await offsetOf("#allList")).toBe(1500);
});

test("a clip leaves the open section of the settings where it was", async () => {
  const { click, find, driver, wait } = application;
  await click("#titlebarSettingsBtn");
  await click("#vksTab-webclipper");
  await find("#stWebClipperDefaultMode");
  // A small window makes the section long enough to scroll. The size stays for the tests that
  // follow.
  await driver.manage().window().setRect({ width: 1000, height: 600 });
  await delay(500);
  await scrollTo(".vks-body", 60);
  await delay(100);
  const section = () =>
    driver.executeScript<string>("return document.querySelector('.vks-body').textContent");
  const before = await section();
  await sendClip(application, { title: "Clip", url: "https://a.example/", content: "Text" });
  // The changed text proves that the section has been drawn anew; without that, the unchanged
  // offset would say nothing.
  await wait(async () => (await section()) !== before, "the section tells of the clip");
  expect(await offsetOf(".vks-body")).toBe(60);
});

test("what is read in a long note stays in sight when another program writes above it", async () => {
  const { driver, click, find, wait } = application;
  await click("#vksClose");
  await click('.nav-link[data-relpath="B/Wenige/Lang.md"]');
  await find("#previewContainer p");
  // Takes the first drawn line that begins at or below the upper edge. The editor keeps lines
  // beyond the edge in the document, so the first element alone would not do.
  const firstInSight = () =>
    driver.executeScript<string>(`
      const { top } = document.querySelector(".cm-scroller").getBoundingClientRect();
      return [...document.querySelectorAll(".cm-line")]
        .find((line) => line.getBoundingClientRect().top >= top)?.textContent`);
  await scrollTo(".cm-scroller", 1000);
  await wait(async () => (await firstInSight()) !== "Zeile 0", "it is scrolled");
  const before = await firstInSight();
  // Puts ten lines above the old text: `Oben` and nine empty ones. At an unchanged offset another
  // line would be in sight, so the editor has to scroll along.
  writeFileSync(join(application.wiki, "B/Wenige/Lang.md"), `Oben\n${"\n".repeat(9)}${LONG}`);
  // The rewritten note doesn't change the count of the category, so a new one is added to show
  // that the application has looked.
  await changeOutside("Noch eine");
  await wait(
    () => driver.executeScript("return previewContainer.textContent.includes('Oben')"),
    "the new text is shown",
  );
  await wait(async () => (await firstInSight()) === before, `${before} is in sight again`);
});

test("the notes of a renamed category open where they were left", async () => {
  const { driver, click, find, wait } = application;
  const open = async (folder: string, name: string) => {
    await driver.executeScript(`location.hash = "#note/B%2F${folder}%2F${name}.md"`);
    const isOpen = `return document.querySelector("#noteTitleInput")?.value === "${name}"`;
    await wait(() => driver.executeScript(isOpen), `${name} is open`);
  };
  // `Lang` is still open from the test before. Opening `x` leaves it, and the place has to be
  // remembered under a path that the renaming then changes.
  await scrollTo(".cm-scroller", 1500);
  await wait(async () => (await offsetOf(".cm-scroller")) === 1500, "it is scrolled");
  await open("Wenige", "x");
  const category = await find('.nav-group[data-relpath="B/Wenige"] .group-header-row');
  await driver.actions().contextClick(category).perform();
  await click('[data-action="rename"]');
  await find(".prompt-overlay input:focus");
  await driver.actions().sendKeys("neu", Key.ENTER).perform();
  for (const name of ["Links", "x", "Lang"]) await open("neu", name);
  // Less than 1500 is enough: a forgotten place would be near 0.
  await wait(async () => (await offsetOf(".cm-scroller")) > 1000, "it opens there again");
});

test("who changes the view of a long note goes on at the same passage, and both panes keep to it", async () => {
  const { driver, click, wait } = application;
  await click('.nav-link[data-relpath="B/neu/Buch.md"]');
  await click("#viewToggle [data-mode=preview]");
  // Scrolls the preview until the heading is 9 pixels below its upper edge. It returns false as
  // long as the heading isn't drawn, so it also serves to wait for the whole book.
  const read = (part: number) =>
    driver.executeScript<boolean>(`
      const heading = [...document.querySelectorAll("#previewContainer h2")][${part}];
      if (heading) previewContainer.scrollTop +=
        heading.getBoundingClientRect().top - previewContainer.getBoundingClientRect().top - 9;
      return heading !== undefined`);
  /** The panes that show the heading in their upper half. */
  const shownIn = (part: number) =>
    driver.executeScript<string>(`
      return [".cm-scroller", "#previewContainer"].filter((selector) => {
        const pane = document.querySelector(selector);
        const { top, height } = pane.getBoundingClientRect();
        const lines = [...pane.querySelectorAll(".cm-line, h2")];
        const heading = lines.find((line) => /^(## )?Teil ${part}$/.test(line.textContent));
        const down = heading?.getBoundingClientRect().top - top;
        return height > 0 && down > -20 && down < height / 2;
      }).join()`);
  // `shownIn` lists the editor first, so two panes are expected in this order. It accepts `## Teil
  // 100` as the editor writes it and `Teil 100` as the preview does, and a hidden pane is left out
  // for its height of 0.
  const [editor, preview] = [".cm-scroller", "#previewContainer"];
  await wait(() => read(100), "the whole book is drawn");
  await scrollTo(preview, 0);
  await click("#viewToggle [data-mode=split]");
  await delay(200);
  // At the very top there is no passage to align, and neither pane may move away from 0.
  expect([await offsetOf(editor), await offsetOf(preview)]).toEqual([0, 0]);
  await click("#viewToggle [data-mode=preview]");
  await read(100);
  // The passage is set once, before the loop, and handed from view to view, so small shifts would
  // add up. The order covers the changes from preview to editor, editor to split, split to preview
  // and back again.
  for (const [mode, panes] of [
    ["editor", editor],
    ["split", `${editor},${preview}`],
    ["preview", preview],
    ["editor", editor],
    ["split", `${editor},${preview}`],
  ]) {
    await click(`#viewToggle [data-mode=${mode}]`);
    await wait(async () => (await shownIn(100)) === panes, `${mode} shows the passage`);
  }
  await delay(200);
  for (const part of [30, 75, 120]) {
    // Only the preview is scrolled; the editor beside it has to follow.
    await read(part);
    await wait(async () => (await shownIn(part)) === `${editor},${preview}`, "both show it");
  }
  await driver.executeScript("splitResizer.focus()");
  // Moves the divider to one end and then the other. The new widths wrap the text differently, yet
  // part 120, left from the loop above, must stay in sight in both panes.
  for (const key of [Key.HOME, Key.END]) {
    await driver.actions().sendKeys(key).perform();
    await delay(300);
    expect(await shownIn(120)).toBe(`${editor},${preview}`);
  }
});
