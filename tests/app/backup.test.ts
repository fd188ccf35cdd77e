/*
 * Drives the running application through a browser driver and checks the files it leaves on disk:
 * a restored backup, a note exported in four formats, and PDFs read back with the pdftotext
 * command. Each test calls start, which fills the variable that answer, printNote and the hook
 * after each test share. Replies to native dialogs are queued in a file of the application's
 * folder, so answer has to run before the click that opens the dialog. Results appear some time
 * after a click, hence the polling with wait before a file is read.
 */
import { execFileSync } from "node:child_process";
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { type Application, type ApplicationOptions, startApplication } from "./application";

const NOTES = {
  "Haus/Garten/Rosen.md": "---\ntitle: Rosen\n---\nSchneiden, wenn $a^2+b^2=c^2$.\n",
  "Haus/Küche/Äpfel.md": "---\ntitle: Äpfel\n---\nBoskop\n",
};

const POINT =
  '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle r="9" fill="red"/></svg>';
const TOOLKIT_TEXTS = "/usr/share/locale/de/LC_MESSAGES/gtk30.mo";

let application: Application;

afterEach(() => application.stop());

async function start(options: ApplicationOptions = {}): Promise<void> {
  application = await startApplication({ notes: NOTES, ...options });
  await application.find(".nav-top");
}

/** For the next native dialog. */
function answer(value: unknown): void {
  // One JSON value per line, appended so that several replies can wait in line; the restore below
  // queues the archive and then the target folder before a single click.
  appendFileSync(join(application.folder, "answers.jsonl"), `${JSON.stringify(value)}\n`);
}

test("a backup made in the settings comes back as the same notes in a wiki of its own", async () => {
  await start({ config: { backupIntervalDays: 0, created: "2026-01-02T03:04:05.678Z" } });
  const { click, find, folder, wait, driver } = application;
  // The call is pasted in as source text, so its arguments must already be JSON. The driver hands
  // its callback over as the last argument, here the only one, and a rejected promise would leave
  // it uncalled until the script times out.
  const ask = (call: string) =>
    driver.executeAsyncScript<object>(`vrelkaAPI.${call}.then(arguments[0])`);
  const hidden = { folders: ["Haus/Garten"], tags: [], notes: [] };
  await ask(`pluginsApi.setAccess(${JSON.stringify(hidden)})`);
  const backups = join(folder, "backups");
  mkdirSync(backups);
  await click("#dashStatus-backup");
  answer(backups);
  // No folder is chosen yet, so this click is answered with one; the zip is expected only after
  // the second click.
  await click("#stRunBackupNow");
  const shownFolder = async () => (await find("#stBackupPath")).getProperty("textContent");
  await wait(async () => (await shownFolder()) === backups, "the folder is chosen");
  await click("#stRunBackupNow");
  const zips = () => readdirSync(backups).filter((name) => name.endsWith(".zip"));
  await wait(() => zips().length === 1, "the backup is there");
  // The buttons are drawn anew once the page knows of it.
  await find("#stRunBackupNow:not(:disabled)");

  const target = join(folder, "zurück");
  mkdirSync(target);
  answer(join(backups, zips()[0] as string));
  answer(target);
  await click("#stRestoreBackup");
  await click('.prompt-overlay [data-action="ok"]');
  const restored = await wait(async () => {
    const { path } = await driver.executeAsyncScript<{ path: string }>(
      "vrelkaAPI.getCurrentProject().then(arguments[0])",
    );
    return path.startsWith(target) ? path : undefined;
  }, "the restored wiki is open");
  for (const [path, text] of Object.entries(NOTES)) {
    expect(readFileSync(join(restored, path), "utf8")).toBe(text);
  }
  expect(await ask("pluginsApi.getAccess()"), "the same is hidden").toMatchObject({
    rules: hidden,
  });
  // The inbox makes its folder once the wiki is open.
  const names = readdirSync(restored).filter((name) => name !== "incoming");
  expect(names.sort()).toEqual([".wiki-config.json", "Haus"]);
});

