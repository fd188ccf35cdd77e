// Measures a large wiki: the one that is made here, or a copy of the folder that the command names.
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { getSearchDocuments } from "../../src/wiki/main/search-documents";
import { loadNotes } from "../../src/wiki/main/wiki-listing";
import { listProjectTree } from "../../src/wiki/main/wiki-tree";
import { makeBenchWiki } from "./make-wiki.mjs";
import { measurePlugins } from "./measure-plugins";
import { measureStart } from "./measure-start";
import { measureWindows } from "./measure-windows";
import { middle, report } from "./report";

/**
 * Makes a temporary folder, puts the large wiki into it and runs four measurements one after
 * another. Their order matters: `listing` reads the wiki as it was made, `measureStart` leaves a
 * profile beside it, and `measureWindows` uses both and adds notes. The folder is removed at the
 * end, even after a failure.
 */
const NOTES = 14_000;
const folder = mkdtempSync(join(tmpdir(), "vrelka-bench-"));
const wiki = join(folder, "large/wiki");
const [given] = process.argv.slice(2);

try {
  // Works on a copy, because `measureWindows` writes notes into the wiki.
  if (given) cpSync(given, wiki, { recursive: true });
  else makeBenchWiki(wiki, NOTES);
  await listing();
  await measureStart(join(folder, "start"), join(folder, "large"));
  await measureWindows(join(folder, "small"), join(folder, "large"));
  await measurePlugins(join(folder, "plugins"));
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
// Ends the process even if something still keeps it alive. Missed limits leave the code at 0 too;
// an error doesn't get this far.
process.exit(0);

async function listing(): Promise<void> {
  const merelyRead = async () => {
    for (const file of readdirSync(wiki, { recursive: true, encoding: "utf8" })) {
      if (file.endsWith(".md")) readFileSync(join(wiki, file), "utf8");
    }
  };
  // Not counted: it lets the system cache the files, so the figures below depend less on the disk.
  await merelyRead();
  const reading = await median(5, merelyRead);
  // As a window does: the files are compared once, for the tree and the texts.
  const list = async () => {
    const since = await loadNotes(wiki);
    listProjectTree(wiki, since);
    getSearchDocuments(wiki, since);
  };
  // Only the first call in this process is cold, so there is no median of it. 600 ms against 250
  // ms of reading gives 2.4, within the limit of 3.
  const cold = await time(list);
  const warm = await median(5, list);
  report("Erstes Auflisten gegen bloßes Lesen derselben Dateien", cold / reading, 3);
  report("Weiteres Auflisten gegen bloßes Lesen derselben Dateien", warm / reading, 1);
}

async function time(work: () => Promise<void>): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}

async function median(times: number, work: () => Promise<void>): Promise<number> {
  const measured: number[] = [];
  while (measured.length < times) measured.push(await time(work));
  return middle(measured);
}
