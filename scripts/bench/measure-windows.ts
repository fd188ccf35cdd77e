// Does the same work in a small and in a large wiki, in turns, and compares how long it takes.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { performance } from "node:perf_hooks";
import { type Application, startApplication } from "../../tests/app/application";
import { useOwnDisplay } from "../../tests/app/display";
import { makeBenchWiki } from "./make-wiki.mjs";
import { pageMemories } from "./page-memory";
import { middle, report, reportFigures } from "./report";

/**
 * Writes the same sample notes into a small and a large wiki, runs the application on each in
 * turns, and holds the middle figures of three rounds against limits. `measure` leads one start
 * through a fixed series of scripts, which run in the page, take their times there and answer
 * through the driver. Profiles and wikis are kept between rounds, so the samples are written only
 * once. At the end `readOn` starts the large wiki once more and reads 500 notes, to see what the
 * page's memory comes to. A missed limit is only marked in the output; nothing is thrown for it.
 */
const ROUNDS = 3;
/** Both wikis hold these notes. */
const SAMPLES = 10;
/** So many show whether what earlier notes needed is given back. */
const LONG_READ = 500;
const LONG_NOTE = "Sehr lange Notiz.md";
const WORDS_OF_LONG_NOTE = 80_000;
const KEYS = 20;
const SEARCHES = 20;
/**
 * Also the word of the first search: it stands in each sample, so both wikis have something to
 * find.
 */
const END = "Messungsende";
/** In milliseconds: later than that, a frame has been left out. */
const FRAME = 25;
const LATE = 50;
/** Each note has its own: the one before stands until the next is drawn. */
const endOf = (index: number) => `${END} ${index}.`;

/** In milliseconds, and megabytes. */
interface Figures {
  start: number;
  /**
   * Searched straight after the start, before a note has been opened.
   */
  firstSearch: number;
  /**
   * The second slowest of the twenty searches, so that a single outlier doesn't decide.
   */
  search: number;
  firstNote: number;
  note: number;
  /** The latest frame of each step. */
  frames: Record<string, number>;
  leave: number;
  key: number;
  /**
   * Of the page process that holds the most, read before the long note is opened.
   */
  memory: number;
}

type Times = Exclude<keyof Figures, "frames">;

/**
 * `notes` and `longNote` are paths below the `wiki` folder inside `folder`.
 */
interface Wiki {
  folder: string;
  notes: string[];
  longNote: string;
  /** What both wikis are searched for: words, and beginnings of words. */
  terms: string[];
}

/** Each folder holds a profile; the large one has its wiki already. */
export async function measureWindows(smallFolder: string, largeFolder: string): Promise<void> {
  const stopDisplay = await useOwnDisplay();
  try {
    // Beside the small wiki, not in it, so that the originals don't count among its notes.
    const made = join(smallFolder, "made");
    makeBenchWiki(made, SAMPLES);
    const small = addSamples(made, smallFolder);
    const large = addSamples(made, largeFolder);
    const measured = { small: [] as Figures[], large: [] as Figures[] };
    for (let round = 0; round < ROUNDS; round += 1) {
      // In turns, so that a machine that grows slower or faster meanwhile affects both wikis
      // alike.
      measured.small.push(await measure(small));
      measured.large.push(await measure(large));
    }
    compare(medians(measured.small), medians(measured.large));
    const memory = await readOn(large);
    reportFigures(`Speicher des Seitenprozesses nach ${LONG_READ} Notizen`, [memory], 600, "MB");
  } finally {
    stopDisplay();
  }
}

function compare(small: Figures, large: Figures): void {
  const against = (what: string, key: Times, limit: number, unit = "ms") =>
    report(
      what,
      large[key] / small[key],
      limit,
      `, ${Math.round(small[key])} und ${Math.round(large[key])} ${unit}`,
    );
  // Ten samples and the long note make the eleven. This text, the 80.000 words and the "19 von 20"
  // below are fixed, so they have to change along with the constants.
  console.log("\nDas große Wiki gegen eines mit elf Notizen:");
  against("Startseite und Baum stehen", "start", 1.3);
  against("Die erste Notiz nach dem Start öffnet sich", "firstNote", 1.5);
  against("Eine Notiz öffnet sich", "note", 1.2);
  against("Speicher des Seitenprozesses", "memory", 1.5, "MB");
  against("Die Statistik wird verlassen", "leave", 1.5);
  against("Eine Taste in einer Notiz mit 80.000 Wörtern", "key", 1.2);
  against("Eine Suche zeigt, was sie fand (19 von 20)", "search", 1.5);

  console.log("\nZeiten, die ein ruhiger Rechner einhält, klein und groß:");
  const within = (what: string, key: Times, limit: number) =>
    reportFigures(what, [small[key], large[key]], limit);
  within("Die erste Suche antwortet", "firstSearch", 1000);
  within("Die erste Notiz nach dem Start öffnet sich", "firstNote", 300);
  within("Eine Notiz öffnet sich", "note", 100);
  within("Eine Taste in einer Notiz mit 80.000 Wörtern", "key", FRAME);
  // The worst step of each wiki: steps of 20 and 60 ms give 60, which misses the limit of 50.
  const latest = [small, large].map(({ frames }) => Math.max(...Object.values(frames)));
  reportFigures("Längstes Bild auf dem Weg durch Seiten und Dialoge", latest, LATE);
  for (const [step, time] of Object.entries(large.frames)) {
    if (time > LATE) console.log(`    ${step}: ${Math.round(time)} ms`);
  }
}