test("a note and its wiki are written to the files that the user chooses", async () => {
  // The paragraphs vary between 1 and 100 sentences, for example 1, 38, 75 and 12 for the first
  // four, so that headings fall at many heights of a page and may land at its foot.
  const sections = Array.from(
    { length: 60 },
    (_, index) => `## Abschnitt ${index}\n\n${"Ein Satz. ".repeat(1 + ((index * 37) % 100))}\n`,
  );
  const code = `~~~\n${"lang ".repeat(60)}Zeilenende\n~~~\n`;
  const pictures = "![Punkt](attachment:p%C3%BCnkt.svg) ![weg](attachment:weg.png)\n\n";
  const text = `# Rosen\n\nSchneiden, wenn $a^2+b^2=c^2$.\n\n${pictures}${code}${sections.join("\n")}`;
  await start({
    notes: { "Haus/Garten/Rosen.md": text },
    prepare: (wiki) => {
      mkdirSync(join(wiki, ".attachments"));
      writeFileSync(join(wiki, ".attachments/pünkt.svg"), POINT);
    },
  });
  const { click, driver, find, folder, wait } = application;
  await driver.executeScript("location.hash = '#note/Haus/Garten/Rosen.md'");
  await find("#previewContainer .katex");
  const save = async (choice: string) => {
    const path = join(folder, `Export.${choice}`);
    answer(path);
    await click("#btnExport");
    await click(`[data-choice="${choice}"]`);
    await click('.prompt-overlay [data-action="ok"]');
    // statSync throws while the file is missing, which wait has to take as not yet. Reading as
    // latin1 maps each byte to one character, so the signatures of PDF and zip can be matched like
    // text.
    await wait(() => statSync(path).size > 0, `${path} is written`);
    return readFileSync(path, "latin1");
  };
  expect(await save("md")).toMatch(/^# Rosen/);
  const html = await save("html");
  // Fifteen characters after the bracket are just enough for data:font/woff2. Another source would
  // put a second entry in the set, and a page without fonts would give an empty one.
  const fonts = html.match(/url\(.{15}/g);
  expect(new Set(fonts), "no font lies elsewhere").toEqual(new Set(["url(data:font/woff2"]));
  expect(html).toContain(`src="data:image/svg+xml;base64,${btoa(POINT)}"`);
  expect(html, "it names no folder of this machine").not.toContain(folder);
  expect(html.match(/<h1[^>]*>Rosen/g)).toHaveLength(1);
  expect(await save("pdf")).toMatch(/^%PDF/);
  const pages = execFileSync("pdftotext", [join(folder, "Export.pdf"), "-"], { encoding: "utf8" });
  expect(pages, "long lines of code are whole").toContain("Zeilenende");
  // pdftotext closes each page with a form feed, so n pages split into n + 1 parts and more than
  // five parts mean at least five pages.
  expect(pages.split("\f").length).toBeGreaterThan(5);
  expect(pages, "no heading ends a page").not.toMatch(/Abschnitt \d+\s*\f/);
  expect(await save("zip")).toMatch(/^PK/);

  answer(join(folder, "fehlt/Export.pdf"));
  await click("#btnExport");
  await click('[data-choice="pdf"]');
  const reason = await (await find(".prompt-overlay .dialog-message")).getText();
  expect(reason).toContain("Die Datei oder der Ordner ist nicht mehr da.");
});

test("all that a note says stands on paper, where it can be searched for", async () => {
  // Twelve characters repeated fifteen times make 180 without a space, so the table cell has to
  // break the address; the check further down removes all white space before it looks for it.
  const address = `https://example.org/${"weit/hinaus/".repeat(15)}ende`;
  const text = [
    "Um 12:30 (A) -> 3x4, alles. `Straße 10`",
    "| Miete | Betrag |\n|---|--:|\n| warm | 845,50 |",
    `| Was | Wo |\n|---|---|\n| Karte | ${address} |`,
    `|${" Spaltentitel |".repeat(12)}\n|${"---|".repeat(12)}\n|${" 1 |".repeat(12)}`,
    "<details><summary>Mehr</summary>\n\nVerborgenes\n\n</details>",
    "1. eins\n2. zwei",
  ].join("\n\n");
  await start({ notes: { "Haus/Garten/Rosen.md": text } });
  // Without them the toolkit speaks English, and its printer has another name than at home.
  expect(existsSync(TOOLKIT_TEXTS), `GTK's German texts are missing: ${TOOLKIT_TEXTS}`).toBe(true);
  const path = await printNote("Rosen");
  const read = (...options: string[]) =>
    execFileSync("pdftotext", [...options, path, "-"], { encoding: "utf8" });
  const said = read("-layout");
  for (const part of [
    "Rosen",
    "12:30 (A) -> 3x4, alles. Straße 10",
    "845,50",
    "Verborgenes",
    "1. eins",
    "2. zwei",
  ]) {
    expect(said).toContain(part);
  }
  expect(read().replace(/\s/g, "")).toContain(address);
  expect(said.match(/Spal/g), "words break before a column is cut off").toHaveLength(12);

  // Ten millimetres in PDF points, 10 * 72 / 25.4 = 28.35, less 0.1 for rounding.
  const margin = (10 * 72) / 25.4 - 0.1;
  const [, width] = /page width="([\d.]+)/.exec(read("-bbox")) ?? [];
  const edges = (name: string) =>
    Array.from(read("-bbox").matchAll(new RegExp(`${name}="([\\d.]+)`, "g")), ([, x]) => Number(x));
  expect(Math.min(...edges("xMin"))).toBeGreaterThan(margin);
  expect(Math.max(...edges("xMax"))).toBeLessThan(Number(width) - margin);
});

test("a PDF becomes whole although another note is opened and the application is ended", async () => {
  const book = Array.from(
    { length: 1500 },
    (_, index) => `# ${index}\n\n${"Ein Satz. ".repeat(90)}`,
  );
  await start({ notes: { ...NOTES, "Haus/Garten/Buch.md": book.join("\n\n") } });
  const { driver, folder, backEnd, wait } = application;
  // These six bytes stay below the 100 that printNote waits for, so the older file cannot pass for
  // the new one.
  writeFileSync(join(folder, "Export.pdf"), "älter");
  const path = await printNote("Buch", async () => {
    const isWriting = () => readdirSync(folder).some((name) => name.startsWith(".Export.pdf.tmp-"));
    await wait(isWriting, "the PDF is being written");
    process.kill(backEnd() as number, "SIGTERM");
    // Nobody answers once the window has closed.
    driver.executeScript("location.hash = '#note/Haus/Küche/Äpfel.md'").catch(() => {});
    await wait(() => backEnd() === undefined, "the application has ended");
  });
  // About 900 characters in each of 1500 sections come to 1.35 million, more than Node's default
  // buffer of 1 MiB, hence the larger maxBuffer.
  const pages = execFileSync("pdftotext", [path, "-"], { encoding: "utf8", maxBuffer: 1e8 });
  expect(pages).toMatch(/1499\n/);
  expect(pages, "no page is empty").not.toMatch(/\f\s*\f/);
  expect(readdirSync(folder).filter((name) => name.includes(".tmp-"))).toEqual([]);
});

/** Answers the path of the PDF; `meanwhile` runs once it is begun. */
async function printNote(title: string, meanwhile = async () => {}): Promise<string> {
  const { click, driver, find, folder, wait } = application;
  await driver.executeScript(`location.hash = '#note/Haus/Garten/${title}.md'`);
  await find("#previewContainer :is(h1, table)");
  const path = join(folder, "Export.pdf");
  answer(path);
  await click("#btnExport");
  await click('[data-choice="pdf"]');
  await meanwhile();
  await wait(() => statSync(path).size > 100, `${path} is written`);
  return path;
}
