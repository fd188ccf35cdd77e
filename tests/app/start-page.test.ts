/*
 * Fills a wiki with 400 dated notes and checks how the lists on the start page and in knowledge
 * care are ordered, drawn and scrolled. The tests share one application and run in order, each
 * going on from the page the one before has left. The last one needs no application: it reads the
 * built scripts and adds up what the first page loads.
 */
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, ROOT, startApplication } from "./application";

const NOTES = 400;

let application: Application;

beforeAll(async () => {
  const notes = Array.from({ length: NOTES }, (_, index) => {
    // Each note is a day (86,400,000 ms) older than the one before, so "Notiz 0" is the newest and
    // number n stands in row n + 1.
    const day = new Date(Date.UTC(2024, 0, 1) - index * 86_400_000).toISOString();
    return [
      `Haus/Garten/${index}.md`,
      `---\ntitle: Notiz ${index}\nmodified: "${day}"\n---\nText\n`,
    ];
  });
  application = await startApplication({ notes: Object.fromEntries(notes) });
});
afterAll(() => application.stop());

const run = <T>(script: string): Promise<T> => application.driver.executeScript(script);
/**
 * Gives no title while there is no row yet, so it can be polled right after a change of page.
 */
const firstRecent = () =>
  run<string>("return document.querySelector('.recent-row .dr-title')?.textContent");

test("a note that is changed and left at once stands first on the start page", async () => {
  const { click, find, wait } = application;
  // The third row is "Notiz 2". Its change must lift it above "Notiz 0".
  await click("#allList .dashboard-row:nth-child(3)");
  await (await find(".cm-content")).sendKeys("Neu. ");
  await click("#homeLink");
  await wait(async () => (await firstRecent()) === "Notiz 2", "the changed note comes first");
  // The prepared dates end on 1 January 2024, so only the note just changed can count for this
  // week.
  expect(await run("return document.querySelector('#statChipWeek .stat-num').textContent")).toBe(
    "1",
  );

  // The order is now 2, 0, 1, 3, 4, 5: the move has shifted only the rows above, and the sixth is
  // still "Notiz 5".
  await click("#allList .dashboard-row:nth-child(6)");
  await click("#btnPinNote");
  await click("#homeLink");
  await wait(
    () => run("return document.querySelector('.pinned-chip')?.textContent === 'Notiz 5'"),
    "it is pinned",
  );
});

test("an opened list of many notes can be scrolled to its end", async () => {
  const { click, wait } = application;
  await click("#allShowMore");
  const rows = () =>
    run<number>("return document.querySelectorAll('#allList .dashboard-row').length");
  // The opened list must not draw all 400 rows at once; the rest has to come with scrolling.
  expect(await rows()).toBeLessThan(NOTES);
  await run("const list = document.getElementById('allList'); list.scrollTop = list.scrollHeight");
  const last =
    "return document.getElementById('allList').lastElementChild.querySelector('.dr-title')?.textContent";
  // The numbers begin at 0, so the oldest note, at the very end, is "Notiz 399".
  await wait(async () => (await run(last)) === `Notiz ${NOTES - 1}`, "the last note is there");
});

test("whoever opens a note far down in knowledge care and comes back goes on there", async () => {
  const { click, find, wait } = application;
  await click("#knowledgeCareLink");
  // None of the prepared notes has tags, so number 200 lies far down in this list.
  const row = "#notesWithoutTagsList .dashboard-row[data-relpath='Haus/Garten/200.md']";
  await find("#notesWithoutTagsList .dashboard-row");
  const top = () =>
    run<number>(`return document.querySelector("${row}")?.getBoundingClientRect().top`);
  const height = "document.querySelector('#notesWithoutTagsList .dashboard-row').offsetHeight";
  // Scrolls by 200 times the height of one row, which brings the wanted note near enough to be
  // drawn.
  await run(`document.getElementById("contentScroll").scrollTop = 200 * ${height}`);
  const place = await wait(top, "the row is there");
  await click(row);
  await find(".cm-content");
  await click("#knowledgeCareLink");
  // Compares positions within the window and allows for less than two pixels of difference.
  await wait(async () => Math.abs((await top()) - place) < 2, "it stands where it stood");
});

test("it is drawn before the editor and the other pages are loaded", () => {
  const scripts = new Set(["main-window.js"]);
  let size = 0;
  // A Set also visits what is added during the loop and ignores what it has already, so this
  // follows all imports and ends even if scripts import each other.
  for (const script of scripts) {
    const text = readFileSync(join(ROOT, "dist/pages", script), "utf8");
    size += text.length;
    // Finds only imports with "from". A script loaded later through import() doesn't match and so
    // doesn't count.
    for (const [, path = ""] of text.matchAll(/\bfrom ?"([^"]+)"/g)) {
      // Paths are relative to the importing script; join() also tidies them, so one file reached
      // in two ways is counted once.
      scripts.add(join(dirname(script), path));
    }
  }
  // One careless import brings the editor: half a megabyte.
  expect(size).toBeLessThan(650_000);
});
