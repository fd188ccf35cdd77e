// Measures a large wiki: the one that is made here, or a copy of the folder that the command names.
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { getSearchDocuments } from "../../src/wiki/main/search-documents";
import { listProjectTree } from "../../src/wiki/main/wiki-tree";
import { makeBenchWiki } from "./make-wiki.mjs";
import { measurePlugins } from "./measure-plugins";
import { measureWindows } from "./measure-windows";
import { middle, report } from "./report";

const NOTES = 14_000;
const folder = mkdtempSync(join(tmpdir(), "vrelka-bench-"));
const wiki = join(folder, "large/wiki");
const [given] = process.argv.slice(2);

try {
  if (given) cpSync(given, wiki, { recursive: true });
  else makeBenchWiki(wiki, NOTES);
  listing();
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

function time(work: () => unknown): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

function median(times: number, work: () => unknown): number {
  return middle(Array.from({ length: times }, () => time(work)));
}
