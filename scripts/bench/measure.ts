// Measures a large wiki: the one that is made here, or a copy of the folder that the command names.
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { rebuildIndex, searchWithDetails, speedUpSearches } from "../../src/search/main/search";
import { getSearchDocuments } from "../../src/wiki/main/search-documents";
import { listProjectTree } from "../../src/wiki/main/wiki-tree";
import { makeBenchWiki } from "./make-wiki.mjs";
import { measurePlugins } from "./measure-plugins";
import { measureWindows } from "./measure-windows";
import { middle, report } from "./report";

const NOTES = 14_000;
const FRAME = 16;
const folder = mkdtempSync(join(tmpdir(), "vrelka-bench-"));
const wiki = join(folder, "large/wiki");
const [given] = process.argv.slice(2);

try {
  if (given) cpSync(given, wiki, { recursive: true });
  else makeBenchWiki(wiki, NOTES);
  listing();
  await searching();
  await measureWindows(join(folder, "small"), join(folder, "large"));
  await measurePlugins(join(folder, "plugins"));
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
process.exit(0);

function listing(): void {
  const merelyRead = () => {
    for (const file of readdirSync(wiki, { recursive: true, encoding: "utf8" })) {
      if (file.endsWith(".md")) readFileSync(join(wiki, file), "utf8");
    }
  };
  merelyRead();
  const reading = median(5, merelyRead);
  const list = () => {
    listProjectTree(wiki);
    getSearchDocuments(wiki);
  };
  const cold = time(list);
  const warm = median(5, list);
  report("Erstes Auflisten gegen bloßes Lesen derselben Dateien", cold / reading, 3);
  report("Weiteres Auflisten gegen bloßes Lesen derselben Dateien", warm / reading, 1);
}

async function searching(): Promise<void> {
  const documents = getSearchDocuments(wiki);
  await rebuildIndex(documents);
  await speedUpSearches();
  const words = documents
    .filter((_, index) => index % Math.ceil(documents.length / 100) === 0)
    .map((document, index) => {
      const found = document.body.split(/[^\p{L}]+/u).filter((word) => word.length > 3);
      const word = found[index % found.length] ?? "Garten";
      return index % 2 ? word.slice(0, 3) : `${word} ${found[0]}`;
    });
  const times: number[] = [];
  for (const word of words) {
    const started = performance.now();
    await searchWithDetails(word);
    times.push(performance.now() - started);
  }
  times.sort((a, b) => a - b);
  const nearlyAll = times[Math.floor(times.length * 0.95) - 1] ?? 0;
  report("95 von 100 Suchen gegen die Dauer eines Bildes", nearlyAll / FRAME, 1);
}

function time(work: () => unknown): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

function median(times: number, work: () => unknown): number {
  return middle(Array.from({ length: times }, () => time(work)));
}