/** Spreads the notes of `made` over the folders of the wiki, so that most lie in closed categories. */
function addSamples(made: string, folder: string): Wiki {
  const wiki = join(folder, "wiki");
  mkdirSync(wiki, { recursive: true });
  const samples = listNotes(made);
  // Listed before the samples are written. Only folders at least two deep count: `a/b` stays, `a`
  // and `.` drop out. In a wiki without such folders the list is empty, and the samples keep the
  // folders they have in `made`.
  const present = [...new Set(listNotes(wiki).map(dirname))].filter((path) => path.includes("/"));
  const notes = samples.map((sample, index) => {
    // Spreads them evenly: with 40 folders and 10 samples, sample 3 goes to folder 12.
    const place = present[Math.floor((index * present.length) / samples.length)] ?? dirname(sample);
    // The index keeps samples of the same name apart when they land in one folder.
    const relPath = join(place, `Messung ${index} ${basename(sample)}`);
    mkdirSync(join(wiki, place), { recursive: true });
    const text = readFileSync(join(made, sample), "utf8");
    // `OPEN_NOTE` waits for this last line in the preview, so a note counts as open only when it
    // is drawn to its end.
    writeFileSync(join(wiki, relPath), `${text}\n${endOf(index)}\n`);
    return relPath;
  });
  // Left out of `notes`, so that it weighs neither on the times for opening a note nor on the
  // walk.
  const longNote = join(dirname(notes[0] ?? ""), LONG_NOTE);
  const texts = samples.map((sample) => readFileSync(join(made, sample), "utf8").slice(300));
  let text = "";
  // Adds whole rounds of the texts, so the count may be exceeded. The samples must be longer than
  // the 300 characters cut off above, else the text would not gain words and the loop would not
  // end.
  while (text.split(/\s+/).length < WORDS_OF_LONG_NOTE) text += texts.join("\n\n");
  writeFileSync(join(wiki, longNote), text);
  const words = [...new Set(texts.join(" ").match(/\p{L}{5,}/gu))];
  const step = Math.floor(words.length / SEARCHES);
  // Takes words at even distances: of 200 different ones, every tenth. Those at odd places are cut
  // to three letters, the others stay whole. They come from the samples, so both wikis hold them.
  const terms = Array.from({ length: SEARCHES }, (_, index) =>
    (words[index * step] ?? END).slice(0, index % 2 ? 3 : undefined),
  );
  return { folder, notes, longNote, terms };
}

/**
 * The paths are relative to `folder` and sorted, so the choice of folders and notes doesn't hang
 * on the order of the file system. The dot is looked for only at the start of the whole path.
 */
function listNotes(folder: string): string[] {
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" });
  return files.filter((file) => file.endsWith(".md") && !file.startsWith(".")).sort();
}

async function measure({ folder, notes, longNote, terms }: Wiki): Promise<Figures> {
  const started = performance.now();
  const application = await startApplication({ folder, config: {} });
  // The driver passes its callback as the last argument of the script. `PAGE_TOOLS` takes it off
  // as `done` and leaves the others in `values`.
  const run = <T>(script: string, ...values: unknown[]) =>
    application.driver.executeAsyncScript<T>(`${PAGE_TOOLS}\n${script}`, ...values);
  try {
    // With ten notes the walk has 33 steps of at least 800 ms, about 26 seconds, which comes close
    // to WebDriver's usual limit of 30.
    await application.driver.manage().setTimeouts({ script: 120_000 });
    await application.find("#navTree .nav-group");
    await application.find(".dashboard-wrap");
    const start = performance.now() - started;
    const firstSearch = await run<number>(SEARCH, END);
    const opened: number[] = [];
    for (const [index, relPath] of notes.entries()) {
      opened.push(await run<number>(OPEN_NOTE, relPath, endOf(index)));
    }
    // The first opening after the start is a figure of its own and stays out of the median of the
    // other nine.
    const [firstNote = 0, ...others] = opened;
    const searches = await run<number[]>(SEARCH_TERMS, terms);
    // Sorted upwards, the last but one: nineteen of twenty searches took no longer.
    const search = searches.sort((a, b) => a - b).at(-2) ?? 0;
    const frames = await run<Record<string, number>>(WALK, notes);
    const leave = await run<number>(LEAVE_STATISTICS);
    const memory = Math.max(...pageMemories(folder).map(({ resident }) => resident));
    // Comes after the memory is read, because the long note would add to it.
    const key = await pressKeys(application, run, longNote);
    const note = middle(others);
    return { start, firstSearch, search, firstNote, note, frames, leave, memory, key };
  } finally {
    // The next round, and `readOn` after it, need the same wiki and profile.
    await application.stop({ keepFolder: true });
  }
}

