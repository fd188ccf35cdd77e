// What plugins cost that only wait in the background: when the window opens, and at rest.
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { setTimeout as delay } from "node:timers/promises";
import { writePlugin } from "../../src/plugins/main/test-plugins";
import { startApplication } from "../../tests/app/application";
import { useOwnDisplay } from "../../tests/app/display";
import { type PageMemory, pageMemories } from "./page-memory";
import { middle, report } from "./report";

/**
 * Starts the application in turns without plugins and with four that keep running, three times
 * each, and compares the middle figures. `measurePlugins` gives every start a folder of its own;
 * `measure` times it until the dashboard stands, waits for the page processes, lets them rest and
 * adds up their memory. The folder ties the steps together, because page processes are recognised
 * by having it as their home.
 */
const ROUNDS = 3;
const NAMES = ["one", "two", "three", "four"];
/** So that what a start leaves behind is gone. */
const REST_MS = 5000;

export async function measurePlugins(folder: string): Promise<void> {
  const stopDisplay = await useOwnDisplay();
  try {
    const without: { start: number; memory: number }[] = [];
    const withPlugins: typeof without = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      without.push(await measure(join(folder, `without-${round}`), []));
      withPlugins.push(await measure(join(folder, `with-${round}`), NAMES));
    }
    const [one, other] = [without, withPlugins].map((figures) => ({
      start: middle(figures.map(({ start }) => start)),
      memory: middle(figures.map(({ memory }) => memory)),
    }));
    if (!one || !other) return;
    console.log("\nVier Plugins, die im Hintergrund warten, gegen keines:");
    const times = `, ${Math.round(one.start)} und ${Math.round(other.start)} ms`;
    report("Die Startseite steht", other.start / one.start, 1.3, times);
    // What one plugin adds: 300 MB without and 500 MB with them give (500 - 300) / 4, so 50 MB.
    const each = (other.memory - one.memory) / NAMES.length;
    const sizes = `, ${Math.round(one.memory)} MB und ${Math.round(each)} MB für jedes`;
    report("Speicher der Seitenprozesse in Ruhe", other.memory / one.memory, 3, sizes);
  } finally {
    stopDisplay();
  }
}

async function measure(folder: string, plugins: string[]) {
  const each = <Value>(value: Value) => Object.fromEntries(plugins.map((id) => [id, value]));
  const started = performance.now();
  const application = await startApplication({
    folder,
    notes: { "Haus/Garten/Rosen.md": "# Rosen\n" },
    state: {
      plugins: each({ enabled: true, granted: [] }),
      pluginSettings: each({ keepRunning: true }),
    },
    prepare(wiki) {
      const page = '<!doctype html><script src="/__sdk.js"></script>';
      const pluginsDir = join(wiki, "../config/vrelka-wiki/plugins");
      for (const id of plugins) writePlugin(pluginsDir, { id }, { "index.html": page });
    },
  });
  try {
    await application.find(".dashboard-wrap");
    // The clock stops before the wait for the plugins' pages, so plugins count only as far as they
    // delay the dashboard.
    const start = performance.now() - started;
    const pages = () => pageMemories(folder);
    // The window has a page process too: four plugins need at least five, and without plugins one
    // is enough.
    await application.wait(() => pages().length > plugins.length, "all plugins run");
    await delay(REST_MS);
    // `own` leaves out what processes share, which a sum of `resident` would count once for each
    // of them.
    return { start, memory: sum(pages()) };
  } finally {
    await application.stop();
  }
}

const sum = (pages: PageMemory[]) => pages.reduce((total, { own }) => total + own, 0);
