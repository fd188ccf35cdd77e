/*
 * Checks that the sidebar tree copes with 2000 notes in one category: it takes up the full height,
 * but only a part of the rows exists in the document. The test measures the list through scripts
 * in the page, then moves by keyboard to the far end and by address to a note outside the big
 * category. It is one chain, where each step needs the categories opened before.
 */
import { Key } from "selenium-webdriver";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./application";

let application: Application;

const notes = Object.fromEntries(
  Array.from({ length: 2000 }, (_, index) => {
    // Index 0 becomes "0001" and index 1999 becomes "2000". The leading zeros make the order by
    // name the same as the order by number.
    const number = String(index + 1).padStart(4, "0");
    return [`A/Viele/${number}.md`, `---\ntitle: Notiz ${number}\n---\nText\n`];
  }),
);

beforeAll(async () => {
  application = await startApplication({ notes: { ...notes, "B/Wenige/x.md": "Text\n" } });
});
afterAll(() => application.stop());

test("a category with thousands of notes opens in full and has rows only where they show", async () => {
  const { driver, find, click, wait } = application;
  const measure = () =>
    driver.executeScript<{ rows: number; height: number; last: string }>(`
      const list = document.querySelector('[data-relpath="A/Viele"] > .group-list');
      const rows = list.querySelectorAll(".nav-item-row");
      const last = rows[rows.length - 1];
      return { rows: rows.length, height: list.clientHeight, last: last && last.textContent };`);

  await click('[data-toggle="A"]');
  await click('[data-toggle="A/Viele"]');
  const opened = await wait(async () => {
    const { rows, height } = await measure();
    // At 25 pixels a row the list must be 50,000 high. Until it is, this gives false and the wait
    // measures again; then it gives the number of rows for the check below.
    return height === 2000 * 25 && rows;
  }, "the category is as high as all its notes");
  expect(opened).toBeLessThan(250);

  await (await find('li[data-relpath="A/Viele"]')).sendKeys(Key.END);
  // End goes to the last row of the tree, the closed category B, so one step up is note 2000.
  await driver.actions().sendKeys(Key.ARROW_UP, Key.ENTER).perform();
  await find('.nav-link.active[data-relpath="A/Viele/2000.md"]');
  const { rows, last } = await measure();
  expect(last).toContain("Notiz 2000");
  expect(rows).toBeLessThan(250);

  const isOpen = "return document.querySelector('.sidebar-scroll').scrollHeight > 2000 * 25";
  await wait(() => driver.executeScript(isOpen), "the categories have grown to their height");
  // Back at the top, B lies some 50,000 pixels below, so the tree must scroll by itself to show
  // the note. Before the categories have their height this would prove nothing.
  await driver.executeScript("document.querySelector('.sidebar-scroll').scrollTop = 0");
  await driver.executeScript("location.hash = '#note/B%2FWenige%2Fx.md'");
  // The tree may be drawn anew meanwhile.
  const isInView = `const link = document.querySelector('.nav-link.active[data-relpath="B/Wenige/x.md"]');
    const { top, bottom } = link?.getBoundingClientRect() ?? {};
    return top > 0 && bottom < innerHeight`;
  // While the link is missing both edges are undefined, the comparison is false and the wait goes
  // on.
  await wait(() => driver.executeScript(isInView), "the tree shows where the note is");
});