/** Opens one note after another without any rest, and answers what the page's process takes then. */
async function readOn({ folder }: Wiki): Promise<number> {
  const notes = listNotes(join(folder, "wiki")).filter((relPath) => !relPath.endsWith(LONG_NOTE));
  // With 14,000 notes every 28th is read. From 500 notes on no path comes twice, which `READ_ON`
  // relies on: the same address again would bring no new editor to wait for.
  const step = notes.length / LONG_READ;
  const read = Array.from({ length: LONG_READ }, (_, index) => notes[Math.floor(index * step)]);
  // A start of its own, so that nothing the rounds opened is in the figure.
  const application = await startApplication({ folder, config: {} });
  try {
    await application.driver.manage().setTimeouts({ script: 600_000 });
    await application.find(".dashboard-wrap");
    await application.driver.executeAsyncScript(`${PAGE_TOOLS}\n${READ_ON}`, read);
    return Math.max(...pageMemories(folder).map(({ resident }) => resident));
  } finally {
    await application.stop({ keepFolder: true });
  }
}

async function pressKeys(
  { driver, click }: Application,
  run: <T>(script: string, ...values: unknown[]) => Promise<T>,
  relPath: string,
): Promise<number> {
  await run(OPEN_NOTE, relPath, "");
  // The keys below go to whatever has the focus, so the editor must get it first.
  await click("#editorContainer .cm-content");
  // Answers at once but leaves its loop of frames running in the page. It collects on `window`,
  // where the later script can still read the times.
  await run(LISTEN_TO_KEYS);
  for (let key = 0; key < KEYS; key += 1) await driver.actions().sendKeys("x").perform();
  return middle(await driver.executeScript<number[]>("return window.keyTimes"));
}

function medians(rounds: Figures[]): Figures {
  // Takes the middle of each key by itself: starts of 900, 1200 and 1000 ms give 1000, whichever
  // round the other figures come from. The keys are those of the first round, so every round must
  // have the same steps.
  const of = <Key extends string>(records: Record<Key, number>[]): Record<Key, number> => {
    const keys = Object.keys(records[0] ?? {}) as Key[];
    const entries = keys.map((key) => [key, middle(records.map((record) => record[key]))]);
    return Object.fromEntries(entries);
  };
  const times = rounds.map(({ frames: _, ...others }): Record<Times, number> => others);
  return { ...of(times), frames: of(rounds.map(({ frames }) => frames)) };
}

/**
 * Put before every script. `until` looks once per frame, so times are about as coarse as frames
 * are long. Callbacks of `requestAnimationFrame` run before the browser draws, hence the empty
 * sleep at the end: it gives the frame a chance to be drawn before the clock is read.
 */
const PAGE_TOOLS = `
const values = [...arguments];
const done = values.pop();
const find = (selector) => document.querySelector(selector);
const sleep = (time) => new Promise((resolve) => setTimeout(resolve, time));
const frame = () => new Promise(requestAnimationFrame);
const until = async (check) => { while (!check()) await frame(); await sleep(0); };
const timed = async (work, check) => {
  const started = performance.now();
  work();
  await until(check);
  return performance.now() - started;
};
const go = (hash) => { location.hash = hash; };`;

/**
 * Setting `value` from a script fires no event, so `input` is sent by hand. Emptying the field
 * afterwards isn't timed; it leaves no query behind for the scripts that follow.
 */
const SEARCH = `
const field = find("#navSearch");
timed(() => {
  field.focus();
  field.value = values[0];
  field.dispatchEvent(new Event("input", { bubbles: true }));
}, () => find("#searchDropdown .search-result-title")).then((time) => {
  field.value = "";
  field.dispatchEvent(new Event("input", { bubbles: true }));
  field.blur();
  done(time);
});`;

