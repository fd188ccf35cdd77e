// Measures listing, searching and starting with 10,000 notes.
import { execFileSync } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { rebuildIndex, searchWithDetails } from "../../src/search/page/search";
import { getSearchDocuments } from "../../src/wiki/main/search-documents";
import { listProjectTree } from "../../src/wiki/main/wiki-tree";
import { startApplication } from "../../tests/app/application";
import { useOwnDisplay } from "../../tests/app/display";
import { makeBenchWiki } from "./make-wiki.mjs";

const NOTES = 10_000;
const FRAME = 16;
const folder = mkdtempSync(join(tmpdir(), "vrelka-bench-"));

try {
  makeBenchWiki(folder, NOTES);
  listing();
  await searching();
  await starting();
} finally {
  rmSync(folder, { recursive: true, force: true });
}
process.exit(0);

function listing(): void {
  const merelyRead = () => {
    for (const file of readdirSync(folder, { recursive: true, encoding: "utf8" })) {
      if (file.endsWith(".md")) readFileSync(join(folder, file), "utf8");
    }
  };
  merelyRead();
  const reading = median(5, merelyRead);
  const list = () => {
    listProjectTree(folder);
    getSearchDocuments(folder);
  };
  const cold = time(list);
  const warm = median(5, list);
  report("Erstes Auflisten gegen bloßes Lesen derselben Dateien", cold / reading, 3);
  report("Weiteres Auflisten gegen bloßes Lesen derselben Dateien", warm / reading, 1);
}

async function searching(): Promise<void> {
  const documents = getSearchDocuments(folder);
  await rebuildIndex(async () => documents);
  const words = documents
    .filter((_, index) => index % (NOTES / 100) === 0)
    .map((document, index) => {
      const found = document.body.split(/[^\p{L}]+/u).filter((word) => word.length > 3);
      const word = found[index % found.length] ?? "Garten";
      return index % 2 ? word.slice(0, 3) : `${word} ${found[0]}`;
    });
  const times = words.map((word) => time(() => searchWithDetails(word)));
  times.sort((a, b) => a - b);
  report("95 von 100 Suchen gegen die Dauer eines Bildes", (times[94] ?? 0) / FRAME, 1);
}

async function starting(): Promise<void> {
  const stopDisplay = await useOwnDisplay();
  try {
    const small = await median3(() => startWith(10));
    const large = await median3(() => startWith(NOTES));
    report(`Start mit ${NOTES} Notizen gegen Start mit zehn`, large / small, 1.5);
  } finally {
    stopDisplay();
  }
}

/** Until the start page and the tree are there. */
async function startWith(notes: number): Promise<number> {
  let started = 0;
  const application = await startApplication({
    prepare(wiki) {
      makeBenchWiki(wiki, notes);
      execFileSync("sync");
      started = performance.now();
    },
  });
  try {
    await application.wait(
      () =>
        application.driver.executeScript(
          "return document.querySelector('#navTree .nav-group') && document.querySelector('.dashboard-wrap') !== null",
        ),
      "start page",
    );
    return performance.now() - started;
  } finally {
    await application.stop();
  }
}

function report(what: string, ratio: number, limit: number): void {
  const mark = ratio <= limit ? "✔" : "✖";
  console.log(`${mark} ${what}: ${ratio.toFixed(2)} (höchstens ${limit})`);
}

function time(work: () => unknown): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

function median(times: number, work: () => unknown): number {
  return middle(Array.from({ length: times }, () => time(work)));
}

async function median3(work: () => Promise<number>): Promise<number> {
  return middle([await work(), await work(), await work()]);
}

function middle(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
