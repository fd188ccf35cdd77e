// Compares how long the application takes to open with an empty window of the same engine: from the start
// of the process until it is seen on the display.
import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, openSync, readSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { setTimeout as delay } from "node:timers/promises";
import { hasGraphicsCard } from "../../src/desktop/graphics-card";
import { environmentOf, ROOT, startApplication } from "../../tests/app/application";
import { useOwnDisplay } from "../../tests/app/display";
import { makeBenchWiki } from "./make-wiki.mjs";
import { middle, report } from "./report";

const ROUNDS = 7;
const NOTES = 11;
/** Where nothing has changed for so long, the picture is whole. */
const QUIET_MS = 1000;
/** Every so many lines are compared. */
const LINES = 6;
/** In pixels: tree and notes lie there. What is counted and read for them beside and below follows later. */
const WATCHED = { width: 800, height: 900 };

/** With the settings that our own windows have. */
const EMPTY_WINDOW = `
imports.gi.versions.Gtk = "3.0";
imports.gi.versions.WebKit2 = "4.1";
const { Gtk, WebKit2 } = imports.gi;
Gtk.init(null);
const window = new Gtk.Window({ decorated: false, default_width: 1280, default_height: 800 });
const view = new WebKit2.WebView();
const { ON_DEMAND, NEVER } = WebKit2.HardwareAccelerationPolicy;
view.get_settings().hardware_acceleration_policy = ARGV[0] === "card" ? ON_DEMAND : NEVER;
window.add(view);
view.load_html("<!doctype html><h1>Vrelka-Wiki</h1>", null);
window.show_all();
Gtk.main();`;

/** The large folder has its wiki already. */
export async function measureStart(small: string, large: string): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-display-"));
  const stopDisplay = await useOwnDisplay(["-fbdir", folder]);
  const readPicture = openPicture(join(folder, "Xvfb_screen0"));
  const card = hasGraphicsCard() ? "card" : "none";
  const openWiki = (profile: string) => {
    // Node.js reads these at every start. Servers name such certificates, desktops don't.
    const env = { ...environmentOf(profile), NODE_EXTRA_CA_CERTS: undefined };
    return spawn(join(ROOT, "bin/vrelka-wiki"), { env, stdio: "ignore" });
  };
  const ways = [
    () => spawn("gjs", ["-c", EMPTY_WINDOW, card], { stdio: "ignore" }),
    () => openWiki(small),
    () => openWiki(large),
  ];
  try {
    makeBenchWiki(join(small, "wiki"), NOTES);
    for (const profile of [small, large]) await startOnce(profile);
    const times: number[][] = ways.map(() => []);
    for (let round = 0; round < ROUNDS; round += 1) {
      for (const [index, open] of ways.entries()) {
        times[index]?.push(await timeUntilSeen(readPicture, open));
      }
    }
    compare(times.map(middle));
  } finally {
    stopDisplay();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The first start of all makes the profile. */
async function startOnce(folder: string): Promise<void> {
  const application = await startApplication({ folder, config: {} });
  await application.find(".dashboard-wrap");
  await application.stop({ keepFolder: true });
}

function compare([empty = 0, small = 0, large = 0]: number[]): void {
  const against = (what: string, time: number, limit: number) =>
    report(what, time / empty, limit, `, ${Math.round(empty)} und ${Math.round(time)} ms`);
  console.log("\nVom Start bis zum Bild, gegen ein leeres Fenster:");
  against("Startseite und Baum", small, 1.8);
  against("Startseite und Baum des großen Wikis", large, 2.4);
}

async function timeUntilSeen(readPicture: () => Buffer, open: () => ChildProcess): Promise<number> {
  let picture = readPicture();
  const started = performance.now();
  const opened = open();
  const ended = new Promise((resolve) => opened.once("exit", resolve));
  let changed = 0;
  while (changed === 0 || performance.now() - changed < QUIET_MS) {
    await delay(2);
    const next = readPicture();
    if (!next.equals(picture)) changed = performance.now();
    picture = next;
  }
  opened.kill();
  await ended;
  return changed - started;
}

/** The display keeps its picture in a file, in the form of a window dump. */
function openPicture(path: string): () => Buffer {
  const file = openSync(path, "r");
  const head = Buffer.alloc(100);
  readSync(file, head, 0, head.length, 0);
  const [headSize = 0, lineSize = 0, colours = 0] = [0, 12, 19].map((field) =>
    head.readUInt32BE(4 * field),
  );
  const start = headSize + 12 * colours;
  const size = 4 * WATCHED.width;
  return () => {
    const picture = Buffer.alloc((size * WATCHED.height) / LINES);
    for (let line = 0; line < WATCHED.height; line += LINES) {
      readSync(file, picture, (size * line) / LINES, size, start + line * lineSize);
    }
    return picture;
  };
}