/** Each answer replaces the whole list. */
const SEARCH_TERMS = `
(async () => {
  const field = find("#navSearch");
  const list = find("#searchDropdown");
  const enter = (text) => {
    field.value = text;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  };
  field.focus();
  const times = [];
  for (const term of values[0]) {
    const before = list.firstElementChild;
    times.push(await timed(() => enter(term), () =>
      list.firstElementChild !== before && find("#searchDropdown .search-result-title")));
    await sleep(50);
  }
  enter("");
  field.blur();
  await sleep(300);
  done(times);
})();`;

/**
 * Encoding turns the slashes of the path into `%2F`, so it stays one part of the address. Editor
 * and preview must both be there. The rest of 300 ms comes after the time is taken and keeps late
 * work out of the next measurement.
 */
const OPEN_NOTE = `
const [relPath, end] = values;
timed(
  () => go("#note/" + encodeURIComponent(relPath)),
  () => find("#editorContainer .cm-line") &&
    find("#previewContainer")?.textContent.includes(end),
).then(async (time) => { await sleep(300); done(time); });`;

/**
 * The old editor stays until the next one replaces it, so a different element is the sign that the
 * note has changed. The preview isn't waited for.
 */
const READ_ON = `
(async () => {
  for (const relPath of values[0]) {
    const before = find(".cm-editor");
    await timed(() => go("#note/" + encodeURIComponent(relPath)), () => {
      const shown = find("#editorContainer .cm-editor");
      return shown && shown !== before;
    });
  }
  done();
})();`;

/**
 * Notes the longest gap between two frames under the step that is current: frames at 100, 116 and
 * 176 ms give 60. Each step has 500 ms, then 300 ms more under its name with "closes", when
 * dialogs get Escape. The order of `steps` matters: typing follows the notes and so goes into the
 * last one. At the end two frames pass, so that `watch` has stopped before the entries that belong
 * to no step are deleted.
 */
const WALK = `
const frames = {};
let step = "";
let last = performance.now();
const watch = (now) => {
  frames[step] = Math.max(frames[step] ?? 0, now - last);
  last = now;
  if (step !== "end") requestAnimationFrame(watch);
};
const press = (selector) => { const button = find(selector); button?.focus(); button?.click(); };
const escape = () => (document.activeElement ?? document.body).dispatchEvent(
  new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }));
const steps = {
  search: () => find("#navSearch").focus(),
  filters: () => press("#searchFilterBtn"),
  menu: () => press("#titlebarBurgerBtn"),
  palette: () => document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key: "p", ctrlKey: true, shiftKey: true, bubbles: true })),
  about: () => press("#btnAbout"),
  sync: () => press("#btnSync"),
  settings: () => press("#titlebarSettingsBtn"),
  selection: () => press("#btnSelectionMode"),
  "selection ends": () => press("#btnSelectionMode"),
};
for (const page of ["incoming", "archive", "knowledge-care", "trash", "tags", "stats", "home"]) {
  steps[page] = () => go("#" + page);
}
steps["all notes"] = () => press("#allShowMore");
for (const [index, relPath] of values[0].entries()) {
  steps["note " + (index + 1)] = () => go("#note/" + encodeURIComponent(relPath));
}
for (const word of ["ein", "zwei", "drei"]) {
  steps["typing " + word] = () => {
    find(".cm-content").focus();
    document.execCommand("insertText", false, word + " ");
  };
  steps["saving " + word] = () => find(".cm-content").dispatchEvent(
    new KeyboardEvent("keydown", { key: "s", ctrlKey: true, bubbles: true, cancelable: true }));
}
const dialogs = ["search", "filters", "menu", "palette", "about", "sync", "settings"];
(async () => {
  requestAnimationFrame(watch);
  await frame();
  for (const [name, work] of Object.entries(steps)) {
    step = name;
    work();
    await sleep(500);
    step = name + " closes";
    if (dialogs.includes(name)) escape();
    await sleep(300);
  }
  step = "end";
  await frame();
  await frame();
  delete frames.end;
  delete frames[""];
  done(frames);
})();`;

/**
 * Only the way back is answered. The statistics must have shown a widget first, or there would be
 * nothing to leave.
 */
const LEAVE_STATISTICS = `
(async () => {
  await timed(() => go("#stats"), () => find(".stats-widget"));
  done(await timed(() => go("#home"), () => find(".dashboard-wrap")));
})();`;

/** For each key the later of two frames: the one that it fell into, and the one that drew it. */
const LISTEN_TO_KEYS = `
window.keyTimes = [];
let last = performance.now();
let pressedAt = 0;
let waited = 0;
addEventListener("keydown", () => { pressedAt ||= last; }, { capture: true });
const watch = (now) => {
  if (waited) {
    keyTimes.push(Math.max(waited, now - last));
    pressedAt = waited = 0;
  } else if (pressedAt) {
    waited = now - pressedAt;
  }
  last = now;
  requestAnimationFrame(watch);
};
requestAnimationFrame(watch);
done();`;
